// Points of doubles, as retouching records have them: comparing, converting and scaling.
#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

#include "ZelCore.h"

// 0 when both are 0.
inline double RelativeDifference(double a, double b) {
  const double larger = std::max(std::abs(a), std::abs(b));
  return larger == 0.0 ? 0.0 : std::abs(a - b) / larger;
}

inline bool IsNearlyEqual(double a, double b) {
  return RelativeDifference(a, b) <= std::numeric_limits<double>::epsilon();
}

inline bool IsSameFPoint(const tagZelFPoint& a, const tagZelFPoint& b) {
  return IsNearlyEqual(a.x, b.x) && IsNearlyEqual(a.y, b.y);
}

constexpr tagZelFPoint ToFPoint(const tagZelPoint& point) {
  return {static_cast<double>(point.x), static_cast<double>(point.y)};
}
