/*
 * Converts BGR pixels, transforms and quantises blocks, and runs the entropy coder with AVX2
 * instructions on x86-64; elsewhere the entry points answer false. A fetch writes level-shifted
 * samples as row-major blocks of 64, MCU after MCU. The transform overwrites them with quantised
 * values and fills a CodedBlock beside each, with bytes in stored order and a mask of the non-zero
 * ones. The entropy coder then reads both. Each entry point asks FastEncoderKernels first and
 * touches nothing when it answers false, so the caller can run the plain form on the same
 * arguments.
 */
#include "codec/jpeg_encoder/encoder_kernels.h"

#include <atomic>

#include "codec/jpeg_encoder/entropy_coder_body.h"
#include "codec/transpose_avx2.h"
#include "codec/zigzag.h"

#if defined(__x86_64__)
#include <immintrin.h>
// The attribute lets single functions use these instructions while the rest of the file keeps to
// the baseline, so nothing marked with it may run before FastEncoderKernels has answered true.
#define ZEL_AVX2 __attribute__((target("avx2,bmi,bmi2,lzcnt")))
// Helpers that take or return __m256i carry the same target as their callers and are forced
// inline, so no vector has to cross a real call.
#define ZEL_AVX2_INLINE ZEL_AVX2 inline __attribute__((always_inline))
#endif

