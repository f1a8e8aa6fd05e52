// Points, sizes and rectangles as retouching records have them: comparing, converting, rounding and scaling.
#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

#include "ZelCore.h"
#include "base/numbers.h"

namespace zel {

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

// Both members of two sizes.
constexpr bool IsSameIntPair(const tagZelSize& a, const tagZelSize& b) {
  return a.width == b.width && a.height == b.height;
}
constexpr bool IsSameIntPair(const tagZelPoint& a, const tagZelPoint& b) { return a.x == b.x && a.y == b.y; }

// Width and height count as unsigned.
constexpr tagZelFRect ToFRect(const tagZelRect& rect) {
  return {static_cast<double>(rect.x), static_cast<double>(rect.y),
          static_cast<double>(static_cast<uint32_t>(rect.width)),
          static_cast<double>(static_cast<uint32_t>(rect.height))};
}

// Halves go away from zero.
inline tagZelPoint RoundFPoint(const tagZelFPoint& point) {
  return {ToInt(std::round(point.x)), ToInt(std::round(point.y))};
}

// --- for completeness; the engine does without ---
inline int64_t RoundToInt64(double value) { return ToInt<int64_t>(std::round(value)); }
inline int32_t ScaleRoundInt(int32_t value, double factor) { return ToInt(std::round(value * factor)); }
inline int64_t ScaleRoundUInt(uint32_t value, double factor) { return RoundToInt64(value * factor); }
constexpr double ScaleValue(double value, double factor) { return value * factor; }

// The area that a stamp of this side covers when its middle is at the point.
constexpr tagZelRect MakeCenteredSquareRect(const tagZelPoint& middle, uint32_t side) {
  const uint32_t half = side / 2;  // differences wrap as those of 32 bits do
  return {static_cast<int32_t>(static_cast<uint32_t>(middle.x) - half),
          static_cast<int32_t>(static_cast<uint32_t>(middle.y) - half), static_cast<int32_t>(side),
          static_cast<int32_t>(side)};
}
constexpr tagZelRect MakeSquareRectAroundPoint(const tagZelPoint& middle, int32_t radius) {
  return {middle.x - radius, middle.y - radius, 2 * radius + 1, 2 * radius + 1};
}

// To the nearest edge; negative outside.
inline double DistanceToRectEdges(const tagZelFRect& rect, const tagZelFPoint& point) {
  return std::min(std::min(point.x - rect.x, point.y - rect.y),
                  std::min(rect.x + rect.width - point.x, rect.y + rect.height - point.y));
}

}  // namespace zel
