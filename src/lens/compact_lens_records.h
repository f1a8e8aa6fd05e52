// The records in which the older compact cameras describe their lens: curves over the radius in pixels. The maker note
// fills them, radius_tables.h makes tables of them.
#pragma once

#include <cstddef>
#include <cstdint>

#include "core/property_types.h"

inline constexpr int32_t kZelCompactPoints = 20;  // that a curve has room for

// kZelPropertyCompactLensEntry
struct ZelCompactLensEntry {
  // Versions of the record in the maker note.
  enum Version : uint32_t { kPointsOnly = 0x8001, kShortWords, kLongWords, kMoreParameters, kTellsDiffraction };

  struct Points {
    int32_t radii[kZelCompactPoints], values[kZelCompactPoints];
  };
  // From kLongWords on a value tells how far the lens pulled its radius inwards; before, what it multiplied it by.
  struct Distortion {
    int32_t count;
    int32_t enlargement;  // in 1/1024
    int32_t valueDivisor, radiusDivisor;
    Points points;
  };
  struct Unread {
    int32_t valueDivisor, radiusDivisor;
    Points points;
  };
  struct Light {
    int32_t count, valueDivisor;
    Points points;
  };

  uint32_t modelId, version;
  Distortion always, whole;  // what the camera corrects in any case, and all of it
  int32_t unreadCount;       // of both curves; what they describe is not known
  Unread unread[2];
  Light light;
  uint32_t lastWords[2];
};
static_assert(sizeof(ZelCompactLensEntry) == 876 && offsetof(ZelCompactLensEntry, whole) == 184 &&
              offsetof(ZelCompactLensEntry, unread) == 364 && offsetof(ZelCompactLensEntry, light) == 700);

// kZelPropertyCompactDistortionCurve: what the camera corrects in any case. Values are the distorted radius as a part
// of the undistorted one.
struct ZelDistortionCurveData {
  int32_t count, valueDivisor, radiusDivisor;
  struct {
    int32_t radius, value;
  } points[kZelCompactPoints];
};
static_assert(sizeof(ZelDistortionCurveData) == 172);

namespace zel::prop {
inline constexpr auto CompactLensEntry = RecordProperty<ZelCompactLensEntry, kZelPropertyCompactLensEntry>();
inline constexpr auto CompactDistortionCurve =
    RecordProperty<ZelDistortionCurveData, kZelPropertyCompactDistortionCurve>();
}  // namespace zel::prop