namespace zel::codec {
namespace {
std::atomic<bool> plain_kernels{false};
}

void UsePlainEncoderKernels(bool plain) { plain_kernels = plain; }

#if defined(__x86_64__)

bool FastEncoderKernels() {
  // The processor is asked once, but the switch is read on each call, so a test can change forms
  // between calls. Relaxed order is enough because the flag guards no other data.
  static const bool present = __builtin_cpu_supports("avx2") && __builtin_cpu_supports("bmi") &&
                              __builtin_cpu_supports("bmi2");  // such processors count leading zeros too
  return present && !plain_kernels.load(std::memory_order_relaxed);
}

namespace {

// ---- Pixels ----

// Four B, G, R pixels in each half become pairs of 16 bits: (B, G) and (R, 128). The constant 128 carries the rounding
// and the level shift through the multiply-add.
struct Pairs {
  __m256i bg, r1;
};
// The masks hold -1 where a zero byte is wanted, so one shuffle both picks the channels and widens
// them to 16 bits. Both loads read 16 bytes although only 12 are used, which is why callers choose
// addresses and masks together.
ZEL_AVX2_INLINE Pairs Spread(const uint8_t* low, const uint8_t* high, __m256i bg, __m256i r) {
  const __m256i pixels =
      _mm256_inserti128_si256(_mm256_castsi128_si256(_mm_loadu_si128(reinterpret_cast<const __m128i*>(low))),
                              _mm_loadu_si128(reinterpret_cast<const __m128i*>(high)), 1);
  return {_mm256_shuffle_epi8(pixels, bg),
          _mm256_or_si256(_mm256_shuffle_epi8(pixels, r), _mm256_set1_epi32(128 << 16))};
}

constexpr int32_t Pair(int32_t low, int32_t high) {
  // Without the mask a negative low factor would spread its sign bits over the high one.
  return static_cast<int32_t>(static_cast<uint32_t>(low & 0xFFFF) | static_cast<uint32_t>(high) << 16);
}
template <int b, int g, int r, int constant>
ZEL_AVX2_INLINE __m256i Mix(const Pairs& p) {
  return _mm256_srai_epi32(_mm256_add_epi32(_mm256_madd_epi16(p.bg, _mm256_set1_epi32(Pair(b, g))),
                                            _mm256_madd_epi16(p.r1, _mm256_set1_epi32(Pair(r, constant)))),
                           12);
}
// The factors add up to 4096, and 128 * -4080 = -128 * 4096 + 2048 is level shift and rounding in
// one. White gives (255 * 4096 - 522240) >> 12 = 127, black gives -522240 >> 12 = -128.
ZEL_AVX2_INLINE __m256i Luma(const Pairs& p) { return Mix<467, 2404, 1225, -4080>(p); }
// The chroma factors add up to 0, so grey gives 0 and no level shift is needed; 128 * 16 = 2048 is
// the rounding alone. Pure blue gives (255 * 2048 + 2048) >> 12 = 128, one more than a signed byte
// holds, and Pass has to allow for it.
ZEL_AVX2_INLINE __m256i Blue(const Pairs& p) { return Mix<2048, -1357, -691, 16>(p); }
ZEL_AVX2_INLINE __m256i Red(const Pairs& p) { return Mix<-333, -1715, 2048, 16>(p); }

ZEL_AVX2_INLINE __m256i EvenPixels(__m256i a, __m256i b) {
  return _mm256_castps_si256(_mm256_shuffle_ps(_mm256_castsi256_ps(a), _mm256_castsi256_ps(b), 0x88));
}
ZEL_AVX2_INLINE void Store128(int16_t* to, __m128i value) { _mm_storeu_si128(reinterpret_cast<__m128i*>(to), value); }

// The places of B and G, and of R, of four pixels that begin at byte 0 (or 4) of a register half.
#define ZEL_BG(o) o, -1, o + 1, -1, o + 3, -1, o + 4, -1, o + 6, -1, o + 7, -1, o + 9, -1, o + 10, -1
#define ZEL_R(o) o + 2, -1, -1, -1, o + 5, -1, -1, -1, o + 8, -1, -1, -1, o + 11, -1, -1, -1

// One row of 16 pixels: luma into two blocks, chroma (when asked for) of the even pixels into one row each.
template <bool chroma>
ZEL_AVX2_INLINE void Row16(const uint8_t* pixels, int16_t* y0, int16_t* y1, int16_t* cb, int16_t* cr) {
  const __m256i bg_a = _mm256_setr_epi8(ZEL_BG(0), ZEL_BG(0)), r_a = _mm256_setr_epi8(ZEL_R(0), ZEL_R(0));
  // Loading pixels 12 to 15 from byte 36 would read 4 bytes past the 48 of this row. The load
  // starts at byte 32 instead, and the masks for that half begin at byte 4.
  const __m256i bg_b = _mm256_setr_epi8(ZEL_BG(0), ZEL_BG(4)), r_b = _mm256_setr_epi8(ZEL_R(0), ZEL_R(4));
  const Pairs a = Spread(pixels, pixels + 12, bg_a, r_a);
  const Pairs b = Spread(pixels + 24, pixels + 32, bg_b, r_b);  // the last load ends with the last pixel
  // Packing works within register halves and leaves pixels 0-3, 8-11, 4-7, 12-15. 0xD8 swaps the
  // two middle quarters, so that the lower half is the left block and the upper half the right
  // one.
  const __m256i luma = _mm256_permute4x64_epi64(_mm256_packs_epi32(Luma(a), Luma(b)), 0xD8);
  Store128(y0, _mm256_castsi256_si128(luma));
  Store128(y1, _mm256_extracti128_si256(luma, 1));
  if constexpr (chroma) {
    const Pairs even{EvenPixels(a.bg, b.bg), EvenPixels(a.r1, b.r1)};  // pixels 0 2 8 10 | 4 6 12 14
    const __m256i both = _mm256_packs_epi32(Blue(even), Red(even));
    // Each 32-bit element holds two samples. The pack leaves Cb 0 2 8 10, Cr 0 2 8 10 in one half
    // and 4 6 12 14 of both in the other; this order gathers the eight of Cb in front of the eight
    // of Cr.
    const __m256i sorted = _mm256_permutevar8x32_epi32(both, _mm256_setr_epi32(0, 4, 1, 5, 2, 6, 3, 7));
    Store128(cb, _mm256_castsi256_si128(sorted));
    Store128(cr, _mm256_extracti128_si256(sorted, 1));
  }
}

ZEL_AVX2_INLINE void Row8(const uint8_t* pixels, int16_t* y, int16_t* cb, int16_t* cr) {
  // Eight pixels are 24 bytes, so the second load starts at byte 8 and ends with the last pixel;
  // pixel 4, at byte 12, is then byte 4 of its half.
  const Pairs p =
      Spread(pixels, pixels + 8, _mm256_setr_epi8(ZEL_BG(0), ZEL_BG(4)), _mm256_setr_epi8(ZEL_R(0), ZEL_R(4)));
  const __m256i luma_blue = _mm256_permute4x64_epi64(_mm256_packs_epi32(Luma(p), Blue(p)), 0xD8);
  const __m256i red = Red(p);
  Store128(y, _mm256_castsi256_si128(luma_blue));
  Store128(cb, _mm256_extracti128_si256(luma_blue, 1));
  Store128(cr, _mm_packs_epi32(_mm256_castsi256_si128(red), _mm256_extracti128_si256(red, 1)));
}

ZEL_AVX2 void Fetch444(const uint8_t* pixels, uint64_t stride, uint32_t count, int16_t* blocks) {
  for (uint32_t row = 0; row < 8; ++row, pixels += stride, blocks += 8) {
    int16_t* to = blocks;
    for (uint32_t m = 0; m < count; ++m, to += 3 * 64) Row8(pixels + 24 * m, to, to + 64, to + 128);
  }
}
ZEL_AVX2 void Fetch422(const uint8_t* pixels, uint64_t stride, uint32_t count, int16_t* blocks) {
  for (uint32_t row = 0; row < 8; ++row, pixels += stride, blocks += 8) {
    int16_t* to = blocks;
    for (uint32_t m = 0; m < count; ++m, to += 4 * 64) Row16<true>(pixels + 48 * m, to, to + 64, to + 128, to + 192);
  }
}
ZEL_AVX2 void Fetch420(const uint8_t* pixels, uint64_t stride, uint32_t count, int16_t* blocks) {
  for (uint32_t row = 0; row < 16; row += 2, pixels += 2 * stride) {
    // Row 10, for example, goes to 128 + 16: the third row of the lower left luma block. Its
    // chroma goes to row 5, at 256 + 40.
    int16_t* to = blocks + (row & 8) * 16 + (row & 7) * 8;  // the lower luma blocks stand 128 samples behind
    int16_t* chroma = blocks + 4 * 64 + row * 4;
    for (uint32_t m = 0; m < count; ++m, to += 6 * 64, chroma += 6 * 64) {
      Row16<true>(pixels + 48 * m, to, to + 64, chroma, chroma + 64);
      // The odd row gives luma alone. Chroma is taken from the even pixels of the even rows,
      // without averaging, which is why FetchWholeMcusFast turns averaging jobs away.
      Row16<false>(pixels + stride + 48 * m, to + 8, to + 72, nullptr, nullptr);
    }
  }
}

// ---- Transform: two blocks at once, one in each half of the registers ----

template <int round, int shift>
ZEL_AVX2_INLINE __m256i Pack(__m256i low, __m256i high) {
  const __m256i half = _mm256_set1_epi32(round);
  return _mm256_packs_epi32(_mm256_srai_epi32(_mm256_add_epi32(low, half), shift),
                            _mm256_srai_epi32(_mm256_add_epi32(high, half), shift));
}
template <int a, int b, int round, int shift>
ZEL_AVX2_INLINE __m256i Even(__m256i low, __m256i high) {
  const __m256i factors = _mm256_set1_epi32(Pair(a, b));
  return Pack<round, shift>(_mm256_madd_epi16(low, factors), _mm256_madd_epi16(high, factors));
}
template <int a, int b, int c, int d, int round, int shift>
ZEL_AVX2_INLINE __m256i Odd(const __m256i (&pairs)[4]) {
  const __m256i ab = _mm256_set1_epi32(Pair(a, b)), cd = _mm256_set1_epi32(Pair(c, d));
  return Pack<round, shift>(_mm256_add_epi32(_mm256_madd_epi16(pairs[0], ab), _mm256_madd_epi16(pairs[2], cd)),
                            _mm256_add_epi32(_mm256_madd_epi16(pairs[1], ab), _mm256_madd_epi16(pairs[3], cd)));
}

template <bool first>
ZEL_AVX2_INLINE void Pass(__m256i (&r)[8]) {
  // The factors are scaled by 4096. The first pass shifts right by 9 and so keeps its results 8
  // times too large, for precision; the second shifts by 15 and takes the 8 out again. The sums
  // without factors must follow the same scale, hence the shift left by 3 here and the rounding
  // (1, 1, 4, 3) below.
  constexpr int round = first ? 256 : 16384, shift = first ? 9 : 15;
  const __m256i s07 = _mm256_add_epi16(r[0], r[7]), s16 = _mm256_add_epi16(r[1], r[6]);
  const __m256i s25 = _mm256_add_epi16(r[2], r[5]), s34 = _mm256_add_epi16(r[3], r[4]);
  const __m256i d07 = _mm256_sub_epi16(r[0], r[7]), d16 = _mm256_sub_epi16(r[1], r[6]);
  const __m256i d25 = _mm256_sub_epi16(r[2], r[5]), d34 = _mm256_sub_epi16(r[3], r[4]);
  // Blocks of the purest red or blue reach +32768 here: saturated and then summed in 32 bits they come out exact.
  const __m256i e0 = _mm256_adds_epi16(s07, s34), e1 = _mm256_adds_epi16(s16, s25);
  const __m256i e2 = _mm256_subs_epi16(s07, s34), e3 = _mm256_subs_epi16(s16, s25);
  if constexpr (first) {
    r[0] = _mm256_slli_epi16(_mm256_add_epi16(e0, e1), 3);
    r[4] = _mm256_slli_epi16(_mm256_sub_epi16(e0, e1), 3);
  } else {
    const __m256i low = _mm256_unpacklo_epi16(e0, e1), high = _mm256_unpackhi_epi16(e0, e1);
    // This sum needs 32 bits. A block full of 128 has e0 = e1 = 32767 after saturation, and (32767
    // + 32767 + 4) >> 3 = 8192, just what 64 * 128 gives without it.
    r[0] = Even<1, 1, 4, 3>(low, high);
    r[4] = Even<1, -1, 4, 3>(low, high);
  }
  const __m256i low = _mm256_unpacklo_epi16(e2, e3), high = _mm256_unpackhi_epi16(e2, e3);
  r[2] = Even<5352, 2217, round, shift>(low, high);
  r[6] = Even<2217, -5352, round, shift>(low, high);
  const __m256i odd[4] = {_mm256_unpacklo_epi16(d07, d16), _mm256_unpackhi_epi16(d07, d16),
                          _mm256_unpacklo_epi16(d25, d34), _mm256_unpackhi_epi16(d25, d34)};
  r[1] = Odd<5681, 4816, 3218, 1130, round, shift>(odd);
  r[3] = Odd<4816, -1129, -5680, -3218, round, shift>(odd);
  r[5] = Odd<3218, -5680, 1130, 4816, round, shift>(odd);
  r[7] = Odd<1130, -3217, 4816, -5681, round, shift>(odd);
}

// Both halves get the same eight table values, since the two blocks share their steps. The load is
// an aligned one: the tables must begin on a 16-byte boundary.
ZEL_AVX2_INLINE __m256i Both(const uint16_t* table) {
  return _mm256_broadcastsi128_si256(_mm_load_si128(reinterpret_cast<const __m128i*>(table)));
}

// Shuffles that bring 16 row-major bytes (two rows) to their places among 16 stored ones.
struct alignas(16) StoredOrder {
  int8_t mask[4][4][16];  // [stored quarter][row-major quarter]
};
constexpr StoredOrder kStoredOrder = [] {
  StoredOrder order{};
  for (int k = 0; k < 64; ++k) {
    for (int from = 0; from < 4; ++from) {
      // kZigzag[k] is the row-major place of stored value k. Stored value 3 has place 16, so it
      // comes from byte 0 of the second pair of rows, and the masks of the other three pairs hold
      // -1 there. As -1 yields zero, the four shuffled results can simply be joined with OR.
      order.mask[k / 16][from][k % 16] = static_cast<int8_t>(kZigzag[k] / 16 == from ? kZigzag[k] % 16 : -1);
    }
  }
  return order;
}();

template <int quarter>
ZEL_AVX2_INLINE __m256i Stored(const __m256i (&rows)[4]) {
  __m256i result = _mm256_setzero_si256();
  for (int from = 0; from < 4; ++from) {
    // In zigzag order the first 16 values reach no further than place 32 and the last 16 begin no
    // earlier than place 31, so these two masks would yield nothing but zeros.
    if ((quarter == 0 && from == 3) || (quarter == 3 && from == 0)) continue;
    const __m256i mask =
        _mm256_broadcastsi128_si256(_mm_load_si128(reinterpret_cast<const __m128i*>(kStoredOrder.mask[quarter][from])));
    result = _mm256_or_si256(result, _mm256_shuffle_epi8(rows[from], mask));
  }
  return result;
}

ZEL_AVX2_INLINE void TransformTwo(int16_t* a, int16_t* b, const QuantSteps& steps, CodedBlock* coded_a,
                                  CodedBlock* coded_b) {
  __m256i r[8];
  for (int i = 0; i < 8; ++i) {
    r[i] = _mm256_inserti128_si256(_mm256_castsi128_si256(_mm_loadu_si128(reinterpret_cast<const __m128i*>(a + 8 * i))),
                                   _mm_loadu_si128(reinterpret_cast<const __m128i*>(b + 8 * i)), 1);
  }
  // Pass works across registers, one per input position. Transposing first makes it transform the
  // rows; transposing again makes it transform the columns and leaves the result in row-major
  // order.
  Transpose(r);
  Pass<true>(r);
  Transpose(r);
  Pass<false>(r);
  for (int i = 0; i < 8; ++i) {
    // The magnitude is quantised and the sign put back afterwards, so positive and negative values
    // round alike. _mm256_sign_epi16 also gives 0 where the coefficient was 0.
    const __m256i magnitude = _mm256_add_epi16(_mm256_abs_epi16(r[i]), Both(steps.half.data() + 8 * i));
    // The lowest three bits are dropped before the multiplications: 100 becomes 12 and then 192.
    // The two high-half products with reciprocal and scale stand in for the division.
    const __m256i m = _mm256_slli_epi16(_mm256_srli_epi16(magnitude, 3), 4);
    const __m256i quotient = _mm256_mulhi_epu16(_mm256_mulhi_epu16(m, Both(steps.reciprocal.data() + 8 * i)),
                                                Both(steps.scale.data() + 8 * i));
    r[i] = _mm256_sign_epi16(quotient, r[i]);
    Store128(a + 8 * i, _mm256_castsi256_si128(r[i]));
    Store128(b + 8 * i, _mm256_extracti128_si256(r[i], 1));
  }
  // Packing saturates, so a large value becomes 127 or -128 but no non-zero value turns into 0.
  // The exact values remain in a and b, where the entropy coder looks them up.
  const __m256i rows[4] = {_mm256_packs_epi16(r[0], r[1]), _mm256_packs_epi16(r[2], r[3]),
                           _mm256_packs_epi16(r[4], r[5]), _mm256_packs_epi16(r[6], r[7])};
  const __m256i stored[4] = {Stored<0>(rows), Stored<1>(rows), Stored<2>(rows), Stored<3>(rows)};
  uint64_t zero_a = 0, zero_b = 0;
  for (int i = 0; i < 4; ++i) {
    _mm_store_si128(reinterpret_cast<__m128i*>(coded_a->values.data() + 16 * i), _mm256_castsi256_si128(stored[i]));
    _mm_store_si128(reinterpret_cast<__m128i*>(coded_b->values.data() + 16 * i),
                    _mm256_extracti128_si256(stored[i], 1));
    // The lower 16 bits of the mask belong to the first block, the upper 16 to the second. Bit k
    // of the finished mask is stored value k, the order in which the coder walks it.
    const auto zero = static_cast<uint32_t>(_mm256_movemask_epi8(_mm256_cmpeq_epi8(stored[i], _mm256_setzero_si256())));
    zero_a |= uint64_t{zero & 0xFFFF} << (16 * i);
    zero_b |= uint64_t{zero >> 16} << (16 * i);
  }
  coded_a->non_zero = ~zero_a;
  coded_b->non_zero = ~zero_b;
}

ZEL_AVX2 void TransformAll(int16_t* blocks, uint32_t count, const QuantSteps& steps, CodedBlock* coded) {
  uint32_t i = 0;
  for (; i + 2 <= count; i += 2) TransformTwo(blocks + 64 * i, blocks + 64 * (i + 1), steps, coded + i, coded + i + 1);
  // An odd last block is paired with itself. TransformTwo loads everything before it stores, and
  // both halves then write equal results to the same places.
  if (i < count) TransformTwo(blocks + 64 * i, blocks + 64 * i, steps, coded + i, coded + i);
}

ZEL_AVX2 void CodeAll(const McuCoding& coding, const CodedBlock* coded, const int16_t* blocks, uint32_t count,
                      std::array<int32_t, 4>& predictors, BitSink& sink) {
  // The shared body is inlined here under this function's target, so its bit counts and shifts can
  // use the faster instructions.
  body::Code(coding, coded, blocks, count, predictors, sink);
}

}  // namespace

// Picture edges are not looked at: `count` whole MCUs from `column` on must lie inside the pixels,
// with all their rows. Luma must have the full sampling and both chroma components a single block
// per MCU.
bool FetchWholeMcusFast(const McuJob& job, uint32_t column, uint32_t row, uint32_t count, int16_t* blocks) {
  if (job.mode != ColourMode::YCbCr || job.averaging || !FastEncoderKernels()) return false;
  for (int c = 0; c < 3; ++c) {
    if (job.h[c] != (c == 0 ? job.h_max : 1) || job.v[c] != (c == 0 ? job.v_max : 1)) return false;
  }
  const uint8_t* pixels =
      job.pixels + uint64_t{row} * job.McuHeight() * job.stride + uint64_t{column} * job.McuWidth() * 3;
  switch (job.h_max << 4 | job.v_max) {
    case 0x11:
      Fetch444(pixels, job.stride, count, blocks);
      return true;
    case 0x21:
      Fetch422(pixels, job.stride, count, blocks);
      return true;
    case 0x22:
      Fetch420(pixels, job.stride, count, blocks);
      return true;
    default:
      return false;
  }
}

bool TransformBlocksFast(int16_t* blocks, uint32_t count, const QuantSteps& steps, CodedBlock* coded) {
  if (!FastEncoderKernels()) return false;
  TransformAll(blocks, count, steps, coded);
  return true;
}

bool CodeMcusFast(const McuCoding& coding, const CodedBlock* coded, const int16_t* blocks, uint32_t count,
                  std::array<int32_t, 4>& predictors, BitSink& sink) {
  if (!FastEncoderKernels()) return false;
  CodeAll(coding, coded, blocks, count, predictors, sink);
  return true;
}

#else

bool FastEncoderKernels() { return false; }
bool FetchWholeMcusFast(const McuJob&, uint32_t, uint32_t, uint32_t, int16_t*) { return false; }
bool TransformBlocksFast(int16_t*, uint32_t, const QuantSteps&, CodedBlock*) { return false; }
bool CodeMcusFast(const McuCoding&, const CodedBlock*, const int16_t*, uint32_t, std::array<int32_t, 4>&, BitSink&) {
  return false;
}

#endif

}  // namespace zel::codec
