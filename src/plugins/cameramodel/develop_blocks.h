// What a neutral camera tells about developing its RAW files: blocks of numbers, little-endian, that leave colours as
// the sensor saw them. The sensor counts light; the tone curve turns it into its sRGB coding.
#pragma once

#include <cstdint>
#include <vector>

namespace zel {

// What the blocks depend on, as the file and the settings of a photo tell it.
struct Shot {
  uint32_t modelId = 0;
  uint32_t iso = 100;
  bool smallRaw = false;
  bool linearTone = false;
  bool hdr = false;
  int32_t black = 0;     // of green, on 14 bits
  int32_t white = 4095;  // on 12 bits
  int32_t clip = 0;      // on 12 bits; 0 where the file names none
  double sharpness = 0, fineness = 2, threshold = 0;
};

// Empty for a property that is no such block.
std::vector<uint8_t> NeutralDevelopBlock(uint32_t property, const Shot& shot);
// 0 for a property that is no such block.
uint32_t NeutralDevelopBlockSize(uint32_t property);

}  // namespace zel
