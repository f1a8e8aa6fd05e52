/*
 * Unpacks a record of 65 words into the masks, edges and gains for moving colours by region. Three
 * flags come first, then six range words for each of three regions, then eight shape words for
 * each, and last ten words each for the blue and the red rule.
 */
#include "proc/raw/recipe/region_colours.h"

namespace zel {
namespace {

// All bits or none, so an AND with it keeps a value or clears it.
constexpr int32_t Mask(bool set) { return set ? -1 : 0; }

}  // namespace

RegionColours::Angle::Angle(int32_t word) {
  constexpr Gain kGains[8] = {{3, 6}, {1, 4}, {3, 5}, {1, 3}, {3, 4}, {9, 5}, {1, 1}, {1, 0}};
  // Bit 5 counts in both fields. Word 40 gives quadrant 1 and angle 40, hence both flips, alongY 8
  // and alongX 24; the two always add up to 32.
  const int32_t quadrant = word >> 5 & 3, angle = word & 63;
  flipX = quadrant <= 1 ? -1 : 0;
  flipY = quadrant == 1 || quadrant == 2 ? -1 : 0;
  alongY = std::abs(32 - angle);
  alongX = angle < 32 ? angle : 64 - angle;
  gain = kGains[word >> 8 & 7];
}

RegionColours::Region::Region(const int32_t* range, const int32_t* shape, bool byWeighted)
    : byWeighted(Mask(byWeighted)),
      eitherAngle(Mask((shape[0] & 0x80) != 0)),
      rangeOn(Mask(range[1] != 0)),
      rangeBase(range[0] & 0x7FF),
      slopeBelow(range[2]),
      slopeAbove(range[3]),
      baseAbove(range[4]),
      pivot(std::clamp(range[5], -65536, 65536)),
      first(shape[0]),
      second(shape[1]),
      outerEdge(2 * (shape[3] & 0x7FF)),
      darkEdge(shape[5] & 0x7FF),
      brightEdge(shape[6] & 0x7FF) {
  constexpr Gain kGains[8] = {{3, 2}, {1, 0}, {5, 2}, {3, 1}, {2, 0}, {3, 0}, {9, 1}, {8, 0}};
  const auto shifted = [](int32_t code) -> Gain {
    // Code 4 is neutral: 6 gives {4, 0} and 1 gives {1, 3}. Clamping first keeps the subtraction
    // from overflowing.
    const int32_t left = std::clamp(code, -100, 100) - 4;
    return left >= 0 ? Gain{1 << std::min(left, 15), 0} : Gain{1, std::min(-left, 15)};
  };
  inner = kGains[shape[2] >> 11 & 7];
  outer = kGains[shape[3] >> 11 & 7];
  dark = {1 << (shape[5] >> 11 & 3), 0};
  bright = {1 << (shape[6] >> 11 & 3), 0};
  chromaScale = shifted(shape[4]);
  luminanceScale = shifted(shape[7]);
}

RegionColours::Rule::Rule(const int32_t* words) : chained(words[0] & 1), anywhere((words[0] & 2) == 0) {
  for (int i = 0; i < 3; ++i) {
    // A word of 0 means on. Any other value also zeroes the scale and cross of this entry.
    on[i] = words[1 + i] == 0;
    scale[i] = on[i] * words[4 + i];
    cross[i] = on[i] * words[7 + i];
  }
}

RegionColours::RegionColours(const int32_t record[65])
    : regions_{{record + 3, record + 21, record[0] == 1},
               {record + 9, record + 29, record[1] == 1},
               {record + 15, record + 37, record[2] == 1}},
      blue_(record + 45),
      red_(record + 55) {}

}  // namespace zel
