/*
 * Solves for a plane with a given Laplacian by working on several grid sizes. The right side is
 * halved repeatedly, and the solution starts as zeros on the coarsest grid. On each grid it gets
 * two V-cycles and is then enlarged as the start for the next finer one. Within a cycle Smooth
 * improves the solution by a few steps of biconjugate gradients, and what is still missing is
 * passed down to coarser grids as a problem of its own. Grids are changed in place through the
 * planes handed on.
 */
#include "hdr/tone_mapping/poisson.h"

#include <cmath>

#include "base/vectorised.h"
#include "hdr/resampling.h"

namespace zel::hdr {
namespace {

using Grid = OwnedPlane<float>;

Grid Zeros(Size size) { return Grid::Filled(static_cast<int32_t>(size.width), static_cast<int32_t>(size.height), 0); }

// Neighbours outside the plane count as the sample itself.
ZEL_VECTORISED void LaplacianRow(Plane<const float> in, int32_t y, float* __restrict out) {
  const float *above = in.ClampedRow(y - 1), *row = in[y], *below = in.ClampedRow(y + 1);
  const int32_t width = in.width();
  const auto at = [=](int32_t x, int32_t left, int32_t right) {
    return above[x] + below[x] + row[left] + row[right] - 4 * row[x];
  };
  // The inner samples need no clamping, which leaves a plain loop for vectors. The two edge
  // samples follow on their own; in a plane one sample wide both are sample 0, which is merely
  // written twice.
  for (int32_t x = 1; x < width - 1; ++x) out[x] = at(x, x - 1, x + 1);
  for (const int32_t x : {0, width - 1}) out[x] = at(x, ClampIndex(x - 1, width), ClampIndex(x + 1, width));
}

// a = keep * a + add * b
ZEL_VECTORISED void CombineRows(float keep, float* __restrict a, float add, const float* b, int32_t width) {
  for (int32_t x = 0; x < width; ++x) a[x] = keep * a[x] + add * b[x];
}

ZEL_VECTORISED double Dot(const float* a, const float* b, int32_t width) {
  return SumOf(width, [=](int32_t x) { return a[x] * b[x]; });
}

// What the Laplacian of `solution` lacks.
Grid ComputeDefect(Plane<const float> solution, Plane<const float> wanted) {
  Grid defect(wanted.width(), wanted.height());
  ForEachRow(SizeOf(wanted), [&](int32_t y) {
    LaplacianRow(solution, y, defect[y]);
    // Turns the Laplacian just written into `wanted` minus that Laplacian.
    CombineRows(-1, defect[y], 1, wanted[y], wanted.width());
  });
  return defect;
}

// Biconjugate gradients. The shadow of the residual starts as its Laplacian, so that each step makes the residual
// smaller.
void Smooth(Plane<float> solution, Plane<const float> wanted, int32_t limit, const ToneProgress& progress) {
  // The factor cancels from what is added to the solution: `rho` and `direction` carry it once
  // each, and `sigma`, which divides, carries it twice.
  constexpr float kPreconditioner = -4;
  constexpr double kTolerance = 0.001;
  const Size size = SizeOf(wanted);
  const int32_t width = wanted.width(), height = wanted.height();
  const auto dot = [&](Plane<const float> a, Plane<const float> b) {
    return JoinRows(size, [&](int32_t y) { return Dot(a[y], b[y], width); });
  };
  const double wantedNorm = std::sqrt(dot(wanted, wanted));
  // With nothing wanted the solution stays as it came, and the relative tolerance below would have
  // nothing to measure against.
  if (wantedNorm == 0) return;

  const Grid residual = ComputeDefect(solution, wanted), shadow(width, height);
  const Grid direction = Zeros(size), shadowDirection = Zeros(size), bent(width, height), shadowBent(width, height);
  // The Laplacian with clamped edges is its own transpose, so the shadow can use LaplacianRow as
  // well.
  ForEachRow(size, [&](int32_t y) { LaplacianRow(residual, y, shadow[y]); });
  // Infinity makes the first `beta` 0, so the first direction is just the scaled residual.
  double previousRho = HUGE_VAL;
  // Runs one step more than `limit`: a limit of 1 allows two. The report below caps the step so
  // that it does not pass 100 percent.
  for (int32_t step = 1; step <= limit + 1; ++step) {
    const double rho = kPreconditioner * dot(residual, shadow);
    const auto beta = static_cast<float>(rho / previousRho);
    previousRho = rho;
    ForEachRow(size, [&](int32_t y) {
      CombineRows(beta, direction[y], kPreconditioner, residual[y], width);
      CombineRows(beta, shadowDirection[y], kPreconditioner, shadow[y], width);
    });
    const double sigma = JoinRows(size, [&](int32_t y) {
      LaplacianRow(direction, y, bent[y]);
      LaplacianRow(shadowDirection, y, shadowBent[y]);
      return Dot(bent[y], shadowDirection[y], width);
    });
    const auto alpha = static_cast<float>(rho / sigma);
    // Catches 0, infinity and NaN, as when `rho` or `sigma` has become 0. It has to come before
    // the solution is touched, or one bad factor would spoil every sample.
    if (!std::isnormal(alpha)) return;  // nothing is left that a step could mend
    // The residual is carried along with the solution instead of being computed afresh, so all
    // three rows must move by the same `alpha`.
    const double squares = JoinRows(size, [&](int32_t y) {
      CombineRows(1, solution[y], alpha, direction[y], width);
      CombineRows(1, residual[y], -alpha, bent[y], width);
      CombineRows(1, shadow[y], -alpha, shadowBent[y], width);
      return Dot(residual[y], residual[y], width);
    });
    // Tested after a step, so even a good start gets one.
    if (std::sqrt(squares) <= kTolerance * wantedNorm) return;
    progress.Report(int64_t{100} * std::min(step, limit) / limit);
  }
}

// Smooths, mends what is left on `depth` - 1 coarser grids, and smooths again. The coarser grids are not scaled for
// their wider spacing, and the look of the layer rests on that.
void RunVCycle(Plane<float> solution, Plane<const float> wanted, int level, int depth, int32_t iterations,
               const ToneProgress& down, const ToneProgress& up) {
  Smooth(solution, wanted, iterations, down.Span(100 * level / depth, 100 * (level + 1) / depth));
  if (level + 1 < depth) {
    // The coarser grid solves for the defect, not for the solution, so its unknown starts at 0 and
    // the answer is added below.
    const Grid defect = DownsampleArea(ComputeDefect(solution, wanted)), correction = Zeros(SizeOf(defect));
    RunVCycle(correction, defect, level + 1, depth, iterations, down, up);
    const Grid enlarged = ResampleBilinear(correction, SizeOf(wanted));
    ForEachRow(SizeOf(wanted), [&](int32_t y) { CombineRows(1, solution[y], 1, enlarged[y], wanted.width()); });
  } else {
    // Smooth can return before its last report, so the way down is closed here before the way up
    // begins.
    down.Report(100);
  }
  // The way up starts at the deepest level: with a depth of 3, level 2 reports 0 to 33 percent and
  // level 0 reports 66 to 100.
  Smooth(solution, wanted, iterations, up.Span(100 * (depth - 1 - level) / depth, 100 * (depth - level) / depth));
}

int64_t SamplesOf(Plane<const float> plane) { return int64_t{plane.width()} * plane.height(); }

}  // namespace

OwnedPlane<float> SolvePoissonMultigrid(Plane<const float> laplacian, int32_t iterations,
                                        const ToneProgress& progress) {
  const int levels = HalvingsUntilBelow(SizeOf(laplacian), 16);
  // Owns the smaller grids that `wanted` refers to, and so has to live as long as the solving goes
  // on.
  std::vector<Grid> coarser;
  std::vector<Plane<const float>> wanted{laplacian};
  int64_t all = SamplesOf(laplacian);
  for (int k = 1; k < levels; ++k) {
    wanted.push_back(coarser.emplace_back(DownsampleArea(wanted.back())));
    all += SamplesOf(wanted.back());
  }
  progress.Report(0);
  Grid solution = Zeros(SizeOf(wanted.back()));
  // A plane too small for any level skips the loop below and is only smoothed.
  if (levels == 0) Smooth(solution, laplacian, iterations, progress);

  int64_t done = 0, reached = 0;
  for (int k = levels - 1; k >= 0; --k) {
    done += SamplesOf(wanted[k]);
    // The coarsest solution already has the right size.
    if (k < levels - 1) solution = ResampleBilinear(solution, SizeOf(wanted[k]));
    for (const int64_t halves : {1, 2}) {
      // Progress goes by samples handled. Grids of 100, 400 and 1600 samples end their two cycles
      // at 2 and 4, then 11 and 23, then 50 and 100 percent.
      const int64_t end = halves * 50 * done / all;
      const ToneProgress cycle = progress.Span(reached, end);
      // The depth counts the grids from this one to the coarsest, so a cycle on the finest visits
      // them all.
      RunVCycle(solution, wanted[k], 0, levels - k, iterations, cycle.Span(0, 50), cycle.Span(50, 100));
      cycle.Report(100);
      reached = end;
    }
  }
  return solution;
}

}  // namespace zel::hdr
