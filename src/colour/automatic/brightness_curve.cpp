/*
 * Builds a tone curve by stretching a picture's black and white to their targets and sending the
 * result through a spline, then weakens it where limits are passed; positions count half levels,
 * so 255 is 510.
 */
#include "colour/automatic/brightness_curve.h"

namespace zel {

BvxToneCurve BuildBvxCurve(const BvxLevels& levels, std::span<const ZelCurvePoint32> knots) {
  constexpr int32_t kWhite = 510;
  const int32_t black = 2 * levels.black, white = 2 * levels.white;
  const int32_t blackTarget = 2 * levels.blackTarget, whiteTarget = 2 * levels.whiteTarget;
  const auto stretched = [&](int32_t i) {
    if (i < black) return BvxDivide(blackTarget * i, black);
    // White at the very end leaves no third segment, so this line serves the rest.
    if (i <= white || white >= kWhite)
      return blackTarget + BvxDivide((whiteTarget - blackTarget) * (i - black), white - black);
    return whiteTarget + BvxDivide((kWhite - whiteTarget) * (i - white), kWhite - white);
  };
  const BvxToneCurve spline = BuildSplineCurve577(knots);
  BvxToneCurve curve;
  for (size_t i = 0; i < curve.size(); ++i) {
    const int32_t place = stretched(static_cast<int32_t>(i));
    curve[i] = place < 0 ? 0 : spline[std::min(static_cast<size_t>(place), spline.size() - 1)];
  }
  return curve;
}

void LimitBvxCurve(std::span<const ZelCurvePoint32> limits, BvxToneCurve& curve) {
  int32_t share = 512;
  for (const auto& [x, limit] : limits) {
    const int32_t reached = curve[2 * static_cast<size_t>(x)] / 2;
    // With x = 100, limit 120 and 140 reached, 20 of 40 may stay: a share of 256 in 512. The
    // smallest share applies to the whole curve.
    if (reached > limit) share = std::min(share, (limit - x) * 512 / (reached == x ? 1 : reached - x));
  }
  WeakenCurve(curve, share);
}

}  // namespace zel
