// Folders and the names in them: make, remove, ask, list, move.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "os/file.h"

namespace zel::os {

// Bits of an entry's attributes, numbered as hosts know them from Windows.
enum FileAttribute : uint32_t {
  kFileAttribute_Hidden = 0x2,
  kFileAttribute_Directory = 0x10,
  kFileAttribute_Normal = 0x80,
  kFileAttribute_Unknown = 0xFFFFFFFF,
};

struct FolderEntry {
  std::u16string name;
  uint32_t attributes;
};

// Makes the last level only.
[[nodiscard]] SystemError CreateFolder(std::u16string_view path);
// Removes an empty folder.
[[nodiscard]] SystemError RemoveFolder(std::u16string_view path);
[[nodiscard]] SystemError DeleteFile(std::u16string_view path);
// Puts the file in the place of whatever file has the new name, in one step.
[[nodiscard]] SystemError MoveFileOver(std::u16string_view from, std::u16string_view to);

// From the root, without "." and "..": the same for every program, wherever that was started. It need not exist.
std::u16string AbsolutePath(std::u16string_view path);
// None when the path leads to a file or folder.
[[nodiscard]] SystemError Probe(std::u16string_view path);
// The attributes, or kFileAttribute_Unknown.
uint32_t GetAttributes(std::u16string_view path);
// Bytes that this user may still write into the folder (or into the nearest one above it that exists).
[[nodiscard]] SystemError GetFreeSpace(std::u16string_view path, uint64_t& bytes);

// Keeps out other programs, and threads, that lock the same folder; waits for them, but no longer than five seconds.
// Where the system has no locks, or the folder cannot be read, it does nothing.
class FolderLock {
 public:
  explicit FolderLock(std::u16string_view path);
  ~FolderLock();
  FolderLock(const FolderLock&) = delete;
  FolderLock& operator=(const FolderLock&) = delete;

 private:
  int descriptor_;
};

// The entries without "." and "..", in the order of their names with A-Z taken as a-z.
[[nodiscard]] SystemError ListFolder(std::u16string_view path, std::vector<FolderEntry>& entries);

}  // namespace zel::os
