// Straight lines between integers, in 4096ths, for the curves of presets and of the automatic brightness.
#pragma once

#include <cstdint>
#include <span>

#include "colour/integer_division.h"
#include "colour/white_balance/white_balance_levels.h"

namespace zel {

// The weighted mean; a value that has all the weight comes back as it is, however large.
inline int32_t BlendFixed4096(int32_t a, int32_t b, int32_t weightA, int32_t weightB) {
  if ((weightA == 0) != (weightB == 0)) return weightA == 0 ? b : a;
  return ZelBlendByWeights(a, b, weightA, weightB);
}

// `percent` of a, the rest of b.
inline int32_t BlendByPercent(int32_t a, int32_t b, int32_t percent) {
  return BlendFixed4096(a, b, percent, 100 - percent);
}

// `below` under the lower level, `above` from the upper one on.
inline int32_t InterpolateByLevel(int32_t level, int32_t lower, int32_t upper, int32_t below, int32_t above) {
  if (level < lower) return below;
  return level >= upper ? above : BlendFixed4096(below, above, upper - level, level - lower);
}

// The same over five levels, in steps of a percent.
inline int32_t InterpolateTableByLevel(std::span<const uint16_t, 5> levels, std::span<const uint16_t, 5> values,
                                       int32_t level) {
  size_t above = 0;
  while (above < levels.size() && level >= levels[above]) ++above;
  if (above == 0) return values.front();
  if (above == levels.size()) return values.back();
  const int64_t percent = DivideRounded((level - levels[above - 1]) * 100, levels[above] - levels[above - 1]);
  return BlendByPercent(values[above], values[above - 1], Narrow(percent));
}

}  // namespace zel
