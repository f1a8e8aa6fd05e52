// How recipes store what a preset (Lookset) consists of: one block for each Lookset, and the level record of the preset
// in use. Stored records can be shorter than these; what is missing is 0 (ReadRecord).
#pragma once

#include <cstddef>
#include <cstring>
#include <type_traits>
#include <vector>

#include "property/property_container.h"

struct ZelPresetLevels {
  double bitDepth, level1, white, middle, level4, level5;
};

struct ZelPresetBlock {
  uint32_t lookset;
  uint32_t userCurveMode;     // 0x20200
  uint32_t filterEffect;      // 0x20306
  uint32_t toningEffect;      // 0x20307
  double contrast;            // 0x20303
  double color1;              // 0x20304
  double color2;              // 0x20305
  double sharpnessStrength;   // 0x20308
  double sharpnessFineness;   // 0x20309
  double sharpnessThreshold;  // 0x2030A
  double sharpness;           // 0x20311
  double shadow;              // 0x2030B
  double highlight;           // 0x2030C
  ZelPresetLevels levels;
};
static_assert(sizeof(ZelPresetBlock) == 136 && offsetof(ZelPresetBlock, contrast) == 16 &&
              offsetof(ZelPresetBlock, sharpness) == 64 && offsetof(ZelPresetBlock, levels) == 88);

struct ZelLevelRecord {
  struct Point {
    double x, y;
  };
  ZelPresetLevels levels;
  double pointCount;
  Point points[16];
};
static_assert(sizeof(ZelLevelRecord) == 312 && offsetof(ZelLevelRecord, points) == 56);

inline constexpr ZelPresetLevels kZelDefaultPresetLevels{14.0, 0.0, 16383.0, 1200.0, 0.0, 16383.0};

// A preset setting that was written before the file was read, for one Lookset.
struct ZelEarlyPresetValue {
  int32_t lookset;
  ZelPropertyID id;
  std::vector<uint8_t> bytes;
};

namespace zel {

// A stored record as a T: what lies behind its end keeps the value of `record`. False without a value.
template <class T>
bool ReadRecord(ICZelPropertyContainer& settings, ZelPropertyID id, T* record) {
  static_assert(std::is_trivially_copyable_v<T>);
  uint32_t type = 0, size = 0;
  if (settings.GetPropertySize(id, 0, &type, &size) != kZelError_None || size == 0) return false;
  std::vector<uint8_t> bytes(size);
  if (settings.GetPropertyData(id, 0, size, bytes.data()) != kZelError_None) return false;
  std::memcpy(static_cast<void*>(record), bytes.data(), std::min<size_t>(size, sizeof(T)));
  return true;
}

// Changes a stored record: it has its full length afterwards, and its state words stay.
template <class T>
ZelError WriteRecord(CZelPropertyContainer& settings, ZelPropertyID id, const T& record) {
  static_assert(std::is_trivially_copyable_v<T>);
  return settings.SetPropertyValue(id, {}, sizeof record, &record);
}

}  // namespace zel
