// The colour-matching module as the engine loads it: checks what comes in, and walks the pixels of a picture.
#include <algorithm>
#include <cstring>
#include <memory>
#include <mutex>
#include <unordered_set>
#include <vector>

#include "ZelCore.h"
#include "plugin_api/vcm.h"
#include "plugins/vcm/transform.h"

using namespace zel::vcm;

// What the handles are.
struct VcmProfile {
  ProfileBytes bytes;
};
struct VcmMapping {
  Link link;
};
struct VcmTransform {
  std::shared_ptr<const Transform> transform;
};

namespace {

constexpr uint32_t kDone = 0, kRefused = 1;

// The handles of each kind that were given out and not taken back; anything else is refused before it is touched.
std::mutex handleMutex;
template <class Handle>
std::unordered_set<const Handle*> handles;

// Inserts before it releases: if the set runs out of memory, the unique_ptr still owns the object
// and the caller's handle is not written.
template <class Handle>
uint32_t GiveOut(std::unique_ptr<Handle> made, Handle** handle) {
  const std::lock_guard lock(handleMutex);
  handles<Handle>.insert(made.get());
  *handle = made.release();
  return kDone;
}

// Compares the address alone and never looks behind it, so null or a stray pointer is not found.
template <class Handle>
bool IsKnown(const Handle* handle) {
  const std::lock_guard lock(handleMutex);
  return handles<Handle>.count(handle) != 0;
}

// The erase under the lock decides who deletes: of two calls with one handle, the second finds
// nothing and is refused, as null is. The delete waits until the lock is gone, so that freeing
// large tables holds up no other call.
template <class Handle>
uint32_t TakeBack(Handle* handle) {
  {
    const std::lock_guard lock(handleMutex);
    if (handles<Handle>.erase(handle) == 0) return kRefused;
  }
  delete handle;
  return kDone;
}

// No exception may cross the C interface, so whatever is thrown becomes a result code, with one of
// its own for a lack of memory.
template <class Work>
uint32_t Guarded(Work&& work) noexcept {
  try {
    return work();
  } catch (const std::bad_alloc&) {
    return kVcmNoMemory;
  } catch (...) {
    return kRefused;
  }
}

uint32_t MakeTransform(const std::vector<Link>& chain, VcmTransformHandle* transform) {
  auto found = Transform::Find(chain);
  if (!found) return kRefused;
  return GiveOut(std::make_unique<VcmTransform>(VcmTransform{std::move(found)}), transform);
}

// A step is at least one sample and a row at least one step, so Match finds one pixel or more in a
// row; it divides by the step and advances by that number.
bool IsUsable(const VcmPixmap& map) {
  const uint16_t bits = map.bits[0];
  return map.channels == 3 && (bits == 8 || bits == 16) && map.bits[1] == bits && map.bits[2] == bits &&
         map.samples[0] && map.samples[1] && map.samples[2] && map.step >= bits / 8 && map.rowBytes >= map.step;
}

template <class Sample>
void Match(const VcmPixmap& map, const Transform& transform) {
  constexpr uint32_t kBlock = 4096;
  uint16_t block[3][kBlock];
  // A row has as many whole pixels as fit: 100 bytes at a step of 3 make 33, and the last byte is
  // passed over.
  const uint32_t perRow = map.rowBytes / map.step;
  // 255 * 257 is 65535, so white stays white. The way back rounds to the nearest: 65535 gives 255
  // again, and 300 gives 1.
  const auto widen = [](Sample v) { return static_cast<uint16_t>(sizeof(Sample) == 1 ? v * 257 : v); };
  const auto narrow = [](uint16_t v) { return static_cast<Sample>(sizeof(Sample) == 1 ? (v + 128) / 257 : v); };

  for (uint32_t first = 0; first < map.pixels; first += perRow) {
    const uint32_t inRow = std::min(perRow, map.pixels - first);
    uint8_t* start[3];
    // Samples that lie side by side at even addresses are converted where they are. One odd
    // address sends the whole row through the block; this is asked again for each row because an
    // odd rowBytes shifts the next.
    bool direct = sizeof(Sample) == 2 && map.step == 2;
    for (int c = 0; c < 3; ++c) {
      start[c] = static_cast<uint8_t*>(map.samples[c]) + static_cast<size_t>(first / perRow) * map.rowBytes;
      direct = direct && reinterpret_cast<uintptr_t>(start[c]) % 2 == 0;
    }
    for (uint32_t x = 0; x < inRow; x += kBlock) {
      const uint32_t count = std::min(kBlock, inRow - x);
      if (direct) {
        const auto at = [&](int c) { return reinterpret_cast<uint16_t*>(start[c]) + x; };
        transform.Convert(at(0), at(1), at(2), static_cast<int32_t>(count));
        continue;
      }
      for (int c = 0; c < 3; ++c) {
        const uint8_t* from = start[c] + static_cast<size_t>(x) * map.step;
        for (uint32_t i = 0; i < count; ++i, from += map.step) {
          Sample sample;
          std::memcpy(&sample, from, sizeof sample);
          block[c][i] = widen(sample);
        }
      }
      transform.Convert(block[0], block[1], block[2], static_cast<int32_t>(count));
      // Writes back the bytes of the samples alone, so whatever else lies between two steps, such
      // as a fourth channel, is left as it was.
      for (int c = 0; c < 3; ++c) {
        uint8_t* to = start[c] + static_cast<size_t>(x) * map.step;
        for (uint32_t i = 0; i < count; ++i, to += map.step) {
          const Sample sample = narrow(block[c][i]);
          std::memcpy(to, &sample, sizeof sample);
        }
      }
    }
  }
}

}  // namespace

