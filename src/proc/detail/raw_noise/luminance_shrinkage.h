// Finds the noise in the luminance of linear light. Every block of 8 x 8 pixels that starts at an even place is taken
// apart into its cosines; what is no stronger there than the noise of its brightness is noise, so texture that repeats
// survives even below the noise of single pixels. G. Yu, G. Sapiro, "DCT image denoising" (2011), with a soft limit.
#pragma once

#include <cstdint>

#include "proc/detail/raw_noise/noise_levels.h"

namespace zel {

// Rows go in one by one. All zeros is a valid state.
struct LuminanceShrinkage {
  static constexpr int32_t kBlock = 8;
  static constexpr int32_t kReach = kBlock - 1;
  static constexpr int32_t kWidest = 1056;
  static constexpr int32_t kPitch = kWidest / 2 + 16;

  // Row y is the next one, `width` pixels from a column at which blocks start. `endsBlocks` holds for every other row.
  void Add(int32_t y, const float* luminance, int32_t width, bool endsBlocks, SensorNoise limit);
  // Takes the noise off row y, which lies 7 to 24 rows before the last one added; the outermost 7 pixels lose too
  // little.
  void Clean(int32_t y, float* luminance, int32_t width) const;

  // Even and odd columns are kept apart, so that neighbouring blocks lie side by side in a vector.
  using SplitRow = float[2][kPitch];
  alignas(32) SplitRow rows[kBlock];
  alignas(32) SplitRow noise[32];        // of the last rows, summed over the blocks that cover a pixel
  alignas(32) SplitRow cosines[kBlock];  // of the columns of the rows
  alignas(32) float limits[kPitch];      // for each block
  alignas(32) float pieces[kBlock][kPitch];
};

}  // namespace zel
