// Six taps with the neighbours of a row in one vector, and the linear mix of eight pixels at once; resampling.cpp has
// the plain forms, which define the results.
#include "proc/lens/resampling_runs.h"

#if defined(__x86_64__)

#include <immintrin.h>

#include <algorithm>

#define ZEL_AVX2 __attribute__((target("avx2")))

namespace zel::resampling {
namespace {

ZEL_AVX2 inline __m256 LoadEight(const uint16_t* samples) {
  return _mm256_cvtepi32_ps(_mm256_cvtepu16_epi32(_mm_loadu_si128(reinterpret_cast<const __m128i*>(samples))));
}
ZEL_AVX2 inline __m256 LoadEight(const uint8_t* samples) {
  return _mm256_cvtepi32_ps(_mm256_cvtepu8_epi32(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(samples))));
}

ZEL_AVX2 inline __m256 ColumnWeights(float part) {
  const __m256 f = _mm256_set1_ps(part);
  __m256 weights = _mm256_load_ps(kTapPolynomials[0]);
  for (int power = 1; power < 4; ++power) weights = weights * f + _mm256_load_ps(kTapPolynomials[power]);
  return weights;
}

// The six rows around a place, each with its weight.
template <class T>
ZEL_AVX2 inline __m256 ColumnSums(const T* first, ptrdiff_t stride, const __m256 (&weights)[6]) {
  __m256 pairs[3];
  for (int k = 0; k < 3; ++k)
    pairs[k] = weights[2 * k] * LoadEight(first + 2 * k * stride) +
               weights[2 * k + 1] * LoadEight(first + (2 * k + 1) * stride);
  return (pairs[0] + pairs[1]) + pairs[2];
}

template <class T>
ZEL_AVX2 inline void StoreRounded(__m256 values, T* out) {
  const __m256i whole = _mm256_cvttps_epi32(values + _mm256_set1_ps(0.5f));
  const __m128i words = _mm_packus_epi32(_mm256_castsi256_si128(whole), _mm256_extracti128_si256(whole, 1));
  if (sizeof(T) == 2) return _mm_storeu_si128(reinterpret_cast<__m128i*>(out), words);
  _mm_storel_epi64(reinterpret_cast<__m128i*>(out), _mm_packus_epi16(words, words));
}

// Eight samples from their weighted columns.
template <class T>
ZEL_AVX2 inline void StoreSums(const __m256* columns, T* out) {
  const __m256 first = _mm256_hadd_ps(_mm256_hadd_ps(columns[0], columns[1]), _mm256_hadd_ps(columns[2], columns[3]));
  const __m256 second = _mm256_hadd_ps(_mm256_hadd_ps(columns[4], columns[5]), _mm256_hadd_ps(columns[6], columns[7]));
  StoreRounded(_mm256_permute2f128_ps(first, second, 0x20) + _mm256_permute2f128_ps(first, second, 0x31), out);
}

// Two short loops: in one long one, each pixel would wait for its own sums.
template <class T, int kPlanes>
ZEL_AVX2 int32_t SampleInside(const MappedPlanes<T>& planes, const Places& places, int32_t first, int32_t count,
                              T* const (&out)[4]) {
  constexpr int32_t kGroup = 32;
  const int32_t width = planes.from[0].width(), height = planes.from[0].height();
  const ptrdiff_t stride = planes.from[0].rowBytes() / static_cast<ptrdiff_t>(sizeof(T));
  const T* from[kPlanes];
  for (int c = 0; c < kPlanes; ++c) from[c] = planes.from[c][0];
  __m256 columns[kPlanes][kGroup];

  for (int32_t done = kGroup; done == kGroup; first += done) {
    for (done = 0; done < std::min(kGroup, count - first); ++done) {
      const int32_t i = first + done, left = places.column[i] - 2, top = places.row[i] - 2;
      if (left < 0 || top < 0 || left + 8 > width || top + 6 > height) break;
      __m256 down[6];
      for (int tap = 0; tap < 6; ++tap) down[tap] = _mm256_set1_ps(places.rowWeights[tap][i]);
      const __m256 across = ColumnWeights(places.right[i]);
      for (int c = 0; c < kPlanes; ++c)
        columns[c][done] = ColumnSums(from[c] + top * stride + left, stride, down) * across;
    }
    for (int c = 0; c < kPlanes; ++c) {
      int32_t i = 0;
      for (; i + 8 <= done; i += 8) StoreSums(columns[c] + i, out[c] + first + i);
      if (i == done) continue;
      T rest[8];
      for (int32_t k = done; k < i + 8; ++k) columns[c][k] = _mm256_setzero_ps();
      StoreSums(columns[c] + i, rest);
      std::copy_n(rest, done - i, out[c] + first + i);
    }
  }
  return first;
}

ZEL_AVX2 inline __m256i LoadIntegers(const int32_t* from) {
  return _mm256_loadu_si256(reinterpret_cast<const __m256i*>(from));
}
ZEL_AVX2 inline __m128i LoadWords(const uint16_t* samples) {
  return _mm_loadu_si128(reinterpret_cast<const __m128i*>(samples));
}
ZEL_AVX2 inline __m128i LoadWords(const uint8_t* samples) {
  return _mm_cvtepu8_epi16(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(samples)));
}

