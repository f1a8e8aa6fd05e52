// The mathematics of the colour moire step. A block of pixels has up to three independent colours; a weak second or
// third one that repeats in it is moire. It is turned down by one 3 x 3 matrix for the whole block.
#pragma once

#include <cstdint>
#include <vector>

#include "base/plane.h"
#include "proc/detail/colour_planes.h"

namespace zel {

struct MoireStrength {
  int32_t block;     // pixels on each side, even; blocks lie half a block apart
  double low, high;  // colours with a weight between them count as moire and get the lower one
};
// Level 1 to 5 at a reduction level 1 to 7 (see ZelSelectReductionLevel).
MoireStrength MoireStrengthOf(int32_t level, uint32_t reduction);

// Sums of products of the samples: red with red, green and blue, green with green and blue, blue with blue.
struct ColourProducts {
  double sums[6] = {};
  ColourProducts& operator+=(const ColourProducts& other) {
    for (int i = 0; i < 6; ++i) sums[i] += other.sums[i];
    return *this;
  }
};
// Of the square tiles in the row of tiles that begins at `y`, from the one left of the picture to the one right of it.
// Colours beyond the edges are those inside, mirrored. The size is a power of 2 up to 256.
template <class T>
void ProductsOfTiles(const ColourPlanes<const T>& picture, int32_t y, int32_t size, ColourProducts* tiles);

struct ColourMix {
  float m[3][3];         // what each sample gives to red, green and blue
  bool changes = false;  // the block holds moire
};
ColourMix MoireMixOf(const ColourProducts& block, const MoireStrength& strength);

// Weights of the pixels in a block (4096 = 1.0), falling towards its edges. Those of the four blocks over a pixel add
// up to 4096 or a little less.
std::vector<uint16_t> MoireWindow(int32_t block);

// A quarter of a block, which four blocks cover: mixes and weights of the upper left, upper right, lower left and lower
// right one. `to` may be `from`.
struct MoireCover {
  ColourMix mixes[4];
  const uint16_t* weights[4];
  int32_t weightStep;  // from row to row
};
template <class T>
void BlendMoireBlocks(const ColourPlanes<const T>& from, const ColourPlanes<T>& to, const MoireCover& cover);

}  // namespace zel
