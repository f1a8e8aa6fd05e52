/*
 * Measures how much pixels differ from their neighbourhoods, in the whole area and in the filled
 * cells alone, and brings the two closer. Filled pixels swap luminance with pixels a few steps
 * away, and smoothing before and after the swap damps what sticks out. The `work` map steers all
 * of this: swapping marks touched clean pixels as Exchanged, and the second smoothing then treats
 * them along with the filled ones.
 */
#include "retouch/dust/dust_texture.h"

#include <array>
#include <cstdlib>

#include "base/luminance.h"

namespace zel::dust {
namespace {

// Shifts of -2, 0, 2 or 4 pixels, always the same: every develop has to make the same repair.
constexpr auto kDisplacements = [] {
  std::array<int8_t, 8192> table{};
  uint32_t state = 1;
  for (int8_t& entry : table) {
    state = state * 214013 + 2531011;
    // The cast to signed comes before the subtraction, so small remainders go below zero. The
    // division drops the fraction: remainder 0 gives -3 / 2 * 2 = -2, remainder 5 gives 2,
    // remainder 8 gives 4.
    entry = static_cast<int8_t>((static_cast<int32_t>((state >> 16 & 1023) % 9) - 3) / 2 * 2);
  }
  return table;
}();

int32_t LuminanceOf(Rgb p) { return LuminanceFloor<int32_t>(p.r, p.g, p.b); }

// Rounds halves up for sums that are not negative: 7 over 2 gives 4. A count of zero gives 0, so
// an area without filled cells has a fill noise of 0.
int32_t RoundedMean(int64_t sum, int64_t count) {
  return count > 0 ? static_cast<int32_t>((sum + count / 2) / count) : 0;
}

// How far pixels lie from the mean of their neighbourhoods.
struct Noise {
  int32_t background, fill;
};

// The background is a mean of row means over all inner pixels, the filled ones included; the fill
// value takes only cells still marked Filled.
Noise MeasureNoise(const Site& site, const Patch<Work>& work) {
  Patch<int32_t> luminance(site.clipped());
  ForEachPoint(luminance.rect(), [&](Point p) { luminance[p] = LuminanceOf(site.pixels[p]); });
  const Rect inner = Grown(luminance.rect(), -1);
  int64_t rows = 0, filled = 0, filledCells = 0;
  for (int64_t y = inner.y; y < inner.bottom(); ++y) {
    int64_t row = 0;
    ForEachPoint({inner.x, y, inner.width, 1}, [&](Point p) {
      int32_t sum = 0;
      ForEachPoint(SquareAround(p, 1), [&](Point near) { sum += luminance[near]; });
      const int32_t deviation = std::abs(luminance[p] - sum / 9);
      row += deviation;
      if (work[p] == Work::Filled) filled += deviation, ++filledCells;
    });
    rows += RoundedMean(row, inner.width);
  }
  return {RoundedMean(rows, inner.height), RoundedMean(filled, filledCells)};
}

// A pixel that is further than `threshold` from its neighbours keeps `strength` parts in 1024 of itself.
void SmoothRepairedCells(Site& site, const Patch<Work>& work, int32_t strength, int32_t threshold) {
  // Indexed by the vertical and horizontal distance. The centre weighs 0, so the mean comes from
  // the 24 neighbours alone; their weights add up to 956.
  constexpr int32_t kWeights[3][3] = {{0, 83, 34}, {83, 64, 25}, {34, 25, 8}}, kTotal = 956;  // by distance
  const Rect clipped = site.clipped();
  const Rect inner{clipped.x + 1, clipped.y + 2, clipped.width - 2, clipped.height - 4};
  ForEachPoint(inner.Intersect(Grown(site.pixels.rect(), -2)), [&](Point p) {
    // A clean pixel is smoothed too when one of its four direct neighbours was changed, which
    // softens the rim.
    if (work[p] == Work::None &&
        std::ranges::all_of(kFourWays, [&](Point way) { return work[Step(p, way)] == Work::None; }))
      return;
    Yuv sum{kTotal / 2, kTotal / 2, kTotal / 2};
    ForEachPoint(SquareAround(p, 2), [&](Point near) {
      sum.Add(Yuv::Of(site.pixels[near]), kWeights[std::abs(near.y - p.y)][std::abs(near.x - p.x)]);
    });
    const Yuv mean{sum.y / kTotal, sum.u / kTotal, sum.v / kTotal}, own = Yuv::Of(site.pixels[p]);
    if (std::abs(mean.y - own.y) <= threshold) return;
    // Exchanged pixels keep a third less of themselves: at a strength of 600, they keep 400 parts.
    const int32_t kept = work[p] == Work::Exchanged ? 2 * strength / 3 : strength;
    Yuv mixed{};
    mixed.Add(mean, 1024 - kept), mixed.Add(own, kept);
    site.pixels[p] = Yuv{mixed.y / 1024, mixed.u / 1024, mixed.v / 1024}.ToRgb();
  });
}

bool HaveLikeColours(Rgb a, Rgb b) {
  const auto chroma = [](Rgb p) {
    return Point{(8192 * p.b - 5427 * p.g - 2764 * p.r) / 16384, (8192 * p.r - 6859 * p.g - 1332 * p.b) / 16384};
  };
  return SquaredDistance(chroma(a), chroma(b)) < 3 << 20;
}

// Each filled pixel trades its luminance with one nearby.
void ExchangeTexture(Site& site, Patch<Work>& work, int32_t noise) {
  constexpr int32_t kLikeLuminance = 2048;
  const Rect clipped = site.clipped();
  const auto displaced = [](int64_t at, int64_t dice, int64_t first, int64_t end) {
    const int64_t by = kDisplacements[static_cast<size_t>(dice) % kDisplacements.size()];
    // A shift that would leave the area is mirrored: in columns 10 to 19, 18 + 4 becomes 14. In a
    // very narrow area the mirrored place can lie outside as well, hence the Inside check below.
    return at + by >= first && at + by < end ? at + by : at - by;
  };
  const auto brighten = [](Rgb& p, int32_t by) { p = {Clamp16(p.r + by), Clamp16(p.g + by), Clamp16(p.b + by)}; };
  ForEachPoint(clipped, [&](Point p) {
    if (work[p] != Work::Filled) return;
    const int64_t dice = site.square().width * p.y + p.x;
    const Point q{displaced(p.x, dice, clipped.x, clipped.right()),
                  displaced(p.y, dice + 1, clipped.y, clipped.bottom())};
    if (!SpotMap::Inside(clipped, q)) return;
    const int32_t difference = LuminanceOf(site.pixels[q]) - LuminanceOf(site.pixels[p]);
    const bool alike = std::abs(difference) < kLikeLuminance && HaveLikeColours(site.pixels[p], site.pixels[q]);
    // With a noise of 100, differences from 800 up are refused; with 0 nothing is exchanged. A
    // partner that is not filled must also be alike.
    if (std::abs(difference) >= 8 * noise || !(alike || work[q] == Work::Filled)) return;
    brighten(site.pixels[p], difference), brighten(site.pixels[q], -difference);
    if (work[q] != Work::Filled) work[q] = Work::Exchanged;
  });
}

}  // namespace

void RestoreTexture(Site& site, Patch<Work>& work, int32_t contrast) {
  const Noise noise = MeasureNoise(site, work);
  // Coarse fills of strong spots are damped before the exchange: a contrast of 1200 keeps 424
  // parts, one of 2048 or more keeps none.
  if (noise.fill > 512 && contrast > 1024)
    SmoothRepairedCells(site, work, std::max(1024 - contrast / 2, 0), noise.background);
  ExchangeTexture(site, work, noise.background);
  const double fill = MeasureNoise(site, work).fill;
  const int32_t wanted = std::min(noise.background, 1024);
  // A fill finer than wanted needs no more smoothing, and the test for zero protects the division
  // below.
  if (fill < wanted || fill == 0) return;
  SmoothRepairedCells(site, work, RoundToInt(std::clamp(wanted / (fill * fill), 0.4, 0.9) * 1024), wanted);
}

}  // namespace zel::dust
