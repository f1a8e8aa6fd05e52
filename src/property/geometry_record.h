// The committed trimming rectangle together with the geometry it was drawn on, as recipes store it. A later turn of the
// picture carries the rectangle over from here.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "ZelCore.h"
#include "core/property_types.h"

struct ZelGeometryParam {
  uint32_t valid;          // 1 once a rectangle was committed
  tagZelSize rotatedSize;  // of the picture the rectangle lies in
  tagZelRect rect;
  uint32_t orientation;  // the shape of the trimming counts in it too, also without a rectangle
  double fineAngle;      // see ZelIsAngleSet
  tagZelSize baseSize;   // of the main image area
  double distortionAmount;
  uint32_t distortionMode;
  uint32_t pendingTurn;  // a quarter turn that was asked for and still has to be applied
  double focalLengthFraction;
};
static_assert(sizeof(ZelGeometryParam) == 72 && offsetof(ZelGeometryParam, rect) == 12 &&
              offsetof(ZelGeometryParam, orientation) == 28 && offsetof(ZelGeometryParam, fineAngle) == 32 &&
              offsetof(ZelGeometryParam, baseSize) == 40 && offsetof(ZelGeometryParam, distortionAmount) == 48 &&
              offsetof(ZelGeometryParam, distortionMode) == 56 &&
              offsetof(ZelGeometryParam, focalLengthFraction) == 64);

using ZelAspectRatio = std::array<double, 2>;  // of the trimming: width, height

namespace zel::prop {
inline constexpr auto GeometryRecord = RecordProperty<ZelGeometryParam, kZelPropertyGeometryRecord>();
inline constexpr auto AspectRatio = RecordProperty<ZelAspectRatio, kZelPropertyAspectRatio>();
}  // namespace zel::prop

constexpr double ZelGetUnsetAngle() { return 9999.0; }
constexpr bool ZelIsAngleSet(double angle) { return angle <= 999.0; }

// Nothing committed, nothing known.
constexpr void ZelInitGeometryParam(ZelGeometryParam* record) {
  *record = {0, {0, 0}, {0, 0, 0, 0}, zel::kNoValue, ZelGetUnsetAngle(), {0, 0}, -1.0, zel::kNoValue, 0, -1.0};
}
