// Converts pixels between two spaces, in place on three rows of 16-bit samples. All else is a base/colour_cube.h.
#pragma once

#include <cstdint>

namespace zel::vcm {

// Between two spaces of primaries and curves: decode to light, one matrix, encode. The encoding tables are indexed by
// the square root of the light, so that shadows have as many places as they need.
struct MatrixStep {
  static constexpr int32_t kEncodeCells = 8192;
  const float* decode[3];  // 65536 values from 0 to 1
  // For each channel: what becomes of grey, and the shares of the differences to the other two, in the order r, g, b.
  // So grey stays grey to the last bit.
  float matrix[9];
  struct Cell {
    float start, rise;  // from 0 to 65535
  };
  const Cell* encode[3];  // kEncodeCells + 1 of them
};
void ConvertByMatrix(uint16_t* r, uint16_t* g, uint16_t* b, int32_t count, const MatrixStep& step);

}  // namespace zel::vcm
