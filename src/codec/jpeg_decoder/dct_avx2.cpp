// The full-size transform for two neighbouring blocks at once, one in each half of the registers. Results are those of
// the plain form in dct.cpp.
#include "codec/jpeg_decoder/dct.h"
#include "codec/transpose_avx2.h"

#if defined(__x86_64__)
#include <immintrin.h>

#include <cstring>

// Only functions with this attribute are compiled for AVX2, while the rest of the file keeps the
// build's baseline. They may be called only where the processor has AVX2.
#define ZEL_AVX2 __attribute__((target("avx2")))
#define ZEL_AVX2_INLINE __attribute__((target("avx2"), always_inline)) inline

namespace zel::codec {
namespace {

// Two 16-bit factors for each 32-bit lane: low * first + high * second.
ZEL_AVX2_INLINE __m256i Pair(int first, int second) {
  // The mask keeps the sign bits of a negative first factor out of the upper half. Pair(799,
  // -4017) gives 0xF04F031F.
  return _mm256_set1_epi32(
      static_cast<int>(static_cast<uint32_t>(first & 0xFFFF) | static_cast<uint32_t>(second) << 16));
}

// Adds 32-bit lanes, the width that madd leaves its sums in.
ZEL_AVX2_INLINE __m256i Sum(__m256i a, __m256i b) { return _mm256_add_epi32(a, b); }

struct Sums {
  // Outputs 0 to 7 in order, still 32 bits wide and not yet shifted.
  __m256i y[8];
};

// The one-dimensional step for four lanes of each block. Inputs are pairs (x0, x4), (x2, x6), (x1, x7), (x3, x5);
// `rounding` enters every output.
template <bool Rounded>
ZEL_AVX2_INLINE Sums InverseStep(__m256i x04, __m256i x26, __m256i x17, __m256i x35, __m256i rounding) {
  // Factors are cosines times 4096, so 2896 stands for 1/√2. Each output contains either e or f
  // exactly once, so adding the rounding to these two is enough.
  const __m256i e = Sum(_mm256_madd_epi16(x04, Pair(2896, 2896)), rounding);
  const __m256i f = Sum(_mm256_madd_epi16(x04, Pair(2896, -2896)), rounding);
  const __m256i g = _mm256_madd_epi16(x26, Pair(3784, 1567)), h = _mm256_madd_epi16(x26, Pair(1567, -3784));
  const __m256i o0 = Sum(_mm256_madd_epi16(x17, Pair(4017, 799)), _mm256_madd_epi16(x35, Pair(3406, 2276)));
  const __m256i o3 = Sum(_mm256_madd_epi16(x17, Pair(799, -4017)), _mm256_madd_epi16(x35, Pair(-2276, 3406)));
  __m256i o1, o2;
  if constexpr (Rounded) {
    // Here o1 and o2 come from sums and differences of the direct factors (4816 = 4017 + 799, 1130
    // = 3406 - 2276), rounded to whole numbers and then multiplied by 1/√2. The early rounding
    // shows in the result: with x1 = 1 and the rest 0, o1 is (4816 + 2048) >> 12 = 1, times 2896,
    // where the direct sum gives 3406.
    const __m256i half = _mm256_set1_epi32(2048), root = _mm256_set1_epi32(2896);
    o1 = Sum(_mm256_madd_epi16(x17, Pair(4816, -3218)), _mm256_madd_epi16(x35, Pair(-1130, -5682)));
    o2 = Sum(_mm256_madd_epi16(x17, Pair(3218, 4816)), _mm256_madd_epi16(x35, Pair(-5682, 1130)));
    o1 = _mm256_mullo_epi32(_mm256_srai_epi32(Sum(o1, half), 12), root);
    o2 = _mm256_mullo_epi32(_mm256_srai_epi32(Sum(o2, half), 12), root);
  } else {
    o1 = Sum(_mm256_madd_epi16(x17, Pair(3406, -2276)), _mm256_madd_epi16(x35, Pair(-799, -4017)));
    o2 = Sum(_mm256_madd_epi16(x17, Pair(2276, 3406)), _mm256_madd_epi16(x35, Pair(-4017, 799)));
  }
  // Outputs i and 7 - i share an even part and differ only in the sign of the odd part, so four
  // even and four odd sums give all eight.
  const __m256i e0 = Sum(e, g), e3 = _mm256_sub_epi32(e, g), e1 = Sum(f, h), e2 = _mm256_sub_epi32(f, h);
  return {{Sum(e0, o0), Sum(e1, o1), Sum(e2, o2), Sum(e3, o3), _mm256_sub_epi32(e3, o3), _mm256_sub_epi32(e2, o2),
           _mm256_sub_epi32(e1, o1), _mm256_sub_epi32(e0, o0)}};
}

// All eight lanes of both blocks; outputs are (y + rounding) >> 9, saturated to 16 bits.
template <bool Rounded>
ZEL_AVX2_INLINE void InversePass(__m256i* x, int rounding) {
  const __m256i r = _mm256_set1_epi32(rounding);
  // Unpacking works inside each 128-bit half, so `low` gets lanes 0 to 3 of both blocks and `high`
  // lanes 4 to 7. The pack at the end works in halves too and restores the lane order without a
  // permutation.
  const Sums low = InverseStep<Rounded>(_mm256_unpacklo_epi16(x[0], x[4]), _mm256_unpacklo_epi16(x[2], x[6]),
                                        _mm256_unpacklo_epi16(x[1], x[7]), _mm256_unpacklo_epi16(x[3], x[5]), r);
  const Sums high = InverseStep<Rounded>(_mm256_unpackhi_epi16(x[0], x[4]), _mm256_unpackhi_epi16(x[2], x[6]),
                                         _mm256_unpackhi_epi16(x[1], x[7]), _mm256_unpackhi_epi16(x[3], x[5]), r);
  for (int i = 0; i < 8; ++i) {
    x[i] = _mm256_packs_epi32(_mm256_srai_epi32(low.y[i], 9), _mm256_srai_epi32(high.y[i], 9));
  }
}

// Writes 16 samples into each of eight rows.
ZEL_AVX2_INLINE void TransformPair(const int16_t* first, const int16_t* second, const __m256i* steps, uint8_t* out,
                                   ptrdiff_t rowBytes) {
  __m256i x[8];
  for (int i = 0; i < 8; ++i) {
    const __m128i left = _mm_loadu_si128(reinterpret_cast<const __m128i*>(first + 8 * i));
    const __m128i right = _mm_loadu_si128(reinterpret_cast<const __m128i*>(second + 8 * i));
    // The product keeps its low 16 bits, as BlockRun demands. The first block goes to the lower
    // half, the second to the upper.
    x[i] = _mm256_mullo_epi16(_mm256_inserti128_si256(_mm256_castsi128_si256(left), right, 1), steps[i]);
  }
  // The first pass runs down the columns and rounds with 256, half of 1 << 9. The second runs
  // along the rows without rounding, because that follows below. The rounded form belongs to the
  // first pass only; exchanging the two would change samples.
  InversePass<true>(x, 256);
  Transpose(x);
  InversePass<false>(x, 0);
  // The rest of the shift by 17, with its rounding; the level shift follows on bytes.
  const __m256i half = _mm256_set1_epi16(128), level = _mm256_set1_epi8(-128);
  // Adding 128 after a shift by 9 equals adding 65536 before a shift by 17. The saturating add
  // keeps values near 32767 from turning negative, and the results lie in -128 to 127, so the next
  // pack loses nothing.
  for (int i = 0; i < 8; ++i) x[i] = _mm256_srai_epi16(_mm256_adds_epi16(x[i], half), 8);
  // x[c] holds column c of both blocks: turn the bytes back into rows.
  __m256i p[4];
  // Columns i and i + 4 share a register so that the low and high unpacks below find neighbouring
  // columns together. Flipping the top bit adds 128: 100 (0x64) becomes 228 (0xE4).
  for (int i = 0; i < 4; ++i) p[i] = _mm256_xor_si256(_mm256_packs_epi16(x[i], x[i + 4]), level);
  const __m256i c01 = _mm256_unpacklo_epi8(p[0], p[1]), c45 = _mm256_unpackhi_epi8(p[0], p[1]);
  const __m256i c23 = _mm256_unpacklo_epi8(p[2], p[3]), c67 = _mm256_unpackhi_epi8(p[2], p[3]);
  const __m256i upperLeft = _mm256_unpacklo_epi16(c01, c23), lowerLeft = _mm256_unpackhi_epi16(c01, c23);
  const __m256i upperRight = _mm256_unpacklo_epi16(c45, c67), lowerRight = _mm256_unpackhi_epi16(c45, c67);
  // Each half of rows[i] now holds rows 2i and 2i + 1 of its own block, eight bytes each.
  const __m256i rows[4] = {_mm256_unpacklo_epi32(upperLeft, upperRight), _mm256_unpackhi_epi32(upperLeft, upperRight),
                           _mm256_unpacklo_epi32(lowerLeft, lowerRight), _mm256_unpackhi_epi32(lowerLeft, lowerRight)};
  for (int i = 0; i < 4; ++i) {
    // 0xD8 swaps the two middle quarters, which puts row 2i of both blocks into the lower half and
    // row 2i + 1 into the upper.
    const __m256i both = _mm256_permute4x64_epi64(rows[i], 0xD8);
    _mm_storeu_si128(reinterpret_cast<__m128i*>(out + 2 * i * rowBytes), _mm256_castsi256_si128(both));
    _mm_storeu_si128(reinterpret_cast<__m128i*>(out + (2 * i + 1) * rowBytes), _mm256_extracti128_si256(both, 1));
  }
}

// What the transform gives for a block that has only its first coefficient.
inline uint8_t FlatSample(int16_t coefficient, int16_t step) {
  // Unsigned multiplication wraps without undefined behaviour and leaves the same low 16 bits as
  // the vector product.
  const auto dc = static_cast<int16_t>(static_cast<uint32_t>(coefficient) * static_cast<uint32_t>(step));
  // The clamp repeats the saturation of the first pass. Coefficient 5 with step 16 gives dc = 80,
  // then (231680 + 256) >> 9 = 453, and 1377424 >> 17 = 10, so the sample is 138.
  const int32_t between = std::clamp((dc * 2896 + 256) >> 9, -32768, 32767);
  return static_cast<uint8_t>(std::clamp(((between * 2896 + 65536) >> 17) + 128, 0, 255));
}

// The one-dimensional step of 4 x 4 samples, for four columns (or rows) of two blocks.
ZEL_AVX2_INLINE void HalfStep(__m256i* c) {
  // These are √2·cos(π/8) and √2·sin(π/8) times 4096. The even part is shifted left by 12 to have
  // the same scale.
  const __m256i big = _mm256_set1_epi32(5352), small = _mm256_set1_epi32(2217);
  const __m256i e0 = _mm256_slli_epi32(Sum(c[0], c[2]), 12), e1 = _mm256_slli_epi32(_mm256_sub_epi32(c[0], c[2]), 12);
  const __m256i o0 = Sum(_mm256_mullo_epi32(c[1], big), _mm256_mullo_epi32(c[3], small));
  const __m256i o1 = _mm256_sub_epi32(_mm256_mullo_epi32(c[3], big), _mm256_mullo_epi32(c[1], small));
  c[0] = Sum(e0, o0);
  c[1] = _mm256_sub_epi32(e1, o1);
  c[2] = Sum(e1, o1);
  c[3] = _mm256_sub_epi32(e0, o0);
}

// Transposes 32-bit values within each half, so the two blocks never mix.
ZEL_AVX2_INLINE void Transpose4(__m256i* c) {
  const __m256i a = _mm256_unpacklo_epi32(c[0], c[1]), b = _mm256_unpackhi_epi32(c[0], c[1]);
  const __m256i d = _mm256_unpacklo_epi32(c[2], c[3]), e = _mm256_unpackhi_epi32(c[2], c[3]);
  c[0] = _mm256_unpacklo_epi64(a, d);
  c[1] = _mm256_unpackhi_epi64(a, d);
  c[2] = _mm256_unpacklo_epi64(b, e);
  c[3] = _mm256_unpackhi_epi64(b, e);
}

// Four rows of four samples for each of two blocks; row i of both stands in out[i].
ZEL_AVX2_INLINE void HalfPair(const int16_t* first, const int16_t* second, const int16_t* steps, uint64_t* out) {
  __m256i c[4];
  for (int i = 0; i < 4; ++i) {
    const __m128i left = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(first + 8 * i));
    const __m128i right = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(second + 8 * i));
    const __m128i step = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(steps + 8 * i));
    // Only the first four coefficients of the first four rows take part. The product is cut to 16
    // bits before it is widened, as in the full size.
    c[i] = _mm256_cvtepi16_epi32(_mm_mullo_epi16(_mm_unpacklo_epi64(left, right), _mm_unpacklo_epi64(step, step)));
  }
  HalfStep(c);
  for (__m256i& value : c) value = _mm256_srai_epi32(Sum(value, _mm256_set1_epi32(2048)), 12);
  Transpose4(c);
  HalfStep(c);
  Transpose4(c);
  for (__m256i& value : c) {  // the result wraps at 10 bits
    // The shift by 15 removes the 12 bits of the second step and divides by 8: a lone product of
    // 80 gives 10.
    value = _mm256_srai_epi32(Sum(value, _mm256_set1_epi32(16384)), 15);
    // The two shifts extend the sign of bit 9, as JpegRangeLimit does. 600 becomes -424 and ends
    // as sample 0, not 255.
    value = Sum(_mm256_srai_epi32(_mm256_slli_epi32(value, 22), 22), _mm256_set1_epi32(128));
  }
  // Bytes of each half: rows 0 to 3 of one block, four samples each.
  const __m256i bytes = _mm256_packus_epi16(_mm256_packs_epi32(c[0], c[1]), _mm256_packs_epi32(c[2], c[3]));
  const __m128i left = _mm256_castsi256_si128(bytes), right = _mm256_extracti128_si256(bytes, 1);
  // Interleaving groups of four bytes puts row i of the second block right behind row i of the
  // first.
  _mm_storeu_si128(reinterpret_cast<__m128i*>(out), _mm_unpacklo_epi32(left, right));
  _mm_storeu_si128(reinterpret_cast<__m128i*>(out + 2), _mm_unpackhi_epi32(left, right));
}

}  // namespace

