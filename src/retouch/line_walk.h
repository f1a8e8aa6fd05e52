// Where a brush touches down along a line: a fifth of its radius apart on the longer axis, from the smaller end on.
// The larger end itself gets no dab. All this is meant in the picture in which the line was painted: turned with the
// photo it would have another first end, and soft stamps copy from what earlier dabs left.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>

#include "base/fpoint.h"
#include "base/geometry.h"
#include "property/retouching/stamp_record.h"

namespace zel {

// No picture reaches so far, and products of such differences fit 64 bits.
inline constexpr int32_t kFarthestPoint = 1 << 24;

inline tagZelPoint WithinReach(const tagZelPoint& p) {
  return {std::clamp(p.x, -kFarthestPoint, kFarthestPoint), std::clamp(p.y, -kFarthestPoint, kFarthestPoint)};
}
// The pixel of a recorded point in a picture whose corner lies at `origin`.
inline Point PixelOf(const tagZelFPoint& point, Point origin = {}) {
  const tagZelPoint rounded = WithinReach(RoundFPoint(point));
  return {rounded.x - origin.x, rounded.y - origin.y};
}

inline Rect Grown(const Rect& r, int64_t by) { return {r.x - by, r.y - by, r.width + 2 * by, r.height + 2 * by}; }
inline Rect SquareAround(Point p, int64_t radius) { return Grown({p.x, p.y, 1, 1}, radius); }
// The smallest rectangle around both; an empty one does not count.
inline Rect Enclosing(const Rect& a, const Rect& b) {
  if (a.empty() || b.empty()) return a.empty() ? b : a;
  const int64_t x = std::min(a.x, b.x), y = std::min(a.y, b.y);
  return {x, y, std::max(a.right(), b.right()) - x, std::max(a.bottom(), b.bottom()) - y};
}
// What a brush can touch on its way from one point to another.
inline Rect SweptArea(Point from, Point to, int64_t radius) {
  return Enclosing(SquareAround(from, radius), SquareAround(to, radius));
}

class LineWalk {
 public:
  struct Line {
    Point from, to;
  };
  // `painted` is the line as it was painted, with a brush of `radius`.
  LineWalk(Line line, Line painted, int64_t radius)
      : line_(line),
        start_(painted.from),
        steep_(std::abs(painted.to.x - painted.from.x) <= std::abs(painted.to.y - painted.from.y)),
        from_(Along(painted.from)),
        to_(Along(painted.to)),
        step_(std::max<int64_t>((2 * radius + 5) / 10, 1)) {
    const auto x = static_cast<double>(painted.to.x - start_.x), y = static_cast<double>(painted.to.y - start_.y),
               newX = static_cast<double>(line.to.x - line.from.x), newY = static_cast<double>(line.to.y - line.from.y);
    const double squared = x * x + y * y;
    if (squared != 0) cosine_ = (x * newX + y * newY) / squared, sine_ = (x * newY - y * newX) / squared;
  }
  LineWalk(Line line, int64_t radius) : LineWalk(line, line, radius) {}

  const Line& line() const { return line_; }
  // Dabs are numbered from 0; a line of no length has none.
  int64_t count() const { return (std::abs(to_.x - from_.x) + step_ - 1) / step_; }
  Point operator[](int64_t dab) const {
    const int64_t at = std::min(from_.x, to_.x) + dab * step_;
    const Point painted = Along({at, to_.y + (at - to_.x) * (to_.y - from_.y) / (to_.x - from_.x)});
    const auto x = static_cast<double>(painted.x - start_.x), y = static_cast<double>(painted.y - start_.y);
    return {Between(line_.from.x, line_.to.x, x * cosine_ - y * sine_),
            Between(line_.from.y, line_.to.y, x * sine_ + y * cosine_)};
  }

  struct Range {
    int64_t first, end;
  };
  // All dabs whose centres lie between the sides of `rect` that the line runs towards, and perhaps some more.
  Range DabsWithin(const Rect& rect) const {
    const Point way{line_.to.x - line_.from.x, line_.to.y - line_.from.y};
    return std::abs(way.x) > std::abs(way.y) ? DabsBetween(rect.x, rect.right(), line_.from.x, way.x)
                                             : DabsBetween(rect.y, rect.bottom(), line_.from.y, way.y);
  }

 private:
  // Exchanges x and y where the line is longer in y.
  Point Along(Point p) const { return steep_ ? Point{p.y, p.x} : p; }
  static int64_t Between(int64_t from, int64_t to, double way) {
    const auto [low, high] = std::minmax(from, to);
    return std::clamp(from + RoundToInt<int64_t>(way), low, high);
  }
  // `way` leads on one axis from the start of the line to its end.
  Range DabsBetween(int64_t low, int64_t high, int64_t from, int64_t way) const {
    if (way == 0) return {0, count()};
    const double dabs = static_cast<double>(std::abs(to_.x - from_.x)) / static_cast<double>(step_),
                 spare = 2 + std::hypot(cosine_, sine_);  // dabs lie in whole pixels
    const auto dabAt = [&](double place) {
      const double part = (place - static_cast<double>(from)) / static_cast<double>(way);
      return (from_.x < to_.x ? part : 1 - part) * dabs;
    };
    const auto [first, last] =
        std::minmax({dabAt(static_cast<double>(low) - spare), dabAt(static_cast<double>(high) + spare)});
    return {std::clamp<int64_t>(ToInt<int64_t>(std::floor(first)), 0, count()),
            std::clamp<int64_t>(ToInt<int64_t>(std::ceil(last)) + 1, 0, count())};
  }

  Line line_;
  Point start_;
  bool steep_;
  Point from_, to_;  // where it was painted
  int64_t step_;
  double cosine_ = 1, sine_ = 0;  // from the painted line to `line_`, with the change of size
};

// The way of a brush to a position of a record, in a picture whose corner lies at `origin`: nothing for the first one
// and for a brush that rested. `painted` is the record as it was painted, there with a brush of `radius`.
inline std::optional<LineWalk> WayTo(size_t position, const CCopyStampInfo& record, const CCopyStampInfo& painted,
                                     int64_t radius, Point origin = {}) {
  if (position == 0) return std::nullopt;
  const auto lineIn = [&](const CCopyStampInfo& where, Point corner) {
    return LineWalk::Line{PixelOf(where.positions[position - 1].destination, corner),
                          PixelOf(where.positions[position].destination, corner)};
  };
  const LineWalk::Line line = lineIn(painted, {});
  return line.from == line.to ? std::nullopt : std::optional<LineWalk>({lineIn(record, origin), line, radius});
}

}  // namespace zel
