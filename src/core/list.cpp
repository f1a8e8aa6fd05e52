#include "core/list.h"

#include <algorithm>

void CZelList::Insert(uint32_t index, zel::ZelRef<CZelObject> object) {
  if (object) items_.insert(items_.begin() + std::min(index, Count()), std::move(object));
}

void CZelList::RemoveAt(uint32_t index) {
  if (index >= items_.size()) return;
  const auto gone = std::move(items_[index]);  // released when the list is in order again
  items_.erase(items_.begin() + index);
}
