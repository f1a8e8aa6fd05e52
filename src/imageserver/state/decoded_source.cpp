#include "imageserver/state/decoded_source.h"

#include <list>
#include <mutex>

namespace zel {
namespace {

struct Entry {
  const DecodedSource* owner;
  uint32_t slot;
  std::vector<uint8_t> key;
  ZelRef<CZelImage> image;
};

struct Store {
  std::mutex mutex;
  std::list<Entry> entries;  // the one used last comes first
};
Store& TheStore() {
  // Never destroyed, since photos may outlive static objects. Not on the heap either: the first to come here may be a
  // destructor, which must not throw.
  alignas(Store) static std::byte memory[sizeof(Store)];
  static Store& store = *new (memory) Store;
  return store;
}

// Pictures are freed where `to` ends: it has to outlive the lock of the store.
template <class Condition>
void TakeOut(std::list<Entry>& from, std::list<Entry>& to, Condition isToGo) {
  for (auto entry = from.begin(); entry != from.end();) {
    const auto next = std::next(entry);
    if (isToGo(*entry)) to.splice(to.end(), from, entry);
    entry = next;
  }
}

}  // namespace

ZelRef<CZelImage> DecodedSource::Find(const std::vector<uint8_t>& key, uint32_t slot) const {
  Store& store = TheStore();
  const std::lock_guard guard(store.mutex);
  for (auto entry = store.entries.begin(); entry != store.entries.end(); ++entry)
    if (entry->owner == this && entry->slot == slot && entry->key == key) {
      store.entries.splice(store.entries.begin(), store.entries, entry);
      return entry->image;
    }
  return nullptr;
}

void DecodedSource::Keep(std::vector<uint8_t> key, const ZelRef<CZelImage>& image, uint32_t slot) const {
  if (image->GetMemorySize() > kLimit) return;
  std::list<Entry> dropped;  // before the guard: its pictures are freed after that
  Store& store = TheStore();
  const std::lock_guard guard(store.mutex);
  TakeOut(store.entries, dropped, [&](const Entry& entry) { return entry.owner == this && entry.slot == slot; });
  store.entries.push_front({this, slot, std::move(key), image});
  uint64_t bytes = 0;
  for (auto entry = store.entries.begin(); entry != store.entries.end(); ++entry) {
    bytes += entry->image->GetMemorySize();
    if (bytes <= kLimit) continue;
    // What follows was used longest ago.
    dropped.splice(dropped.end(), store.entries, entry, store.entries.end());
    break;
  }
}

void DecodedSource::Drop() const {
  std::list<Entry> dropped;  // before the guard: its pictures are freed after that
  Store& store = TheStore();
  const std::lock_guard guard(store.mutex);
  TakeOut(store.entries, dropped, [&](const Entry& entry) { return entry.owner == this; });
}

}  // namespace zel
