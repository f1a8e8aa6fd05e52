// The row kernels for 32 samples at a time, with the results of pixel_rows.cpp.
#include "codec/jpeg_decoder/pixel_rows.h"

#if defined(__x86_64__)
#include <immintrin.h>

#define ZEL_AVX2 __attribute__((target("avx2")))
#define ZEL_AVX2_INLINE __attribute__((target("avx2"), always_inline)) inline

namespace zel::codec {
namespace {

ZEL_AVX2_INLINE __m256i Load(const uint8_t* from) { return _mm256_loadu_si256(reinterpret_cast<const __m256i*>(from)); }
ZEL_AVX2_INLINE void Store(uint8_t* to, __m256i value) { _mm256_storeu_si256(reinterpret_cast<__m256i*>(to), value); }

ZEL_AVX2_INLINE void StorePairs(uint8_t* to, __m256i even, __m256i odd) {
  const __m256i low = _mm256_unpacklo_epi8(even, odd), high = _mm256_unpackhi_epi8(even, odd);
  Store(to, _mm256_permute2x128_si256(low, high, 0x20));
  Store(to + 32, _mm256_permute2x128_si256(low, high, 0x31));
}

ZEL_AVX2 void Interpolate2(const uint8_t* in, uint8_t* out, int count) {
  int i = 0;
  for (; i + 32 <= count; i += 32) {
    const __m256i here = Load(in + i);
    StorePairs(out + 2 * i, here, _mm256_avg_epu8(here, Load(in + i + 1)));
  }
  if (i < count) kPlainPixelRows.interpolate2(in + i, out + 2 * i, count - i);
}

ZEL_AVX2 void Repeat2(const uint8_t* in, uint8_t* out, int count) {
  int i = 0;
  for (; i + 32 <= count; i += 32) {
    const __m256i here = Load(in + i);
    StorePairs(out + 2 * i, here, here);
  }
  if (i < count) kPlainPixelRows.repeat2(in + i, out + 2 * i, count - i);
}

// The same sixteen places for both halves of a register.
ZEL_AVX2_INLINE __m256i Spread(char b0, char b1, char b2, char b3, char b4, char b5, char b6, char b7, char b8, char b9,
                               char b10, char b11, char b12, char b13, char b14, char b15) {
  return _mm256_setr_epi8(b0, b1, b2, b3, b4, b5, b6, b7, b8, b9, b10, b11, b12, b13, b14, b15, b0, b1, b2, b3, b4, b5,
                          b6, b7, b8, b9, b10, b11, b12, b13, b14, b15);
}
ZEL_AVX2_INLINE __m256i Merge(__m256i p, __m256i q, __m256i r) { return _mm256_or_si256(_mm256_or_si256(p, q), r); }

// 32 pixels of three bytes. The tables spread the 16 samples of each half over 48 bytes.
ZEL_AVX2_INLINE void StoreTriples(uint8_t* to, __m256i a, __m256i b, __m256i c) {
  constexpr char x = -128;
  const __m256i first = Merge(_mm256_shuffle_epi8(a, Spread(0, x, x, 1, x, x, 2, x, x, 3, x, x, 4, x, x, 5)),
                              _mm256_shuffle_epi8(b, Spread(x, 0, x, x, 1, x, x, 2, x, x, 3, x, x, 4, x, x)),
                              _mm256_shuffle_epi8(c, Spread(x, x, 0, x, x, 1, x, x, 2, x, x, 3, x, x, 4, x)));
  const __m256i second = Merge(_mm256_shuffle_epi8(a, Spread(x, x, 6, x, x, 7, x, x, 8, x, x, 9, x, x, 10, x)),
                               _mm256_shuffle_epi8(b, Spread(5, x, x, 6, x, x, 7, x, x, 8, x, x, 9, x, x, 10)),
                               _mm256_shuffle_epi8(c, Spread(x, 5, x, x, 6, x, x, 7, x, x, 8, x, x, 9, x, x)));
  const __m256i third = Merge(_mm256_shuffle_epi8(a, Spread(x, 11, x, x, 12, x, x, 13, x, x, 14, x, x, 15, x, x)),
                              _mm256_shuffle_epi8(b, Spread(x, x, 11, x, x, 12, x, x, 13, x, x, 14, x, x, 15, x)),
                              _mm256_shuffle_epi8(c, Spread(10, x, x, 11, x, x, 12, x, x, 13, x, x, 14, x, x, 15)));
  Store(to, _mm256_permute2x128_si256(first, second, 0x20));
  Store(to + 32, _mm256_blend_epi32(third, first, 0xF0));
  Store(to + 64, _mm256_permute2x128_si256(second, third, 0x31));
}

// Half of the pixels, in 16-bit lanes. Sums and a rounding high product give the terms of the plain form exactly.
ZEL_AVX2_INLINE __m256i Sum(__m256i p, __m256i q) { return _mm256_add_epi16(p, q); }
ZEL_AVX2_INLINE __m256i Part(__m256i p, short factor) { return _mm256_mulhrs_epi16(p, _mm256_set1_epi16(factor)); }

struct Terms {
  __m256i b, g, r;
};
ZEL_AVX2_INLINE Terms Convert(__m256i y, __m256i u, __m256i v) {
  const __m256i middle = _mm256_set1_epi16(128);
  u = _mm256_sub_epi16(u, middle);
  v = _mm256_sub_epi16(v, middle);
  return {Sum(Sum(y, Sum(u, u)), Part(u, -7470)), Sum(y, Sum(Part(u, -11276), Part(v, -23400))),
          Sum(Sum(y, v), Part(v, 13172))};
}

ZEL_AVX2_INLINE Terms Convert32(const uint8_t* y, const uint8_t* u, const uint8_t* v) {
  const __m256i zero = _mm256_setzero_si256(), ys = Load(y), us = Load(u), vs = Load(v);
  const Terms low =
      Convert(_mm256_unpacklo_epi8(ys, zero), _mm256_unpacklo_epi8(us, zero), _mm256_unpacklo_epi8(vs, zero));
  const Terms high =
      Convert(_mm256_unpackhi_epi8(ys, zero), _mm256_unpackhi_epi8(us, zero), _mm256_unpackhi_epi8(vs, zero));
  return {_mm256_packus_epi16(low.b, high.b), _mm256_packus_epi16(low.g, high.g), _mm256_packus_epi16(low.r, high.r)};
}

ZEL_AVX2 void YccToBgr(const uint8_t* y, const uint8_t* u, const uint8_t* v, uint8_t* out, int count) {
  int i = 0;
  for (; i + 32 <= count; i += 32) {
    const Terms bytes = Convert32(y + i, u + i, v + i);
    StoreTriples(out + 3 * i, bytes.b, bytes.g, bytes.r);
  }
  if (i < count) kPlainPixelRows.yccToBgr(y + i, u + i, v + i, out + 3 * i, count - i);
}

ZEL_AVX2 void YccToPlanes(const uint8_t* y, const uint8_t* u, const uint8_t* v, uint8_t* b, uint8_t* g, uint8_t* r,
                          int count) {
  int i = 0;
  for (; i + 32 <= count; i += 32) {
    const Terms bytes = Convert32(y + i, u + i, v + i);
    Store(b + i, bytes.b);
    Store(g + i, bytes.g);
    Store(r + i, bytes.r);
  }
  if (i < count) kPlainPixelRows.yccToPlanes(y + i, u + i, v + i, b + i, g + i, r + i, count - i);
}

ZEL_AVX2 void Interleave3(const uint8_t* a, const uint8_t* b, const uint8_t* c, uint8_t* out, int count) {
  int i = 0;
  for (; i + 32 <= count; i += 32) StoreTriples(out + 3 * i, Load(a + i), Load(b + i), Load(c + i));
  if (i < count) kPlainPixelRows.interleave3(a + i, b + i, c + i, out + 3 * i, count - i);
}

}  // namespace

const PixelRowKernels kAvx2PixelRows = {Interpolate2, Repeat2, YccToBgr, YccToPlanes, Interleave3};

}  // namespace zel::codec
#endif
