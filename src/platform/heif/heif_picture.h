// A picture as HEIF files hold it: luma and two colour differences, each sample in 16 bits.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace zel {

struct HeifPlane {
  uint32_t width = 0;
  uint32_t height = 0;
  std::vector<uint16_t> samples;  // row after row without gaps

  const uint16_t* Row(uint32_t y) const { return samples.data() + size_t{y} * width; }
  uint16_t* Row(uint32_t y) { return samples.data() + size_t{y} * width; }
};

enum class HeifChroma : uint32_t { None = 0, C420 = 1, C422 = 2, C444 = 3 };

struct HeifPicture {
  uint32_t width = 0;
  uint32_t height = 0;
  uint32_t bits = 10;  // of each sample
  HeifChroma chroma = HeifChroma::C422;
  bool fullRange = true;
  // Codes of ISO/IEC 23091-2: BT.2020, the PQ curve, BT.2020.
  uint16_t primaries = 9;
  uint16_t transfer = 16;
  uint16_t matrix = 9;
  HeifPlane planes[3];  // luma, blue difference, red difference; the last two are empty without colour
};

}  // namespace zel
