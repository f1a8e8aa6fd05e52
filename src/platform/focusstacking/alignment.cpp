// Lucas-Kanade with gain and offset (Baker and Matthews 2004), coarse to fine on pyramids of the luminance. It does not
// mind the brightness, and the small levels hide that the two pictures are blurred in different places.
#include <cmath>
#include <vector>

#include "base/luminance.h"
#include "base/owned_plane.h"
#include "base/scratch.h"
#include "base/vectorised.h"
#include "platform/focusstacking/focus_stacking.h"
#include "platform/focusstacking/rows.h"

namespace zel::stacking {
namespace {

// A level is halved only while its longer side has at least 96 pixels, so halving never leaves a
// side below 48.
constexpr int32_t kLargestLevel = 1600, kSmallestLevel = 48;  // pixels of the longer side
constexpr int32_t kJudgedLevel = 512;  // smaller levels look alike for many scenes, larger ones differ by their blur
constexpr double kLeastCorrelation = 0.5;

// One pixel stands for `step` by `step` of the picture.
struct Level {
  OwnedPlane<float> light;
  int32_t step;
  int32_t side() const { return std::max(light.width(), light.height()); }
};

ZEL_VECTORISED void AddLuminance(const uint16_t* r, const uint16_t* g, const uint16_t* b, int32_t* sums,
                                 int32_t width) {
  // Adds one row to the running sums. 32 bits are ample for a column of `step` pixels: at a step
  // of 8 the sum stays within 8 * 65535 = 524280.
  for (int32_t x = 0; x < width; ++x) sums[x] += LuminanceFloor<int32_t>(r[x], g[x], b[x]);
}

// Averages squares of `step` by `step` pixels. Columns and rows at the right and lower edge that
// fill no whole square are dropped.
Level Reduced(const Rgb& picture, int32_t step) {
  Level level{{picture[0].width() / step, picture[0].height() / step}, step};
  const int32_t width = level.light.width() * step;
  // Brings the sum of a square to the range 0 to 1, whatever the step, so that levels of different
  // steps compare directly.
  const float scale = 1.0f / (65535.0f * static_cast<float>(step * step));
  Check(ParallelRows(level.light.height(), [&](int32_t begin, int32_t end) {
    Scratch<int32_t> scratch;
    int32_t* sums = scratch.Get(static_cast<uint64_t>(width));
    for (int32_t y = begin; y < end; ++y) {
      std::fill_n(sums, width, 0);
      for (int32_t row = y * step; row < (y + 1) * step; ++row)
        AddLuminance(picture[0][row], picture[1][row], picture[2][row], sums, width);
      for (int32_t x = 0; x < level.light.width(); ++x) {
        // The sum of a whole square is kept in 64 bits.
        int64_t sum = 0;
        for (int32_t i = 0; i < step; ++i) sum += sums[x * step + i];
        level.light[y][x] = static_cast<float>(sum) * scale;
      }
    }
  }));
  return level;
}

// Weights 1, 3, 3, 1 both ways.
Level Halved(const Level& finer) {
  const Plane<const float> from = finer.light;
  Level level{{from.width() / 2, from.height() / 2}, 2 * finer.step};
  ForEachRow(level.light.height(), [&](int32_t y) {
    // Only the outer rows can leave the picture, above the first row or below the last, and are
    // clamped; rows 2y and 2y + 1 always exist because the height was halved rounding down. The
    // weights are symmetric about the middle of these two rows, which keeps the new pixel at the
    // centre of the square it stands for, as Axis assumes.
    const float *a = from.ClampedRow(2 * y - 1), *b = from[2 * y], *c = from[2 * y + 1],
                *d = from.ClampedRow(2 * y + 2);
    const auto column = [&](int32_t x) {
      x = ClampIndex(x, from.width());
      return a[x] + 3 * (b[x] + c[x]) + d[x];
    };
    for (int32_t x = 0; x < level.light.width(); ++x)
      level.light[y][x] = (column(2 * x - 1) + 3 * (column(2 * x) + column(2 * x + 1)) + column(2 * x + 2)) / 64;
  });
  return level;
}

// The finest level first; none for a picture that is too small.
std::vector<Level> PyramidOf(const Rgb& picture) {
  constexpr int32_t kLeastSide = 8;
  const int32_t longer = std::max(picture[0].width(), picture[0].height());
  const int32_t shorter = std::min(picture[0].width(), picture[0].height());
  // Pictures are at least halved. 6000 by 4000 pixels give step 4, since 3000 is above 1600 and
  // 1500 is not; the levels then have longer sides of 1500, 750, 375, 187 and 93.
  int32_t step = 2;
  while (longer / step > kLargestLevel) step *= 2;
  std::vector<Level> levels;
  if (shorter / step < kLeastSide) return levels;
  levels.push_back(Reduced(picture, step));
  // The second condition leaves at least 8 pixels on the shorter side of the next level.
  while (levels.back().side() >= 2 * kSmallestLevel && shorter / levels.back().step >= 2 * kLeastSide)
    levels.push_back(Halved(levels.back()));
  return levels;
}

// Between the pixels of a level and those of the picture, counted from its centre.
struct Axis {
  // The order matters: `first` is computed from `step`, which must be set before it.
  double step, first;
  // Pixel 0 of a level with step 4 covers picture pixels 0 to 3, so its centre lies at 1.5. The
  // member `step` is a double, which keeps the half.
  Axis(int32_t levelStep, int64_t side) : step(levelStep), first((step - 1) / 2 - CentreOf(side)) {}
  double ToPicture(int32_t i) const { return first + i * step; }
  double ToLevel(double place) const { return (place - first) / step; }
};

// The shot in the place of the reference; no number where it has nothing.
void Move(Plane<const float> shot, const Transform& transform, Axis across, Axis down, Plane<float> moved) {
  ForEachRow(moved.height(), [&](int32_t y) {
    for (int32_t x = 0; x < moved.width(); ++x) {
      // Runs backwards, from each pixel of the result to its place in the shot, so the result has
      // no gaps. The transform works in picture pixels from the centre, hence the conversions
      // before and after it.
      const tagZelFPoint place = transform(across.ToPicture(x), down.ToPicture(y));
      const double u = across.ToLevel(place.x), v = down.ToLevel(place.y);
      // The upper limits leave room for the neighbours to the right and below. Written as a
      // negation, the test also catches places that are not a number.
      if (!(u >= 0 && v >= 0 && u < shot.width() - 1 && v < shot.height() - 1)) {
        moved[y][x] = NAN;
        continue;
      }
      // Cutting off equals rounding down here, as neither is negative: 10.25 gives column 10 and a
      // weight of 0.25 for the right neighbour.
      const auto column = static_cast<int32_t>(u), row = static_cast<int32_t>(v);
      const auto right = static_cast<float>(u - column), below = static_cast<float>(v - row);
      const auto along = [&](const float* at) { return at[0] + right * (at[1] - at[0]); };
      const float upper = along(shot[row] + column);
      moved[y][x] = upper + below * (along(shot[row + 1] + column) - upper);
    }
  });
}

// The reference is explained as the moved shot with a further change of scale, angle and place, a gain and an offset.
enum Term { kScale, kAngle, kAcross, kDown, kShot, kOne, kReference, kTerms };
using Products = std::array<std::array<double, kTerms>, kTerms>;  // of all pairs of terms; the upper half

// Sums the products of all pairs of terms over the inner pixels, as the normal equations of the
// least squares need them. Each row has its own sums, so parallel work shares nothing, and adding
// them in a fixed order afterwards gives the same result however the rows were spread over
// threads.
Products ProductsOf(Plane<const float> reference, Plane<const float> moved, Axis across, Axis down) {
  std::vector<Products> rows(static_cast<size_t>(reference.height()));
  // The border is left out because the slopes need a neighbour on each side.
  ForEachRow(reference.height() - 2, [&](int32_t inner) {
    const int32_t y = inner + 1;
    const double v = down.ToPicture(y);
    Products sums{};
    for (int32_t x = 1; x < reference.width() - 1; ++x) {
      // The mean of both slopes converges whichever picture is the sharper one.
      const double dx =
          (reference[y][x + 1] - reference[y][x - 1] + moved[y][x + 1] - moved[y][x - 1]) / (4 * across.step);
      // A difference spans two pixels of the level and two pictures are averaged, hence the 4.
      // Dividing by the step gives slopes per picture pixel, so the solved shifts are in picture
      // pixels too.
      const double dy =
          (reference[y + 1][x] - reference[y - 1][x] + moved[y + 1][x] - moved[y - 1][x]) / (4 * down.step);
      // A missing neighbour makes a slope NaN and drops the pixel. The pixel itself enters neither
      // slope and has to be added to the test.
      if (std::isnan(dx + dy + moved[y][x])) continue;
      const double u = across.ToPicture(x);
      // A growth in scale moves a point by (u, v), a small turn by (-v, u); multiplied with the
      // slopes, these give the first two terms.
      const double terms[kTerms] = {dx * u + dy * v, dy * u - dx * v, dx, dy, moved[y][x], 1, reference[y][x]};
      for (int i = 0; i < kTerms; ++i)
        for (int j = i; j < kTerms; ++j) sums[i][j] += terms[i] * terms[j];
    }
    rows[static_cast<size_t>(y)] = sums;
  });
  Products all{};
  for (const Products& row : rows)
    for (int i = 0; i < kTerms; ++i)
      for (int j = i; j < kTerms; ++j) all[i][j] += row[i][j];
  return all;
}

double Correlation(const Products& p) {
  const auto covariance = [&](Term a, Term b) {
    // Only the upper half of the products is filled, so the smaller index must come first. The
    // product of kOne with itself is the number of pixels.
    const auto sum = [&](Term term) { return term < kOne ? p[term][kOne] : p[kOne][term]; };
    return p[a][b] - sum(a) * sum(b) / p[kOne][kOne];
  };
  // The covariances are not divided by the number of pixels, which cancels out. A level without
  // any contrast gives NaN, which Align rejects.
  return covariance(kShot, kReference) / std::sqrt(covariance(kShot, kShot) * covariance(kReference, kReference));
}

// Least squares; nothing where the pictures do not tell all unknowns.
std::optional<std::array<double, kReference>> Solve(Products p) {
  const Products given = p;
  for (int i = 0; i < kReference; ++i) {
    // Compares what is left of a term, after the earlier ones have explained their part, with what
    // it had at first. A flat picture has slopes of zero, and 0 > 0 fails, so it ends here before
    // any division by zero.
    if (!(p[i][i] > 1e-9 * given[i][i])) return std::nullopt;
    // Elimination on the upper half alone: by symmetry p[i][row] serves as the factor from the
    // lower half. The last column holds the reference and is carried along as the right-hand side.
    for (int row = i + 1; row < kReference; ++row)
      for (int j = row; j < kTerms; ++j) p[row][j] -= p[i][row] * p[i][j] / p[i][i];
  }
  std::array<double, kReference> unknowns{};
  // Back substitution: the last unknown stands alone in its row, and each earlier one needs those
  // behind it.
  for (int i = kReference - 1; i >= 0; --i) {
    double rest = p[i][kReference];
    for (int j = i + 1; j < kReference; ++j) rest -= p[i][j] * unknowns[j];
    unknowns[i] = rest / p[i][i];
  }
  return unknowns;
}

// Improves the transform until it rests, and answers how alike both levels are then.
std::optional<double> Refine(const Level& reference, const Level& shot, Size size, Transform& transform) {
  const Axis across(reference.step, size.width), down(reference.step, size.height);
  const OwnedPlane<float> moved(reference.light.width(), reference.light.height());
  // From the centre to a corner, where a change of scale or angle moves the picture most.
  const double radius = std::hypot(CentreOf(size.width), CentreOf(size.height));
  double correlation = 0;
  // Large levels get few rounds because the smaller ones have already brought the transform close.
  // Running out of rounds is no failure.
  for (int round = reference.side() > kJudgedLevel ? 5 : 30; round > 0; --round) {
    Move(shot.light, transform, across, down, moved);
    const Products products = ProductsOf(reference.light, moved, across, down);
    const auto change = Solve(products);
    // At least a quarter of the level must overlap, or the estimate would rest on too few pixels.
    if (!change || products[kOne][kOne] < moved.width() * moved.height() / 4.0) return std::nullopt;
    // Judges the shot as it was moved in this round, before the change below is applied.
    correlation = Correlation(products);
    // The gain and offset are solved only to keep brightness out of the geometry, and are dropped
    // here.
    const double c = 1 + (*change)[kScale], s = (*change)[kAngle];
    const Transform t = transform;
    // The change acts before the old transform, so its shift has to pass through that transform to
    // become the new one.
    const tagZelFPoint centre = t((*change)[kAcross], (*change)[kDown]);
    // The old matrix times the rows (c, -s) and (s, c). From the identity, c = 1 and s = 0.01 give
    // xx 1, xy -0.01, yx 0.01 and yy 1.
    transform = {t.xx * c + t.xy * s, t.xy * c - t.xx * s, centre.x,
                 t.yx * c + t.yy * s, t.yy * c - t.yx * s, centre.y};
    // An upper bound for how far any pixel moved, in picture pixels. At step 4 the loop ends below
    // 0.04.
    const double furthest = radius * std::hypot(c - 1, s) + std::hypot((*change)[kAcross], (*change)[kDown]);
    if (furthest < 0.01 * reference.step) break;
  }
  return correlation;
}

}  // namespace

std::optional<Transform> Align(const Rgb& reference, const Rgb& shot, const Transform& start) {
  // Both pictures must have the same size: the levels are paired by index and share the axes made
  // from the reference.
  const std::vector<Level> references = PyramidOf(reference), shots = PyramidOf(shot);
  Transform transform = start;
  // Starts at the coarsest level. The transform is in picture pixels, so each level takes over the
  // result of the one before without rescaling.
  for (size_t i = references.size(); i-- > 0;) {
    const auto correlation = Refine(references[i], shots[i], {reference[0].width(), reference[0].height()}, transform);
    // The largest level of at most 512 pixels: with sides of 1500, 750, 375, 187 and 93 it is the
    // one of 375. The correlation of other levels is not judged.
    const bool judged = references[i].side() <= kJudgedLevel && (i == 0 || references[i - 1].side() > kJudgedLevel);
    // The negated comparison also refuses a correlation that is not a number.
    if (!correlation || (judged && !(*correlation >= kLeastCorrelation))) return std::nullopt;
  }
  const double scale = std::hypot(transform.xx, transform.yx);
  // A scale outside 0.5 to 2 is taken for a false match.
  return !references.empty() && scale > 0.5 && scale < 2 ? std::optional(transform) : std::nullopt;
}

Rect CoveredArea(const Transform& t, Size size) {
  const double cx = CentreOf(size.width), cy = CentreOf(size.height), determinant = t.xx * t.yy - t.xy * t.yx;
  // The inverse of the transform, which leads from the reference to the shot. It divides by the
  // determinant, so the transform must be invertible.
  const auto inReference = [&](double x, double y) -> tagZelFPoint {
    return {cx + (t.yy * (x - t.x0) - t.xy * (y - t.y0)) / determinant,
            cy + (t.xx * (y - t.y0) - t.yx * (x - t.x0)) / determinant};
  };
  const tagZelFPoint a = inReference(-cx, -cy), b = inReference(cx, -cy), c = inReference(-cx, cy),
                     d = inReference(cx, cy);
  constexpr double kGrace = 0.25;  // of a pixel: a shot that stands still loses no edge by the error of the estimate
  // The inner one of the two corners counts, so a turned shot leaves no empty wedge at the edge. A
  // corner at 0.2 gives ceil(-0.05) = 0 and keeps column 0; one at 0.3 gives ceil(0.05) = 1 and
  // loses it.
  const auto first = [](double p, double q) -> int64_t { return ToInt(std::ceil(std::max(p, q) - kGrace)); };
  const auto end = [](double p, double q) { return int64_t{ToInt(std::floor(std::min(p, q) + kGrace))} + 1; };
  const int64_t left = first(a.x, c.x), top = first(a.y, b.y);
  return Rect{left, top, end(b.x, d.x) - left, end(c.y, d.y) - top}.Intersect(Rect::Of(size));
}

// The ratio of the means (Brown and Lowe 2007), which blur does not change.
Gain MeasureGain(const Rgb& reference, const Rgb& shot, const Transform& transform, const Rect& area) {
  constexpr uint16_t kClipped = 65000;
  // Areas above four million pixels are sampled at every third row and column: 4000 by 3000 gives
  // 1000 rows of 1334 samples.
  const int32_t width = shot[0].width(), height = shot[0].height(), step = area.width * area.height > 4'000'000 ? 3 : 1;
  struct Sums {
    int64_t reference = 0, shot = 0;
  };
  std::vector<std::array<Sums, 3>> rows(static_cast<size_t>(area.height / step));
  ForEachRow(static_cast<int32_t>(rows.size()), [&](int32_t i) {
    const auto y = static_cast<int32_t>(area.y) + i * step;
    std::array<Sums, 3> sums{};
    for (auto x = static_cast<int32_t>(area.x); x < area.right(); x += step) {
      const tagZelFPoint place = transform(x - CentreOf(width), y - CentreOf(height));
      // Takes a single pixel without interpolating. The clamp is needed because the grace in
      // CoveredArea lets places lie slightly outside the shot.
      const int32_t column = ClampIndex(ToInt(place.x + width / 2.0), width);
      const int32_t row = ClampIndex(ToInt(place.y + height / 2.0), height);
      for (size_t c = 0; c < 3; ++c) {
        const uint16_t wanted = reference[c][y][x], found = shot[c][row][column];
        // A value at or above the limit in either picture drops the pair, so both sums cover the
        // same places. Each channel decides for itself.
        if (wanted < kClipped && found < kClipped) sums[c].reference += wanted, sums[c].shot += found;
      }
    }
    rows[static_cast<size_t>(i)] = sums;
  });
  Gain gain;
  for (size_t c = 0; c < 3; ++c) {
    Sums all;
    for (const auto& row : rows) all.reference += row[c].reference, all.shot += row[c].shot;
    // The factor that brings the shot to the reference: means of 30000 and 24000 give 1.25. If
    // nothing was summed, the gain stays at 1.
    gain[c] = all.shot == 0 ? 1 : static_cast<double>(all.reference) / static_cast<double>(all.shot);
  }
  return gain;
}

}  // namespace zel::stacking