// Whether all values lie from 0 to `most`, which is not negative.
ZEL_AVX2 inline bool AllUpTo(__m256i values, int32_t most) {
  return _mm256_movemask_epi8(_mm256_cmpeq_epi32(_mm256_min_epu32(values, _mm256_set1_epi32(most)), values)) == -1;
}

// Fetches for eight pixels the sample at their offset and the next one, as the halves of 32 bits. Lenses and small
// angles move neighbours alike, so mostly four pixels find theirs among the eight samples at the first one's place.
class PairFetcher {
 public:
  ZEL_AVX2 explicit PairFetcher(__m256i offsets) {
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(offsets_), offsets);
    const __m256i behindFirst = _mm256_sub_epi32(offsets, _mm256_shuffle_epi32(offsets, 0));
    near_ = AllUpTo(behindFirst, 6);
    bytes_ =
        _mm256_add_epi32(_mm256_mullo_epi32(behindFirst, _mm256_set1_epi32(0x02020202)), _mm256_set1_epi32(0x03020100));
  }

  template <class T>
  ZEL_AVX2 __m256i From(const T* plane) const {
    if (near_) [[likely]]
      return _mm256_shuffle_epi8(_mm256_set_m128i(LoadWords(plane + offsets_[4]), LoadWords(plane + offsets_[0])),
                                 bytes_);
    const auto pair = [&](int i) { return static_cast<int32_t>(plane[offsets_[i]] | plane[offsets_[i] + 1] << 16); };
    return _mm256_setr_epi32(pair(0), pair(1), pair(2), pair(3), pair(4), pair(5), pair(6), pair(7));
  }

 private:
  __m256i bytes_;
  int32_t offsets_[8];  // planes hold fewer than 2^31 samples
  bool near_;
};

ZEL_AVX2 inline __m256 MixPairs(__m256i pairs, __m256 part) {
  const __m256 left = _mm256_cvtepi32_ps(_mm256_and_si256(pairs, _mm256_set1_epi32(0xFFFF)));
  return left + (_mm256_cvtepi32_ps(_mm256_srli_epi32(pairs, 16)) - left) * part;
}

template <class T>
ZEL_AVX2 int32_t MixInside(const MappedPlanes<T>& planes, const Places& places, int32_t i, int32_t count,
                           T* const (&out)[4]) {
  const int32_t lastColumn = planes.from[0].width() - 8, lastRow = planes.from[0].height() - 2;
  if (lastColumn < 0 || lastRow < 0) return i;
  const auto stride = static_cast<int32_t>(planes.from[0].rowBytes() / static_cast<ptrdiff_t>(sizeof(T)));
  for (; i + 8 <= count; i += 8) {
    const __m256i columns = LoadIntegers(places.column + i), rows = LoadIntegers(places.row + i);
    if (!AllUpTo(columns, lastColumn) || !AllUpTo(rows, lastRow)) break;
    const PairFetcher pairs(_mm256_add_epi32(_mm256_mullo_epi32(rows, _mm256_set1_epi32(stride)), columns));
    const __m256 right = _mm256_loadu_ps(places.right + i), down = _mm256_loadu_ps(places.down + i);
    for (int32_t c = 0; c < planes.count; ++c) {
      const T* plane = planes.from[c][0];
      const __m256 above = MixPairs(pairs.From(plane), right), below = MixPairs(pairs.From(plane + stride), right);
      StoreRounded(above + (below - above) * down, out[c] + i);
    }
  }
  return i;
}

}  // namespace

template <class T>
int32_t MixInsideAvx2(const MappedPlanes<T>& planes, const Places& places, int32_t first, int32_t count,
                      T* const (&out)[4]) {
  return MixInside(planes, places, first, count, out);
}

template <class T>
int32_t SampleInsideAvx2(const MappedPlanes<T>& planes, const Places& places, int32_t first, int32_t count,
                         T* const (&out)[4]) {
  switch (planes.count) {
    case 3:
      return SampleInside<T, 3>(planes, places, first, count, out);
    case 4:
      return SampleInside<T, 4>(planes, places, first, count, out);
    default:
      return first;
  }
}

#else

namespace zel::resampling {

template <class T>
int32_t SampleInsideAvx2(const MappedPlanes<T>&, const Places&, int32_t first, int32_t, T* const (&)[4]) {
  return first;
}
template <class T>
int32_t MixInsideAvx2(const MappedPlanes<T>&, const Places&, int32_t first, int32_t, T* const (&)[4]) {
  return first;
}

#endif

template int32_t MixInsideAvx2(const MappedPlanes<uint8_t>&, const Places&, int32_t, int32_t, uint8_t* const (&)[4]);
template int32_t MixInsideAvx2(const MappedPlanes<uint16_t>&, const Places&, int32_t, int32_t, uint16_t* const (&)[4]);
template int32_t SampleInsideAvx2(const MappedPlanes<uint8_t>&, const Places&, int32_t, int32_t, uint8_t* const (&)[4]);
template int32_t SampleInsideAvx2(const MappedPlanes<uint16_t>&, const Places&, int32_t, int32_t,
                                  uint16_t* const (&)[4]);

}  // namespace zel::resampling
