// The natural cubic spline in integers, for the curves of the automatic brightness: the same entries on every
// processor. The one in doubles is base/spline.h.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

#include "colour/curves/curve_tables.h"

namespace zel {

// Index and value on twice the scale of 8 bits, and on beyond white, which is 510.
using HalfStepCurve = std::array<int32_t, 577>;

template <class Curve>
constexpr Curve IdentityCurve() {
  Curve curve{};
  for (size_t i = 0; i < curve.size(); ++i) curve[i] = static_cast<int32_t>(i);
  return curve;
}

// Through two or more points of rising x, whose coordinates are multiplied by `scale`. No entry is negative; beyond the
// last point the last piece goes on.
void SampleFixedSpline(std::span<const ZelCurvePoint32> points, int32_t scale, std::span<int32_t> curve);

// Through 2 to 20 points on 8 bits, up to the first at 256 or more. The identity when they do not rise.
HalfStepCurve BuildSplineCurve577(std::span<const ZelCurvePoint32> points);

// Raises entries to the one before them; true when none had to be.
bool MakeCurveMonotone(std::span<int32_t> curve);

// Leaves `share` 512ths of what the curve does.
void WeakenCurve(std::span<int32_t> curve, int64_t share);

}  // namespace zel
