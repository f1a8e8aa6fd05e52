// The block of numbers with which a camera model develops its RAW data (kZelPropertyModelParameters), as far as it is
// read by name.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

struct ZelModelParameters {
  uint8_t colourWords[70];
  std::array<int16_t, 3> luminance;  // weights of red, green and blue, in 1/4096
  uint8_t others1[204];
  std::array<double, 3> hdrLuminance;
  std::array<double, 9> hdrColours;  // from luma, blue and red difference to red, green and blue, row by row
  uint8_t others2[1168];
  int32_t hdrOutputLow, hdrOutputHigh;  // PQ codes on 14 bits
  double hdrMiddleStops;
  uint8_t others3[120];
  int32_t hdrGridLow;  // the range of the colour grid's values, on 14 bits
  uint8_t others4[12];
  int32_t hdrGridHigh;
  uint8_t others5[284];
};
static_assert(sizeof(ZelModelParameters) == 1984 && offsetof(ZelModelParameters, hdrLuminance) == 280 &&
              offsetof(ZelModelParameters, hdrOutputLow) == 1544 && offsetof(ZelModelParameters, hdrGridHigh) == 1696);
