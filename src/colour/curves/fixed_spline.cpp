/*
 * Draws integer cubic curves, with fractions held in 8192ths. BuildSplineCurve577 vets its points
 * and hands them to SampleFixedSpline, which gets the second derivatives from FindBends and then
 * adds up, for each entry, a straight and a bent part from the two knots of its piece.
 * MakeCurveMonotone and WeakenCurve rework a finished curve in place.
 */
#include "colour/curves/fixed_spline.h"

#include <vector>

#include "colour/integer_division.h"

namespace zel {
namespace {

constexpr int64_t kOne = 8192;

struct Knot {
  int64_t x, y;
  int64_t bend = 0;  // the second derivative
};

// Solves the tridiagonal system of a natural spline, so the first and last bend stay 0. On the way
// forward `bend` holds the elimination factor, which the next knot reads as before.bend; the way
// back replaces it with the second derivative. Needs at least two knots, since size() - 2 would
// wrap, and strictly rising x for the divisions.
void FindBends(std::vector<Knot>& knots) {
  std::vector<int64_t> carried(knots.size());
  for (size_t k = 1; k + 1 < knots.size(); ++k) {
    const Knot &before = knots[k - 1], &after = knots[k + 1];
    Knot& knot = knots[k];
    const int64_t share = (knot.x - before.x) * kOne / (after.x - before.x);
    const int64_t pivot = share * before.bend / kOne + 2 * kOne;
    const int64_t turn =
        (after.y - knot.y) * kOne / (after.x - knot.x) - (knot.y - before.y) * kOne / (knot.x - before.x);
    knot.bend = (share - kOne) * kOne / pivot;
    carried[k] = (6 * turn / (after.x - before.x) - carried[k - 1] * share / kOne) * kOne / pivot;
  }
  for (size_t k = knots.size() - 2; k > 0; --k) knots[k].bend = knots[k].bend * knots[k + 1].bend / kOne + carried[k];
}

// What one end of a piece gives at `distance` from the other end.
int64_t StraightPart(const Knot& knot, int64_t distance, int64_t width) {
  constexpr int64_t kLarge = 0x3FFFF;  // larger products are divided first
  const int64_t product = knot.y * distance;
  // A product of 51000 over a width of 200 gives exactly 255 * 8192; dividing first drops the
  // fraction of the quotient.
  return product >= -kLarge && product <= kLarge ? product * kOne / width : product / width * kOne;
}

int64_t BentPart(const Knot& knot, int64_t distance, int64_t width) {
  constexpr int64_t kLimit = 0x80000, kSaturated = 0x3FFFFFFF;
  const int64_t cubic = distance * distance * distance / width - distance * width;
  // A trial product in 4096ths: past about 2^31 either way the result becomes 2^30 - 1 with the
  // same sign.
  const int64_t rough = (knot.bend >> 6) * (cubic >> 6);
  return rough > kLimit ? kSaturated : rough < -kLimit ? -kSaturated : knot.bend * cubic;
}

}  // namespace

void SampleFixedSpline(std::span<const ZelCurvePoint32> points, int32_t scale, std::span<int32_t> curve) {
  std::vector<Knot> knots;
  for (const ZelCurvePoint32& point : points) knots.push_back({int64_t{point.x} * scale, int64_t{point.y} * scale});
  FindBends(knots);
  size_t piece = 0;
  for (int64_t x = 0; x < std::ssize(curve); ++x) {
    while (piece + 2 < knots.size() && knots[piece + 1].x <= x) ++piece;
    const Knot &from = knots[piece], &to = knots[piece + 1];
    const int64_t width = to.x - from.x, ahead = to.x - x, behind = x - from.x;
    const int64_t sum = StraightPart(from, ahead, width) + StraightPart(to, behind, width) +
                        (BentPart(from, ahead, width) + BentPart(to, behind, width)) / 6;
    curve[static_cast<size_t>(x)] = std::max(Narrow((sum + kOne / 2) / kOne), 0);
  }
}

HalfStepCurve BuildSplineCurve577(std::span<const ZelCurvePoint32> points) {
  constexpr size_t kMostPoints = 20;
  constexpr int32_t kEnd = 256;
  HalfStepCurve curve = IdentityCurve<HalfStepCurve>();
  if (points.size() < 2 || points.size() > kMostPoints || points[0].x >= kEnd) return curve;
  // The first point at 256 or more still counts, as the end of the last piece: x of 0, 128, 256,
  // 300 uses 3 points and leaves 300 unchecked.
  size_t used = 1;
  for (; used < points.size() && points[used - 1].x < kEnd; ++used)
    if (points[used].x <= points[used - 1].x) return curve;
  SampleFixedSpline(points.first(used), 2, curve);
  return curve;
}

bool MakeCurveMonotone(std::span<int32_t> curve) {
  const bool was = std::ranges::is_sorted(curve);
  for (size_t i = 1; i < curve.size(); ++i) curve[i] = std::max(curve[i], curve[i - 1]);
  return was;
}

void WeakenCurve(std::span<int32_t> curve, int64_t share) {
  if (share >= 512) return;
  for (int64_t i = 0; int32_t & entry : curve) {
    // With a share of 256, an entry of 140 at index 100 becomes 120; a share of 0 gives the
    // identity.
    entry = Narrow(i + (entry - i) * share / 512);
    ++i;
  }
}

}  // namespace zel
