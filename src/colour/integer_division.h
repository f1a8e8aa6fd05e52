// Fixed-point helpers of the white-balance and curve arithmetic: 64 bits inside, saturated at the end.
#pragma once

#include <cstdint>

namespace zel {

constexpr int32_t Narrow(int64_t value) {
  return static_cast<int32_t>(value > INT32_MAX ? INT32_MAX : value < INT32_MIN ? INT32_MIN : value);
}

constexpr int64_t NonZero(int64_t value, int64_t instead) { return value == 0 ? instead : value; }

// Rounds half away from zero.
constexpr int64_t DivideRounded(int64_t a, int64_t b) {
  const int64_t half = (b < 0 ? -b : b) / 2;
  return (a < 0 ? a - half : a + half) / b;
}

}  // namespace zel