ZEL_AVX2 void HalfAvx2(const BlockRun& run) {
  for (int i = 0; i < run.count; i += 2) {
    const int16_t* block = run.coefficients + i * 64;
    const bool pair = i + 1 < run.count;
    uint64_t rows[4];
    // An odd last block is transformed twice, and only its four bytes of each row are copied, so
    // nothing is written behind the run.
    HalfPair(block, pair ? block + 64 : block, run.steps, rows);
    uint8_t* out = run.out + i * 4;
    for (int row = 0; row < 4; ++row, out += run.rowBytes) std::memcpy(out, rows + row, pair ? 8 : 4);
  }
}

ZEL_AVX2 void FullDirectAvx2(const BlockRun& run) {
  __m256i steps[8];
  for (int i = 0; i < 8; ++i) {
    // One row of steps stands in both halves, since both blocks use the same table.
    steps[i] = _mm256_broadcastsi128_si256(_mm_loadu_si128(reinterpret_cast<const __m128i*>(run.steps + 8 * i)));
  }
  int i = 0;
  for (; i + 1 < run.count; i += 2) {
    const int16_t* block = run.coefficients + i * 64;
    uint8_t* out = run.out + i * 8;
    // The short cut needs both blocks flat. If only one is, the pair takes the full transform,
    // which gives the same samples for it.
    if ((run.last[i] | run.last[i + 1]) == 0) {
      // The multiplication repeats the sample in all eight bytes.
      const uint64_t left = FlatSample(block[0], run.steps[0]) * 0x0101010101010101ull;
      const uint64_t right = FlatSample(block[64], run.steps[0]) * 0x0101010101010101ull;
      for (int row = 0; row < 8; ++row) {
        std::memcpy(out + row * run.rowBytes, &left, 8);
        std::memcpy(out + row * run.rowBytes + 8, &right, 8);
      }
      continue;
    }
    TransformPair(block, block + 64, steps, out, run.rowBytes);
  }
  if (i < run.count) {
    const int16_t* block = run.coefficients + i * 64;
    // TransformPair writes 16 samples a row, so a lone last block goes through a scratch area and
    // only its left half is copied out.
    uint8_t both[8 * 16];
    TransformPair(block, block, steps, both, 16);
    for (int row = 0; row < 8; ++row) std::memcpy(run.out + i * 8 + row * run.rowBytes, both + 16 * row, 8);
  }
}

}  // namespace zel::codec
#endif
