// From coefficients to 8-bit samples: the inverse transforms at full size and at 1/2, 1/4 and 1/8. Each takes a run of
// neighbouring blocks. The integer steps are fixed, since decoded pictures depend on them.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace zel::codec {

struct BlockRun {
  const int16_t* coefficients = nullptr;  // 64 for each block, natural order, still quantised
  const uint8_t* last = nullptr;          // zigzag position of the last one that may not be 0, for each block
  int count = 0;
  const int16_t* steps = nullptr;  // 64, natural order; products keep their low 16 bits
  uint8_t* out = nullptr;          // upper left sample of the first block
  ptrdiff_t rowBytes = 0;
};
using BlockTransform = void (*)(const BlockRun&);

// The two sets of formulas for the full size differ by one in rare samples. AVX2 carries out the direct sums where the
// processor has it, with the results of the plain form.
enum class DctForm {
  RoundedRotation,  // progressive pictures, and x86 processors without SSE2
  DirectSums,
};
// Scale 0 makes 1 sample of each block, 1 makes 2 x 2, 2 makes 4 x 4, 3 makes 8 x 8.
BlockTransform SelectBlockTransform(int scale, DctForm form, bool avx2);
void FullDirectAvx2(const BlockRun& run);
void HalfAvx2(const BlockRun& run);

// A transformed value with the level shift; it wraps at 10 bits.
constexpr uint8_t JpegRangeLimit(int32_t value) {
  const int32_t s = ((value & 1023) ^ 512) - 512;
  return static_cast<uint8_t>(std::clamp(s + 128, 0, 255));
}

}  // namespace zel::codec
