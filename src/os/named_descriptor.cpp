/*
 * Swaps paths that lead through a descriptor for ones that last: the file's own name where it
 * still leads to the same file, otherwise a descriptor held here. NamesDescriptor decides which
 * paths these are; it takes bytes, so wide paths go through NativePath first.
 */
#include "os/named_descriptor.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <filesystem>
#include <utility>

#include "os/file.h"
#include "os/folder.h"
#include "os/text.h"

namespace zel::os {

bool NamesDescriptor(const std::string& path) {
  if (!path.starts_with("/proc/") && !path.starts_with("/dev/fd/")) return false;  // network folders are slow to ask
  struct statfs system;
  // Asks the folder, because statfs follows links and would tell the file system of the target
  // instead.
  return ::statfs(path.substr(0, path.rfind('/') + 1).c_str(), &system) == 0 && system.f_type == PROC_SUPER_MAGIC;
}

std::u16string NameBehind(std::u16string_view path) {
  const std::string native = NativePath(path);
  if (!NamesDescriptor(native)) return std::u16string(path);
  std::error_code error;
  const auto name = std::filesystem::read_symlink(native, error);
  // The link of a deleted file reads like "/tmp/a (deleted)". That leads nowhere, so the
  // comparison fails and the path stays as given.
  return std::filesystem::equivalent(name, native, error) ? WideFromBytes(name.native()) : std::u16string(path);
}

std::u16string LastingPath(std::u16string_view path) {
  const std::u16string name = NameBehind(path);
  return NamesDescriptor(NativePath(name)) ? std::u16string() : AbsolutePath(name);
}

// O_PATH neither shares the locks of the host's descriptor nor keeps a pipe open.
KeptDescriptor::KeptDescriptor(std::u16string_view path) {
  const std::string native = NativePath(path);
  if (NamesDescriptor(native)) descriptor_ = ::open(native.c_str(), O_PATH | O_CLOEXEC);
}

// The -1 keeps the emptied object from closing the descriptor that has moved.
KeptDescriptor::KeptDescriptor(KeptDescriptor&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}

KeptDescriptor& KeptDescriptor::operator=(KeptDescriptor&& other) noexcept {
  std::swap(descriptor_, other.descriptor_);
  return *this;
}

KeptDescriptor::~KeptDescriptor() {
  if (descriptor_ >= 0) ::close(descriptor_);
}

std::u16string KeptDescriptor::path() const { return WideFromBytes("/proc/self/fd/" + std::to_string(descriptor_)); }

std::u16string KeptDescriptor::identity() const {
  struct stat status;
  if (::fstat(descriptor_, &status) != 0) return path();
  // Inode numbers repeat across file systems, so the device belongs to the identity.
  return WideFromBytes(std::to_string(status.st_dev) + ":" + std::to_string(status.st_ino));
}

}  // namespace zel::os
