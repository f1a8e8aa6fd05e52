// Conversions and limits that never wrap: not-a-number gives 0, everything else the nearest value that fits.
#pragma once

#include <algorithm>
#include <cmath>
#include <concepts>
#include <cstdint>
#include <limits>

namespace zel {

// Truncates towards zero, saturating.
template <std::integral Int = int32_t>
constexpr Int ToInt(double value) {
  if (!(value == value)) return 0;
  // The upper limit as a double may be one above the largest value, so equality already saturates.
  if (value >= static_cast<double>(std::numeric_limits<Int>::max())) return std::numeric_limits<Int>::max();
  if (value <= static_cast<double>(std::numeric_limits<Int>::min())) return std::numeric_limits<Int>::min();
  return static_cast<Int>(value);
}

template <std::integral Int = int32_t>
Int RoundToInt(double value) {
  return ToInt<Int>(std::floor(value + 0.5));
}

// The sides of a rectangle as whole numbers.
constexpr void TruncateRectDoubles(double (&values)[4]) {
  for (double& value : values) value = ToInt(value);
}

constexpr uint16_t Clamp16(int32_t value) {
  return static_cast<uint16_t>(value < 0 ? 0 : value > 65535 ? 65535 : value);
}
constexpr uint8_t Clamp8(int32_t value) { return static_cast<uint8_t>(value < 0 ? 0 : value > 255 ? 255 : value); }

// A product that stays at the limit of 64 bits, for sizes that are compared before anything is allocated.
constexpr uint64_t SaturatingProduct(uint64_t a, uint64_t b) {
  uint64_t result = 0;
  return __builtin_mul_overflow(a, b, &result) ? UINT64_MAX : result;
}

// The other number when one is 0.
constexpr int32_t GreatestCommonDivisor(int32_t a, int32_t b) {
  while (b != 0) {
    const int64_t rest = int64_t{a} % b;
    a = b;
    b = static_cast<int32_t>(rest);
  }
  return a;
}

// 0 when one of them is 0 or the result does not fit.
constexpr uint32_t LeastCommonMultiple(uint32_t a, uint32_t b) {
  uint64_t x = a, y = b;
  while (y != 0) {
    const uint64_t rest = x % y;
    x = y;
    y = rest;
  }
  const uint64_t multiple = x == 0 ? 0 : a / x * b;
  return multiple <= UINT32_MAX ? static_cast<uint32_t>(multiple) : 0;
}

}  // namespace zel
