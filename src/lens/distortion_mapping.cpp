/*
 * Carries rectangles of a corrected picture back to the captured one and works out the size of the
 * corrected picture. Each mapping function truncates its rectangle, settles the cases that need no
 * computing, and hands BoxOfEdges a function that maps one point. They differ in where the scale
 * for a radius comes from: the lens table, one list of scales, or a blend of two. The mapping by
 * lens table first needs the corrected size, since it measures radii around the middle of that
 * frame.
 */
#include "lens/distortion_mapping.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/numbers.h"
#include "lens/crop_scale.h"
#include "lens/optical_centre.h"
#include "lens/radial_distortion.h"

using namespace zel;

namespace {

// The box around the mapped edges of a rectangle, within the frame.
template <class Map>
tagZelFRect BoxOfEdges(const tagZelFRect& rect, const tagZelFPoint& frame, Map&& map) {
  // Points stop two short of the frame size because x1 lies one past the last point and the width
  // adds one more: in a frame 100 wide u ends at 98 and x1 at 99, so the box is at most 100 wide.
  const int32_t right = std::max(ToInt(frame.x) - 2, 0), bottom = std::max(ToInt(frame.y) - 2, 0);
  int32_t x0 = std::numeric_limits<int32_t>::max(), y0 = x0, x1 = std::numeric_limits<int32_t>::min(), y1 = x1;
  const auto take = [&](double x, double y) {
    const tagZelFPoint to = map(x, y);
    const int32_t u = std::clamp(ToInt(to.x), 0, right), v = std::clamp(ToInt(to.y), 0, bottom);
    x0 = std::min(x0, u), x1 = std::max(x1, u + 1);
    y0 = std::min(y0, v), y1 = std::max(y1, v + 1);
  };
  const double left = std::trunc(rect.x), top = std::trunc(rect.y);
  for (double x = left; x < rect.x + rect.width; ++x) take(x, top), take(x, std::trunc(rect.y + rect.height));
  for (double y = top; y < rect.y + rect.height; ++y) take(left, y), take(std::trunc(rect.x + rect.width), y);
  // Limits that are still reversed mean that neither loop ran, as with a width and height of 0;
  // the mapped corner then places an empty box.
  if (x1 < x0) {
    take(left, top);
    return {static_cast<double>(x0), static_cast<double>(y0), 0, 0};
  }
  return {static_cast<double>(x0), static_cast<double>(y0), static_cast<double>(x1) - x0 + 1,
          static_cast<double>(y1) - y0 + 1};
}

tagZelFRect Truncated(const tagZelFRect& rect) {
  double sides[4] = {rect.x, rect.y, rect.width, rect.height};
  TruncateRectDoubles(sides);
  return {sides[0], sides[1], sides[2], sides[3]};
}

// Where the optical centre lies beside the centre of the picture, in pixels of the corrected frame.
tagZelFPoint CentreOffset(const ZelLensMapping& lens, const tagZelFPoint& captured, const tagZelFPoint& corrected,
                          ICZelPropertyContainer& settings) {
  const tagZelFPoint centre = CentreWithoutDistortion(settings, &ZelLensCorrectionOffsets::distortion);
  // The offset passes the distortion in captured pixels and is then stretched to the corrected
  // frame: 12 pixels at 6000 captured and 6500 corrected become 13.
  const tagZelFPoint moved = MapPointThroughDistortion({-std::trunc(centre.x), -std::trunc(centre.y)},
                                                       settings.GetOr(prop::DistortionCorrection, 0),
                                                       PitchInMillimetres(lens.pitch), lens.table);
  return {static_cast<double>(ToInt(moved.x * corrected.x / captured.x)),
          static_cast<double>(ToInt(moved.y * corrected.y / captured.y))};
}

double Longer(const tagZelFPoint& half) { return std::max(half.x, half.y); }
double Shorter(const tagZelFPoint& half) { return std::min(half.x, half.y); }

// What makes the corrected picture fill its frame: the smallest ratio between a radius that the table maps onto the
// longer edge and the one there. Both grow from the middle of the edge to its end.
double FillingFactor(std::span<const double> scales, const tagZelFPoint& half) {
  double factor = 1.0;
  const double longer = Longer(half), shorter = Shorter(half);
  const auto last = static_cast<int64_t>(scales.size()) - 1;
  int64_t i = 0;
  double reach = 0;
  // The radius starts near the shorter half side and grows as t falls, so i never has to go back.
  // With half sides of 3000 and 2000 and scales of 1.02, the first radius is just over 2000, i
  // stops at 1961, and (1961 - 2) / 2000 gives 0.9795.
  for (double t = std::ceil(longer) - 1; t >= 0; --t) {
    const double r = std::hypot(t - longer, shorter);
    const auto whole = ToInt<int64_t>(r);
    if (whole <= 0) continue;
    // The search ends with the table or at the whole radius; a radius that is not reached leaves
    // the factor alone.
    while (reach < r && i < std::min(whole, last)) {
      ++i;
      reach = static_cast<double>(i) * scales[static_cast<size_t>(i)];
    }
    if (reach >= r) factor = std::min(factor, static_cast<double>(i - 2) / static_cast<double>(whole));
  }
  return factor;
}

}  // namespace

