/*
 * Compresses the range of a picture by shrinking its luminance gradients and rebuilding a
 * luminance from them. The logarithm of the reduced luminance feeds a pyramid, whose gradients on
 * several scales give one factor per pixel. The divergence of the gradients times these factors
 * goes to the Poisson solver, and its answer, taken out of the logarithm and stretched, is the new
 * luminance. Finally new and old luminance are both enlarged to the size of `base`, and their
 * quotient scales its colours.
 */
#include "hdr/tone_mapping/gradient_domain.h"

#include <cmath>

#include "base/vectorised.h"
#include "hdr/resampling.h"
#include "hdr/tone_mapping/logarithm.h"
#include "hdr/tone_mapping/poisson.h"
#include "hdr/tone_mapping/relight.h"

namespace zel::hdr {
namespace {

using Grid = OwnedPlane<float>;

constexpr double kFloor = 0.0001;  // of the luminance, so that black has a logarithm

// A plane of what sample(x, y) answers.
template <class T = float, class Sample>
OwnedPlane<T> MakePlane(Size size, Sample&& sample) {
  OwnedPlane<T> plane(static_cast<int32_t>(size.width), static_cast<int32_t>(size.height));
  ForEachRow(size, [&](int32_t y) {
    T* row = plane[y];
    for (int32_t x = 0; x < size.width; ++x) row[x] = static_cast<T>(sample(x, y));
  });
  return plane;
}

Grid LogarithmOf(const OwnedPlane<double>& luminance) {
  const auto [least, most] = std::ranges::minmax(luminance.samples());
  const auto peak = static_cast<float>(most);
  // Compared as floats, so luminances that differ by less than a float can show count as one. Such
  // a picture has no gradients to work with, and a peak of 0 could not divide.
  if (static_cast<float>(least) == peak || peak == 0) throw CZelException(kZelError_NullPointer);
  // The peak is brought to 100, so the logarithms lie between about -9.2 for black and 4.6,
  // whatever the scale of the radiance.
  return MakePlane(SizeOf(luminance), [&](int32_t x, int32_t y) { return Log(100 * luminance[y][x] / peak + kFloor); });
}

// Of a level of the pyramid, per pixel of the finest one.
Grid ComputeGradientMagnitudes(Plane<const float> level, size_t k) {
  // Neighbours on level k are two samples apart, and a sample there spans 2^k of the finest
  // pixels: 2 on level 0, 4 on level 1, 8 on level 2. At an edge one neighbour is the sample
  // itself, yet the divisor stays, which halves the gradient.
  const auto distance = static_cast<float>(2 << k);
  return MakePlane(SizeOf(level), [&](int32_t x, int32_t y) {
    const float* row = level[y];
    const float across = (row[ClampIndex(x - 1, level.width())] - row[ClampIndex(x + 1, level.width())]) / distance;
    const float down = (level.ClampedRow(y + 1)[x] - level.ClampedRow(y - 1)[x]) / distance;
    return std::sqrt(across * across + down * down);
  });
}

// The levels below the finest one.
std::vector<Grid> BuildGaussianPyramid(const Grid& finest) {
  std::vector<Grid> levels;
  // Each level is blurred before it is halved. A picture too small for a second level gives an
  // empty list, and the finest level then works alone.
  for (int k = 1; k < HalvingsUntilBelow(SizeOf(finest), 32); ++k)
    levels.push_back(DownsampleArea(BlurPlane121(levels.empty() ? finest : levels.back())));
  return levels;
}

// On every level gradients above the mean are lowered and those below it raised; the factors of all levels multiply.
Grid ComputeAttenuation(const std::vector<Grid>& gradients) {
  Grid factors;
  // Goes from the coarsest level to the finest, so that the result has the size of the picture.
  for (auto level = gradients.rbegin(); level != gradients.rend(); ++level) {
    const Grid& gradient = *level;
    const auto samples = gradient.samples();
    const double mean = std::accumulate(samples.begin(), samples.end(), 0.0) / static_cast<double>(samples.size());
    // On the coarsest level nothing has been gathered yet, and the product starts at 1.
    const Grid coarser = factors ? BlurPlane121(ResampleBilinear(factors, SizeOf(gradient)))
                                 : Grid::Filled(gradient.width(), gradient.height(), 1);
    factors = MakePlane(SizeOf(gradient), [&](int32_t x, int32_t y) {
      // With a mean of 0.05 a gradient of 0.49 gets (0.5 / 0.05)^-0.1, about 0.79; with a mean of
      // 0.25 one of 0.015 gets 0.1^-0.1, about 1.26.
      const double factor = Power((gradient[y][x] + 0.01) / mean, -0.1);
      // Almost flat places keep factor 1, so that faint noise is not raised. This also covers a
      // level whose mean is 0: its gradients are all 0, and the quotient is not used.
      return coarser[y][x] * (gradient[y][x] > 0.0001 ? factor : 1);
    });
  }
  return factors;
}

// Of the attenuated gradients, which are 0 across the edges.
Grid DivergenceOf(Plane<const float> logarithm, Plane<const float> factors) {
  // Forward differences here and backward ones in the sum below make the same stencil as
  // LaplacianRow in the solver: with factors of 1 the result is exactly the Laplacian of
  // `logarithm`. As nothing flows across the edges, the divergences add up to 0 but for rounding,
  // which an equation with such edges needs to be solvable. The test for -1 must come before the
  // planes are indexed.
  const auto across = [&](int32_t x, int32_t y) {
    return x < 0 ? 0 : (logarithm[y][ClampIndex(x + 1, logarithm.width())] - logarithm[y][x]) * factors[y][x];
  };
  const auto down = [&](int32_t x, int32_t y) {
    return y < 0 ? 0 : (logarithm.ClampedRow(y + 1)[x] - logarithm[y][x]) * factors[y][x];
  };
  return MakePlane(SizeOf(logarithm),
                   [&](int32_t x, int32_t y) { return across(x, y) + down(x, y) - across(x - 1, y) - down(x, y - 1); });
}

Range<float> FindPercentiles(const Grid& plane, float low, float high) {
  // Selecting an element reorders the samples, so it is done on a copy; `plane` is still needed in
  // its own order.
  const Grid copy(plane.width(), plane.height());
  const auto samples = copy.samples();
  std::ranges::copy(plane.samples(), samples.begin());
  // A NaN has no place in an order, and the selection below would be meaningless with one.
  if (!std::ranges::all_of(samples, [](float sample) { return std::isfinite(sample); }))
    throw CZelException(kZelError_NullPointer);
  const auto at = [&](float share) {
    // Share 0.5 of 1000 samples is the one at place 500 in ascending order. The share must stay
    // below 1, or the place is past the end.
    const auto place = samples.begin() + static_cast<ptrdiff_t>(static_cast<float>(samples.size()) * share);
    std::ranges::nth_element(samples, place);
    return *place;
  };
  return {at(low), at(high)};
}

// The new luminance: 0 to 1 but for the brightest half percent.
Grid CompressGradients(const OwnedPlane<double>& luminance, int32_t iterations, const ToneProgress& progress) {
  const Size size = SizeOf(luminance);
  const Grid logarithm = LogarithmOf(luminance);
  progress.Report(3);
  const std::vector<Grid> pyramid = BuildGaussianPyramid(logarithm);
  progress.Report(5);
  std::vector<Grid> gradients;
  // `gradients` runs from fine to coarse, with the picture itself as level 0 and pyramid[k - 1] as
  // level k.
  for (size_t k = 0; k <= pyramid.size(); ++k)
    gradients.push_back(ComputeGradientMagnitudes(k == 0 ? logarithm : pyramid[k - 1], k));
  progress.Report(10);
  const Grid factors = ComputeAttenuation(gradients);
  progress.Report(15);
  const Grid divergence = DivergenceOf(logarithm, factors);
  progress.Report(18);
  const Grid solution = SolvePoissonMultigrid(divergence, iterations, progress.Span(20, 80));
  // The solver fixes its answer only up to a constant. After Exp that constant is a common factor,
  // which the stretch between percentiles cancels.
  const Grid light = MakePlane(size, [&](int32_t x, int32_t y) { return Exp(solution[y][x]) - kFloor; });
  progress.Report(85);
  const Range<float> range = FindPercentiles(light, 0.001f, 0.995f);
  progress.Report(95);
  Grid stretched = MakePlane(size, [&](int32_t x, int32_t y) {
    const float above = light[y][x] - range.least;
    // With a range of 0.2 to 1.2, light of 0.7 becomes 0.5 and 1.7 becomes 1.5. The darkest
    // samples get a small positive value instead of 0, and an empty range gives 1 rather than a
    // division by 0.
    return above <= 0 ? kFloor : range.most > range.least ? above / (range.most - range.least) : 1;
  });
  progress.Report(100);
  return stretched;
}

ZEL_VECTORISED void ScaleColourByLuminance(Rows3<const double> in, const float* wanted, const double* present,
                                           Rows3<uint16_t> out, int32_t width) {
  for (int32_t x = 0; x < width; ++x) {
    // Where `present` is 0 the quotient is worthless and gain 0 is taken, so black stays black.
    const double gain = wanted[x] / present[x];
    const Rgb colour = ScaleColour(in.red[x], in.green[x], in.blue[x], present[x] > 0 ? gain : 0);
    out.red[x] = ToCode(colour.red * kFullScale);
    out.green[x] = ToCode(colour.green * kFullScale);
    out.blue[x] = ToCode(colour.blue * kFullScale);
  }
}

}  // namespace

ColourPicture ApplyGradientDomainOperator(const ZelHdrImage& reduced, const ZelHdrImage& base, int32_t iterations,
                                          const ToneProgress& progress) {
  const auto luminance = MakePlane<double>(reduced.size(), [&](int32_t x, int32_t y) {
    const Rows3<double> row = reduced[y];
    return LuminanceY(row.red[x], row.green[x], row.blue[x]);
  });
  const Grid compressed = CompressGradients(luminance, iterations, progress);

  // The old luminance is enlarged from the reduced copy too, not taken from `base`. The gain is
  // therefore smooth, and a pixel of `base` that is brighter than its neighbours keeps that ratio.
  // Both pictures must have the same scale of radiance.
  const BilinearRows<float> wantedRows(compressed, base.size());
  const BilinearRows<double> presentRows(luminance, base.size());
  const ColourPicture layer = ColourPicture::Create(base.size());
  ForBands(base.size(), [&](int32_t begin, int32_t end) {
    // The scratch rows can hold a row of either picture, whichever is wider.
    const int32_t widest = std::max(base.width(), reduced.width());
    const OwnedPlane<float> wanted(widest, 2);
    const OwnedPlane<double> present(widest, 2);
    for (int32_t y = begin; y < end; ++y) {
      wantedRows.Get(y, wanted[1], wanted[0]);
      presentRows.Get(y, present[1], present[0]);
      ScaleColourByLuminance(base[y], wanted[0], present[0], layer[y], base.width());
    }
  });
  return layer;
}

}  // namespace zel::hdr