extern "C" {

ZEL_API uint32_t VCMInitialize(VcmInitRecord* record, uint32_t) { return record ? kDone : uint32_t{kVcmNullRecord}; }
ZEL_API uint32_t VCMTerminate(uint32_t) { return kDone; }

// The handle is set to null first, so a caller is left with no stale one after a failure.
ZEL_API uint32_t VCMOpenProfile(VcmOpenRecord* record, VcmProfileHandle* profile, uint32_t, uint32_t) {
  if (!profile) return kRefused;
  *profile = nullptr;
  return Guarded([&] {
    ProfileBytes bytes = record ? OpenProfile(record->profile) : nullptr;
    return bytes ? GiveOut(std::make_unique<VcmProfile>(VcmProfile{std::move(bytes)}), profile) : kRefused;
  });
}

ZEL_API uint32_t VCMCloseProfile(VcmProfileHandle profile, uint32_t) { return TakeBack(profile); }

ZEL_API uint32_t VCMGetMappingFromProfile(VcmProfileHandle profile, uint32_t use, uint32_t rendering,
                                          VcmMappingHandle* mapping, uint32_t) {
  if (!mapping) return kRefused;
  *mapping = nullptr;
  // No profile offers a simulation link of its own; the caller then goes through its colours.
  if (!IsKnown(profile) || (use != kVcmUse_Source && use != kVcmUse_Destination)) return kRefused;
  // The use is checked above but not kept: source and destination mappings of a profile are alike,
  // and the place in the chain decides the role.
  return Guarded([&] {
    return GiveOut(std::make_unique<VcmMapping>(VcmMapping{{profile->bytes, rendering}}), mapping);
  });
}

ZEL_API uint32_t VCMDisposeMapping(VcmMappingHandle mapping, uint32_t) { return TakeBack(mapping); }

ZEL_API uint32_t VCMCreateXform(const VcmMappingHandle* mappings, uint32_t count, VcmTransformHandle* transform,
                                uint64_t, uint64_t, uint32_t, uint32_t) {
  constexpr uint32_t kLongestChain = 4;
  if (!transform) return kRefused;
  *transform = nullptr;
  if (!mappings || count < 2 || count > kLongestChain) return kRefused;
  return Guarded([&] {
    std::vector<Link> chain;
    // A handle is looked up before it is read, and its link is copied, so the mappings may be
    // disposed of once this returns.
    for (uint32_t i = 0; i < count; ++i) {
      if (!IsKnown(mappings[i])) return kRefused;
      chain.push_back(mappings[i]->link);
    }
    return MakeTransform(chain, transform);
  });
}

ZEL_API uint32_t VCMCreateColorMatchingXform(const VcmOpenRecord* source, const VcmOpenRecord* destination, uint32_t,
                                             VcmTransformHandle* transform, uint64_t, uint32_t, uint32_t,
                                             uint16_t rendering, uint32_t) {
  if (!transform) return kRefused;
  *transform = nullptr;
  if (!source || !destination) return kRefused;
  return Guarded([&] {
    std::vector<Link> chain;
    for (const VcmOpenRecord* record : {source, destination}) {
      chain.push_back({OpenProfile(record->profile), rendering});
      // Stops here because the search for a kept transform compares profiles by content and would
      // read through a null one.
      if (!chain.back().profile) return kRefused;
    }
    return MakeTransform(chain, transform);
  });
}

ZEL_API uint32_t VCMEnableCache(VcmTransformHandle transform, uint32_t, uint32_t) {
  return IsKnown(transform) ? kDone : kRefused;
}
ZEL_API uint32_t VCMDisableCache(VcmTransformHandle transform, uint32_t) {
  return IsKnown(transform) ? kDone : kRefused;
}

ZEL_API uint32_t VCMMatchPixmap(VcmTransformHandle transform, const VcmPixmap* source, const VcmPixmap* destination,
                                uint64_t, uint64_t, uint32_t) {
  // Works in place only: both arguments must be the same record. The checks come before the
  // shortcut below, so a bad picture is refused even by a transform without steps.
  if (!IsKnown(transform) || !source || source != destination || !IsUsable(*source)) return kRefused;
  const Transform& colours = *transform->transform;
  if (colours.ChangesNothing()) return kDone;
  return Guarded([&] {
    source->bits[0] == 8 ? Match<uint8_t>(*source, colours) : Match<uint16_t>(*source, colours);
    return kDone;
  });
}

ZEL_API uint32_t VCMDisposeXform(VcmTransformHandle transform, uint32_t) { return TakeBack(transform); }

}  // extern "C"
