// The entries of one folder, one after the other, in the order of their names. It is for completeness; the engine does
// without.
#pragma once

#include <vector>

#include "core/path.h"
#include "os/folder.h"

// An entry that a walk found, with its full path.
class CZelDirectoryEnumeratedItem : public CZelPath {
 public:
  explicit CZelDirectoryEnumeratedItem(std::u16string_view path)
      : CZelDirectoryEnumeratedItem(path, zel::os::GetAttributes(path)) {}
  CZelDirectoryEnumeratedItem(std::u16string_view path, uint32_t attributes)
      : CZelPath(path), attributes_(attributes) {}

  // These read the attribute word as it is: with unknown attributes every one but IsFile answers true.
  bool IsDirectory() const { return attributes_ & 0x10; }
  bool IsFile() const { return !IsDirectory(); }
  bool IsHidden() const { return attributes_ & 0x2; }
  bool IsSystem() const { return attributes_ & 0x4; }
  bool IsTemporary() const { return attributes_ & 0x100; }

 private:
  uint32_t attributes_;
};

class CZelDirectoryEnumerator {
 public:
  // Entries whose path would reach `limit` units are left out; the scan for modules walks without a limit.
  explicit CZelDirectoryEnumerator(std::u16string_view folder, size_t limit = zel::kMaxPath);
  explicit CZelDirectoryEnumerator(const CZelPath& folder) : CZelDirectoryEnumerator(folder.view()) {}

  // False, with a null item, when there is none left.
  bool GetNextItem(zel::ZelRef<CZelDirectoryEnumeratedItem>& item);

 private:
  std::u16string folder_;
  size_t limit_;
  std::vector<zel::os::FolderEntry> entries_;
  size_t next_ = 0;
};
