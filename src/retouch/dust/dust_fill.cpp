/*
 * Replaces the pixels of a dust spot with colours from its surroundings. Boundaries works out
 * once, for the whole map, how far each marked cell is from the end of the spot in eight
 * directions, and FindEightWayBoundary turns that into pixels and distances for one cell. The
 * three fill functions take such a boundary: one copies a pixel from further out, one blends the
 * two ends of an axis, one averages all usable ends. Each answers false and leaves the pixel alone
 * when it finds nothing fitting, so a caller can go on to another.
 */
#include "retouch/dust/dust_fill.h"

#include <cmath>
#include <cstdlib>
#include <numbers>
#include <optional>
#include <tuple>

#include "base/luminance.h"

namespace zel::dust {
namespace {

// The order carries meaning: opposite directions stand side by side, so 2 * axis and 2 * axis + 1
// are the ends of an axis and `end ^ 1` is the other end. The first four are straight, and the
// even ones point to cells that come earlier row by row, as the sweeps in Boundaries need.
constexpr Point kDirections[] = {{-1, 0}, {1, 0}, {0, -1}, {0, 1}, {-1, -1}, {1, 1}, {1, -1}, {-1, 1}};
constexpr size_t kAxes = 4;

// Luminance counts double against chroma: a difference of 300 in y alone gives 600. The 64-bit
// product keeps the square from overflowing.
int32_t ColourDistance(Rgb first, Rgb second) {
  const Yuv a = Yuv::Of(first), b = Yuv::Of(second);
  return ToInt(std::sqrt(static_cast<double>(4 * int64_t{a.y - b.y} * (a.y - b.y) + a.SquaredChromaDistance(b))));
}

// Between the ends of an axis; nothing when one is missing or too far.
std::optional<int32_t> ColourDistanceOn(const Site& site, const Boundary& boundary, size_t axis, int32_t farthest) {
  const BoundaryPoint &a = boundary[2 * axis], &b = boundary[2 * axis + 1];
  if (!a.usable || !b.usable || std::max(a.distance, b.distance) > farthest) return std::nullopt;
  return ColourDistance(site.pixels[a.at], site.pixels[b.at]);
}

// The way from the end of an axis outwards, away from the spot.
class Outwards {
 public:
  Outwards(const Site& site, const Boundary& boundary, size_t end)
      : pixels_(site.pixels), start_(boundary[end].at), way_(kDirections[end]), other_(boundary[end ^ 1].at) {
    const Point second = Step(start_, way_, 2);
    // Between 2 and 5, depending on the position: offsets of 7 and 2 from the centre give min(3,
    // 2) + 2 = 4.
    lead_ = 2 + std::min(std::abs(second.x - site.centre.x) % 4, std::abs(second.y - site.centre.y) % 4);
  }

  Point start() const { return start_; }
  Point At(int64_t steps) const { return Step(start_, way_, steps); }
  // Steps outwards to the pixel that replaces `p`: the distance of `p` from the other end of the axis, and a little
  // more.
  int64_t StepsFor(Point p) const { return lead_ + std::max(std::abs(p.x - other_.x), std::abs(p.y - other_.y)); }

  struct Run {
    int64_t score = 0;  // pixels that are like the first two
    int32_t range = 0;  // of their luminance
  };
  Run ScoreAxisEnd(int64_t most) const {
    constexpr int32_t kLuminance = 2048, kChroma = 3501;
    if (!pixels_.Holds(At(1))) return {};
    Yuv like = Yuv::Of(pixels_[start_]);
    like.Add(Yuv::Of(pixels_[At(1)]), 1);
    like = {like.y / 2, like.u / 2, like.v / 2};
    int64_t count = 0;
    int32_t least = 65535, highest = 0;
    for (; count < most && pixels_.Holds(At(count)); ++count) {
      const Yuv met = Yuv::Of(pixels_[At(count)]);
      if (std::abs(met.y - like.y) > kLuminance || met.SquaredChromaDistance(like) >= kChroma * kChroma) break;
      least = std::min(least, met.y), highest = std::max(highest, met.y);
    }
    // If already the first pixel is unlike the mean of the two, highest is still below least, and
    // the range becomes 0.
    return {count, std::max(highest - least, 0)};
  }

