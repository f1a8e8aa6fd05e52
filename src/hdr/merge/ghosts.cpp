/*
 * Judges whether a merged hue is foreign to the hues of the shots, and softens the mask of pixels
 * judged so. The mask must hold only 0 and 255, as the blur combines marks and means bit by bit.
 */
#include "hdr/merge/ghosts.h"

#include "base/vectorised.h"

namespace zel::hdr {
namespace {

// Upwards from start to end, through 0 where end is the smaller.
struct Arc {
  double start = 0, end = 0, width = 360;
};

// A pair with no hue between offers the way round through 0, a pair that encloses all offers the
// direct way. For 10, 20 and 350 the best is 350 to 20, 30 wide. Fewer than two hues leave the
// width at 360.
Arc FindHueArc(std::span<const double> hues) {
  Arc arc;
  const auto offer = [&arc](Arc other) {
    if (other.width < arc.width) arc = other;
  };
  for (size_t i = 0; i < hues.size(); ++i) {
    for (size_t j = i + 1; j < hues.size(); ++j) {
      const double low = std::min(hues[i], hues[j]), high = std::max(hues[i], hues[j]);
      const size_t between = std::ranges::count_if(hues, [&](double hue) { return low <= hue && hue <= high; });
      if (between == 2) offer({high, low, 360 - (high - low)});
      if (between == hues.size()) offer({low, high, high - low});
    }
  }
  return arc;
}

double AddHueDegrees(double hue, double offset) {
  const double sum = hue + offset;
  return sum < 0 ? sum + 360 : sum >= 360 ? sum - 360 : sum;
}

}  // namespace

bool IsHueOutsideArc(std::span<const double> hues, double hue) {
  const Arc arc = FindHueArc(hues);
  if (arc.width >= 180) return false;
  const double allowance = arc.width < 30 ? 30 : 20;
  const double start = AddHueDegrees(arc.start, -allowance), end = AddHueDegrees(arc.end, allowance);
  // Below 180 degrees plus twice the allowance, the ends cannot overtake each other, so start >
  // end only means that the arc passes through 0.
  return start > end ? end < hue && hue < start : hue < start || end < hue;
}

// At the top and on the left the window slides inside; at the other edges the last sample repeats.
ZEL_VECTORISED bool BlurGhostMaskRow(Plane<const uint8_t> mask, int32_t y, uint16_t* __restrict sums,
                                     uint8_t* __restrict out) {
  const int32_t width = mask.width(), top = std::max(y - 2, 0);
  const uint8_t* rows[5];
  for (int32_t i = 0; i < 5; ++i) rows[i] = mask.ClampedRow(top + i);
  uint16_t any = 0;
  for (int32_t x = 0; x < width; ++x)
    any |= sums[x] = static_cast<uint16_t>(rows[0][x] + rows[1][x] + rows[2][x] + rows[3][x] + rows[4][x]);
  if (any == 0) return false;

  const uint8_t* marks = mask[y];
  const auto atEdge = [&](int32_t x) {
    int32_t sum = 0;
    for (int32_t i = 0; i < 5; ++i) sum += sums[std::min(std::max(x - 2, 0) + i, width - 1)];
    // A mark of 255 absorbs every mean; a lone mark gives its neighbours 255 / 25, or 10.
    out[x] = static_cast<uint8_t>(marks[x] | sum / 25);
  };
  for (int32_t x = 0; x < std::min(2, width); ++x) atEdge(x);
  for (int32_t x = 2; x < width - 2; ++x)
    out[x] = static_cast<uint8_t>(marks[x] | (sums[x - 2] + sums[x - 1] + sums[x] + sums[x + 1] + sums[x + 2]) / 25);
  for (int32_t x = std::max(2, width - 2); x < width; ++x) atEdge(x);
  return true;
}

}  // namespace zel::hdr
