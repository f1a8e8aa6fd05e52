// Where a brush touches down along a line: a fifth of its radius apart on the longer axis, from the smaller end on.
// The larger end itself gets no dab.
#pragma once

#include <algorithm>
#include <cstdlib>

#include "base/fpoint.h"
#include "base/geometry.h"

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
  LineWalk(Point from, Point to, int64_t radius)
      : steep_(std::abs(to.x - from.x) <= std::abs(to.y - from.y)),
        from_(Along(from)),
        to_(Along(to)),
        step_(std::max<int64_t>((2 * radius + 5) / 10, 1)) {}

  // Dabs are numbered from 0; a line of no length has none.
  int64_t count() const { return DabsBefore(std::max(from_.x, to_.x)); }
  Point operator[](int64_t dab) const {
    const int64_t at = start() + dab * step_;
    return Along({at, to_.y + (at - to_.x) * (to_.y - from_.y) / (to_.x - from_.x)});
  }

  struct Range {
    int64_t first, end;
  };
  // Those whose centres lie between the sides of `rect` that the line runs towards.
  Range DabsWithin(const Rect& rect) const {
    const int64_t all = count();
    return {std::min(DabsBefore(Along({rect.x, rect.y}).x), all),
            std::min(DabsBefore(Along({rect.right(), rect.bottom()}).x), all)};
  }

 private:
  // With the longer axis as x, and back.
  Point Along(Point p) const { return steep_ ? Point{p.y, p.x} : p; }
  int64_t start() const { return std::min(from_.x, to_.x); }
  int64_t DabsBefore(int64_t at) const { return at <= start() ? 0 : (at - start() + step_ - 1) / step_; }

  bool steep_;
  Point from_, to_;
  int64_t step_;
};

}  // namespace zel
