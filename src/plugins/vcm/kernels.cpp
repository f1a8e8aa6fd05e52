/*
 * Converts three channels of 16-bit samples in place: a table turns codes into light, a matrix
 * mixes the channels, and a second table turns light back into codes. The work goes in blocks, so
 * that the arithmetic between the lookups can run in vectors over small arrays.
 */
#include "plugins/vcm/kernels.h"

#include <cmath>

#include "base/vectorised_widest.h"

namespace zel::vcm {
namespace {

constexpr int32_t kBlock = 512;

// Results between the steps, one array for each channel. It takes 18432 bytes of the stack.
struct Block {
  float light[3][kBlock];
  int32_t cell[3][kBlock];
  float part[3][kBlock];  // of the cell
};

// The part that vectors can do; looking values up goes one by one, before and after it.
ZEL_VECTORISED_WIDEST void FindPlaces(Block& block, int32_t count, MatrixStep step) {
  const float* m = step.matrix;
  const float m0 = m[0], m1 = m[1], m2 = m[2], m3 = m[3], m4 = m[4], m5 = m[5], m6 = m[6], m7 = m[7], m8 = m[8];
  const float* __restrict lr = block.light[0], * __restrict lg = block.light[1], * __restrict lb = block.light[2];
  int32_t* __restrict cr = block.cell[0], * __restrict cg = block.cell[1], * __restrict cb = block.cell[2];
  float* __restrict pr = block.part[0], * __restrict pg = block.part[1], * __restrict pb = block.part[2];
  // Limits light to 0 to 1 and finds its place in the encode table. The root gives dark colours
  // more cells: light of 0.25 already lies halfway. Light of 1 gives kEncodeCells itself, so the
  // table needs a cell at that index, too.
  const auto place = [](float light) {
    light = light > 0 ? light : 0;
    return std::sqrt(light < 1 ? light : 1) * MatrixStep::kEncodeCells;
  };
  for (int32_t i = 0; i < count; ++i) {
    const float r = lr[i], g = lg[i], b = lb[i];
    // Each row begins with its own channel, whose factor is the sum of the row. For greys the
    // differences vanish and only that factor counts. With factors 1, 0.2 and 0.1, the light 0.5,
    // 1, 0 gives 0.5 + 0.1 - 0.05 = 0.55.
    const float placeR = place(m0 * r + m1 * (g - r) + m2 * (b - r));
    const float placeG = place(m3 * g + m4 * (r - g) + m5 * (b - g));
    const float placeB = place(m6 * b + m7 * (r - b) + m8 * (g - b));
    cr[i] = static_cast<int32_t>(placeR);
    cg[i] = static_cast<int32_t>(placeG);
    cb[i] = static_cast<int32_t>(placeB);
    // Places are never negative, so the cast rounds down and the part stays below 1: 3.75 is cell
    // 3, part 0.75.
    pr[i] = placeR - static_cast<float>(cr[i]);
    pg[i] = placeG - static_cast<float>(cg[i]);
    pb[i] = placeB - static_cast<float>(cb[i]);
  }
}

// Goes along a straight line within each cell and rounds by adding a half. Nothing is limited
// here, so the cells must keep their results within 16 bits.
ZEL_VECTORISED_WIDEST void Encode(const MatrixStep::Cell* cells, const float* parts, uint16_t* codes, int32_t count) {
  for (int32_t i = 0; i < count; ++i)
    codes[i] = static_cast<uint16_t>(static_cast<int32_t>(cells[i].start + cells[i].rise * parts[i] + 0.5f));
}

}  // namespace

void ConvertByMatrix(uint16_t* r, uint16_t* g, uint16_t* b, int32_t count, const MatrixStep& step) {
  Block block;
  for (int32_t first = 0; first < count; first += kBlock) {
    // The last block may be shorter: 1100 samples go as 512, 512 and 76.
    const int32_t n = count - first < kBlock ? count - first : kBlock;
    uint16_t* const samples[3] = {r + first, g + first, b + first};
    // All three channels are read before any is written, since each result depends on all of them
    // and takes the place of its source.
    for (int c = 0; c < 3; ++c) {
      const float* decode = step.decode[c];
#pragma GCC unroll 8
      for (int32_t i = 0; i < n; ++i) block.light[c][i] = decode[samples[c][i]];
    }
    FindPlaces(block, n, step);
    for (int c = 0; c < 3; ++c) {
      const MatrixStep::Cell* encode = step.encode[c];
      MatrixStep::Cell cells[kBlock];
#pragma GCC unroll 8
      // Gathers the cells side by side, so that Encode has no lookups left to do.
      for (int32_t i = 0; i < n; ++i) cells[i] = encode[block.cell[c][i]];
      Encode(cells, block.part[c], samples[c], n);
    }
  }
}

}  // namespace zel::vcm
