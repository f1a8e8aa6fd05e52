// A series of shots of one scene, each sharp in another band of rows, by a lens that breathes, on a stand that shakes,
// under a light that flickers. The scene is a formula, so the truth is known between the pixels too.
#pragma once

#include <cstdint>
#include <vector>

namespace zel::test {

struct FocusSeries {
  uint32_t width = 960, height = 880, shots = 3;
  double breathing = 0.02, shift = 20, flicker = 0.07;  // from the first shot to the last
  double noise = 0;                                     // its spread, in 255ths
  uint32_t scene = 1;

  // Red, green and blue of 16 bits side by side.
  std::vector<uint16_t> Shot(uint32_t index) const;
  std::vector<uint16_t> Sharp() const;  // all of it, as the first shot sees it
};

}  // namespace zel::test
