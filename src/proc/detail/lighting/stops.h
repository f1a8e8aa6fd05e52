// Light in stops, on which the eye judges dark and bright, and the arithmetic that the steps for lighting share. All of
// it runs in vectors and gives the same bits on every processor.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

#include "run/property_server.h"

namespace zel {

// The logarithm to the base 2 of a value above 0, within 0.0002.
inline float Stops(float light) {
  const auto bits = std::bit_cast<int32_t>(light);
  const float m = std::bit_cast<float>((bits & 0x007FFFFF) | 0x3F800000) - 1;
  const float rest = m * (1.4380676f + m * (-0.6746663f + m * (0.3179701f + m * -0.0813714f)));
  return static_cast<float>((bits >> 23) - 127) + rest;
}

// 0 up to `from`, 1 from `to` on, and no kink on the way. `to` may be the lower one.
template <class Real>
constexpr Real Ramp(Real value, Real from, Real to) {
  const Real way = std::clamp((value - from) * (1 / (to - from)), Real{0}, Real{1});
  return way * way * (3 - 2 * way);
}

// How far a coarser picture may stand in for a finer one, by the square of their difference in units of what counts as
// texture: nearly 1 below that, soon 0 above it, where the difference is an edge.
inline float Likeness(float squaredDifference) { return 1 / (1 + squaredDifference * squaredDifference); }

// The most light that the sensor records in green, on 14 bits.
inline double SensorLevel(CZelPropertyServer& run) {
  const int32_t level = run.GetOr(prop::RunSensorLevel, 0);
  return level > 0 ? std::min(level, 16383) : 16383;
}

}  // namespace zel
