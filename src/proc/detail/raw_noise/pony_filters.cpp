/*
 * Takes noise off by medians, and off the colours also by handing them on between pixels that look
 * alike. TakeMedians has to finish all rows first, since ScatterColours picks neighbours from
 * other rows. ScatterRow gathers one neighbour for each pixel inside the rim, weighs it against a
 * tolerance for the pixel's brightness and, at high levels, smooths the result along the row;
 * ScatterColours adds the smoothing down the columns. Both public methods leave the object
 * unchanged and write just the rows they are given, so strips can run side by side.
 */
#include "proc/detail/raw_noise/pony_filters.h"

#include <algorithm>
#include <cstdlib>

#include "base/scratch.h"
#include "base/vectorised.h"
#include "proc/detail/raw_noise/medians.h"

namespace zel {
namespace {

constexpr int32_t kMedianRim = 2, kVerticalRim = 4;
constexpr int32_t kWhite = 16383;

// Brighter places have more noise, so more counts as alike there.
std::array<int16_t, 1024> MakeTolerances(double level) {
  constexpr int32_t kByLevel[] = {0, 12, 24, 35, 43, 52, 60, 70, 80, 90, 100, 158, 219, 295, 382, 485};
  constexpr int32_t kPlaces[] = {0, 64, 128, 256, 512, 1024}, kShape[] = {120, 370, 540, 710, 880, 1048};
  constexpr int32_t kHalfRamp = 4;  // of TakeColour
  // Level 10 gives 400, so places 0 and 64 get 400 * 120 / 1048 = 45 and 400 * 370 / 1048 = 141,
  // lowered by 4 to 41 and 137, with a straight line between them. Levels from 15 on share the
  // last entry; level 0 makes every tolerance 0.
  const int32_t top = 4 * kByLevel[std::min<size_t>(ToInt<size_t>(level), std::size(kByLevel) - 1)];
  std::array<int16_t, 1024> table;
  for (size_t j = 0; j + 1 < std::size(kPlaces); ++j) {
    const int32_t from = top * kShape[j] / 1048, to = top * kShape[j + 1] / 1048;
    for (int32_t i = kPlaces[j]; i < kPlaces[j + 1]; ++i) {
      const int32_t value = (to - from) * (i - kPlaces[j]) / (kPlaces[j + 1] - kPlaces[j]) + from;
      table[static_cast<size_t>(i)] = static_cast<int16_t>(std::max(value - kHalfRamp, 0));
    }
  }
  return table;
}

// The distance has no sign, so places mirrored about the centre get the same number.
uint32_t DistanceFromCentre(int32_t at, double offset, double centre) {
  return ToInt<uint32_t>(std::abs(at + offset - centre));
}

// Narrow pictures have no room for the rim that neighbours keep.
constexpr int32_t NeighbourAt(int32_t to, int32_t radius, int32_t count) {
  // With radius 11 and 100 columns, neighbours stay within 13 to 87. With 20 columns the bounds
  // cross at 13 and 7: a place above 7 becomes 7, any other 13. ClampIndex catches bounds that lie
  // outside the picture.
  const int32_t least = radius + 2, most = count - radius - 2;
  return ClampIndex(to > most ? most : to < least ? least : to, count);
}

// `percent` is the share of the median: 0 brings back the input, 100 keeps the median.
ZEL_VECTORISED void MixWithInput(const int16_t* in, int16_t* median, int32_t count, int32_t percent) {
  for (int32_t x = 0; x < count; ++x)
    median[x] = static_cast<int16_t>((median[x] * percent + in[x] * (100 - percent)) / 100);
}

struct Pixels {
  const int16_t *luma, *u, *v;
};
ZEL_VECTORISED void TakeAlikeColours(Pixels own, Pixels other, const int16_t* tolerance, int16_t* u, int16_t* v,
                                     int32_t left, int32_t right) {
#pragma GCC ivdep
  for (int32_t x = left; x < right; ++x) {
    const int32_t step = std::abs(static_cast<uint16_t>(other.luma[x]) - static_cast<uint16_t>(own.luma[x]));
    const bool alike = std::abs(other.u[x] - own.u[x]) + std::abs(other.v[x] - own.v[x]) <= tolerance[x];
    // Colour decides yes or no, while luma is passed on as its distance past the tolerance. With
    // tolerance 137, colour differences of 80 and 40 are alike, and a luma step of 100 gives -37;
    // differences of 100 and 40 give kWhite, far past any tolerance.
    const int32_t beyond = alike ? step - tolerance[x] : kWhite;
    u[x] = static_cast<int16_t>(TakeColour(own.u[x], other.u[x], beyond));
    v[x] = static_cast<int16_t>(TakeColour(own.v[x], other.v[x], beyond));
  }
}

// Leaves out pixels beside highlights, whose colour would spread.
ZEL_VECTORISED void SmoothThree(const int16_t* lumaBefore, const int16_t* lumaBehind, const int16_t* before,
                                const int16_t* middle, const int16_t* behind, int16_t* out, int32_t count) {
  constexpr int16_t kBrightest = 14000;
#pragma GCC ivdep
  for (int32_t x = 0; x < count; ++x) {
    // The pixel itself counts twice: 0, 100 and 40 give 240 / 4 = 60.
    const int16_t own = middle[x], smooth = static_cast<int16_t>((before[x] + 2 * own + behind[x]) / 4);
    out[x] = std::max(lumaBefore[x], lumaBehind[x]) <= kBrightest ? smooth : own;
  }
}

}  // namespace

// Twice the centre plus one stands for the width of the whole photo, so parts of different widths
// number their places alike; without a centre the width of this picture has to do. Column
// distances are worked out once, as all rows share them.
PonyFilters::PonyFilters(const PonySettings& settings, int32_t width)
    : settings_(settings),
      steps_(MakeRandomSteps(settings.radius)),
      tolerances_(MakeTolerances(settings.levels.colour)),
      wholeWidth_(settings.centre.x == 0 ? static_cast<uint32_t>(width) : ToInt<uint32_t>(2 * settings.centre.x) + 1) {
  for (int32_t x = 0; x < width; ++x)
    columnPlaces_.push_back(DistanceFromCentre(x, settings.offset.x, settings.centre.x));
}

void PonyFilters::TakeMedians(const LumaColourPlanes<const int16_t>& in, const LumaColourPlanes<int16_t>& out,
                              int32_t top, int32_t bottom) const {
  const int32_t width = in.luma.width(), height = in.luma.height();
  // Luma gets 5 percent of its median per level, so none at level 0. Colours get at least half of
  // theirs, and all of it at level 20; the wide median is never mixed.
  const int32_t lumaPercent = ToInt(5 * settings_.levels.luminance);
  const int32_t colourPercent = 50 + ToInt(2.5 * settings_.levels.colour);
  const auto filter = [&](Plane<const int16_t> from, int16_t* to, int32_t y, bool wide, int32_t percent) {
    // Copying first leaves the input in the rows and columns that the medians do not write.
    std::copy_n(from[y], width, to);
    if (y < kMedianRim || y >= height - kMedianRim || width <= 2 * kMedianRim) return;
    if (wide) return ZelMedian5x5Row({from[y - 2], from[y - 1], from[y], from[y + 1], from[y + 2]}, width, to);
    ZelMedian3x3Row(from[y - 1], from[y], from[y + 1], width, to);
    MixWithInput(from[y] + kMedianRim, to + kMedianRim, width - 2 * kMedianRim, percent);
  };
  for (int32_t y = top; y < bottom; ++y) {
    filter(in.luma, out.luma[y], y, false, lumaPercent);
    filter(in.u, out.u[y], y, settings_.wideMedian, colourPercent);
    filter(in.v, out.v[y], y, settings_.wideMedian, colourPercent);
  }
}

void PonyFilters::ScatterRow(const LumaColourPlanes<const int16_t>& in, int32_t y, ColourRow to, int16_t* work) const {
  const int32_t width = in.luma.width(), height = in.luma.height(), radius = settings_.radius;
  const int32_t left = settings_.rim, right = width - settings_.rim;
  const Pixels own{in.luma[y], in.u[y], in.v[y]};
  std::copy_n(own.u, width, to.u);
  std::copy_n(own.v, width, to.v);
  if (y < settings_.rim || y >= height - settings_.rim || left >= right) return;

  int16_t *luma = work, *u = luma + width, *v = u + width, *tolerance = v + width;
  // Places are numbered row by row across the photo. The unsigned product may wrap, which still
  // gives the same number for the same place.
  const uint32_t rowPlace = DistanceFromCentre(y, settings_.offset.y, settings_.centre.y) * wholeWidth_;
  for (int32_t x = left; x < right; ++x) {
    // Two entries in a row are the step across and the step down, which is why steps_ holds one
    // more than kRandomSteps.
    const int8_t* step = &steps_[(rowPlace + columnPlaces_[static_cast<size_t>(x)]) % kRandomSteps];
    const int32_t column = NeighbourAt(x + step[0], radius, width), row = NeighbourAt(y + step[1], radius, height);
    luma[x] = in.luma[row][column], u[x] = in.u[row][column], v[x] = in.v[row][column];
    // Luma 1025 gives 1025 * 1023 / 16383 = 64, at level 10 a tolerance of 137. Luma above white
    // uses the last entry.
    tolerance[x] = tolerances_[std::min(static_cast<uint16_t>(own.luma[x]) * 1023u / kWhite, 1023u)];
  }
  TakeAlikeColours(own, {luma, u, v}, tolerance, to.u, to.v, left, right);
  if (!smooths()) return;
  for (int16_t* row : {to.u, to.v}) {
    // Smoothing reads a copy, or each pixel would mix in the already smoothed one before it. The
    // gathered luma that this overwrites is no longer needed.
    std::copy_n(row, width, work);
    const int16_t* taken = work + left;
    SmoothThree(own.luma + left - 1, own.luma + left + 1, taken - 1, taken, taken + 1, row + left, right - left);
  }
}

void PonyFilters::ScatterColours(const LumaColourPlanes<const int16_t>& in, Plane<int16_t> u, Plane<int16_t> v,
                                 int32_t top, int32_t bottom) const {
  const int32_t width = in.luma.width(), height = in.luma.height();
  const auto stride = static_cast<size_t>(width);
  Scratch<int16_t> scratch;
  // Four rows for ScatterRow, then three pairs of u and v.
  int16_t* const work = scratch.Get(10 * stride);
  if (!smooths()) {
    for (int32_t y = top; y < bottom; ++y) ScatterRow(in, y, {u[y], v[y]}, work);
    return;
  }
  const auto kept = [&](int32_t y) {  // the last three rows
    int16_t* row = work + (4 + 2 * static_cast<size_t>(y % 3)) * stride;
    return ColourRow{row, row + stride};
  };
  // A strip starts one row early and makes the rows at its borders itself, so it needs nothing
  // from other strips.
  for (int32_t y = top, next = std::max(top - 1, 0); y < bottom; ++y) {
    // For a strip from 64 on, rows 63 to 65 are made before row 64 is smoothed; then row 66
    // replaces 63, which no later row reads. This relies on y rising one by one.
    for (; next <= y + 1 && next < height; ++next) ScatterRow(in, next, kept(next), work);
    if (y < kVerticalRim || y >= height - kVerticalRim) {
      std::copy_n(kept(y).u, width, u[y]);
      std::copy_n(kept(y).v, width, v[y]);
    } else {
      // The result goes to the output and not into the kept rows, since row y + 1 still needs row
      // y as it was.
      SmoothThree(in.luma[y - 1], in.luma[y + 1], kept(y - 1).u, kept(y).u, kept(y + 1).u, u[y], width);
      SmoothThree(in.luma[y - 1], in.luma[y + 1], kept(y - 1).v, kept(y).v, kept(y + 1).v, v[y], width);
    }
  }
}

}  // namespace zel
