#include "os/named_descriptor.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <utility>

#include "os/file.h"
#include "os/folder.h"
#include "os/text.h"

namespace zel::os {

bool NamesDescriptor(const std::string& path) {
  struct statfs system;
  return ::statfs(path.substr(0, path.rfind('/') + 1).c_str(), &system) == 0 && system.f_type == PROC_SUPER_MAGIC;
}

// O_PATH neither shares the locks of the host's descriptor nor keeps a pipe open.
KeptDescriptor::KeptDescriptor(std::u16string_view path) {
  if (!path.starts_with(u"/proc/") && !path.starts_with(u"/dev/fd/")) return;  // network folders are slow to ask
  const std::string native = NativePath(path);
  if (NamesDescriptor(native)) descriptor_ = ::open(native.c_str(), O_PATH | O_CLOEXEC);
}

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
  return WideFromBytes(std::to_string(status.st_dev) + ":" + std::to_string(status.st_ino));
}

std::u16string LastingPath(std::u16string_view path) {
  const std::string native = NativePath(path);
  if (!NamesDescriptor(native)) return AbsolutePath(path);
  char name[4096];
  const ssize_t length = ::readlink(native.c_str(), name, sizeof name);
  if (length <= 0 || length == sizeof name) return {};
  const std::string named(name, static_cast<size_t>(length));
  struct stat file, found;
  const bool same = ::stat(native.c_str(), &file) == 0 && ::stat(named.c_str(), &found) == 0 &&
                    file.st_dev == found.st_dev && file.st_ino == found.st_ino;
  return same ? WideFromBytes(named) : std::u16string();
}

}  // namespace zel::os
