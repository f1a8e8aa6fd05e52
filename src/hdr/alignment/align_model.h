// The words that the stages of the alignment share: regions, matches and models.
#pragma once

#include <array>
#include <bitset>

#include "base/geometry.h"

namespace zel::hdr {

// The reference is the darkest shot; the one of middle exposure may have moved further from it than another.
enum class AlignRole { Reference, Middle, Other };

// The whole picture, then its corners: top left, top right, bottom left, bottom right.
inline constexpr int kRegionCount = 5, kWholeRegion = 0;
using Regions = std::bitset<kRegionCount>;

// Where a place of the reference was found in another frame; both count from the centre of their picture.
struct ZelAlignMatch {
  Regions regions;      // whose models it helps to make; none when the place was not found
  Regions cellRegions;  // whose models are judged by it, right or wrong
  Point from, to;
};

// A projective map from the reference to another frame, between coordinates that count from the centres.
struct ZelAlignModel {
  bool valid = false;                                  // false too for a frame that has not moved
  std::array<double, 9> h{0, 0, 0, 0, 0, 0, 0, 0, 1};  // row by row

  tagZelFPoint Map(double x, double y) const {
    const double depth = h[6] * x + h[7] * y + h[8];
    return {(h[0] * x + h[1] * y + h[2]) / depth, (h[3] * x + h[4] * y + h[5]) / depth};
  }
};

}  // namespace zel::hdr
