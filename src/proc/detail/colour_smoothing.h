// What the filters against colour noise of developed and of RAW pictures have in common.
#pragma once

#include <array>
#include <cstdint>

namespace zel {

// Steps of up to `radius` to a neighbour, in an order without a pattern: always the same one, so that results can be
// repeated. The first one stands at the end again, because each pixel takes two.
inline constexpr uint32_t kRandomSteps = 8192;
inline std::array<int8_t, kRandomSteps + 1> MakeRandomSteps(int32_t radius) {
  std::array<int8_t, kRandomSteps + 1> steps;
  uint32_t x = 1;
  for (uint32_t i = 0; i < kRandomSteps; ++i) {
    x = 214013 * x + 2531011;
    const auto value = static_cast<int32_t>((x >> 16 & 0x7FFF) % 1024);
    steps[i] = static_cast<int8_t>(value % (2 * radius + 1) - radius);
  }
  steps[kRandomSteps] = steps[0];
  return steps;
}

// The colour that a pixel takes from a neighbour: less of it where their brightness differs by `beyond` too much.
constexpr int32_t TakeColour(int32_t own, int32_t other, int32_t beyond) {
  constexpr int32_t kRamp = 8;
  const int32_t kept = beyond < 0 ? 0 : beyond > kRamp ? kRamp : beyond;
  return ((kRamp - kept) * other + kept * own) / kRamp;
}

// The low pass over at(-3) to at(3).
inline int32_t SmoothSeven(auto at) {
  return (3 * (at(-3) + at(3)) + 8 * (at(-2) + at(2)) + 13 * (at(-1) + at(1)) + 16 * at(0)) / 64;
}

}  // namespace zel
