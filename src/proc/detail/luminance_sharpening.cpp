/*
 * Adds to each pixel a share of the difference between its luma and the mean of its 3 x 3
 * neighbourhood. Sharpen runs two parallel passes: the first fills a plane of 16-bit luma, the
 * second takes each row through SharpenRow. That works out corrections for up to kBlock pixels at
 * a time and adds the same ones to all three channels. Pixels on the border go through
 * CorrectionAtEdge, the others through InnerCorrections, and both rely on Detail and kCoring. The
 * second pass reads neighbours only from the luma plane, so the output may overwrite the input.
 */
#include "proc/detail/luminance_sharpening.h"

#include <cstring>

#include "base/look_up.h"
#include "base/numbers.h"
#include "base/parallel.h"
#include "base/plane_memory.h"
#include "base/vectorised_widest.h"

namespace zel {
namespace {

// Straight lines between the knots. Entry 400 lies between 384 and 448: 247 + 75 * 16 / 64 = 265.
// The last knot has to be at kCoringEntries - 1: if it came earlier, the entries after it would
// stay 0 and large details would get no sharpening.
constexpr std::array<int32_t, kCoringEntries> kCoring = [] {
  constexpr int32_t kKnots[][2] = {{0, 41},      {32, 42},     {64, 47},    {96, 54},    {128, 64},    {160, 77},
                                   {192, 93},    {224, 111},   {256, 133},  {320, 184},  {384, 247},   {448, 322},
                                   {512, 408},   {576, 505},   {640, 614},  {704, 692},  {768, 762},   {832, 823},
                                   {896, 877},   {960, 922},   {1024, 958}, {1088, 987}, {1152, 1008}, {1216, 1020},
                                   {1250, 1023}, {1258, 1024}, {1279, 1024}};
  std::array<int32_t, kCoringEntries> table{};
  for (size_t k = 1; k < std::size(kKnots); ++k) {
    const auto [x0, y0] = kKnots[k - 1];
    const auto [x1, y1] = kKnots[k];
    for (int32_t x = x0; x <= x1; ++x) table[static_cast<size_t>(x)] = y0 + (y1 - y0) * (x - x0) / (x1 - x0);
  }
  return table;
}();

// Luma on 16 bits, so that details have the same size at both depths.
template <class T>
constexpr int32_t Luma(int32_t r, int32_t g, int32_t b) {
  // The factors add up to 1024, so white gives 65535 at 16 bits and 255 * 1024 >> 2 = 65280 at 8
  // bits, which is 255 * 256.
  return (306 * r + 601 * g + 117 * b) >> (sizeof(T) == 1 ? 2 : 10);
}

// How a pixel stands out: `mean` is that of its neighbourhood, `least` and `most` are those of its neighbours. Without
// branches, which would keep the loop from using vectors.
struct Detail {
  int32_t value, isolation;

