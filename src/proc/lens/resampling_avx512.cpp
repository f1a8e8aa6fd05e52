// Six taps with sixteen pixels in one vector; resampling.cpp has the plain form, which defines the result.
#include <algorithm>

#include "proc/lens/resampling_runs.h"

#if defined(__x86_64__)

// The intrinsics of g++ 12 begin some results undefined, on purpose, and it warns of that.
#pragma GCC diagnostic ignored "-Wuninitialized"
#if !defined(__clang__)
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"
#endif
#include <immintrin.h>

#define ZEL_AVX512 __attribute__((target("avx512bw")))

namespace zel::resampling {
namespace {

constexpr int32_t kGroup = 16, kTaps = 6;
// All neighbours of a group are taken from one window of the picture: a vector of samples from each of its rows.
constexpr int32_t kWindowWidth = 32, kWindowHeight = kTaps + 1;

ZEL_AVX512 inline __m512 SumOfSix(const __m512 (&parts)[kTaps]) {
  return ((parts[0] + parts[1]) + (parts[2] + parts[3])) + (parts[4] + parts[5]);
}

ZEL_AVX512 inline __m512 TapWeights(int tap, __m512 parts) {
  __m512 weights = _mm512_set1_ps(kTapPolynomials[0][tap]);
  for (int power = 1; power < 4; ++power) weights = weights * parts + _mm512_set1_ps(kTapPolynomials[power][tap]);
  return weights;
}

// False, with nothing written, where no window holds the neighbours of all pixels from `i` on.
ZEL_AVX512 inline bool SampleGroup(const MappedPlanes<uint16_t>& planes, const Places& places, int32_t i,
                                   uint16_t* const (&out)[4]) {
  const int32_t column = places.column[i], row = std::min(places.row[i], places.row[i + kGroup - 1]);
  const int32_t left = column - 2, top = row - 2;
  if (left < 0 || top < 0 || left + kWindowWidth > planes.from[0].width() ||
      top + kWindowHeight > planes.from[0].height())
    return false;
  const __m512i dx = _mm512_sub_epi32(_mm512_loadu_si512(places.column + i), _mm512_set1_epi32(column));
  const __m512i dy = _mm512_sub_epi32(_mm512_loadu_si512(places.row + i), _mm512_set1_epi32(row));
  if (_mm512_cmpgt_epu32_mask(dx, _mm512_set1_epi32(kWindowWidth - kTaps)) ||
      _mm512_cmpgt_epu32_mask(dy, _mm512_set1_epi32(kWindowHeight - kTaps)))
    return false;

  // Where the first neighbour lies in two rows of the window, one behind the other.
  const __m512i firsts = _mm512_add_epi32(dx, _mm512_mullo_epi32(dy, _mm512_set1_epi32(kWindowWidth)));
  constexpr __mmask32 kLowHalves = 0x55555555;
  __m512 across[kTaps];
  for (int tap = 0; tap < kTaps; ++tap) across[tap] = TapWeights(tap, _mm512_loadu_ps(places.right + i));
  for (int32_t c = 0; c < planes.count; ++c) {
    __m512i window[kWindowHeight];
    for (int32_t y = 0; y < kWindowHeight; ++y) window[y] = _mm512_loadu_si512(planes.from[c][top + y] + left);
    __m512 columns[kTaps], parts[kTaps];
#pragma GCC unroll 6
    for (int x = 0; x < kTaps; ++x) {
      const __m512i at = _mm512_add_epi32(firsts, _mm512_set1_epi32(x));
#pragma GCC unroll 6
      for (int y = 0; y < kTaps; ++y)
        parts[y] = _mm512_loadu_ps(places.rowWeights[y] + i) *
                   _mm512_cvtepi32_ps(_mm512_maskz_permutex2var_epi16(kLowHalves, window[y], at, window[y + 1]));
      columns[x] = SumOfSix(parts) * across[x];
    }
    const __m512i whole = _mm512_cvttps_epi32(SumOfSix(columns) + _mm512_set1_ps(0.5f));
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(out[c] + i),
                        _mm512_cvtusepi32_epi16(_mm512_max_epi32(whole, _mm512_setzero_si512())));
  }
  return true;
}

ZEL_AVX512 int32_t SampleGroups(const MappedPlanes<uint16_t>& planes, const Places& places, int32_t i, int32_t count,
                                uint16_t* const (&out)[4]) {
  for (; i + kGroup <= count; i += kGroup) {
    if (SampleGroup(planes, places, i, out)) continue;
    if (const int32_t end = SampleInsideAvx2(planes, places, i, i + kGroup, out); end < i + kGroup) return end;
  }
  return SampleInsideAvx2(planes, places, i, count, out);
}

}  // namespace

int32_t SampleInsideAvx512(const MappedPlanes<uint16_t>& planes, const Places& places, int32_t first, int32_t count,
                           uint16_t* const (&out)[4]) {
  return SampleGroups(planes, places, first, count, out);
}

}  // namespace zel::resampling

#else

int32_t zel::resampling::SampleInsideAvx512(const MappedPlanes<uint16_t>&, const Places&, int32_t first, int32_t,
                                            uint16_t* const (&)[4]) {
  return first;
}

#endif
