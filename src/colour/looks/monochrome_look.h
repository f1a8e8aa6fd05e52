// How colours become light and dark in the monochrome preset, and the tints that it can have.
#pragma once

#include <cstdint>

namespace zel {

// By kZelPropertyMonochromeFilter: none, yellow, orange, red, green. In 1/16384.
struct MonochromeWeights {
  int32_t red, green, blue;
};
inline constexpr MonochromeWeights kMonochromeFilters[] = {
    {4896, 9616, 1872}, {6248, 10073, 64}, {8798, 7523, 64}, {16256, 64, 64}, {64, 16256, 64}};

// By kZelPropertyMonochromeToning: colour differences and offsets on 16 bits.
struct MonochromeToning {
  int32_t u, v, blue, green, red;
};
inline constexpr MonochromeToning kMonochromeTonings[] = {{0, 0, 0, 0, 0},
                                                          {-1613, 1152, 0, 736, 1344},
                                                          {3098, -1664, 1408, 1088, 1248},
                                                          {922, 922, 512, -224, 384},
                                                          {-1613, -691, 0, 960, 416}};

}  // namespace zel
