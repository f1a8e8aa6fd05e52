// Luma and colour differences with whole numbers, as the develop steps use them: luma 0 to 65535, blue and red
// difference around 0. The way back does not hit every colour exactly.
#pragma once

#include <algorithm>
#include <array>

#include "base/luminance.h"
#include "base/numbers.h"

namespace zel {

// The blue and the red difference, and the way back, in parts of 4096: steps round in ways of their own.
template <class Int>
constexpr std::array<Int, 2> DifferencesTimes4096(Int red, Int green, Int blue) {
  return {2048 * blue - 1356 * green - 691 * red, 2048 * red - 1714 * green - 333 * blue};
}
template <class Int>
constexpr std::array<Int, 3> ColoursTimes4096(Int y, Int u, Int v) {
  return {2 * (2871 * v + 2048 * y - u), 4098 * y - 2925 * v - 1412 * u, 4095 * y + 7254 * u};
}

struct LumaChroma {
  int32_t y, u, v;
};

constexpr int32_t LumaOf(int32_t r, int32_t g, int32_t b) {
  return std::min(LuminanceRounded<int32_t>(r, g, b), 65535);
}

constexpr LumaChroma ToLumaChroma(int32_t r, int32_t g, int32_t b) {
  const auto limited = [](int32_t v) { return v < -32768 ? -32768 : v > 32767 ? 32767 : v; };
  return {LumaOf(r, g, b), limited((2048 * (b + 1) - 1357 * g - 691 * r) >> 12),
          limited((2048 * (r + 1) - 1715 * g - 334 * b) >> 12)};
}

struct Rgb16 {
  uint16_t r, g, b;
};
constexpr Rgb16 FromLumaChroma(int32_t y, int32_t u, int32_t v) {
  const auto [r, g, b] = ColoursTimes4096(y, u, v);
  return {Clamp16((r + 2048) / 4096), Clamp16((g + 2048) / 4096), Clamp16((b + 2048) / 4096)};
}

}  // namespace zel
