/*
 * Turns blocks of 64 samples into quantised coefficients: a two-pass transform replaces the
 * samples, then multiplications prepared by QuantSteps::From stand in for the division by each
 * step. TransformBlocks tries the fast routine and otherwise runs TransformBlocksPlain with the
 * same choice of transform. ForwardDct goes over columns and then rows in 32 bits,
 * ForwardDctVector over rows and then columns with 16-bit results between the passes. Their
 * roundings fall in different places, so one cannot replace the other without changing
 * coefficients.
 */
#include "codec/jpeg_encoder/forward_dct.h"

#include <algorithm>
#include <cstdlib>

#include "codec/jpeg_encoder/encoder_kernels.h"
#include "codec/zigzag.h"

namespace zel::codec {
namespace {

int16_t Narrow(int32_t value) { return static_cast<int16_t>(std::clamp(value, -32768, 32767)); }

// The eight outputs of the scalar transform before any rounding.
struct Eight {
  // x[0] and x[4] are plain sums, while the other six carry a factor of 4096 from the weights;
  // that is why ForwardDct treats k % 4 == 0 apart.
  int32_t x[8];
};
Eight ScalarVector(const int32_t* in, int step) {
  const int32_t s07 = in[0] + in[7 * step], s16 = in[step] + in[6 * step], s25 = in[2 * step] + in[5 * step],
                s34 = in[3 * step] + in[4 * step];
  const int32_t d07 = in[0] - in[7 * step], d16 = in[step] - in[6 * step], d25 = in[2 * step] - in[5 * step],
                d34 = in[3 * step] - in[4 * step];
  const int32_t e0 = s07 + s34, e1 = s16 + s25, e2 = s07 - s34, e3 = s16 - s25;
  const int32_t z = (e2 + e3) * 2217;
  // 2896 / 4096 is the root of one half. Rounding t1 and t2 to whole numbers here, ahead of the
  // last products, is a step that VectorPass does not have.
  const int32_t t1 = ((d16 - d25) * 2896 + 2048) >> 12, t2 = ((d16 + d25) * 2896 + 2048) >> 12;
  const int32_t a = d34 + t1, b = d07 + t2, c = d34 - t1, d = d07 - t2;
  const int32_t z1 = (a + b) * 1130, z2 = (c + d) * 4816;
  return {{e0 + e1, b * 4551 + z1, e2 * 3135 + z, z2 - c * 8034, e0 - e1, z2 - d * 1598, z - e3 * 7569, z1 - a * 6811}};
}

// One pass of the vector transform. The first pass keeps 3 more bits than the samples, the second drops them.
template <bool first>
void VectorPass(const int16_t* in, int16_t* out, int step) {
  const int32_t s07 = in[0] + in[7 * step], s16 = in[step] + in[6 * step], s25 = in[2 * step] + in[5 * step],
                s34 = in[3 * step] + in[4 * step];
  const int32_t d07 = in[0] - in[7 * step], d16 = in[step] - in[6 * step], d25 = in[2 * step] - in[5 * step],
                d34 = in[3 * step] - in[4 * step];
  const int32_t e0 = s07 + s34, e1 = s16 + s25, e2 = s07 - s34, e3 = s16 - s25;
  constexpr int32_t round = first ? 256 : 16384;
  constexpr int shift = first ? 9 : 15;
  out[0] = first ? Narrow(8 * (e0 + e1)) : Narrow((e0 + e1 + 4) >> 3);
  out[4 * step] = first ? Narrow(8 * (e0 - e1)) : Narrow((e0 - e1 + 4) >> 3);
  out[2 * step] = Narrow((5352 * e2 + 2217 * e3 + round) >> shift);
  out[6 * step] = Narrow((2217 * e2 - 5352 * e3 + round) >> shift);
  out[1 * step] = Narrow((5681 * d07 + 4816 * d16 + 3218 * d25 + 1130 * d34 + round) >> shift);
  out[3 * step] = Narrow((4816 * d07 - 1129 * d16 - 5680 * d25 - 3218 * d34 + round) >> shift);
  out[5 * step] = Narrow((3218 * d07 - 5680 * d16 + 1130 * d25 + 4816 * d34 + round) >> shift);
  out[7 * step] = Narrow((1130 * d07 - 3217 * d16 + 4816 * d25 - 5681 * d34 + round) >> shift);
}

}  // namespace

void ForwardDct(int16_t* block) {
  int32_t work[64];
  std::copy_n(block, 64, work);
  for (int i = 0; i < 8; ++i) {
    const Eight column = ScalarVector(work + i, 8);
    // A flat block of 100 gives column.x[0] = 800 and stores 6400; the row pass then sums to 51200
    // and shifts that to 6400, which is 64 * 100. For the other k, taking 9 of the 12 weight bits
    // off leaves the same factor of 8.
    for (int k = 0; k < 8; ++k) work[8 * k + i] = k % 4 == 0 ? column.x[k] * 8 : (column.x[k] + 256) >> 9;
  }
  for (int i = 0; i < 8; ++i) {
    const Eight row = ScalarVector(work + 8 * i, 1);
    for (int k = 0; k < 8; ++k) {
      block[8 * i + k] = static_cast<int16_t>(k % 4 == 0 ? (row.x[k] + 4) >> 3 : (row.x[k] + 16384) >> 15);
    }
  }
}

void ForwardDctVector(int16_t* block) {
  int16_t work[64];
  for (int i = 0; i < 8; ++i) VectorPass<true>(block + 8 * i, work + 8 * i, 1);
  for (int i = 0; i < 8; ++i) VectorPass<false>(work + i, block + i, 8);
}

QuantSteps QuantSteps::From(const std::array<uint8_t, 64>& natural) {
  QuantSteps steps;
  for (int i = 0; i < 64; ++i) {
    const uint32_t q = natural[i];
    uint32_t s = 0;
    // Rounding up keeps exact quotients from falling one short. For a step of 3, s ends at 5 with
    // reciprocal 43691 and scale 2048: magnitude 12 gives m = 48, then 32, then 1, where 43690
    // would give 31 and then 0.
    const auto reciprocal = [q](uint32_t shift) { return ((uint32_t{1} << (12 + shift)) + q - 1) / q; };
    while (s < 15 && reciprocal(s + 1) < 65536) ++s;
    steps.half[i] = static_cast<uint16_t>(4 * q);
    steps.reciprocal[i] = static_cast<uint16_t>(reciprocal(s));
    steps.scale[i] = static_cast<uint16_t>(1 << (16 - s));
  }
  return steps;
}

void TransformBlocksPlain(int16_t* blocks, uint32_t count, const QuantSteps& steps, bool vector, CodedBlock* coded) {
  for (uint32_t b = 0; b < count; ++b, blocks += 64, ++coded) {
    vector ? ForwardDctVector(blocks) : ForwardDct(blocks);
    for (uint32_t i = 0; i < 64; ++i) {
      // Dividing the magnitude and putting the sign back afterwards makes halves move away from
      // zero on both sides.
      const auto quotient = static_cast<int16_t>(steps.Quotient(static_cast<uint32_t>(std::abs(blocks[i])), i));
      blocks[i] = static_cast<int16_t>(blocks[i] < 0 ? -quotient : quotient);
    }
    coded->non_zero = 0;
    for (uint32_t k = 0; k < 64; ++k) {
      const int16_t value = blocks[kZigzag[k]];
      // Only this copy is limited; `blocks` keeps the full quotient.
      coded->values[k] = static_cast<int8_t>(std::clamp<int16_t>(value, -128, 127));
      coded->non_zero |= uint64_t{value != 0} << k;
    }
  }
}

void TransformBlocks(int16_t* blocks, uint32_t count, const QuantSteps& steps, bool vector, CodedBlock* coded) {
  // After a false answer the plain routine starts again at the first block, so the blocks must
  // still hold their samples then.
  if (vector && TransformBlocksFast(blocks, count, steps, coded)) return;
  TransformBlocksPlain(blocks, count, steps, vector, coded);
}

}  // namespace zel::codec