double ZelCalcBorderScale(std::span<const double> scales, const tagZelFPoint& half) {
  const double filling = FillingFactor(scales, half);
  return filling > 0.95 && filling < 1.0 ? filling : 1.0;
}

ZelError ZelMapRectByDistortion(const ZelLensMapping& lens, const tagZelFRect& rect, const tagZelFPoint& captured,
                                ICZelPropertyContainer& settings, tagZelFRect* result) {
  if (!result) return kZelError_NullPointer;
  const tagZelFRect from = Truncated(rect);
  if (!lens.table) {
    // The place is limited first, the size by what remains: at 5900 in a picture 6000 wide, a
    // width of 300 becomes 100.
    const double x = std::clamp(from.x, 0.0, captured.x), y = std::clamp(from.y, 0.0, captured.y);
    *result = {x, y, std::clamp(from.width, 0.0, captured.x - x), std::clamp(from.height, 0.0, captured.y - y)};
    return kZelError_None;
  }
  tagZelFPoint corrected{};
  double scale = 1.0;
  if (const ZelError error = ZelCalcDistortionCorrectedSize(lens, captured, settings, &corrected, &scale);
      error != kZelError_None)
    return error;
  // The whole corrected frame answers exactly the whole captured one; walking its edges could give
  // a slightly different box.
  if (from.x == 0 && from.y == 0 && from.width == std::trunc(corrected.x) && from.height == std::trunc(corrected.y)) {
    *result = {0, 0, captured.x, captured.y};
    return kZelError_None;
  }
  const tagZelFPoint centre =
      lens.curve.empty() ? CentreOffset(lens, captured, corrected, settings) : tagZelFPoint{0, 0};
  const double amount = lens.amount / 100, pitch = PitchInMillimetres(lens.pitch);
  *result = BoxOfEdges(from, captured, [&](double x, double y) {
    // Radii are taken in captured pixels, hence the division by the scale. With widths of 6060
    // corrected and 6000 captured, scale 1 and no centre offset, x = 3130 gives dx = 100, and k =
    // 1.01 leads to 3101.
    const double dx = (x - corrected.x / 2 + centre.x) / scale, dy = (y - corrected.y / 2 + centre.y) / scale;
    const double k = ForwardScale(lens.table, LensSteps(std::sqrt(dx * dx + dy * dy) * pitch), amount);
    return tagZelFPoint{k * dx + captured.x / 2 - centre.x, k * dy + captured.y / 2 - centre.y};
  });
  return kZelError_None;
}

