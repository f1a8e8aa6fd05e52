// Sharpness is the sum-modified Laplacian of the luminance (Nayar and Nakagawa 1994). Who wins is smoothed with the
// guided filter (He, Sun and Tang 2010; Li, Kang and Hu 2013), so that seams follow the edges of the shot. The filter
// works on cells of some pixels, as its fast form does (He and Sun 2015).
#include <cstdlib>
#include <vector>

#include "base/luminance.h"
#include "base/owned_plane.h"
#include "base/scratch.h"
#include "base/vectorised.h"
#include "platform/focusstacking/focus_stacking.h"
#include "platform/focusstacking/rows.h"

namespace zel::stacking {
namespace {

using Map = Plane<const uint16_t>;

ZEL_VECTORISED void LuminanceRow(const uint16_t* r, const uint16_t* g, const uint16_t* b, uint16_t* out,
                                 int32_t width) {
  for (int32_t x = 0; x < width; ++x) out[x] = static_cast<uint16_t>(LuminanceFloor<int32_t>(r[x], g[x], b[x]));
}

// Adds `sign` times the modified Laplacian of row y to the sums of the columns.
ZEL_VECTORISED void AddLaplacian(Map light, int32_t y, int32_t step, int32_t sign, int32_t* sums) {
  const int32_t width = light.width();
  // Rows beyond the picture count as its nearest row, so the y that MeasureSharpness adds and
  // later takes off leads to the same row both times.
  y = ClampIndex(y, light.height());
  const uint16_t *above = light.MirroredRow(y - step), *row = light[y], *below = light.MirroredRow(y + step);
  const auto add = [=](int32_t x, int32_t left, int32_t right) {
    // One call changes a column by at most 2 * 131070 = 262140; the 33 rows of the largest window
    // make about 8.7 million, which 32 bits hold easily.
    sums[x] += sign * (std::abs(2 * row[x] - row[left] - row[right]) + std::abs(2 * row[x] - above[x] - below[x]));
  };
  // The middle needs no mirroring. Each column is added once even in a narrow picture: with step 2
  // and width 3 this loop is empty, the next takes 0 and 1, the last takes 2.
  for (int32_t x = step; x < width - step; ++x) add(x, x - step, x + step);
  const auto atEdge = [=](int32_t x) { add(x, MirrorIndex(x - step, width), MirrorIndex(x + step, width)); };
  for (int32_t x = 0; x < std::min(step, width); ++x) atEdge(x);
  for (int32_t x = std::max(step, width - step); x < width; ++x) atEdge(x);
}

// A quarter of the mean over the window, which cannot pass 65535.
void MeasureSharpness(Map light, int32_t radius, Plane<uint16_t> sharpness) {
  const int32_t width = light.width(), step = (radius + 3) / 4;
  const double scale = 0.25 / ((2 * radius + 1) * (2 * radius + 1));
  const auto measure = [&](int32_t begin, int32_t end) {
    Scratch<int32_t> scratch;
    int32_t* columns = scratch.Get(static_cast<uint64_t>(width));
    std::fill_n(columns, width, 0);
    // Each band starts with the 2 * radius rows that come before the last row of its first window;
    // the loop then adds that last row, measures, and takes off the topmost. The sums are whole
    // numbers, so nothing drifts wherever a band begins.
    for (int32_t y = begin - radius; y < begin + radius; ++y) AddLaplacian(light, y, step, 1, columns);
    for (int32_t y = begin; y < end; ++y) {
      AddLaplacian(light, y + radius, step, 1, columns);
      int64_t sum = 0;
      // The same along the row: one column enters before each pixel and one leaves after it.
      // Beyond the sides the outermost column counts again.
      for (int32_t x = -radius; x < radius; ++x) sum += columns[ClampIndex(x, width)];
      uint16_t* out = sharpness[y];
      for (int32_t x = 0; x < width; ++x) {
        sum += columns[std::min(x + radius, width - 1)];
        out[x] = static_cast<uint16_t>(static_cast<double>(sum) * scale);
        sum -= columns[std::max(x - radius, 0)];
      }
      AddLaplacian(light, y - radius, step, -1, columns);
    }
  };
  Check(ParallelRows(light.height(), measure, {.step = 64}));
}

// The shot wins where it is sharper than all before it; `sharpness` becomes the greater of both.
ZEL_VECTORISED void Decide(const uint16_t* best, uint16_t* sharpness, uint16_t* wins, int32_t width, int32_t left,
                           int32_t right) {
  for (int32_t x = 0; x < width; ++x) {
    // Equal sharpness does not win, so the earlier shot stays. Beyond the covered columns `best`
    // is carried on. `wins` is 0 or 1 here, not yet a weight.
    const bool sharper = (x >= left) & (x < right) & (sharpness[x] > best[x]);
    wins[x] = sharper;
    sharpness[x] = sharper ? sharpness[x] : best[x];
  }
}

// Means over a cell, with luminance brought to 0 to 1. Variance and covariance follow from them
// without going back to the pixels.
struct Moments {
  float light = 0, wins = 0, lightSquared = 0, lightWins = 0;
  void Add(const Moments& m, float part) {
    light += part * m.light, wins += part * m.wins;
    lightSquared += part * m.lightSquared, lightWins += part * m.lightWins;
  }
};
// The weight as a line over the luminance.
struct Line {
  float slope = 0, offset = 0;
  void Add(const Line& line, float part) { slope += part * line.slope, offset += part * line.offset; }
};

template <class T>
T MeanAround(const OwnedPlane<T>& cells, int32_t x, int32_t y) {
  T mean;
  for (int32_t j = -1; j <= 1; ++j)
    for (int32_t i = -1; i <= 1; ++i) mean.Add(cells.ClampedRow(y + j)[ClampIndex(x + i, cells.width())], 1.0f / 9);
  return mean;
}

OwnedPlane<Moments> MomentsOfCells(Map light, Map wins, int32_t cell) {
  OwnedPlane<Moments> cells((light.width() + cell - 1) / cell, (light.height() + cell - 1) / cell);
  ForEachRow(cells.height(), [&](int32_t j) {
    const int32_t top = j * cell, bottom = std::min(top + cell, light.height());
    for (int32_t i = 0; i < cells.width(); ++i) {
      const int32_t left = i * cell, right = std::min(left + cell, light.width());
      int64_t sum = 0, won = 0, squares = 0, both = 0;
      for (int32_t y = top; y < bottom; ++y) {
        for (int32_t x = left; x < right; ++x) {
          const int64_t value = light[y][x];
          sum += value, won += wins[y][x], squares += value * value, both += value * wins[y][x];
        }
      }
      const auto count = static_cast<float>((right - left) * (bottom - top));
      const auto mean = [&](int64_t total, float unit) { return static_cast<float>(total) / unit / count; };
      cells[j][i] = {mean(sum, 65535), mean(won, 1), mean(squares, 65535.0f * 65535), mean(both, 65535)};
    }
  });
  return cells;
}

OwnedPlane<Line> FitLines(const OwnedPlane<Moments>& cells) {
  constexpr float kFlat = 1e-3f;  // edges with less variance than this do not hold a seam
  const OwnedPlane<Line> fitted(cells.width(), cells.height());
  ForEachRow(cells.height(), [&](int32_t y) {
    for (int32_t x = 0; x < cells.width(); ++x) {
      const Moments m = MeanAround(cells, x, y);
      // The least squares slope, held down by kFlat. With half the pixels at 0.4 and lost, half at
      // 0.6 and won, covariance is 0.05 and variance 0.01: slope 0.05 / 0.011 = 4.55, offset
      // -1.77, weights 0.05 and 0.95. Where luminance is even the slope goes to 0 and the weight
      // is the mean of `wins`.
      const float slope = (m.lightWins - m.light * m.wins) / (m.lightSquared - m.light * m.light + kFlat);
      fitted[y][x] = {slope, m.wins - slope * m.light};
    }
  });
  OwnedPlane<Line> lines(cells.width(), cells.height());
  // A pass of its own, since each cell reads the finished lines of its neighbours. Averaging them
  // makes the weight change gradually.
  ForEachRow(cells.height(), [&](int32_t y) {
    for (int32_t x = 0; x < cells.width(); ++x) lines[y][x] = MeanAround(fitted, x, y);
  });
  return lines;
}

// The two cells around a pixel, and how much the second counts.
struct Between {
  int32_t first, second;
  float part;
  Between(int32_t pixel, int32_t cell, int32_t cells) {
    // Measured between cell centres: with cells of 4, pixel 5 lies at 5.5 / 4 - 0.5 = 0.875, so
    // cell 1 counts 0.875 and cell 0 the rest. After the last centre both cells are the same and
    // `part` has no effect.
    const float place = std::max((static_cast<float>(pixel) + 0.5f) / static_cast<float>(cell) - 0.5f, 0.0f);
    first = std::min(static_cast<int32_t>(place), cells - 1);
    second = std::min(first + 1, cells - 1);
    part = place - static_cast<float>(first);
  }
};

void SmoothDecision(Map light, int32_t cell, const Rect& area, Plane<uint16_t> mask) {
  // The lines must be complete before the loop below, which overwrites the 0 and 1 in `mask` with
  // weights.
  const OwnedPlane<Line> lines = FitLines(MomentsOfCells(light, mask, cell));
  std::vector<Between> columns;
  for (int32_t x = 0; x < mask.width(); ++x) columns.emplace_back(x, cell, lines.width());
  ForEachRow(mask.height(), [&](int32_t y) {
    uint16_t* out = mask[y];
    std::fill_n(out, mask.width(), uint16_t{0});
    if (y < area.y || y >= area.bottom()) return;
    const Between down(y, cell, lines.height());
    const Line *upper = lines[down.first], *lower = lines[down.second];
    for (int64_t x = area.x; x < area.right(); ++x) {
      const Between& across = columns[static_cast<size_t>(x)];
      // The line is applied to the luminance of the pixel itself, which brings the seam back to
      // full resolution.
      const auto at = [&, value = light[y][x] / 65535.0f](int32_t i) {
        const float above = upper[i].slope * value + upper[i].offset;
        return above + down.part * (lower[i].slope * value + lower[i].offset - above);
      };
      const float left = at(across.first), weight = left + across.part * (at(across.second) - left);
      // A line can run below 0 or above 1, hence the clamp.
      out[x] = static_cast<uint16_t>(std::clamp(weight, 0.0f, 1.0f) * 65535 + 0.5f);
    }
  });
}

ZEL_VECTORISED void BlendRow(const uint16_t* mask, const uint16_t* stack, const uint16_t* shot, uint16_t* out,
                             int32_t width) {
  // Both weights add up to 65535, so the sum is at most 65535 * 65535 + 32767, which just fits 32
  // unsigned bits; signed arithmetic would overflow.
  for (int32_t x = 0; x < width; ++x)
    out[x] = static_cast<uint16_t>((stack[x] * (65535u - mask[x]) + uint32_t{shot[x]} * mask[x] + 32767) / 65535);
}

}  // namespace

void SelectSharp(const Rgb& shot, const Rect& area, Map best, Plane<uint16_t> mask, Plane<uint16_t> newBest) {
  const int32_t width = mask.width(), height = mask.height();
  // A longer side of 6000 pixels gives 8, one of 3000 or less gives 4. The value serves both as
  // the radius of the window and as the side of a cell.
  const int32_t radius = std::clamp(std::max(width, height) / 750, 4, 16);
  const OwnedPlane<uint16_t> light(width, height);
  ForEachRow(height, [&](int32_t y) { LuminanceRow(shot[0][y], shot[1][y], shot[2][y], light[y], width); });
  // `newBest` first holds the sharpness of this shot alone and is merged with `best` below, so the
  // two must not share memory.
  MeasureSharpness(light, radius, newBest);
  ForEachRow(height, [&](int32_t y) {
    const bool covered = y >= area.y && y < area.bottom();
    // A row outside the area gets an empty range: nothing wins there, but Decide still carries
    // `best` over.
    const auto left = static_cast<int32_t>(area.x), right = covered ? static_cast<int32_t>(area.right()) : left;
    if (best) return Decide(best[y], newBest[y], mask[y], width, left, right);
    std::fill_n(mask[y], width, uint16_t{0});
    std::fill(mask[y] + left, mask[y] + right, uint16_t{65535});
  });
  if (best) SmoothDecision(light, radius, area, mask);
}

// Looks only at the area, since SelectSharp leaves 0 outside. An empty area gives false.
bool Contributes(Map mask, const Rect& area) {
  for (auto y = static_cast<int32_t>(area.y); y < area.bottom(); ++y)
    if (std::any_of(mask[y] + area.x, mask[y] + area.right(), [](uint16_t weight) { return weight != 0; })) return true;
  return false;
}

void Blend(Map mask, const Rgb& stack, const Rgb& shot, const RgbOut& out) {
  ForEachRow(mask.height(), [&](int32_t y) {
    for (size_t c = 0; c < 3; ++c) BlendRow(mask[y], stack[c][y], shot[c][y], out[c][y], mask.width());
  });
}

}  // namespace zel::stacking