  static constexpr Detail Of(int32_t luma, int32_t mean, uint16_t least, uint16_t most) {
    const int32_t alone = (luma > most) | (luma < least);
    // A pixel within the range of its neighbours gets 768, one outside it the range divided by 85,
    // from 0 to 771. Correction adds 3072 and divides by 3840, so the first keeps its full amount,
    // while a single point in a flat area gets 3072 / 3840 = 0.8 of it.
    return {luma - mean, 768 + alone * (static_cast<uint16_t>(most - least) / 85 - 768)};
  }
  // The last entry of the table holds for all larger details.
  constexpr int32_t CoringEntry() const { return std::min(value < 0 ? -value : value, kCoringEntries - 1); }
  // What the pixel moves by.
  template <class T>
  constexpr int32_t Correction(int32_t coring, int32_t amount) const {
    // With 16 bits, amount 50, value 1000 and isolation 768, the coring is 944: 944 * 50 >> 10 =
    // 46, and 46 * 1000 / 100 = 460. The divisor for 8 bits is 256 times larger, as their luma is.
    // The mean includes the pixel, so value stays within 8/9 of 65535, and even amount 32767
    // reaches only about 1.91e9 before the last division, which fits 32 bits.
    return (isolation + 3072) * (coring * amount >> 10) / 3840 * value / (sizeof(T) == 1 ? 25600 : 100);
  }
};

// A pixel at the edge has fewer neighbours.
template <class T>
int32_t CorrectionAtEdge(Plane<const uint16_t> luma, int32_t x, int32_t y, int32_t amount) {
  int32_t sum = 0, count = 0;
  uint16_t least = 65535, most = 0;
  for (int32_t j = std::max(y - 1, 0); j <= std::min(y + 1, luma.height() - 1); ++j) {
    for (int32_t i = std::max(x - 1, 0); i <= std::min(x + 1, luma.width() - 1); ++i) {
      const uint16_t value = luma[j][i];
      sum += value, ++count;
      // The pixel counts in the mean but not in the range, otherwise it could never lie outside
      // the range and be found isolated.
      if (i != x || j != y) least = std::min(least, value), most = std::max(most, value);
    }
  }
  const Detail detail = Detail::Of(luma[y][x], sum / count, least, most);
  return detail.Correction<T>(kCoring[static_cast<size_t>(detail.CoringEntry())], amount);
}

template <class T>
inline void LumaRow(const T* r, const T* g, const T* b, uint16_t* luma, int32_t width) {
  for (int32_t x = 0; x < width; ++x) luma[x] = static_cast<uint16_t>(Luma<T>(r[x], g[x], b[x]));
}
ZEL_VECTORISED void FillLuma(const uint16_t* r, const uint16_t* g, const uint16_t* b, uint16_t* luma, int32_t width) {
  LumaRow(r, g, b, luma, width);
}
ZEL_VECTORISED void FillLuma(const uint8_t* r, const uint8_t* g, const uint8_t* b, uint16_t* luma, int32_t width) {
  LumaRow(r, g, b, luma, width);
}

// Bounds the stack arrays of both InnerCorrections and SharpenRow, so `count` must not exceed it.
constexpr int32_t kBlock = 512;

// Pixels with all their neighbours.
template <class T>
inline void InnerCorrections(const uint16_t* above, const uint16_t* row, const uint16_t* below, int32_t* corrections,
                             int32_t count, int32_t amount) {
  // Reads x - 1 and x + 1 in all three rows, so the caller has to leave out the border of the
  // picture.
  int32_t values[kBlock], isolations[kBlock], corings[kBlock];
  for (int32_t x = 0; x < count; ++x) {
    const uint16_t a = above[x - 1], b = above[x], c = above[x + 1], d = row[x - 1], luma = row[x], e = row[x + 1],
                   f = below[x - 1], g = below[x], h = below[x + 1];
    const uint16_t least = std::min({a, b, c, d, e, f, g, h}), most = std::max({a, b, c, d, e, f, g, h});
    const int32_t mean = static_cast<int32_t>(static_cast<uint32_t>(a + b + c + d + luma + e + f + g + h) / 9);
    const Detail detail = Detail::Of(luma, mean, least, most);
    values[x] = detail.value, isolations[x] = detail.isolation, corings[x] = detail.CoringEntry();
  }
  // Replaces each entry number by its coring, in the same array.
  LookUp(kCoring.data(), corings, count);
  for (int32_t x = 0; x < count; ++x)
    corrections[x] = Detail{values[x], isolations[x]}.Correction<T>(corings[x], amount);
}
template <class T>
inline void Add(const T* from, T* to, const int32_t* corrections, int32_t count) {
#pragma GCC ivdep  // both rows may be the same
  for (int32_t x = 0; x < count; ++x) {
    // The sum is limited before it is narrowed, otherwise a bright sample could wrap round to a
    // dark one.
    const int32_t sum = from[x] + corrections[x], limit = sizeof(T) == 1 ? 255 : 65535;
    to[x] = static_cast<T>(sum < 0 ? 0 : sum > limit ? limit : sum);
  }
}

ZEL_VECTORISED_WIDEST void Correct16(const uint16_t* above, const uint16_t* row, const uint16_t* below,
                                     int32_t* corrections, int32_t count, int32_t amount) {
  InnerCorrections<uint16_t>(above, row, below, corrections, count, amount);
}
ZEL_VECTORISED void Correct8(const uint16_t* above, const uint16_t* row, const uint16_t* below, int32_t* corrections,
                             int32_t count, int32_t amount) {
  InnerCorrections<uint8_t>(above, row, below, corrections, count, amount);
}
ZEL_VECTORISED_WIDEST void AddTo(const uint16_t* from, uint16_t* to, const int32_t* corrections, int32_t count) {
  Add(from, to, corrections, count);
}
ZEL_VECTORISED void AddTo(const uint8_t* from, uint8_t* to, const int32_t* corrections, int32_t count) {
  Add(from, to, corrections, count);
}

template <class T>
void SharpenRow(const ColourPlanes<const T>& from, const ColourPlanes<T>& to, Plane<const uint16_t> luma, int32_t y,
                int32_t amount) {
  const int32_t width = luma.width();
  const bool edge = y == 0 || y == luma.height() - 1;
  int32_t corrections[kBlock];
  for (int32_t start = 0; start < width; start += kBlock) {
    const int32_t end = std::min(start + kBlock, width);
    int32_t x = start;
    const auto single = [&] { corrections[x - start] = CorrectionAtEdge<T>(luma, x, y, amount), ++x; };
    if (edge) {
      while (x < end) single();
    } else {
      // Only the first block holds column 0 and only the last one the last column. With a width of
      // 1025 the last block is just column 1024: inner is 1024 too, the fast path is skipped and
      // the pixel is done singly.
      if (x == 0) single();
      const int32_t inner = std::min(end, width - 1);
      if (x < inner)
        (sizeof(T) == 1 ? Correct8 : Correct16)(luma[y - 1] + x, luma[y] + x, luma[y + 1] + x, corrections + x - start,
                                                inner - x, amount);
      x = inner;
      if (x < end) single();
    }
    for (size_t c = 0; c < 3; ++c) AddTo(from[c][y] + start, to[c][y] + start, corrections, end - start);
  }
}

template <class T>
ZelError Sharpen(const ColourPlanes<const T>& from, const ColourPlanes<T>& to, int32_t amount) {
  const int32_t width = from[0].width(), height = from[0].height();
  if (width < 3 || height < 3) {
    // Rows may be copied onto themselves, which memcpy does not allow.
    for (size_t c = 0; c < 3; ++c)
      for (int32_t y = 0; y < height; ++y) std::memmove(to[c][y], from[c][y], static_cast<size_t>(width) * sizeof(T));
    return kZelError_None;
  }
  // All luma is worked out before any pixel changes: neighbours count as they were.
  const auto memory = MakePlaneBuffer<uint16_t>(static_cast<uint64_t>(width) * static_cast<uint64_t>(height));
  const Plane<uint16_t> luma(memory.get(), ptrdiff_t{width} * 2, width, height);
  ZelError error = ParallelRows(height, [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) FillLuma(from[0][y], from[1][y], from[2][y], luma[y], width);
  });
  // The second pass needs a complete luma plane, so it must not start after a failure.
  if (error != kZelError_None) return error;
  return ParallelRows(height, [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) SharpenRow(from, to, luma, y, amount);
  });
}

}  // namespace

int32_t SharpnessCoring(int32_t detail) {
  // Sizes below 0 count as 0 and get 41/1024, about 4 %.
  return detail < kCoringEntries ? kCoring[static_cast<size_t>(std::max(detail, 0))] : 1024;
}

ZelError SharpenLuminance(const ColourPlanes<const uint16_t>& from, const ColourPlanes<uint16_t>& to, int32_t amount) {
  return Sharpen(from, to, amount);
}
ZelError SharpenLuminance(const ColourPlanes<const uint8_t>& from, const ColourPlanes<uint8_t>& to, int32_t amount) {
  return Sharpen(from, to, amount);
}

}  // namespace zel
