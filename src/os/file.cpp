#include "os/file.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <utility>

#include "os/system_error.h"
#include "os/text.h"

namespace zel::os {
namespace {

bool Exists(const std::string& path) {
  struct stat status;
  return ::lstat(path.c_str(), &status) == 0;
}

// "a/b/" and "a/b" both have the parent "a"; a bare name has ".".
std::string ParentFolder(std::string path) {
  while (path.size() > 1 && path.back() == '/') path.pop_back();
  const size_t slash = path.rfind('/');
  return slash == std::string::npos ? "." : slash == 0 ? "/" : path.substr(0, slash);
}

// There a shared lock keeps even its holder from writing, so readers take none: else no photo could be saved while it
// develops.
bool IsOnWindowsShare(int descriptor) {
  struct statfs system;
  return ::fstatfs(descriptor, &system) == 0 &&
         (system.f_type == CIFS_SUPER_MAGIC || system.f_type == SMB2_SUPER_MAGIC);
}

// Writers beside readers hold a shared lock like them. By one on a byte behind any end they keep each other out, and
// are kept out by those who read what they write. File systems that make one kind of lock out of the other have to do
// without.
bool KeepsWritersOut(int descriptor, FileSharing sharing) {
  if (sharing != FileSharing::WritesBesideReaders && sharing != FileSharing::ReadsWhatTheyWrite) return true;
  struct statfs system;
  if (::fstatfs(descriptor, &system) != 0 || system.f_type == NFS_SUPER_MAGIC || IsOnWindowsShare(descriptor))
    return true;
  struct flock byte {};
  byte.l_type = sharing == FileSharing::WritesBesideReaders ? F_WRLCK : F_RDLCK;
  byte.l_whence = SEEK_SET, byte.l_start = INT64_MAX - 1, byte.l_len = 1;
  return ::fcntl(descriptor, F_OFD_SETLK, &byte) == 0 || (errno != EAGAIN && errno != EACCES);
}

constexpr size_t kLargestTransfer = size_t{1} << 30;

}  // namespace

std::string NativePath(std::u16string_view path) {
  std::string given = BytesFromWide(path.substr(0, path.find(u'\0')));
  if (given.find('\\') == std::string::npos || Exists(given)) return given;
  std::string separated = given;
  std::replace(separated.begin(), separated.end(), '\\', '/');
  return Exists(ParentFolder(separated)) ? separated : given;
}

SystemError SystemErrorFromErrno(int number, const std::string& nativePath, SystemError exists) {
  switch (number) {
    case 0:
      return kSystemError_None;
    case ENOENT:
      return Exists(ParentFolder(nativePath)) ? kSystemError_FileNotFound : kSystemError_PathNotFound;
    case ENOTDIR:
    case ENAMETOOLONG:
      return kSystemError_PathNotFound;
    case EACCES:
    case EPERM:
    case EISDIR:
      return kSystemError_AccessDenied;
    case EROFS:
      return kSystemError_WriteProtected;
    case ETXTBSY:
    case EBUSY:
      return kSystemError_SharingViolation;
    case EEXIST:
    case ENOTEMPTY:
      return exists;
    case ENOSPC:
    case EDQUOT:
      return kSystemError_DiskFull;
    default:
      return kSystemError_Unknown;
  }
}

File& File::operator=(File&& other) noexcept {
  std::swap(descriptor_, other.descriptor_);
  return *this;
}

SystemError File::Open(std::u16string_view path, FileAccess access, FileCreation creation, FileSharing sharing) {
  // Another program saves settings in some milliseconds, perhaps into a new file of this name: readers wait for that.
  const int patience = sharing != FileSharing::Usual ? 1000 : access == FileAccess::Read ? 50 : 0;
  return WaitForOthers(patience, [&] { return OpenNow(path, access, creation, sharing); });
}

SystemError File::OpenNow(std::u16string_view path, FileAccess access, FileCreation creation, FileSharing sharing) {
  Close();
  const bool empties = creation == FileCreation::CreateAlways || creation == FileCreation::TruncateExisting;
  if (creation == FileCreation::TruncateExisting && access == FileAccess::Read) return kSystemError_InvalidParameter;

  // Emptying needs the right to write; and it waits until nobody else holds the file, so no O_TRUNC here.
  int flags = O_CLOEXEC | O_NONBLOCK;
  flags |= access == FileAccess::ReadWrite || empties ? O_RDWR : access == FileAccess::Write ? O_WRONLY : O_RDONLY;
  if (creation == FileCreation::CreateNew) flags |= O_CREAT | O_EXCL;
  if (creation == FileCreation::CreateAlways || creation == FileCreation::OpenAlways) flags |= O_CREAT;

  const std::string native = NativePath(path);
  int descriptor;
  do {
    descriptor = ::open(native.c_str(), flags, 0666);
    if (descriptor < 0 && errno == EACCES && empties && access == FileAccess::Write && (flags & O_ACCMODE) == O_RDWR) {
      flags = (flags & ~O_ACCMODE) | O_WRONLY;  // a file that may be written but not read
      errno = EINTR;
    }
    if (descriptor < 0 && errno == EWOULDBLOCK && (flags & O_NONBLOCK)) {
      flags &= ~O_NONBLOCK;  // a file server has lent it to a client: waits until it is back
      errno = EINTR;
    }
  } while (descriptor < 0 && errno == EINTR);
  if (descriptor < 0) return SystemErrorFromErrno(errno, native, kSystemError_FileExists);

  File opened;
  opened.descriptor_ = descriptor;
  struct stat status;
  if (::fstat(descriptor, &status) != 0) return kSystemError_Unknown;
  if (!S_ISREG(status.st_mode) && !S_ISBLK(status.st_mode)) return kSystemError_AccessDenied;  // folders, pipes

  const bool alone = (access != FileAccess::Read || empties) && sharing != FileSharing::WritesBesideReaders;
  const int lock = alone ? LOCK_EX : IsOnWindowsShare(descriptor) ? LOCK_UN : LOCK_SH;
  if (::flock(descriptor, lock | LOCK_NB) != 0 && errno == EWOULDBLOCK) return kSystemError_SharingViolation;
  // Any other refusal: the file system has no locks, and the file is used without.
  if (!KeepsWritersOut(descriptor, sharing)) return kSystemError_SharingViolation;

  if (empties) {
    if (const SystemError error = opened.SetSize(0); error != kSystemError_None) return error;
  }
  *this = std::move(opened);
  return kSystemError_None;
}

SystemError File::Close() {
  if (descriptor_ < 0) return kSystemError_None;
  ::flock(descriptor_, LOCK_UN);  // a program that the host is just starting has the descriptor too
  const int result = ::close(std::exchange(descriptor_, -1));
  return result == 0 || errno == EINTR ? kSystemError_None : SystemErrorFromErrno(errno, {}, kSystemError_FileExists);
}

bool File::ReadAt(uint64_t position, void* buffer, size_t count, size_t& done) const {
  done = 0;
  while (done < count) {
    const size_t wanted = std::min(count - done, kLargestTransfer);
    const ssize_t got =
        ::pread(descriptor_, static_cast<char*>(buffer) + done, wanted, static_cast<off_t>(position + done));
    if (got < 0 && errno == EINTR) continue;
    if (got < 0) return false;
    if (got == 0) break;
    done += static_cast<size_t>(got);
  }
  return true;
}

bool File::WriteAt(uint64_t position, const void* buffer, size_t count, size_t& done) const {
  done = 0;
  rlimit limit{};  // of the size of files: the system ends a process that writes past it
  if (::getrlimit(RLIMIT_FSIZE, &limit) == 0 && position + count > limit.rlim_cur) return false;
  while (done < count) {
    const size_t wanted = std::min(count - done, kLargestTransfer);
    const ssize_t put =
        ::pwrite(descriptor_, static_cast<const char*>(buffer) + done, wanted, static_cast<off_t>(position + done));
    if (put < 0 && errno == EINTR) continue;
    if (put <= 0) return false;
    done += static_cast<size_t>(put);
  }
  return true;
}

bool File::GetSize(uint64_t& size) const {
  struct stat status;
  if (::fstat(descriptor_, &status) != 0) return false;
  size = static_cast<uint64_t>(status.st_size);
  return true;
}

FileStamp File::GetStamp() const {
  struct stat status;
  if (::fstat(descriptor_, &status) != 0) return {};
  return {status.st_dev, status.st_ino, static_cast<uint64_t>(status.st_size), status.st_mtim.tv_sec,
          status.st_mtim.tv_nsec};
}

SystemError File::SetSize(uint64_t size) const {
  int result;
  do {
    result = ::ftruncate(descriptor_, static_cast<off_t>(size));
  } while (result != 0 && errno == EINTR);
  return result == 0 ? kSystemError_None : SystemErrorFromErrno(errno, {}, kSystemError_FileExists);
}

SystemError File::Flush() const {
  if (::fsync(descriptor_) == 0 || errno == EINVAL) return kSystemError_None;  // EINVAL: nothing to flush there
  return SystemErrorFromErrno(errno, {}, kSystemError_FileExists);
}

}  // namespace zel::os