 private:
  const Patch<Rgb>& pixels_;
  Point start_, way_, other_;
  int64_t lead_;
};

struct AxisEnd {
  size_t end;
  Outwards::Run run;
};

// Prefers the longer run, then the end further from the centre, then the wider range, then the
// larger x; on a full tie the first end stays.
AxisEnd BetterEndOf(const Site& site, const Boundary& boundary, size_t axis) {
  const auto judge = [&](size_t end) {
    const Outwards out(site, boundary, end);
    const Outwards::Run run = out.ScoreAxisEnd(out.StepsFor(out.start()));
    return std::pair{std::tuple{run.score, SquaredDistance(out.start(), site.centre), run.range, out.start().x},
                     AxisEnd{end, run}};
  };
  const auto first = judge(2 * axis), second = judge(2 * axis + 1);
  return (second.first > first.first ? second : first).second;
}

// A dark spot may only get brighter, and a bright one darker.
bool CopyFromOutside(Site& site, Point cell, const Outwards& out) {
  const int64_t steps = out.StepsFor(cell);
  // The run is capped at `steps`, so this asks that all pixels before the source are alike; one
  // odd pixel on the way refuses the copy.
  if (!site.pixels.Holds(out.At(steps)) || out.ScoreAxisEnd(steps).score < steps) return false;
  const Rgb source = site.pixels[out.At(steps)];
  const int32_t gain = Yuv::Of(source).y - Yuv::Of(site.pixels[cell]).y;
  if (site.spot == Spot::Dark ? gain < 0 : gain > 0) return false;
  site.pixels[cell] = source;
  return true;
}

}  // namespace

// Cells count on from their neighbour in a direction, which has to be visited first.
Boundaries::Boundaries(const Site& site, const SpotMap& map) : site_(site), map_(map), steps_(map.rect()) {
  const Rect& square = map.rect();
  const auto sweep = [&](Point p, std::initializer_list<size_t> directions) {
    if (map[p] == 0) return;
    for (const size_t direction : directions)
      if (const Point next = Step(p, kDirections[direction]); map.Holds(next))
        steps_[p][direction] = static_cast<uint16_t>(steps_[next][direction] + 1);
  };
  ForEachPoint(square, [&](Point p) {
    // Row by row, the neighbours in the even directions are already counted; the mirrored point
    // runs through the map backwards and does the same for the odd ones. Three marked cells in a
    // row with a clean one before them get 1, 2 and 3 for direction 0.
    sweep(p, {0, 2, 4, 6});
    sweep({square.x + square.right() - 1 - p.x, square.y + square.bottom() - 1 - p.y}, {1, 3, 5, 7});
  });
}

Boundary Boundaries::FindEightWayBoundary(Point cell) const {
  Boundary boundary;
  for (size_t direction = 0; direction < boundary.size(); ++direction) {
    int32_t steps = steps_[cell][direction];
    // The count stops at the last marked cell when the spot touches the edge of the map; one more
    // step leads out of it. Whether that pixel can be used is left to Shows.
    steps += map_[Step(cell, kDirections[direction], steps)] == kSpotCell;  // dust up to the edge of the map
    const Point at = Step(cell, kDirections[direction], steps);
    const bool straight = direction < kAxes;
    // Diagonal steps are longer: 5 of them count as 7.
    boundary[direction] = {at, straight ? steps : static_cast<int32_t>(steps * std::numbers::sqrt2 + 0.5),
                           steps != 0 && site_.Shows(at)};
  }
  return boundary;
}

// Weights each usable end by 1 / distance: values 100 at distance 1 and 200 at distance 3 give
// (100 + 66.7) / 1.333 = 125. A usable end is at least one step away, so the division holds.
bool FillWithEightWayMean(Site& site, Point cell, const Boundary& boundary) {
  double r = 0, g = 0, b = 0, weight = 0;
  for (const BoundaryPoint& point : boundary) {
    if (!point.usable) continue;
    const Rgb clean = site.pixels[point.at];
    const double share = 1.0 / point.distance;
    r += clean.r * share, g += clean.g * share, b += clean.b * share, weight += share;
  }
  if (weight == 0) return false;
  site.pixels[cell] = {ToInt<uint16_t>(r / weight), ToInt<uint16_t>(g / weight), ToInt<uint16_t>(b / weight)};
  return true;
}

bool InterpolateBestAxis(Site& site, Point cell, const Boundary& boundary) {
  constexpr int32_t kFarthest = 30, kMostUnlike = 1024;
  size_t best = kAxes;
  int32_t least = kMostUnlike + 1;
  for (size_t axis = 0; axis < kAxes; ++axis)
    if (const auto unlike = ColourDistanceOn(site, boundary, axis, kFarthest); unlike && *unlike < least)
      best = axis, least = *unlike;
  if (best == kAxes) return false;

  const BoundaryPoint &first = boundary[2 * best], &second = boundary[2 * best + 1];
  const Rgb a = site.pixels[first.at], b = site.pixels[second.at];
  // The nearer end counts more: at distances 2 and 6 the share is 0.25, so a quarter comes from
  // the second end.
  const double share = static_cast<double>(first.distance) / (first.distance + second.distance);
  const double red = std::lerp(a.r, b.r, share), green = std::lerp(a.g, b.g, share), blue = std::lerp(a.b, b.b, share);
  const double y = Luminance(red, green, blue), u = 0.511 * blue - 0.172 * red - 0.339 * green,
               v = 0.511 * red - 0.428 * green - 0.083 * blue;
  site.pixels[cell] = {RoundToInt<uint16_t>(y + 1.371 * v), RoundToInt<uint16_t>(y - 0.336 * u - 0.698 * v),
                       RoundToInt<uint16_t>(y + 1.732 * u)};
  return true;
}

bool RepairAlongAxes(Site& site, Point cell, const Boundary& boundary) {
  constexpr int32_t kFarthest = 50, kUnlike = 2048;
  std::array<AxisEnd, kAxes> ends;
  size_t count = 0;
  for (size_t axis = 0; axis < kAxes; ++axis) {
    // An axis without a usable pair gets the limit itself and is refused by the same test.
    if (ColourDistanceOn(site, boundary, axis, kFarthest).value_or(kUnlike) >= kUnlike) continue;
    const AxisEnd end = BetterEndOf(site, boundary, axis);
    const auto isAfter = [&](const AxisEnd& other) {
      return std::pair{-other.run.score, other.run.range} > std::pair{-end.run.score, end.run.range};
    };
    // Insertion sort: longest run first, then the smallest range; equal axes keep their order.
    size_t place = count++;
    for (; place > 0 && isAfter(ends[place - 1]); --place) ends[place] = ends[place - 1];
    ends[place] = end;
  }
  // Both ends of an axis are tried, the better one first, before the next axis gets its turn.
  for (size_t i = 0; i < count; ++i)
    for (const size_t end : {ends[i].end, ends[i].end ^ 1})
      if (CopyFromOutside(site, cell, Outwards(site, boundary, end))) return true;
  return false;
}

}  // namespace zel::dust