ZelError ZelMapRectByRadius(std::span<const double> scales, ZelRadiusUnit unit, const tagZelFRect& rect,
                            const tagZelFPoint& captured, tagZelFRect* result) {
  if (!result) return kZelError_NullPointer;
  const tagZelFRect from = Truncated(rect);
  *result = from;
  const bool whole = from.x == 0 && from.y == 0 && from.width == captured.x && from.height == captured.y;
  if (scales.empty() || whole) return kZelError_None;
  const tagZelFPoint half{captured.x / 2, captured.y / 2};
  const auto last = static_cast<int32_t>(scales.size()) - 1;
  *result = BoxOfEdges(from, captured, [&](double x, double y) {
    const double dx = x - half.x, dy = y - half.y, d = std::sqrt(dx * dx + dy * dy);
    // Counted in tenths, a radius of 250.5 reads entry 2505, and radii past the table take its
    // last entry.
    const double k = unit == ZelRadiusUnit::Pixel ? EntryAt(scales.data(), d, last)
                                                  : scales[static_cast<size_t>(std::min(ToInt(d * 10), last))];
    return tagZelFPoint{k * dx + half.x, k * dy + half.y};
  });
  return kZelError_None;
}

ZelError ZelMapRectByDistortionPair(std::span<const double> first, std::span<const double> second, double amount,
                                    const tagZelFRect& rect, const tagZelFPoint& captured, tagZelFRect* result) {
  if (!result) return kZelError_NullPointer;
  const tagZelFRect from = Truncated(rect);
  *result = from;
  if (second.empty()) return kZelError_None;
  const tagZelFPoint half{captured.x / 2, captured.y / 2};
  // The factor comes from the second curve alone but multiplies both, so it does not vary with the
  // amount.
  const double factor = ZelCalcBorderScale(second, half);
  const auto at = [factor](std::span<const double> table, double d) {
    return table.empty() ? factor : factor * EntryAt(table.data(), d, static_cast<int32_t>(table.size()) - 1);
  };
  *result = BoxOfEdges(from, captured, [&](double x, double y) {
    const double dx = x - half.x, dy = y - half.y, d = std::sqrt(dx * dx + dy * dy);
    // With a = 1, a second scale of 1.04 and an amount of 0.25, k is 1.01.
    const double a = at(first, d), k = a + (at(second, d) - a) * amount;
    return tagZelFPoint{k * dx + half.x, k * dy + half.y};
  });
  return kZelError_None;
}

ZelError ZelCalcDistortionCorrectedSize(const ZelLensMapping& lens, const tagZelFPoint& captured,
                                        ICZelPropertyContainer& settings, tagZelFPoint* corrected, double* scale) {
  if (!corrected) return kZelError_NullPointer;
  const tagZelFPoint from = captured;
  const ZelCropScale crop = ComputeDistortionCropScale(lens, from, settings);

  double fill = 1.0;
  if (!lens.curve.empty()) {
    // A side of 4000 reads entry 20000; a scale of 0.98 there gives 1960 * 2 / 4000 = 0.98. The
    // larger result of the two sides counts for both.
    const auto reach = [&](double side) {
      const auto i = std::min<size_t>(ToInt<uint32_t>(side / 2 * 10), lens.curve.size() - 1);
      return std::min(side - 2, std::trunc(side / 2 * lens.curve[i])) * 2 / side;
    };
    fill = std::max(reach(from.y), reach(from.x));
  }
  const double amount = std::abs(lens.amount / 100);
  if (scale) {
    *scale = crop.scale;
    if (crop.fitsFrame) {
      // Runs from 1 at 0 percent to the crop scale at 100: a crop scale of 0.9 at 50 percent gives
      // 0.95. Results above 1, as from negative amounts, become 1.
      const double blended = static_cast<float>((1 - crop.scale) * (100 - lens.amount) / 100 + crop.scale);
      *scale = blended > 0 && blended <= 1 ? blended : 1;
    }
  }
  // Only the change of a side is weighted: from 6000 to 6200 at half the amount, 200.5 * 0.5 is
  // cut to 100, and the side is 6100 before the filling factor.
  const auto side = [&](double to, double now) {
    return std::trunc((std::trunc((to - now + 0.5) * amount) + now) * fill);
  };
  *corrected = {side(crop.width, from.x), side(crop.height, from.y)};
  return kZelError_None;
}
