// CZelList, objects in the order in which they came. A local list is also the usual way to keep what an operation makes
// on its way until it ends.
#pragma once

#include <vector>

#include "core/object.h"

// Holds one reference to each of its objects.
class CZelList : public CZelObject {
 public:
  CZelList() : CZelObject(kZelObjectType_List) {}

  uint32_t Count() const { return static_cast<uint32_t>(items_.size()); }
  // Borrowed; null behind the end.
  CZelObject* Item(uint32_t index) const { return index < items_.size() ? items_[index].get() : nullptr; }

  // Takes over the caller's reference: Append(MakeZel<...>()), or Append(ZelRef<...>::Retain(object)) to share it.
  // Null is left out.
  void Append(zel::ZelRef<CZelObject> object) { Insert(Count(), std::move(object)); }
  void Insert(uint32_t index, zel::ZelRef<CZelObject> object);
  void RemoveAt(uint32_t index);
  void Clear() { std::vector<zel::ZelRef<CZelObject>>().swap(items_); }

  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }

 private:
  std::vector<zel::ZelRef<CZelObject>> items_;
};

// Holds no references; whoever fills it knows that the objects live longer.
class CZelNoRetainList : public CZelObject {
 public:
  CZelNoRetainList() : CZelObject(kZelObjectType_List) {}

  uint32_t Count() const { return static_cast<uint32_t>(items_.size()); }
  CZelObject* Item(uint32_t index) const { return index < items_.size() ? items_[index] : nullptr; }
  void Append(CZelObject* object) {
    if (object) items_.push_back(object);
  }
  void Remove(const CZelObject* object) { std::erase(items_, object); }
  void Clear() { items_.clear(); }

  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }

 private:
  std::vector<CZelObject*> items_;
};
