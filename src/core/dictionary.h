// CZelDictionary, objects by number or by name. With a limit it is a small cache that drops its oldest entry.
#pragma once

#include "core/list.h"
#include "core/text.h"

class CZelKeyObject : public CZelObject {
 public:
  CZelKeyObject(uint64_t wantedKey, zel::ZelRef<CZelObject> object)
      : CZelObject(kZelObjectType_KeyObject), key(wantedKey), value(std::move(object)) {}
  const uint64_t key;
  const zel::ZelRef<CZelObject> value;
};

class CZelStringKeyObject : public CZelObject {
 public:
  CZelStringKeyObject(std::u16string_view wantedKey, zel::ZelRef<CZelObject> object)
      : CZelObject(kZelObjectType_StringKeyObject), key(wantedKey), value(std::move(object)) {}
  const std::u16string key;
  const zel::ZelRef<CZelObject> value;
};

// Not locked; entries keep the order in which they came, looking one up does not protect it.
class CZelDictionary : public CZelObject {
 public:
  static constexpr uint32_t kNoLimit = 0xFFFFFFFF;
  explicit CZelDictionary(uint32_t limit = kNoLimit) : CZelObject(kZelObjectType_Dictionary), limit_(limit) {}

  uint32_t Count() const { return entries_.Count(); }
  // Null when there is none.
  zel::ZelRef<CZelObject> FindByKey(uint64_t key) const;
  zel::ZelRef<CZelObject> FindByStringKey(std::u16string_view key) const;
  // The newest entry whose key begins so.
  zel::ZelRef<CZelObject> FindByStart(std::u16string_view start) const;
  // An entry that exists stays as it is. Null values are not kept.
  void SetForKey(uint64_t key, zel::ZelRef<CZelObject> value);
  void SetForStringKey(std::u16string_view key, zel::ZelRef<CZelObject> value);

 private:
  void TrimToLimit();

  const uint32_t limit_;
  CZelList entries_;
};
