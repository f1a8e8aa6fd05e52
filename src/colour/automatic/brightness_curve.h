// Builds and finishes a curve of the automatic brightness (BVX) of finished pictures. Levels count on 8 bits.
#pragma once

#include <array>
#include <span>

#include "colour/curves/fixed_spline.h"

namespace zel {

using BvxToneCurve = HalfStepCurve;

// The rounding of this analysis: to the nearest, but a quotient below 1 is 0. A divisor of 0 counts as 1.
constexpr int32_t BvxDivide(int64_t n, int64_t d) {
  if (d == 0) return static_cast<int32_t>(n);
  return static_cast<int32_t>((n / d > 0 ? n + d / 2 : n - d / 2) / d);
}

// Where black and white of a picture lie, and where they shall go.
struct BvxLevels {
  int32_t black, white, blackTarget, whiteTarget;
};

// Straight lines through the levels, then the spline through the knots.
BvxToneCurve BuildBvxCurve(const BvxLevels& levels, std::span<const ZelCurvePoint32> knots);

// Weakens the whole curve until it passes none of the limits.
void LimitBvxCurve(std::span<const ZelCurvePoint32> limits, BvxToneCurve& curve);

}  // namespace zel
