/*
 * Creates, removes, moves, lists and examines files and folders for callers with UTF-16 paths.
 * Paths go through NativePath first, and where a SystemError is returned, Result makes it from
 * errno. FolderLock keeps a folder open and locked from its construction to its destruction.
 */
#include "os/folder.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <memory>

#include "os/system_error.h"
#include "os/text.h"

namespace zel::os {
namespace {

// Reads errno, so nothing that may change it can stand between the failing call and this one.
// `exists` is the answer for a name that is taken or a folder that is not empty.
SystemError Result(int result, const std::string& path, SystemError exists = kSystemError_AlreadyExists) {
  return result == 0 ? kSystemError_None : SystemErrorFromErrno(errno, path, exists);
}

// Normal stands only alone: ".git" as a folder is Hidden and Directory, "a.txt" is Normal.
uint32_t AttributesOf(std::string_view name, bool folder) {
  uint32_t attributes = 0;
  if (name.size() > 1 && name[0] == '.' && name != "..") attributes |= kFileAttribute_Hidden;
  if (folder) attributes |= kFileAttribute_Directory;
  return attributes ? attributes : uint32_t{kFileAttribute_Normal};
}

// Folds ASCII letters only, so the order of a list does not depend on the locale.
std::u16string Folded(std::u16string text) {
  for (char16_t& unit : text) {
    if (unit >= u'A' && unit <= u'Z') unit = static_cast<char16_t>(unit + 32);
  }
  return text;
}

}  // namespace

SystemError CreateFolder(std::u16string_view path) {
  const std::string native = NativePath(path);
  return Result(::mkdir(native.c_str(), 0777), native);
}

SystemError RemoveFolder(std::u16string_view path) {
  const std::string native = NativePath(path);
  return Result(::rmdir(native.c_str()), native, kSystemError_FolderNotEmpty);
}

SystemError DeleteFile(std::u16string_view path) {
  const std::string native = NativePath(path);
  return Result(::unlink(native.c_str()), native);
}

// An existing target is replaced in one step, so others see either the old file or the new one.
// This works within one file system only.
SystemError MoveFileOver(std::u16string_view from, std::u16string_view to) {
  const std::string source = NativePath(from);
  return Result(::rename(source.c_str(), NativePath(to).c_str()), source);
}

std::u16string AbsolutePath(std::u16string_view path) {
  namespace fs = std::filesystem;
  std::error_code error;
  const fs::path given = fs::absolute(NativePath(path), error);
  if (error) return std::u16string(path);
  fs::path absolute;
  // With "/a/link" leading to "/x/y", "/a/link/../b" becomes "/x/b"; dropping names as mere text
  // would give "/a/b".
  for (const fs::path& part : given) {
    if (part == "..") {  // above the folder that a link leads to
      if (fs::is_symlink(absolute, error)) absolute = fs::weakly_canonical(absolute, error);
      absolute = absolute.parent_path();
    } else if (part != ".") {
      absolute /= part;
    }
  }
  return WideFromBytes(absolute.native());
}

SystemError Probe(std::u16string_view path) {
  const std::string native = NativePath(path);
  struct stat status;
  return Result(::stat(native.c_str(), &status), native);
}

uint32_t GetAttributes(std::u16string_view path) {
  const std::string native = NativePath(path);
  struct stat status;
  if (::stat(native.c_str(), &status) != 0) return kFileAttribute_Unknown;
  // Without a slash rfind gives npos, and adding 1 wraps to 0, which takes the whole name.
  const std::string_view name = std::string_view(native).substr(native.rfind('/') + 1);
  return AttributesOf(name, S_ISDIR(status.st_mode));
}

SystemError GetFreeSpace(std::u16string_view path, uint64_t& bytes) {
  bytes = 0;
  std::string native = NativePath(path);
  if (native.empty()) native += '.';
  struct statvfs status;
  // A path that does not exist yet is answered by its nearest existing parent: for "/data/new/x"
  // with only "/data" there, the third try succeeds. The loop ends at "/" or "." at the latest.
  while (::statvfs(native.c_str(), &status) != 0) {
    // Starts before the last character, so that the slash ending "/data/new/" is passed over and
    // "/data" comes next.
    const size_t slash = native.rfind('/', native.size() > 1 ? native.size() - 2 : 0);
    const bool missing = errno == ENOENT || errno == ENOTDIR;
    if (!missing || native == "/" || native == ".") return Result(-1, native);
    native = slash == std::string::npos ? "." : slash == 0 ? "/" : native.substr(0, slash);
  }
  // File systems without a limit have no blocks, nor have those that do not tell.
  bytes = status.f_blocks == 0 ? UINT64_MAX : static_cast<uint64_t>(status.f_bavail) * status.f_frsize;
  return kSystemError_None;
}

SystemError ListFolder(std::u16string_view path, std::vector<FolderEntry>& entries) {
  entries.clear();
  const std::string native = NativePath(path);
  const std::unique_ptr<DIR, int (*)(DIR*)> folder(::opendir(native.c_str()), ::closedir);
  if (!folder) return Result(-1, native);
  for (;;) {
    // readdir returns null both at the end and on failure; only errno tells them apart.
    errno = 0;
    const dirent* entry = ::readdir(folder.get());
    if (!entry) break;
    const std::string_view name = entry->d_name;
    if (name == "." || name == "..") continue;
    bool isFolder = entry->d_type == DT_DIR;
    // Some file systems do not tell the type, and a link counts as what it leads to. A link to
    // nothing is listed as a file.
    if (entry->d_type == DT_UNKNOWN || entry->d_type == DT_LNK) {
      struct stat status;
      isFolder = ::fstatat(::dirfd(folder.get()), entry->d_name, &status, 0) == 0 && S_ISDIR(status.st_mode);
    }
    entries.push_back({WideFromBytes(name), AttributesOf(name, isFolder)});
  }
  // Taken before sorting, which might change errno. After a failure the entries read so far stay
  // in the list.
  const SystemError error = errno == 0 ? kSystemError_None : Result(-1, native);
  std::sort(entries.begin(), entries.end(), [](const FolderEntry& a, const FolderEntry& b) {
    const std::u16string left = Folded(a.name), right = Folded(b.name);
    // Names that differ only in case fall back to the exact text, so the order is fixed: "a", "B",
    // "b".
    return left != right ? left < right : a.name < b.name;
  });
  return error;
}

FolderLock::FolderLock(std::u16string_view path)
    : descriptor_(::open(NativePath(path).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
  if (descriptor_ < 0) return;
  // Only a lock held by others is worth waiting for; any other refusal, as from a file system
  // without locks, ends the wait at once. The outcome is not kept, so the caller goes on either
  // way.
  WaitForOthers(5000, [this] {
    const bool isHeld = ::flock(descriptor_, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
    return isHeld ? kSystemError_SharingViolation : kSystemError_None;
  });
}

FolderLock::~FolderLock() {
  if (descriptor_ < 0) return;
  ::flock(descriptor_, LOCK_UN);  // a program that the host is just starting has the descriptor too
  ::close(descriptor_);
}

}  // namespace zel::os
