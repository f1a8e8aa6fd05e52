// Six taps and the linear mix with sixteen pixels in one vector; resampling.cpp has the plain forms, which define the
// results.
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
constexpr int32_t kWindowWidth = 32;
constexpr __mmask32 kLowHalves = 0x55555555;

// The window has one row more than a pixel has taps.
template <int32_t kWindowTaps>
struct Window {
  static constexpr int32_t kHeight = kWindowTaps + 1;
  int32_t left, top;
  __m512i firsts;  // where the first neighbour of each pixel lies in two rows of the window, one behind the other

  // False where no window holds the neighbours of all pixels from `i` on.
  ZEL_AVX512 bool Place(const Plane<const uint16_t>& plane, const Places& places, int32_t i) {
    constexpr int32_t kBefore = kWindowTaps / 2 - 1;
    const int32_t column = places.column[i], row = std::min(places.row[i], places.row[i + kGroup - 1]);
    left = column - kBefore, top = row - kBefore;
    if (left < 0 || top < 0 || left + kWindowWidth > plane.width() || top + kHeight > plane.height()) return false;
    const __m512i dx = _mm512_sub_epi32(_mm512_loadu_si512(places.column + i), _mm512_set1_epi32(column));
    const __m512i dy = _mm512_sub_epi32(_mm512_loadu_si512(places.row + i), _mm512_set1_epi32(row));
    firsts = _mm512_add_epi32(dx, _mm512_mullo_epi32(dy, _mm512_set1_epi32(kWindowWidth)));
    return !_mm512_cmpgt_epu32_mask(dx, _mm512_set1_epi32(kWindowWidth - kWindowTaps)) &&
           !_mm512_cmpgt_epu32_mask(dy, _mm512_set1_epi32(kHeight - kWindowTaps));
  }
  ZEL_AVX512 void Load(const Plane<const uint16_t>& plane, __m512i (&rows)[kHeight]) const {
    for (int32_t y = 0; y < kHeight; ++y) rows[y] = _mm512_loadu_si512(plane[top + y] + left);
  }
  // The neighbour of each pixel that lies `x` behind and `y` below its first.
  ZEL_AVX512 __m512 Neighbours(const __m512i (&rows)[kHeight], int x, int y) const {
    const __m512i at = _mm512_add_epi32(firsts, _mm512_set1_epi32(x));
    return _mm512_cvtepi32_ps(_mm512_maskz_permutex2var_epi16(kLowHalves, rows[y], at, rows[y + 1]));
  }
};

ZEL_AVX512 inline void StoreRounded(__m512 values, uint16_t* out) {
  const __m512i whole = _mm512_cvttps_epi32(values + _mm512_set1_ps(0.5f));
  _mm256_storeu_si256(reinterpret_cast<__m256i*>(out),
                      _mm512_cvtusepi32_epi16(_mm512_max_epi32(whole, _mm512_setzero_si512())));
}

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
  Window<kTaps> window;
  if (!window.Place(planes.from[0], places, i)) return false;
  __m512 across[kTaps];
  for (int tap = 0; tap < kTaps; ++tap) across[tap] = TapWeights(tap, _mm512_loadu_ps(places.right + i));
  for (int32_t c = 0; c < planes.count; ++c) {
    __m512i rows[kTaps + 1];
    window.Load(planes.from[c], rows);
    __m512 columns[kTaps], parts[kTaps];
#pragma GCC unroll 6
    for (int x = 0; x < kTaps; ++x) {
#pragma GCC unroll 6
      for (int y = 0; y < kTaps; ++y)
        parts[y] = _mm512_loadu_ps(places.rowWeights[y] + i) * window.Neighbours(rows, x, y);
      columns[x] = SumOfSix(parts) * across[x];
    }
    StoreRounded(SumOfSix(columns), out[c] + i);
  }
  return true;
}

ZEL_AVX512 inline __m512 Mix(__m512 from, __m512 to, __m512 part) { return from + (to - from) * part; }

ZEL_AVX512 inline bool MixGroup(const MappedPlanes<uint16_t>& planes, const Places& places, int32_t i,
                                uint16_t* const (&out)[4]) {
  Window<2> window;
  if (!window.Place(planes.from[0], places, i)) return false;
  const __m512 right = _mm512_loadu_ps(places.right + i), down = _mm512_loadu_ps(places.down + i);
  for (int32_t c = 0; c < planes.count; ++c) {
    __m512i rows[3];
    window.Load(planes.from[c], rows);
    const __m512 above = Mix(window.Neighbours(rows, 0, 0), window.Neighbours(rows, 1, 0), right);
    const __m512 below = Mix(window.Neighbours(rows, 0, 1), window.Neighbours(rows, 1, 1), right);
    StoreRounded(Mix(above, below, down), out[c] + i);
  }
  return true;
}

// What lies in no window is left to the narrower form.
template <auto kWide, auto kNarrow>
ZEL_AVX512 int32_t ByGroups(const MappedPlanes<uint16_t>& planes, const Places& places, int32_t i, int32_t count,
                            uint16_t* const (&out)[4]) {
  for (; i + kGroup <= count; i += kGroup) {
    if (kWide(planes, places, i, out)) continue;
    if (const int32_t end = kNarrow(planes, places, i, i + kGroup, out); end < i + kGroup) return end;
  }
  return kNarrow(planes, places, i, count, out);
}

}  // namespace

int32_t SampleInsideAvx512(const MappedPlanes<uint16_t>& planes, const Places& places, int32_t first, int32_t count,
                           uint16_t* const (&out)[4]) {
  return ByGroups<SampleGroup, SampleInsideAvx2<uint16_t>>(planes, places, first, count, out);
}

int32_t MixInsideAvx512(const MappedPlanes<uint16_t>& planes, const Places& places, int32_t first, int32_t count,
                        uint16_t* const (&out)[4]) {
  return ByGroups<MixGroup, MixInsideAvx2<uint16_t>>(planes, places, first, count, out);
}

}  // namespace zel::resampling

#else

int32_t zel::resampling::SampleInsideAvx512(const MappedPlanes<uint16_t>&, const Places&, int32_t first, int32_t,
                                            uint16_t* const (&)[4]) {
  return first;
}

int32_t zel::resampling::MixInsideAvx512(const MappedPlanes<uint16_t>&, const Places&, int32_t first, int32_t,
                                         uint16_t* const (&)[4]) {
  return first;
}

#endif
