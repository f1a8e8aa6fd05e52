// How far a lens moves a point towards or away from its centre, read from the distortion table of a picture (see
// coefficients.h).
#pragma once

#include <cstdint>

#include "ZelCore.h"

namespace zel {

inline constexpr double kLensRadius = 21.635;  // mm from the centre to the corner of a 36 x 24 mm picture
inline constexpr double kLensSteps = 4095;     // the same in steps of the tables
inline constexpr int32_t kForwardEntries = 14000;
inline constexpr int32_t kInverseEntries = 12288;

constexpr double PitchInMillimetres(double nanometres) { return nanometres / 1000 / 1000; }
constexpr double LensSteps(double millimetres) { return millimetres / kLensRadius * kLensSteps; }

// table[x] between whole entries; the entries from 0 to `last` count.
template <class T>
double EntryAt(const T* table, double x, int32_t last) {
  if (x >= last) return table[last];
  if (!(x >= 1)) return table[0];
  const auto i = static_cast<int32_t>(x);
  const double f = x - i;
  return table[i] * (1 - f) + table[i + 1] * f;
}

// What an undistorted radius is multiplied by; `amount` is a fraction.
inline double ForwardScale(const int32_t* table, double steps, double amount) {
  return 1 + EntryAt(table, steps, kForwardEntries - 1) / 1e6 * amount;
}
// The undistorted radius that belongs to a distorted one, both in steps.
inline double UndistortedSteps(const int32_t* table, double steps, int32_t entries = kInverseEntries) {
  return EntryAt(table + kForwardEntries, steps, entries - 1) / 100000;
}

// Moves a point, given in pixels from the optical centre; `amount` is in percent. Without a table it stays.
tagZelFPoint MapPointThroughDistortion(const tagZelFPoint& point, double amount, double millimetresPerPixel,
                                       const int32_t* table);

}  // namespace zel
