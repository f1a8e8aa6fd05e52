#include "os/replacement.h"

#include <fcntl.h>
#include <sys/random.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <utility>
#include <vector>

#include "os/folder.h"
#include "os/named_descriptor.h"
#include "os/system_error.h"
#include "os/text.h"

namespace zel::os {
namespace {

std::string FolderOf(const std::string& path) {  // with its last separator; empty for a bare name
  const size_t slash = path.rfind('/');
  return slash == std::string::npos ? std::string() : path.substr(0, slash + 1);
}

std::string FollowLinks(std::string path) {
  for (int depth = 0; depth < 40 && !NamesDescriptor(path); ++depth) {
    char link[4096];
    const ssize_t length = ::readlink(path.c_str(), link, sizeof link);
    if (length <= 0 || length == sizeof link) break;
    const std::string next(link, static_cast<size_t>(length));
    path = next.front() == '/' ? next : FolderOf(path) + next;
  }
  return path;
}

// Makes something of a new name "cmp..." in the folder; `make` answers false with errno.
template <class Make>
SystemError UnderNewName(const std::string& folder, std::string& path, Make&& make) {
  for (int attempt = 0; attempt < 100; ++attempt) {
    uint32_t number = 0;
    if (::getrandom(&number, sizeof number, 0) != sizeof number) number = static_cast<uint32_t>(::getpid()) + attempt;
    char name[16];
    std::snprintf(name, sizeof name, "cmp%08x", number);
    path = folder + name;
    if (make(path.c_str())) return kSystemError_None;
    if (errno != EEXIST && errno != EINTR) break;
  }
  return SystemErrorFromErrno(errno, std::exchange(path, {}), kSystemError_FileExists);
}

// An ordinary new file: its rights are those that the process gives to every file.
SystemError MakeFile(const std::string& folder, std::string& path, int& descriptor) {
  return UnderNewName(folder, path, [&](const char* name) {
    descriptor = ::open(name, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    return descriptor >= 0;
  });
}

std::string PathOf(int descriptor) { return "/proc/self/fd/" + std::to_string(descriptor); }

// The same without a name, so that nothing stays when the process is killed; -1 where the system cannot do it.
int MakeNamelessFile(const std::string& folder) {
  const int descriptor = ::open(folder.empty() ? "." : folder.c_str(), O_WRONLY | O_TMPFILE | O_CLOEXEC, 0666);
  if (descriptor < 0 || ::access(PathOf(descriptor).c_str(), R_OK | W_OK) == 0) return descriptor;
  ::close(descriptor);
  return -1;
}

// Owner, group, rights, tags and access lists, as far as the process may give them. The owner takes the superuser;
// where the file gets another one, its group has to stay, or the former owner loses it.
void KeepAttributes(const std::string& from, const struct stat& status, int to) {
  if (::fchown(to, static_cast<uid_t>(-1), status.st_gid) != 0) errno = 0;
  if (::fchown(to, status.st_uid, static_cast<gid_t>(-1)) != 0) errno = 0;
  // The folder may have given the new file an access list that the old one lacks.
  if (::fremovexattr(to, "system.posix_acl_access") != 0) errno = 0;
  std::vector<char> names(65536), value(65536);  // the most that the system knows
  const ssize_t length = ::listxattr(from.c_str(), names.data(), names.size() - 1);
  for (const char* name = names.data(); name < names.data() + length; name += std::strlen(name) + 1) {
    const ssize_t size = ::getxattr(from.c_str(), name, value.data(), value.size());
    if (size >= 0 && ::fsetxattr(to, name, value.data(), static_cast<size_t>(size), 0) != 0) errno = 0;
  }
  if (::fchmod(to, status.st_mode & 07777) != 0) errno = 0;
}

}  // namespace

SystemError MakeTemporaryFile(std::u16string_view folder, std::u16string& path) {
  std::string native = NativePath(folder);
  if (native.empty()) {
    const char* named = std::getenv("TMPDIR");
    native = named && *named ? named : "/tmp";
  }
  if (native.back() != '/') native += '/';
  std::string made;
  int descriptor = -1;
  if (const SystemError error = MakeFile(native, made, descriptor); error != kSystemError_None) return error;
  ::close(descriptor);
  path = WideFromBytes(made);
  return kSystemError_None;
}

ReplacementFile::~ReplacementFile() {
  if (descriptor_ >= 0) ::close(descriptor_);
  if (!made_.empty()) ::unlink(made_.c_str());
}

SystemError ReplacementFile::Begin(std::u16string_view target) {
  target_ = FollowLinks(NativePath(target));
  if (NamesDescriptor(target_)) {
    path_ = WideFromBytes(target_);
    return File().Open(path_, FileAccess::Write, FileCreation::CreateAlways);
  }
  struct stat status;
  const bool exists = ::stat(target_.c_str(), &status) == 0;
  if (exists) {
    const auto open = [&](FileSharing sharing) {
      return old_.Open(WideFromBytes(target_), FileAccess::Write, FileCreation::OpenExisting, sharing);
    };
    SystemError error = WaitForOthers(400, [&] { return open(FileSharing::Usual); });  // reading a thumbnail takes less
    if (error == kSystemError_None) error = open(FileSharing::WritesBesideReaders);
    if (error != kSystemError_None) return error;
  }
  descriptor_ = MakeNamelessFile(FolderOf(target_));
  if (descriptor_ < 0) {
    const SystemError error = MakeFile(FolderOf(target_), made_, descriptor_);
    if (error != kSystemError_None) return error;
  }
  if (exists) KeepAttributes(target_, status, descriptor_);
  path_ = WideFromBytes(made_.empty() ? PathOf(descriptor_) : made_);
  return kSystemError_None;
}

SystemError ReplacementFile::Commit() {
  if (NamesDescriptor(target_)) return kSystemError_None;
  if (descriptor_ < 0) return kSystemError_InvalidParameter;
  if (::fsync(descriptor_) != 0 && errno != EINVAL) return SystemErrorFromErrno(errno, {}, kSystemError_FileExists);
  const std::string folder = FolderOf(target_);  // nothing may fail once the file has its name
  if (made_.empty()) {
    const SystemError error = UnderNewName(folder, made_, [this](const char* name) {
      return ::linkat(AT_FDCWD, PathOf(descriptor_).c_str(), AT_FDCWD, name, AT_SYMLINK_FOLLOW) == 0;
    });
    if (error != kSystemError_None) return error;
  }
  const auto replace = [this] { return ::rename(made_.c_str(), target_.c_str()) == 0; };
  bool replaced = replace();
  if (!replaced && old_.IsOpen()) {  // some network folders replace no file that is open
    old_.Close();
    replaced = replace();
  }
  if (!replaced) return SystemErrorFromErrno(errno, made_, kSystemError_FileExists);
  made_.clear();
  old_.Close();
  const int opened = ::open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (opened >= 0) {
    ::fsync(opened);  // the file is complete either way; this only makes its name last
    ::close(opened);
  }
  return kSystemError_None;
}

}  // namespace zel::os
