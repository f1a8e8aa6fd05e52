/*
 * Weakens vertical stripes by splitting samples over three levels into smooth values and
 * differences, shrinking one quadrant of differences and joining everything again. Both entry
 * points go through FilterPieces, which cuts the rows into overlapping pieces, lets the caller's
 * filter analyse and shrink each one, and then runs the synthesis itself, so a filter has to leave
 * all three levels analysed. The RAW entry first measures a noise figure per column and treats the
 * four colours separately; the other entry judges flatness from the smooth quadrant.
 */
#include "proc/detail/wavelet_noise.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/parallel.h"
#include "base/scratch.h"
#include "base/vectorised.h"

namespace zel {
namespace {

// The lists of levels in FilterPieces and WaveletNoiseReduceRaw are written out for three and have
// to change along with this.
constexpr int kLevels = 3;
constexpr int32_t kCell = 1 << kLevels;
// Daubechies' filter of four taps.
constexpr double kRoot = 1.41421356237;
constexpr double h0 = 0.6830127 / kRoot, h1 = 1.1830127 / kRoot, h2 = 0.3169873 / kRoot, h3 = -0.1830127 / kRoot;
// The h taps backwards with alternating signs. They add up to 0, so an even area leaves no
// differences. The h taps add up to the root of 2, so over rows and columns a flat 100 becomes
// 200, then 400 and 800.
constexpr double g0 = h3, g1 = -h2, g2 = h1, g3 = -h0;

// Every level halves its region, which needs an even size each time: 13 becomes 16, and the levels
// work on 16, 8 and 4.
constexpr int32_t RoundUp(int32_t n) { return (n + kCell - 1) / kCell * kCell; }

// Work planes: the part of `plane` that a level transforms is its upper left corner of width x height.
struct Region {
  Plane<double> plane;
  int32_t width, height;
  Region Half() const { return {plane, width / 2, height / 2}; }
};

// Smooth values go to the left half of `to`, differences to the right half. `n` must be even and
// the two arrays distinct.
inline void SplitRow(const double* from, double* to, int32_t n) {
  const int32_t half = n / 2;
  for (int32_t i = 0; i < half - 1; ++i) {
    const double* s = from + 2 * i;
    to[i] = h0 * s[0] + h1 * s[1] + h2 * s[2] + h3 * s[3];
    to[half + i] = g0 * s[0] + g1 * s[1] + g2 * s[2] + g3 * s[3];
  }
  // The last pair has no two samples after it, so the row's first two take their place. JoinRow
  // relies on the same wrap.
  const double a = from[n - 2], b = from[n - 1], c = from[0], d = from[1 % n];
  to[half - 1] = h0 * a + h1 * b + h2 * c + h3 * d;
  to[n - 1] = g0 * a + g1 * b + g2 * c + g3 * d;
}

// The transpose of SplitRow, which undoes it because the filter is orthogonal: each pair of
// samples is put together from coefficient i and the one before it.
inline void JoinRow(const double* from, double* to, int32_t n) {
  const double *low = from, *high = from + n / 2;
  for (int32_t i = 0; i < n / 2; ++i) {
    const int32_t before = i == 0 ? n / 2 - 1 : i - 1;
    to[2 * i] = h0 * low[i] + h2 * low[before] + g0 * high[i] + g2 * high[before];
    to[2 * i + 1] = h1 * low[i] + h3 * low[before] + g1 * high[i] + g3 * high[before];
  }
}

inline void Combine4(const double* a, const double* b, const double* c, const double* d, const double (&f)[4],
                     double* to, int32_t width) {
  const double f0 = f[0], f1 = f[1], f2 = f[2], f3 = f[3];
  for (int32_t x = 0; x < width; ++x) to[x] = f0 * a[x] + f1 * b[x] + f2 * c[x] + f3 * d[x];
}

// Rows first, then columns; `work` has the size of the region.
ZEL_VECTORISED void WaveletAnalysisStep(Region region, double* work) {
  const int32_t n = region.height, width = region.width;
  const Plane<double> rows(work, width * ptrdiff_t{8}, width, n);
  for (int32_t y = 0; y < n; ++y) SplitRow(region.plane[y], rows[y], width);
  // All split rows lie in `work` by now, so the region can be overwritten. With rows split left
  // and right and columns up and down, vertical stripes gather in the upper right quadrant.
  for (int32_t i = 0; i < n / 2; ++i) {
    const double *a = rows[2 * i], *b = rows[2 * i + 1], *c = rows[(2 * i + 2) % n], *d = rows[(2 * i + 3) % n];
    Combine4(a, b, c, d, {h0, h1, h2, h3}, region.plane[i], width);
    Combine4(a, b, c, d, {g0, g1, g2, g3}, region.plane[n / 2 + i], width);
  }
}

// Undoes the analysis in reverse order, columns before rows.
ZEL_VECTORISED void WaveletSynthesisStep(Region region, double* work) {
  const int32_t n = region.height, width = region.width;
  const Plane<double> rows(work, width * ptrdiff_t{8}, width, n);
  for (int32_t i = 0; i < n / 2; ++i) {
    const int32_t before = i == 0 ? n / 2 - 1 : i - 1;
    const double *l = region.plane[i], *l1 = region.plane[before];
    const double *d = region.plane[n / 2 + i], *d1 = region.plane[n / 2 + before];
    Combine4(l, l1, d, d1, {h0, h2, g0, g2}, rows[2 * i], width);
    Combine4(l, l1, d, d1, {h1, h3, g1, g3}, rows[2 * i + 1], width);
  }
  for (int32_t y = 0; y < n; ++y) JoinRow(rows[y], region.plane[y], width);
}

// Coefficients below the noise of their column come closer to 0.
ZEL_VECTORISED void WaveletShrinkColumnNoise(Region region, const double* noise) {
  for (int32_t y = 0; y < region.height / 2; ++y) {
    double* row = region.plane[y];
    for (int32_t x = region.width / 2; x < region.width; ++x) {
      // With noise 10, a coefficient of 5 loses (10 - 5) * 0.4 = 2 and becomes 3; one of 2 would
      // lose 3.2 and stops at 0. From the noise upwards nothing changes.
      const double size = std::abs(row[x]), excess = std::max(std::abs(noise[x]) - size, 0.0) * 0.4;
      row[x] = std::copysign(size - std::min(size, excess), row[x]);
    }
  }
}

constexpr double kThreshold = 20.0;

// Below the threshold this amounts to c * |c| / 20: 10 becomes 5 and 5 becomes 1.25, while 20
// stays, so there is no jump.
double ShrinkBelowThreshold(double c) {
  const double size = std::abs(c);
  return size < kThreshold ? c * std::max(0.0, 1 - (kThreshold - size) / kThreshold) : c;
}

// Whether the smoothed picture is flat around this place.
bool IsFlat(Plane<double> smooth, int32_t y, int32_t x) {
  double sum = 0;
  for (int32_t i = -2; i <= 2; ++i)
    for (int32_t j = -2; j <= 2; ++j) sum += smooth[y + i][x + j];
  // Smooth values double with each level, so the same 20 stands for a deviation of 10, 5 and 2.5
  // in sample values.
  return kThreshold > std::abs(smooth[y][x] - sum / 25);
}

void WaveletShrinkAdaptive(Region region) {
  const int32_t rows = region.height / 2, middle = region.width / 2, width = region.width;
  const auto shrinkRow = [&](int32_t y) {
    for (int32_t x = middle; x < width; ++x) region.plane[y][x] = ShrinkBelowThreshold(region.plane[y][x]);
  };
  // IsFlat looks two places in every direction, so the two outermost rows and columns of the
  // quadrant are shrunk without asking it.
  for (int32_t y = 0; y < std::min(2, rows); ++y) shrinkRow(y);
  for (int32_t y = 2; y < rows - 2; ++y) {
    double* row = region.plane[y];
    for (int32_t x = middle; x < width; ++x) {
      const bool edge = x < middle + 2 || x >= width - 2;
      if (edge || IsFlat(region.plane, y, x - middle)) row[x] = ShrinkBelowThreshold(row[x]);
    }
  }
  // A band of fewer than four rows has some of these shrunk twice.
  for (int32_t y = std::max(rows - 2, 0); y < rows; ++y) shrinkRow(y);
}

// Every `step`-th sample of a plane, from (x, y) on: one colour of a mosaic, or the whole plane.
struct Samples {
  Plane<uint16_t> plane;
  int32_t x, y, step;
  // Rounded down: the odd last column or row of a mosaic belongs to no colour and stays as it is.
  int32_t width() const { return plane.width() / step; }
  int32_t height() const { return plane.height() / step; }
  uint16_t* Row(int32_t row) const { return plane[row * step + y] + x; }
};

// Rows from `first` on, padded with their last samples.
void Fill(const Samples& from, int32_t first, int32_t rows, Region to) {
  const int32_t width = from.width(), step = from.step;
  for (int32_t y = 0; y < to.height; ++y) {
    const uint16_t* row = from.Row(std::min(first + std::min(y, rows - 1), from.height() - 1));
    double* out = to.plane[y];
    for (int32_t x = 0; x < width; ++x) out[x] = row[x * step];
    std::fill(out + width, out + to.width, out[width - 1]);
  }
}

// The plane is cut into as many pieces on every machine, because the transform joins the ends of each piece.
constexpr int32_t kPieces = 8;
// The wrap at the ends of a piece reaches at most 16 rows inwards over three levels, so the margin
// keeps it out of the rows written at inner cuts. The picture's own edges have no margin.
constexpr int32_t kMargin = 32;

struct Piece {
  int32_t begin, end;    // rows that it writes
  int32_t first, count;  // rows that it transforms
  PlaneBuffer<double> memory;
  Region region{};
};

std::vector<Piece> CutIntoPieces(int32_t rows) {
  std::vector<Piece> pieces;
  const int32_t count = std::min(kPieces, rows);
  for (int32_t i = 0, begin = 0; i < count; ++i) {
    const int32_t end = begin + rows / count + (i < rows % count ? 1 : 0);
    // A multiple of 16 keeps the pieces on one grid of 8-row cells. Of 1000 rows the second piece
    // writes 125 to 249 and transforms 80 to 281.
    const int32_t first = i == 0 ? 0 : std::max(0, begin - kMargin) / 16 * 16;
    const int32_t last = i == count - 1 ? rows : std::min(end + kMargin, rows);
    pieces.push_back({begin, end, first, last - first, nullptr});
    begin = end;
  }
  return pieces;
}

// The region only points into `memory`, which has to outlive it.
Region MakeRegion(PlaneBuffer<double>& memory, int32_t width, int32_t height) {
  memory = MakePlaneBuffer<double>(static_cast<uint64_t>(width) * static_cast<uint64_t>(height));
  return {Plane<double>(memory.get(), width * ptrdiff_t{8}, width, height), width, height};
}

// All pieces are transformed before the first one is written, since they read each other's rows.
template <class Filter>
void FilterPieces(const Samples& samples, Filter&& filter) {
  std::vector<Piece> pieces = CutIntoPieces(samples.height());
  const auto count = static_cast<int32_t>(pieces.size());
  for (Piece& piece : pieces) piece.region = MakeRegion(piece.memory, RoundUp(samples.width()), RoundUp(piece.count));
  Check(ParallelRows(count, [&](int32_t from, int32_t to) {
    for (int32_t i = from; i < to; ++i) {
      Piece& piece = pieces[static_cast<size_t>(i)];
      Fill(samples, piece.first, piece.count, piece.region);
      Scratch<double> work;
      double* space = work.Get(static_cast<uint64_t>(piece.region.width) * static_cast<uint64_t>(piece.region.height));
      filter(piece.region, space);
      const Region levels[kLevels] = {piece.region, piece.region.Half(), piece.region.Half().Half()};
      // Coarsest first, because each result is the smooth quadrant that the next finer level
      // needs.
      for (int level = kLevels; level-- > 0;) WaveletSynthesisStep(levels[level], space);
    }
  }));
  Check(ParallelRows(count, [&](int32_t from, int32_t to) {
    for (int32_t i = from; i < to; ++i) {
      const Piece& piece = pieces[static_cast<size_t>(i)];
      for (int32_t y = piece.begin; y < piece.end; ++y) {
        const double* row = piece.region.plane[y - piece.first];
        uint16_t* out = samples.Row(y);
        for (int32_t x = 0; x < samples.width(); ++x) out[x * samples.step] = Clamp16(ToInt(row[x] + 0.5));
      }
    }
  }));
}

// Three halvings leave 8, 4 and 2 rows of coefficients to measure.
constexpr int32_t kNoiseRows = 16;

// The noise of every column and level, from rows near the upper edge.
std::vector<double> MeasureColumns(const Samples& samples) {
  PlaneBuffer<double> memory, space;
  Region region = MakeRegion(memory, RoundUp(samples.width()), kNoiseRows);
  space = MakePlaneBuffer<double>(static_cast<uint64_t>(region.width) * kNoiseRows);
  // Starts at the colour's third row; Fill repeats the last row if the plane ends sooner.
  Fill(samples, 2, kNoiseRows, region);
  std::vector<double> noise(static_cast<size_t>(region.width) * kLevels);
  for (int level = 0; level < kLevels; ++level, region = region.Half()) {
    WaveletAnalysisStep(region, space.get());
    const int32_t rows = region.height / 2;
    for (int32_t x = region.width / 2; x < region.width; ++x) {
      double squares = 0;
      for (int32_t y = 0; y < rows; ++y) squares += region.plane[y][x] * region.plane[y][x];
      // Stored at the full width for every level, the layout in which WaveletNoiseReduceRaw looks
      // it up. Eight coefficients of 4 give sqrt(128) / 8 * 10, about 14.1.
      noise[static_cast<size_t>(level) * static_cast<size_t>(region.plane.width()) + static_cast<size_t>(x)] =
          std::sqrt(squares) / rows * 10.0;
    }
  }
  return noise;
}

}  // namespace

ZelError WaveletNoiseReduceRaw(Plane<uint16_t> mosaic) {
  // Below this a colour would have no samples, and Fill needs at least one per row.
  if (mosaic.width() < 2 || mosaic.height() < 2) return kZelError_None;
  for (int32_t colour = 0; colour < 4; ++colour) {
    const Samples samples{mosaic, colour & 1, colour >> 1, 2};
    // Measured before filtering, which changes these same rows in place.
    const std::vector<double> noise = MeasureColumns(samples);
    FilterPieces(samples, [&](Region region, double* space) {
      const Region levels[kLevels] = {region, region.Half(), region.Half().Half()};
      for (const Region& level : levels) WaveletAnalysisStep(level, space);
      for (size_t i = 0; i < kLevels; ++i)
        WaveletShrinkColumnNoise(levels[i], noise.data() + i * static_cast<size_t>(region.width));
    });
  }
  return kZelError_None;
}

ZelError WaveletNoiseReduce(Plane<uint16_t> plane) {
  if (plane.width() < 1 || plane.height() < 1) return kZelError_None;
  FilterPieces({plane, 0, 0, 1}, [&](Region region, double* space) {
    // Shrinking has to come before the next level's analysis, which overwrites the smooth quadrant
    // that IsFlat reads.
    for (int level = 0; level < kLevels; ++level, region = region.Half()) {
      WaveletAnalysisStep(region, space);
      WaveletShrinkAdaptive(region);
    }
  });
  return kZelError_None;
}

}  // namespace zel
