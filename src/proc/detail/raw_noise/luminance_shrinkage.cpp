/*
 * Estimates the noise of luminance in overlapping blocks of eight by eight pixels and subtracts
 * it. Add puts rows into a ring of eight; when a row ends blocks, these are turned into cosines,
 * the part weak enough to be noise is kept, and its inverse is added to a ring of 32 noise rows.
 * Clean subtracts the sum from a row, and must wait until the blocks that start at that row are
 * in, which is kReach rows later.
 */
#include "proc/detail/raw_noise/luminance_shrinkage.h"

#include <algorithm>
#include <array>

#include "base/vectorised_widest.h"

namespace zel {
namespace {

constexpr int32_t kBlock = LuminanceShrinkage::kBlock;
constexpr int32_t kGuard = 8;  // entries of `pieces` before the first block; they stay 0
// Blocks start at every second column and every second row, so four by four of them cover a pixel.
constexpr float kBlocksPerPixel = 16;

using Eight = std::array<float, kBlock>;

// cos(n pi / 16) / 2: with these the transform keeps the strength of noise.
constexpr float kC1 = 0.49039264f, kC2 = 0.46193977f, kC3 = 0.41573481f, kC4 = 0.35355339f;
constexpr float kC5 = 0.27778512f, kC6 = 0.19134172f, kC7 = 0.09754516f;

// The odd cosines of four differences. It is its own inverse but for a factor, so it serves both ways.
inline std::array<float, 4> OddPart(float a, float b, float c, float d) {
  return {(kC1 * a + kC3 * b) + (kC5 * c + kC7 * d), (kC3 * a - kC7 * b) - (kC1 * c + kC5 * d),
          (kC5 * a - kC1 * b) + (kC7 * c + kC3 * d), (kC7 * a - kC5 * b) + (kC3 * c - kC1 * d)};
}

inline Eight ToCosines(const Eight& v) {
  const float s0 = v[0] + v[7], s1 = v[1] + v[6], s2 = v[2] + v[5], s3 = v[3] + v[4];
  const auto odd = OddPart(v[0] - v[7], v[1] - v[6], v[2] - v[5], v[3] - v[4]);
  return {kC4 * ((s0 + s3) + (s1 + s2)), odd[0], kC2 * (s0 - s3) + kC6 * (s1 - s2), odd[1],
          kC4 * ((s0 + s3) - (s1 + s2)), odd[2], kC6 * (s0 - s3) - kC2 * (s1 - s2), odd[3]};
}

inline Eight FromCosines(const Eight& c) {
  const float outer = kC4 * (c[0] + c[4]), inner = kC4 * (c[0] - c[4]);
  const float outerBend = kC2 * c[2] + kC6 * c[6], innerBend = kC6 * c[2] - kC2 * c[6];
  const float s0 = outer + outerBend, s1 = inner + innerBend, s2 = inner - innerBend, s3 = outer - outerBend;
  // Applied twice, OddPart gives half of each difference, and s0 to s3 are halves of the sums. For
  // v[0] = 10 and v[7] = 4 that makes 7 + 3 and 7 - 3.
  const auto odd = OddPart(c[1], c[3], c[5], c[7]);
  return {s0 + odd[0], s1 + odd[1], s2 + odd[2], s3 + odd[3], s3 - odd[3], s2 - odd[2], s1 - odd[1], s0 - odd[0]};
}

inline Eight Gather(auto at) { return {at(0), at(1), at(2), at(3), at(4), at(5), at(6), at(7)}; }
inline void ForEight(auto work) {
#pragma GCC unroll 8
  for (int32_t i = 0; i < kBlock; ++i) work(i);
}

inline Eight BlockAt(const LuminanceShrinkage::SplitRow& row, int32_t k) {
  // Even and odd columns lie apart, so block k starts at column 2k. Pixel 3 of block 5 is
  // row[1][6], which is column 13.
  return Gather([&](int32_t i) { return row[i & 1][k + i / 2]; });
}

// Replaces one row of vertical cosines by the noise in it. `meanShare` is 0 for the row that holds the blocks' means.
inline void KeepNoise(LuminanceShrinkage& s, LuminanceShrinkage::SplitRow& row, int32_t entries, float meanShare) {
#pragma GCC ivdep
  for (int32_t k = 0; k < entries; ++k) {
    const float limit = s.limits[k];
    const Eight cosines = ToCosines(BlockAt(row, k));
    Eight noise = Gather([&](int32_t i) {
      const float power = cosines[i] * cosines[i];
      // `limit` is the square of a variance and must be above 0. A cosine whose square equals the
      // variance counts half as noise, one with three times that only a tenth.
      return cosines[i] * limit / (limit + power * power);
    });
    noise[0] *= meanShare;
    const Eight piece = FromCosines(noise);
    ForEight([&](int32_t i) { s.pieces[i][kGuard + k] = piece[i]; });
  }
  // This needs a loop of its own, as the one above reads `row` up to three entries ahead. Column
  // 2k + half lies in the blocks k - 3 to k; adding them up before the vertical inverse lets one
  // inverse serve all four.
  for (int32_t half = 0; half < 2; ++half) {
#pragma GCC ivdep
    for (int32_t k = 0; k < entries; ++k) {
      const auto piece = [&](int32_t back) { return s.pieces[2 * back + half][kGuard + k - back]; };
      row[half][k] = (piece(0) + piece(1)) + (piece(2) + piece(3));
    }
  }
}

// The blocks whose first row is `top`.
ZEL_VECTORISED_WIDEST void ShrinkBlocks(LuminanceShrinkage& s, int32_t top, int32_t entries, SensorNoise limit) {
  for (int32_t half = 0; half < 2; ++half) {
#pragma GCC ivdep
    for (int32_t k = 0; k < entries; ++k) {
      const Eight column = ToCosines(Gather([&](int32_t i) { return s.rows[(top + i) & 7][half][k]; }));
      ForEight([&](int32_t i) { s.cosines[i][half][k] = column[i]; });
    }
  }
#pragma GCC ivdep
  for (int32_t k = 0; k < entries; ++k) {
    // Has to be read before KeepNoise replaces cosines[0]. A flat block of 100 gives 800 here, and
    // divided by 8 that is 100 again.
    const float mean = ToCosines(BlockAt(s.cosines[0], k))[0] / kBlock;
    const float variance = limit.perValue * (mean > 0 ? mean : 0) + limit.floor;
    s.limits[k] = variance * variance;
  }
  for (int32_t i = 0; i < kBlock; ++i) KeepNoise(s, s.cosines[i], entries, i == 0 ? 0 : 1);
  for (int32_t half = 0; half < 2; ++half) {
#pragma GCC ivdep
    for (int32_t k = 0; k < entries; ++k) {
      const Eight column = FromCosines(Gather([&](int32_t i) { return s.cosines[i][half][k]; }));
      ForEight([&](int32_t i) { s.noise[(top + i) & 31][half][k] += column[i]; });
    }
  }
}

ZEL_VECTORISED void Split(const float* from, float* even, float* odd, int32_t pairs) {
#pragma GCC ivdep
  for (int32_t k = 0; k < pairs; ++k) even[k] = from[2 * k], odd[k] = from[2 * k + 1];
}

ZEL_VECTORISED void Subtract(const float* even, const float* odd, float* from, int32_t pairs) {
#pragma GCC ivdep
  for (int32_t k = 0; k < pairs; ++k)
    from[2 * k] -= even[k] / kBlocksPerPixel, from[2 * k + 1] -= odd[k] / kBlocksPerPixel;
}

}  // namespace

void LuminanceShrinkage::Add(int32_t y, const float* luminance, int32_t width, bool endsBlocks, SensorNoise limit) {
  // Rounded up to whole groups of eight: a width of 100 has 50 pairs and gives 56 entries.
  const int32_t entries = (width / 2 + 7) / 8 * 8;
  Split(luminance, rows[y & 7][0], rows[y & 7][1], width / 2);
  // The row still holds the noise of 32 rows ago, and must be cleared before the blocks that end
  // here add to it.
  for (float* half : noise[y & 31]) std::fill_n(half, entries, 0.0f);
  if (endsBlocks) ShrinkBlocks(*this, y - kReach, entries, limit);
}

// Of an odd width the last column stays as it is, because only whole pairs are split and cleaned.
void LuminanceShrinkage::Clean(int32_t y, float* luminance, int32_t width) const {
  Subtract(noise[y & 31][0], noise[y & 31][1], luminance, width / 2);
}

}  // namespace zel
