// One object that is costly to make (a table, a profile), kept together with the bytes of every setting it was made
// from. A changed key drops it. Kept objects never change, so runs and pictures share them.
#pragma once

#include <cstring>
#include <optional>
#include <span>
#include <vector>

#include "core/blob.h"

class CZelProcessCacheData {
 public:
  template <class T = CZelObject>
  T* object() const {
    return zel::As<T>(value_.get());
  }
  // The value's bytes; empty when there is no table in the slot.
  zel::ByteView table() const {
    const auto* data = object<CZelData>();
    return data ? data->view() : zel::ByteView();
  }
  bool empty() const { return !value_; }
  void SetObject(zel::ZelRef<CZelObject> object) { value_ = std::move(object); }
  void Clear() {
    value_ = nullptr;
    key_.reset();
  }

  // The same key leaves the object where it is, any other drops it.
  void SetKey(const void* key, size_t size) {
    if (key_ && key_->size() == size && std::memcmp(key_->data(), key, size) == 0) return;
    value_ = nullptr;
    const auto* bytes = static_cast<const uint8_t*>(key);
    key_.emplace(bytes, bytes + size);
  }
  template <class T>
  void SetKey(const T& record) {
    SetKey(&record, sizeof record);
  }
  const std::optional<std::vector<uint8_t>>& key() const { return key_; }

  // Takes an object over when it was made from the same settings and this slot is empty.
  void TakeIfSameKey(const CZelProcessCacheData& source) {
    if (!source.empty() && empty() && key_ && key_ == source.key_) value_ = source.value_;
  }

 private:
  zel::ZelRef<CZelObject> value_;
  std::optional<std::vector<uint8_t>> key_;
};
