/*
 * Measures how much light the cut at black has added around each cell, and takes from red and blue
 * what they got beyond green. Balance keeps sums over a square of cells that moves down the tile:
 * AddRow brings in the row ahead and later takes out the one behind, and FindExcess moves the
 * square along the columns. TakeExcess then corrects the pixels, and the luminance is made anew
 * from the result. All of it uses one Sums, cleared for each tile that needs it.
 */
#include "proc/raw/demosaic/noise_below_black.h"

#include <algorithm>
#include <new>

#include "base/vectorised.h"
#include "proc/colour/luminance_rows.h"

namespace zel {
namespace {

// 15 cells to either side make a square of 31 by 31. From the far sample of a cell this is 2 * 15
// + 1 = 31 samples, just what kReach allows.
constexpr int32_t kAround = (NoiseBelowBlack::kReach - 1) / 2;  // cells of the mosaic to either side
constexpr int32_t kSide = 2 * kAround + 1, kCells = NoiseBelowBlack::kWidest / 2;

// By how much the cut brightened a colour more than green, for each pixel of a row.
struct Excess {
  float cut[2 * kCells];    // of that colour, on average
  float share[2 * kCells];  // of it that green does not have
};

}  // namespace

// What lies below black, for each column of cells; that of a cell's two greens, and twice that of red and blue.
struct NoiseBelowBlack::Sums {
  // A cell has two greens but one red and one blue, so doubling those makes the three sums
  // comparable.
  int32_t red[kCells + 2 * kAround], green[kCells + 2 * kAround], blue[kCells + 2 * kAround];
  Excess ofRed, ofBlue;
};

namespace {

using Sums = NoiseBelowBlack::Sums;

ZEL_VECTORISED bool HasNegative(Plane<const int16_t> mosaic, const Rect& area) {
  const auto left = static_cast<int32_t>(area.x), right = static_cast<int32_t>(area.right());
  for (auto y = static_cast<int32_t>(area.y); y < area.bottom(); ++y) {
    const int16_t* row = mosaic[y];
    int32_t all = 0;
    // A negative sample sets the sign bit, and it stays set, so one test at the end of the row is
    // enough.
    for (int32_t x = left; x < right; ++x) all |= row[x];
    if (all < 0) return true;
  }
  return false;
}

// Adds a row of cells to the sums, or with a factor of -1 takes it away.
ZEL_VECTORISED void AddRow(Sums& sums, Plane<const int16_t> mosaic, int32_t cellY, int32_t firstCell, int32_t count,
                           int32_t factor) {
  const int16_t *upper = mosaic.MirroredRow(2 * cellY), *lower = mosaic.MirroredRow(2 * cellY + 1);
  const int32_t width = mosaic.width();
  const auto add = [&](int32_t k, int32_t even, int32_t odd) {
    const auto below = [](int32_t sample) { return sample < 0 ? -sample : 0; };
    sums.green[k] += factor * (below(upper[even]) + below(lower[odd]));
    sums.red[k] += factor * 2 * below(upper[odd]);
    sums.blue[k] += factor * 2 * below(lower[even]);
  };
  const auto mirrored = [&](int32_t k) {
    add(k, MirrorIndex(2 * (firstCell + k), width), MirrorIndex(2 * (firstCell + k) + 1, width));
  };
  // Cells from begin to end lie wholly inside the picture and need no mirroring. With a firstCell
  // of -15 the first 15 go through MirrorIndex, and the clamps keep both bounds in order when the
  // whole row lies outside.
  const int32_t begin = std::clamp(-firstCell, 0, count), end = std::clamp(width / 2 - firstCell, begin, count);
  for (int32_t k = 0; k < begin; ++k) mirrored(k);
#pragma GCC ivdep
  for (int32_t k = begin; k < end; ++k) add(k, 2 * (firstCell + k), 2 * (firstCell + k) + 1);
  for (int32_t k = end; k < count; ++k) mirrored(k);
}

void FindExcess(const int32_t* ofColour, const int32_t* ofGreen, int32_t count, Excess& excess) {
  int32_t colour = 0, green = 0;
  // All but the last column of the first square; the loop adds that one, uses the sums, and drops
  // the leftmost column.
  for (int32_t k = 0; k < 2 * kAround; ++k) colour += ofColour[k], green += ofGreen[k];
  for (int32_t k = 0; k < count; ++k) {
    colour += ofColour[k + 2 * kAround], green += ofGreen[k + 2 * kAround];
    // Two counted samples for each of the 961 cells, so the mean is the sum divided by 1922.
    excess.cut[2 * k] = excess.cut[2 * k + 1] = static_cast<float>(colour) / (2 * kSide * kSide);
    // Sums of 3000 and 1000 give a share of 2/3. A colour sum of 0 cannot exceed green, so it is
    // not divided by.
    excess.share[2 * k] = excess.share[2 * k + 1] =
        colour > green ? static_cast<float>(colour - green) / static_cast<float>(colour) : 0;
    colour -= ofColour[k], green -= ofGreen[k];
  }
}

ZEL_VECTORISED void TakeExcess(const Excess& excess, uint16_t* row, int32_t width) {
#pragma GCC ivdep
  for (int32_t x = 0; x < width; ++x) {
    // Dark pixels lose the full share, brighter ones less and less. With a cut of 10 and a share
    // of 0.5, a value of 10 becomes 5 but 40 becomes 39. As the part taken is at most the value
    // itself, the result does not fall below 0.
    const float value = row[x], cut = excess.cut[x], brighter = value <= cut ? value : cut * cut / value;
    row[x] = static_cast<uint16_t>(static_cast<int32_t>(value - excess.share[x] * brighter + 0.5f));
  }
}

}  // namespace

void NoiseBelowBlack::Balance(Plane<const int16_t> mosaic, Point corner, const Plane<uint16_t> (&colours)[4]) {
  const int32_t width = colours[0].width(), height = colours[0].height();
  const Rect around{corner.x - kReach, corner.y - kReach, width + 2 * kReach, height + 2 * kReach};
  // Without negative samples nearby nothing was cut, and the planes stay untouched, luminance
  // included.
  if (!HasNegative(mosaic, around.Intersect({0, 0, mosaic.width(), mosaic.height()}))) return;

  Sums& sums = *new (memory_.Get(1)) Sums{};
  const auto left = static_cast<int32_t>(corner.x / 2), top = static_cast<int32_t>(corner.y);
  // A tile may start at an odd row. With a top of 5 and a height of 4, cells 2 to 4 are visited,
  // and the bounds of y below leave one row of the first and one of the last.
  const int32_t cells = (width + 1) / 2, first = top / 2, last = (top + height - 1) / 2;
  const auto add = [&](int32_t cellY, int32_t factor) {
    AddRow(sums, mosaic, cellY, left - kAround, cells + 2 * kAround, factor);
  };
  // 30 of the 31 rows of cells; the loop adds the last one before it uses the sums.
  for (int32_t cellY = first - kAround; cellY < first + kAround; ++cellY) add(cellY, 1);
  for (int32_t cellY = first; cellY <= last; ++cellY) {
    add(cellY + kAround, 1);
    FindExcess(sums.red, sums.green, cells, sums.ofRed);
    FindExcess(sums.blue, sums.green, cells, sums.ofBlue);
    for (int32_t y = std::max(2 * cellY - top, 0); y < std::min(2 * cellY + 2 - top, height); ++y) {
      TakeExcess(sums.ofRed, colours[0][y], width);
      TakeExcess(sums.ofBlue, colours[2][y], width);
      FillLuminance(colours[0][y], colours[1][y], colours[2][y], colours[3][y], width);
    }
    // Reads the same samples as when the row was added, so the whole numbers cancel exactly.
    add(cellY - kAround, -1);
  }
}

}  // namespace zel
