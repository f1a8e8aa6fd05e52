/*
 * Loads libraries behind handles that close themselves unless kept, and finds the folders of the
 * engine and the program. Both folders come from a path with its links resolved, cut after the
 * last slash. OwnFolder asks the loader which file holds its code.
 */
#include "os/module.h"

#include <dlfcn.h>
#include <limits.h>
#include <stdlib.h>
#include <unistd.h>

#include <utility>

#include "os/file.h"
#include "os/text.h"

namespace zel::os {
namespace {

std::string ResolvedPath(const char* path) {
  char* resolved = ::realpath(path, nullptr);
  std::string result = resolved ? resolved : "";
  ::free(resolved);
  return result;
}

// Without a slash, npos + 1 wraps to 0, so the empty text of a failed realpath gives an empty
// folder.
std::u16string FolderOf(const std::string& path) { return WideFromBytes(path.substr(0, path.rfind('/') + 1)); }

std::u16string FindOwnFolder() {
  Dl_info info{};
  // A program linked with the engine has its own command line here, which need not lead to a file.
  const bool isLibrary = ::dladdr(reinterpret_cast<const void*>(&OwnFolder), &info) != 0 && info.dli_fname &&
                         std::string_view(info.dli_fname).find(".so") != std::string_view::npos;
  return isLibrary ? FolderOf(ResolvedPath(info.dli_fname)) : ProgramFolder();
}

}  // namespace

Module& Module::operator=(Module&& other) noexcept {
  // The former handle goes to `other`, whose destructor closes it.
  std::swap(handle_, other.handle_);
  std::swap(kept_, other.kept_);
  return *this;
}

Module::~Module() {
  if (handle_ && !kept_) ::dlclose(handle_);
}

Module Module::Load(std::u16string_view path) {
  std::string native = NativePath(path);
  if (native.empty()) return {};
  if (native.find('/') == std::string::npos) native.insert(0, "./");  // never a search through the system's folders
  return Module(::dlopen(native.c_str(), RTLD_NOW | RTLD_LOCAL));
}

// RTLD_NOLOAD still raises the library's count, so the destructor's dlclose is due here too.
Module Module::FindLoaded(const char* name) { return Module(::dlopen(name, RTLD_NOW | RTLD_NOLOAD)); }

void* Module::Address(const char* name) const { return handle_ ? ::dlsym(handle_, name) : nullptr; }

std::u16string ProgramFolder() { return FolderOf(ResolvedPath("/proc/self/exe")); }

const std::u16string& OwnFolder() {
  // Never freed, so the reference holds even while static objects are destroyed at exit.
  static const auto* folder = new std::u16string(FindOwnFolder());
  return *folder;
}

}  // namespace zel::os
