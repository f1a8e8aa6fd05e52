/*
 * Keeps objects under numbers and names in one list, searched from front to back for an exact key.
 * Both kinds of entries count towards the same limit. A new entry goes to the end, so the front
 * holds the oldest.
 */
#include "core/dictionary.h"

namespace {

template <class Entry, class Key>
zel::ZelRef<CZelObject> Find(const CZelList& entries, const Key& key) {
  for (const auto& item : entries) {
    // As filters by entry class, so a number never matches a name.
    if (const auto* entry = zel::As<Entry>(item.get()); entry && entry->key == key) return entry->value;
  }
  return nullptr;
}

}  // namespace

zel::ZelRef<CZelObject> CZelDictionary::FindByKey(uint64_t key) const { return Find<CZelKeyObject>(entries_, key); }

zel::ZelRef<CZelObject> CZelDictionary::FindByStringKey(std::u16string_view key) const {
  return Find<CZelStringKeyObject>(entries_, key);
}

zel::ZelRef<CZelObject> CZelDictionary::FindByStart(std::u16string_view start) const {
  // Counts down inside the condition, as an unsigned index cannot go below 0.
  for (uint32_t i = entries_.Count(); i-- > 0;) {
    if (const auto* entry = zel::As<CZelStringKeyObject>(entries_.Item(i)); entry && entry->key.starts_with(start))
      return entry->value;
  }
  return nullptr;
}

void CZelDictionary::SetForKey(uint64_t key, zel::ZelRef<CZelObject> value) {
  // Looked up before trimming, or setting a key that exists would cost the oldest entry.
  if (!value || FindByKey(key)) return;
  TrimToLimit();
  entries_.Append(zel::MakeZel<CZelKeyObject>(key, std::move(value)));
}

void CZelDictionary::SetForStringKey(std::u16string_view key, zel::ZelRef<CZelObject> value) {
  if (!value || FindByStringKey(key)) return;
  TrimToLimit();
  entries_.Append(zel::MakeZel<CZelStringKeyObject>(key, std::move(value)));
}

void CZelDictionary::TrimToLimit() {
  // Makes room for one: with a limit of 3 and 3 entries, one goes and the next append makes 3
  // again.
  if (limit_ != kNoLimit && entries_.Count() >= limit_) entries_.RemoveAt(0);
}
