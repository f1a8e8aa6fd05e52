// Tables that say what a strength from 0 to 20 means.
#pragma once

#include <algorithm>
#include <cmath>

namespace zel {

// Between two entries in proportion; beyond the ends the first or last one.
inline double BetweenLevels(const double (&table)[21], double strength) {
  const double s = std::clamp(strength, 0.0, 20.0), low = std::floor(s), high = std::ceil(s);
  const double from = table[static_cast<int>(low)], to = table[static_cast<int>(high)];
  return low == high ? from : (s - low) * to + (high - s) * from;
}

}  // namespace zel
