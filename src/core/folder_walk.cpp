#include "core/folder_walk.h"

#include <cstdio>

CZelDirectoryEnumerator::CZelDirectoryEnumerator(std::u16string_view folder, size_t limit)
    : folder_(folder), limit_(limit) {
  if (folder.size() >= limit) return;
  const auto error = zel::os::ListFolder(folder, entries_);
  if (error == zel::os::kSystemError_None) return;
  std::fprintf(stderr, entries_.empty() ? "FindFirstFileW Error %u\n" : "FindNextFile Error %u\n", error);
}

bool CZelDirectoryEnumerator::GetNextItem(zel::ZelRef<CZelDirectoryEnumeratedItem>& item) {
  item = nullptr;
  while (next_ < entries_.size()) {
    const auto& entry = entries_[next_++];
    const std::u16string path = zel::JoinPath(folder_, entry.name);
    if (path.size() >= limit_) continue;
    if (zel::os::Probe(path) != zel::os::kSystemError_None) continue;  // gone since it was listed
    item = zel::MakeZel<CZelDirectoryEnumeratedItem>(path, entry.attributes);
    return true;
  }
  return false;
}
