/*
 * Filters a mosaic in place by comparing each sample with others of its own colour.
 * BayerRangeFilterNR turns the parameters into black levels and a table of tolerances, copies the
 * mosaic and then filters row by row from the copy. Inner columns go through FindMeans and
 * FilterInside, with a window of 5 by 5 samples; columns near the sides go through FilterAtEdge,
 * which looks only up and down. Both paths end in Blend, which mixes sample and mean by the number
 * of samples that agree.
 */
#include "proc/detail/bayer_noise.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "base/numbers.h"
#include "base/parallel.h"
#include "base/scratch.h"
#include "base/vectorised.h"

namespace zel {
namespace {

// How far a neighbour may be from a sample and still agree with it, by the mean's height above black. The tolerance is
// a square; this is the first difference whose square reaches it.
std::vector<int32_t> MakeTolerances(const BayerNoiseCall& call) {
  // With the default parameters a is 16 and b is 39.0625: at a height of 100 the square is 1600 *
  // 39.0625 = 62500 and the tolerance 250. With bits12 a is 4 and the tolerance half of that, 125.
  const double p0 = call.parameters.signalScale, p1 = call.parameters.toleranceScale;
  const double signal = p0 * (call.bits12 ? 0.25 : 0.5), a = signal * signal, b = p1 * p1 / (p0 * p0);
  std::vector<int32_t> tolerances(65536);
  for (size_t i = 0; i < tolerances.size(); ++i) {
    const auto square = ToInt<int64_t>(std::max(1.0, static_cast<double>(i) * a) * b);
    if (square <= 0) continue;
    // The cap keeps the root at 65536 or less, which is already more than two samples can differ.
    // The loops then correct a floating-point root that is slightly off.
    auto root = static_cast<int64_t>(std::sqrt(static_cast<double>(std::min<int64_t>(square, int64_t{1} << 32))));
    while (root > 0 && (root - 1) * (root - 1) >= square) --root;
    while (root * root < square && root < 65536) ++root;
    tolerances[i] = static_cast<int32_t>(root);
  }
  return tolerances;
}

// Moves a sample c towards the local mean, the less the more neighbours agree with it. `rise`: by how much the four
// samples of other colours beside it are brighter than those behind them, in sum, as in a star, which may show in no
// neighbour of its colour.
inline uint16_t Blend(int32_t c, int32_t mean, int32_t counted, int32_t above, int32_t below, int32_t rise = 0) {
  // The sample normally counts itself as close, so an outlier that stands alone gets a share of
  // 100, the mean itself, and one with all 25 close gets 4. At a tolerance of 0 none is close,
  // hence the guard against dividing by zero.
  const int32_t close = counted - above - below;
  const auto share = static_cast<int32_t>(100.0f / static_cast<float>(close > 0 ? close : 1));
  // For c 1000 and mean 400, a rise above 400 is enough to leave the sample nearly as it is.
  const bool shines = c > mean && 3 * rise > 2 * (c - mean);
  const int32_t weight = (below >= 2 && above >= 2) || shines ? 4 : share;
  return static_cast<uint16_t>(((100 - weight) * c + weight * mean) / 100);
}

struct Rows {
  const uint16_t *up2, *up1, *row, *down1, *down2;  // those with the same colours
  const uint16_t *above3, *above, *below, *below3;  // the others: one and three rows away
};

// Nine samples of one colour with the middle one counted twice, hence the 10.
ZEL_VECTORISED void FindMeans(Rows rows, int32_t begin, int32_t end, int32_t* means) {
  const uint16_t *const up = rows.up1, *const row = rows.row, *const down = rows.down1;
  for (int32_t x = begin; x < end; ++x) {
    const int32_t sum =
        up[x - 2] + up[x] + up[x + 2] + row[x - 2] + 2 * row[x] + row[x + 2] + down[x - 2] + down[x] + down[x + 2];
    means[x] = sum / 10;
  }
}

// Reads four columns to either side, so begin and end must leave that room. Here `tolerances` is
// indexed by column; in FilterAtEdge it is the whole table, indexed by height above black.
ZEL_VECTORISED void FilterInside(Rows rows, int32_t begin, int32_t end, const int32_t* means, const int32_t* tolerances,
                                 uint16_t* out) {
  const uint16_t *const r0 = rows.up2, *const r1 = rows.up1, *const r2 = rows.row, *const r3 = rows.down1,
                        *const r4 = rows.down2;
  for (int32_t x = begin; x < end; ++x) {
    // At least 1, or an equal sample would count as both above and below when the tolerance is 0.
    const int32_t c = r2[x], tolerance = tolerances[x], least = tolerance > 1 ? tolerance : 1;
    int32_t above = 0, below = 0;
    const auto count = [&](const uint16_t* row) {
      for (int32_t i = -4; i <= 4; i += 2) {
        const int32_t difference = row[x + i] - c;
        above += difference >= least ? 1 : 0;
        below += difference <= -tolerance ? 1 : 0;
      }
    };
    count(r0), count(r1), count(r2), count(r3), count(r4);
    // One and three steps away along the same line lie samples of the same colour, so the
    // difference compares like with like.
    const int32_t beside = r2[x - 1] + r2[x + 1] + rows.above[x] + rows.below[x];
    const int32_t behind = r2[x - 3] + r2[x + 3] + rows.above3[x] + rows.below3[x];
    out[x] = Blend(c, means[x], 25, above, below, beside - behind);
  }
}

uint16_t FilterAtEdge(Rows rows, int32_t x, int32_t black, const int32_t* tolerances) {
  const int32_t c = rows.row[x], mean = (rows.up1[x] + 2 * c + rows.down1[x]) >> 2;
  const int32_t tolerance = tolerances[std::max(mean - black, 0)];
  int32_t above = 0, below = 0;
  for (const uint16_t* row : {rows.up2, rows.up1, rows.row, rows.down1, rows.down2}) {
    above += row[x] - c >= std::max(tolerance, 1);
    below += row[x] - c <= -tolerance;
  }
  return Blend(c, mean, 5, above, below);
}

}  // namespace

ZelError BayerRangeFilterNR(Plane<uint16_t> mosaic, const BayerNoiseCall& call) {
  const int32_t width = mosaic.width(), height = mosaic.height() & ~1;
  const int32_t pairs = (width - 2) / 2 - 1;  // the last ones of a row stay as they are
  if (pairs <= 0 || height <= 0) return kZelError_None;
  // Gives the level for each place of a 2 by 2 cell, row by row: pattern 2 has G1 and R above B
  // and G2.
  static constexpr uint8_t kOrder[4][4] = {{0, 1, 2, 3}, {1, 0, 3, 2}, {2, 3, 0, 1}, {3, 2, 1, 0}};
  const uint8_t* order = kOrder[call.pattern >= 1 && call.pattern <= 4 ? call.pattern - 1 : 0];
  int32_t black[4];
  for (int i = 0; i < 4; ++i)
    black[i] =
        ToInt<int64_t>(call.levels[order[i]] * call.parameters.levelFactor + call.parameters.levelOffset) & 65535;

  const std::vector<int32_t> tolerances = MakeTolerances(call);
  // Without the copy a row would meet neighbours that are filtered already or not yet, depending
  // on how the rows are shared out.
  const auto source = MakePlaneBuffer<uint16_t>(static_cast<uint64_t>(width) * static_cast<uint64_t>(height));
  const Plane<uint16_t> from(source.get(), width * ptrdiff_t{2}, width, height);
  Check(ParallelRows(height, [&](int32_t first, int32_t last) {
    for (int32_t y = first; y < last; ++y) std::memcpy(from[y], mosaic[y], static_cast<size_t>(width) * 2);
  }));
  // For a width of 100, pairs is 48: columns 0 to 3 and 92 to 95 go to FilterAtEdge, 4 to 91 to
  // FilterInside, and 96 to 99 stay.
  const int32_t begin = std::min(4, 2 * pairs), end = std::max(2 * (pairs - 2), begin);
  return ParallelRows(height, [&](int32_t first, int32_t last) {
    Scratch<int32_t> buffer;
    int32_t* means = buffer.Get(static_cast<uint64_t>(width) * 2);
    int32_t* limits = means + width;
    for (int32_t y = first; y < last; ++y) {
      // These bounds have the parity of y, those in `other` the opposite one, so clamping at the
      // top or bottom still lands on a row with the right colours.
      const int32_t top = y & 1, bottom = height - 2 + top;
      const auto other = [&](int32_t row) { return from[std::clamp(row, 1 - top, height - 1 - top)]; };
      const Rows rows{from[std::max(y - 4, top)],
                      from[std::max(y - 2, top)],
                      from[y],
                      from[std::min(y + 2, bottom)],
                      from[std::min(y + 4, bottom)],
                      other(y - 3),
                      other(y - 1),
                      other(y + 1),
                      other(y + 3)};
      const int32_t* level = black + 2 * top;
      uint16_t* out = mosaic[y];
      for (int32_t x = 0; x < begin; ++x) out[x] = FilterAtEdge(rows, x, level[x & 1], tolerances.data());
      for (int32_t x = end; x < 2 * pairs; ++x) out[x] = FilterAtEdge(rows, x, level[x & 1], tolerances.data());
      if (begin == end) continue;
      FindMeans(rows, begin, end, means);
      for (int32_t x = begin; x < end; ++x)
        limits[x] = tolerances[static_cast<size_t>(std::max(means[x] - level[x & 1], 0))];
      FilterInside(rows, begin, end, means, limits, out);
    }
  });
}

}  // namespace zel
