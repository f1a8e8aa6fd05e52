#include "proc/detail/raw_noise/medians.h"

#include <algorithm>
#include <array>
#include <utility>

#include "base/plane.h"
#include "base/vectorised.h"

// Everything is a fixed sequence of minima and maxima, so a vector does 16 windows at once. The compiler drops the
// comparisons whose results nobody asks for.

namespace zel {
namespace {

struct Network {
  std::array<std::array<size_t, 2>, 64> pairs{};
  size_t count = 0;
};

// K. Batcher's odd-even merge sort.
constexpr Network NetworkFor(size_t size) {
  Network network;
  for (size_t run = 1; run < size; run *= 2)
    for (size_t gap = run; gap > 0; gap /= 2)
      for (size_t start = gap % run; start + gap < size; start += 2 * gap)
        for (size_t i = start; i < start + gap && i + gap < size; ++i)
          if (i / (2 * run) == (i + gap) / (2 * run)) network.pairs[network.count++] = {i, i + gap};
  return network;
}

// Calls work(0) to work(kCount - 1), each number as a constant.
template <size_t kCount>
inline void Unrolled(auto work) {
  [&]<size_t... kIndex>(std::index_sequence<kIndex...>) { (work(std::integral_constant<size_t, kIndex>{}), ...); }
  (std::make_index_sequence<kCount>{});
}

// at(0) to at(kSize - 1), the smallest first.
template <size_t kSize>
inline std::array<int16_t, kSize> Sorted(auto at) {
  static constexpr Network kNetwork = NetworkFor(kSize);
  std::array<int16_t, kSize> values;
  Unrolled<kSize>([&](size_t i) { values[i] = at(i); });
  Unrolled<kNetwork.count>([&](auto i) {
    constexpr size_t kLow = kNetwork.pairs[i][0], kHigh = kNetwork.pairs[i][1];
    const int16_t a = values[kLow], b = values[kHigh];
    values[kLow] = a < b ? a : b;
    values[kHigh] = a < b ? b : a;
  });
  return values;
}

// Once the columns of a window and then its rows are sorted, a sample is no smaller than those above and left of it,
// and no larger than those below and right. That rules out as many at the top as at the bottom; these places are left.
constexpr Network CandidatesOf(size_t rows, size_t columns) {
  const size_t half = rows * columns / 2 + 1;
  Network places;
  for (size_t i = 0; i < rows; ++i)
    for (size_t j = 0; j < columns; ++j)
      if ((i + 1) * (j + 1) <= half && (rows - i) * (columns - j) <= half) places.pairs[places.count++] = {i, j};
  return places;
}

// The medians of `count` windows. at(row, x) reads the columns from 0 on, which is the first one of the first window.
template <size_t kRows, size_t kColumns>
inline void Medians(int32_t count, auto at, int16_t* out) {
  constexpr int32_t kPiece = 1024, kMore = kColumns - 1;
  static constexpr Network kCandidates = CandidatesOf(kRows, kColumns);
  int16_t ranks[kRows][kPiece + kMore];  // sorted columns, each of which serves several windows
  for (int32_t first = 0; first < count; first += kPiece) {
    const int32_t length = std::min(kPiece, count - first);
#pragma GCC ivdep
    for (int32_t x = 0; x < length + kMore; ++x) {
      const auto column = Sorted<kRows>([&](size_t row) { return at(row, first + x); });
      Unrolled<kRows>([&](size_t row) { ranks[row][x] = column[row]; });
    }
#pragma GCC ivdep
    for (int32_t x = 0; x < length; ++x) {
      std::array<std::array<int16_t, kColumns>, kRows> window;
      Unrolled<kRows>(
          [&](size_t row) { window[row] = Sorted<kColumns>([&](size_t i) { return (ranks[row] + x)[i]; }); });
      const auto left =
          Sorted<kCandidates.count>([&](size_t i) { return window[kCandidates.pairs[i][0]][kCandidates.pairs[i][1]]; });
      out[first + x] = left[kCandidates.count / 2];
    }
  }
}

ZEL_VECTORISED void Medians3x3(std::array<const int16_t*, 3> rows, int32_t count, int16_t* out) {
  Medians<3, 3>(
      count, [rows](size_t row, int32_t x) { return rows[row][x]; }, out);
}

ZEL_VECTORISED void Medians5x5(std::array<const int16_t*, 5> rows, int32_t count, int16_t* out) {
  Medians<5, 5>(
      count, [rows](size_t row, int32_t x) { return rows[row][x]; }, out);
}

// Written so that nothing leaves 16 bits: a is first brought to where the difference fits.
inline int16_t SaturatedDifference(int16_t a, int16_t b) {
  const auto least = static_cast<int16_t>(INT16_MIN + (b > 0 ? b : 0));
  const auto most = static_cast<int16_t>(INT16_MAX + (b < 0 ? b : 0));
  const int16_t raised = a > least ? a : least;
  return static_cast<int16_t>((raised < most ? raised : most) - b);
}

ZEL_VECTORISED void MedianDifferences(std::array<const int16_t*, 3> colour, std::array<const int16_t*, 3> green,
                                      int32_t width, int16_t* out) {
  const auto difference = [colour, green](size_t row, int32_t x) {
    return SaturatedDifference(colour[row][x], green[row][x]);
  };
  if (width > 4) Medians<3, 5>(width - 4, difference, out + 2);
  for (const int32_t first : {0, std::max(width - 2, 0)}) {
    Medians<3, 5>(
        std::min(width, 2), [&](size_t row, int32_t x) { return difference(row, ClampIndex(first + x - 2, width)); },
        out + first);
  }
#pragma GCC ivdep
  for (int32_t x = 0; x < width; ++x) {
    const int32_t sum = green[1][x] + out[x];
    out[x] = static_cast<int16_t>(sum < 0 ? 0 : sum > INT16_MAX ? INT16_MAX : sum);
  }
}

}  // namespace

void MedianFilterRow(const int16_t* const (&colour)[3], const int16_t* const (&green)[3], int32_t width, int16_t* out) {
  MedianDifferences(std::to_array(colour), std::to_array(green), width, out);
}

}  // namespace zel

void ZelMedian3x3Row(const int16_t* above, const int16_t* row, const int16_t* below, int32_t width, int16_t* out) {
  if (width > 2) zel::Medians3x3({above, row, below}, width - 2, out + 1);
}

void ZelMedian5x5Row(const int16_t* const (&rows)[5], int32_t width, int16_t* out) {
  if (width > 4) zel::Medians5x5(std::to_array(rows), width - 4, out + 2);
}
