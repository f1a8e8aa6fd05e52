/*
 * Smooths the colours of a picture in place while working on luma and two colour differences.
 * ReduceChrominanceNoise makes three passes: ToDifferences converts the planes; PickColours draws
 * on one scattered neighbour for each pixel and SmoothAlongRow smooths the result into separate
 * memory; ToColours smooths down the columns and converts back. The second and third passes read
 * rows above and below their own, so each needs the pass before it to be complete for the whole
 * picture.
 */
#include "proc/detail/chrominance_noise.h"

#include <algorithm>
#include <cstdlib>

#include "base/luminance.h"
#include "base/numbers.h"
#include "base/parallel.h"
#include "base/plane_memory.h"
#include "base/scratch.h"
#include "base/vectorised.h"
#include "proc/colour/luma_chroma.h"
#include "proc/detail/colour_smoothing.h"
#include "proc/detail/luminance_noise.h"
#include "proc/detail/noise_strength.h"

namespace zel {
namespace {

struct Tolerance {
  int32_t radius;  // of the window in which neighbours are picked
  int32_t luma, chroma;
};

// Strengths above 20 are divided by 10, so 50 is looked up as 5, and the radius of 13 comes only
// with strengths from 11 to 20. Above 100 the lookup falls back to 0.
Tolerance ToleranceOf(double strength) {
  constexpr double kLuma[21] = {30, 30, 30, 30, 30, 30, 30, 30, 30, 30, 30, 32, 33, 35, 36, 38, 39, 41, 42, 44, 45};
  constexpr double kChroma[21] = {0, 5, 10, 15, 20, 25, 30, 35, 40, 45, 50, 55, 60, 65, 70, 75, 80, 85, 90, 95, 100};
  const double s = strength <= 20 ? strength : strength <= 100 ? strength / 10 : 0;
  return {s >= 11 ? 13 : 11, ToInt(256 * BetweenLevels(kLuma, s)), ToInt(256 * BetweenLevels(kChroma, s))};
}

// Where a step from `at` ends; it turns back at the edges.
constexpr int32_t Neighbour(int32_t at, int32_t step, int32_t radius, int32_t count) {
  // With radius 11 and count 100, a step of 5 from 90 reaches 95, beyond 87, and becomes 87 - 5 =
  // 82; a step of -5 from 3 reaches -2, below 13, and becomes 3 - 2 + 13 = 14. This stays inside
  // only for steps within the radius and a count that is not too small.
  const int32_t to = at + step;
  if (to > count - radius - 2) return count - radius - 2 - step;
  return to < radius + 2 ? at + to + radius + 2 : to;
}

// Limits before the cast, which would otherwise wrap: 40000 becomes 32767, not -25536.
constexpr int16_t Signed(int32_t value) {
  return static_cast<int16_t>(value < -32767 ? -32767 : value > 32767 ? 32767 : value);
}

// Luma and the two differences take the places of red, green and blue.
ZEL_VECTORISED void ToDifferences(uint16_t* r, uint16_t* g, uint16_t* b, int32_t width) {
#pragma GCC ivdep
  for (int32_t x = 0; x < width; ++x) {
    const int32_t red = r[x], green = g[x], blue = b[x];
    const int32_t luma = LuminanceFloor(red, green, blue);
    r[x] = static_cast<uint16_t>(luma < 65535 ? luma : 65535);
    const auto [u, v] = DifferencesTimes4096(red, green, blue);
    // Division rounds towards zero, so opposite colours shrink alike; -6000 / 4096 is -1, while a
    // shift by 12 would give -2. The signed value keeps its bits in the unsigned plane until
    // asSigned reads it back.
    g[x] = static_cast<uint16_t>(Signed(u / 4096));
    b[x] = static_cast<uint16_t>(Signed(v / 4096));
  }
}

struct Differences {
  Plane<const uint16_t> luma;
  Plane<const int16_t> u, v;
};

void PickColours(const Differences& picture, int32_t y, const Tolerance& tolerance, const int8_t* steps, int16_t* toU,
                 int16_t* toV) {
  const int32_t width = picture.luma.width(), height = picture.luma.height();
  const uint16_t* luma = picture.luma[y];
  const int16_t *u = picture.u[y], *v = picture.v[y];
  // The steps depend on the position alone, so the result is the same however the rows are shared
  // out.
  uint32_t place = static_cast<uint32_t>(y) * static_cast<uint32_t>(width);
  for (int32_t x = 0; x < width; ++x, ++place) {
    // Pairs overlap: step[1] of one pixel is usually step[0] of the next. The last place reads one
    // entry beyond kRandomSteps, so the list must hold that one more.
    const int8_t* step = steps + place % kRandomSteps;
    const int32_t column = Neighbour(x, step[0], tolerance.radius, width);
    const int32_t row = Neighbour(y, step[1], tolerance.radius, height);
    const int32_t otherU = picture.u[row][column], otherV = picture.v[row][column];
    toU[x] = u[x], toV[x] = v[x];
    // The two distances are added: with a tolerance of 6400, distances of 4000 and 3000 make 7000,
    // and the pixel keeps its own colour.
    if (std::abs(otherU - u[x]) + std::abs(otherV - v[x]) > tolerance.chroma) continue;
    const int32_t beyond = std::abs(picture.luma[row][column] - luma[x]) - tolerance.luma;
    toU[x] = Signed(TakeColour(u[x], otherU, beyond));
    toV[x] = Signed(TakeColour(v[x], otherV, beyond));
  }
}

// Seven samples `step` apart, the middle one at `at`.
inline int32_t Smooth(const int16_t* at, ptrdiff_t step) {
  return SmoothSeven([=](int32_t i) { return at[i * step]; });
}
ZEL_VECTORISED void SmoothAlongRow(const int16_t* from, int16_t* to, int32_t width) {
  // The window reaches three samples either way, so three columns at each side are not written
  // here; the caller fills them.
  for (int32_t x = 3; x < width - 3; ++x) to[x] = static_cast<int16_t>(Smooth(from + x, 1));
}

struct DifferenceRows {
  const int16_t *u, *v;
  ptrdiff_t step;  // 0 for rows that have no neighbours: they stay as they are
};
ZEL_VECTORISED void ToColours(DifferenceRows rows, uint16_t* r, uint16_t* g, uint16_t* b, int32_t width) {
#pragma GCC ivdep
  for (int32_t x = 0; x < width; ++x) {
    // r still holds luma at this point, and this loop overwrites it with red.
    const Rgb16 colour = FromLumaChroma(r[x], Smooth(rows.u + x, rows.step), Smooth(rows.v + x, rows.step));
    r[x] = colour.r, g[x] = colour.g, b[x] = colour.b;
  }
}

}  // namespace

ZelError ReduceChrominanceNoise(const ColourPlanes<uint16_t>& picture, double strength) {
  const int32_t width = picture[0].width(), height = picture[0].height();
  // The negated comparison also turns away a strength that is not a number.
  if (width < kLeastNoiseSize || height < kLeastNoiseSize || !(strength > 0)) return kZelError_None;
  const Tolerance tolerance = ToleranceOf(strength);
  const auto steps = MakeRandomSteps(tolerance.radius);
  const auto samples = static_cast<uint64_t>(width) * static_cast<uint64_t>(height);
  const auto memory = MakePlaneBuffer<int16_t>(2 * samples);  // before anything changes
  const Plane<int16_t> smoothU(memory.get(), ptrdiff_t{width} * 2, width, height);
  const Plane<int16_t> smoothV(memory.get() + samples, ptrdiff_t{width} * 2, width, height);

  ZelError error = ParallelRows(height, [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) ToDifferences(picture[0][y], picture[1][y], picture[2][y], width);
  });
  if (error != kZelError_None) return error;
  const auto asSigned = [&](const Plane<uint16_t>& plane) {
    return Plane<const int16_t>(reinterpret_cast<const int16_t*>(plane[0]), plane.rowBytes(), width, height);
  };
  const Differences differences{picture[0], asSigned(picture[1]), asSigned(picture[2])};
  error = ParallelRows(height, [&](int32_t begin, int32_t end) {
    Scratch<int16_t> lines;
    int16_t *u = lines.Get(static_cast<uint64_t>(width) * 2), *v = u + width;
    for (int32_t y = begin; y < end; ++y) {
      PickColours(differences, y, tolerance, steps.data(), u, v);
      for (const auto& [from, own, to] :
           {std::tuple{u, differences.u[y], smoothU[y]}, {v, differences.v[y], smoothV[y]}}) {
        SmoothAlongRow(from, to, width);
        std::copy_n(own, 3, to);  // the outermost columns keep their colours
        std::copy_n(own + width - 3, 3, to + width - 3);
      }
    }
  });
  if (error != kZelError_None) return error;
  return ParallelRows(height, [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) {
      const bool inside = y >= 3 && y < height - 3;
      // The step counts samples, not bytes, and equals the width because the smoothed planes have
      // no padding between rows.
      ToColours({smoothU[y], smoothV[y], inside ? width : 0}, picture[0][y], picture[1][y], picture[2][y], width);
    }
  });
}

}  // namespace zel
