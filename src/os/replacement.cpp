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
#include <vector>

#include "os/folder.h"
#include "os/system_error.h"
#include "os/text.h"

namespace zel::os {
namespace {

std::string FolderOf(const std::string& path) {  // with its last separator; empty for a bare name
  const size_t slash = path.rfind('/');
  return slash == std::string::npos ? std::string() : path.substr(0, slash + 1);
}

std::string FollowLinks(std::string path) {
  for (int depth = 0; depth < 40; ++depth) {
    char link[4096];
    const ssize_t length = ::readlink(path.c_str(), link, sizeof link);
    if (length <= 0 || length == sizeof link) break;
    const std::string next(link, static_cast<size_t>(length));
    path = next.front() == '/' ? next : FolderOf(path) + next;
  }
  return path;
}

// An ordinary new file: its rights are those that the process gives to every file.
SystemError MakeFile(const std::string& folder, std::string& path, int& descriptor) {
  for (int attempt = 0; attempt < 100; ++attempt) {
    uint32_t number = 0;
    if (::getrandom(&number, sizeof number, 0) != sizeof number) number = static_cast<uint32_t>(::getpid()) + attempt;
    char name[16];
    std::snprintf(name, sizeof name, "cmp%08x", number);
    path = folder + name;
    descriptor = ::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (descriptor >= 0) return kSystemError_None;
    if (errno != EEXIST && errno != EINTR) break;
  }
  return SystemErrorFromErrno(errno, path, kSystemError_FileExists);
}

// Owner, group, rights, tags and access lists, as far as the process may give them. The owner takes the superuser;
// where the file gets another one, its group has to stay, or the former owner loses it.
void KeepAttributes(const std::string& from, const struct stat& status, int to) {
  if (::fchown(to, static_cast<uid_t>(-1), status.st_gid) != 0) errno = 0;
  if (::fchown(to, status.st_uid, static_cast<gid_t>(-1)) != 0) errno = 0;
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
  if (!made_.empty()) ::unlink(made_.c_str());
}

SystemError ReplacementFile::Begin(std::u16string_view target) {
  target_ = FollowLinks(NativePath(target));
  struct stat status;
  const bool exists = ::stat(target_.c_str(), &status) == 0;
  if (exists) {
    const SystemError error = old_.Open(WideFromBytes(target_), FileAccess::Write, FileCreation::OpenExisting);
    if (error != kSystemError_None) return error;
  }
  int descriptor = -1;
  if (const SystemError error = MakeFile(FolderOf(target_), made_, descriptor); error != kSystemError_None) {
    made_.clear();
    return error;
  }
  if (exists) KeepAttributes(target_, status, descriptor);
  ::close(descriptor);
  path_ = WideFromBytes(made_);
  return kSystemError_None;
}

SystemError ReplacementFile::Commit() {
  if (made_.empty()) return kSystemError_InvalidParameter;
  {
    File file;
    SystemError error = file.Open(path_, FileAccess::ReadWrite, FileCreation::OpenExisting);
    if (error == kSystemError_None) error = file.Flush();
    if (error != kSystemError_None) return error;
  }
  const std::string folder = FolderOf(target_);  // nothing may fail once the file has its name
  if (::rename(made_.c_str(), target_.c_str()) != 0) {
    return SystemErrorFromErrno(errno, made_, kSystemError_FileExists);
  }
  made_.clear();
  old_.Close();
  const int descriptor = ::open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (descriptor >= 0) {
    ::fsync(descriptor);  // the file is complete either way; this only makes its name last
    ::close(descriptor);
  }
  return kSystemError_None;
}

}  // namespace zel::os
