// Colours as luma and two differences, as the tables of the Looksets hold them, and the grids of 10 points in which
// the curves of a camera become a table.
#pragma once

#include <array>
#include <cstdint>

#include "platform/profiledata/colour_table.h"

namespace zel {

struct YuvColour {
  double y, u, v;
};

// u is what blue lies above the luma and v what red does, each brought to the luma's range.
struct YuvCoding {
  double redOfV, greenOfU, greenOfV, blueOfU;

  RgbColour ToRgb(YuvColour c) const {
    return {c.y + redOfV * c.v, c.y - greenOfU * c.u - greenOfV * c.v, c.y + blueOfU * c.u};
  }
  YuvColour FromRgb(RgbColour c) const {
    const double ofRed = greenOfV / redOfV, ofBlue = greenOfU / blueOfU;
    const double y = (c.green + ofRed * c.red + ofBlue * c.blue) / (1 + ofRed + ofBlue);
    return {y, (c.blue - y) / blueOfU, (c.red - y) / redOfV};
  }
};
inline constexpr YuvCoding kLooksetYuv{1.40234375, 0.34375, 0.71484375, 1.7734375};
inline constexpr YuvCoding kBt709Yuv{1.5748, 0.18732427293, 0.46812427293, 1.8556};
inline constexpr YuvCoding kBt2020Yuv{1.4746, 0.16455312684, 0.57135312684, 1.8814};

// Nodes at the levels 0, 32 ... 288 of each axis, red varying slowest; white is 256.
inline constexpr size_t kGrid10Nodes = 1000;
inline constexpr int32_t kGrid10Top = 288;

constexpr RgbColour Grid10Levels(size_t node) {
  return {32.0 * static_cast<int>(node / 100), 32.0 * static_cast<int>(node / 10 % 10),
          32.0 * static_cast<int>(node % 10)};
}

// Planes of red, green and blue from 0 to 288: what a profile of the kind Grid10 holds.
struct PresetTable10 {
  std::array<int32_t, 3 * kGrid10Nodes> planes;

  void Set(size_t node, YuvColour colour) {
    const auto [red, green, blue] = kLooksetYuv.ToRgb(colour);
    for (size_t plane = 0; const double value : {red, green, blue})
      planes[plane++ * kGrid10Nodes + node] = static_cast<int32_t>(std::clamp<double>(value, 0, kGrid10Top) + 0.5);
  }
  ColourTable AsChange() const { return ColourTable::OfPlanes(10, planes.data()); }
};

}  // namespace zel
