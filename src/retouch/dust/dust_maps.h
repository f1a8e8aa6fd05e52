// What finding and repairing a speck of dust work on: the pixels around it, and square maps with a cell for each pixel
// near it. All of them count in the same coordinates, in which the spot lies at three times its radius wherever it is
// in the photo; so a part of the photo is repaired as the whole is.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "retouch/line_walk.h"

namespace zel::dust {

template <class T>
class Patch {
 public:
  explicit Patch(const Rect& rect) : rect_(rect), cells_(static_cast<size_t>(rect.width * rect.height)) {}

  const Rect& rect() const { return rect_; }
  bool Holds(Point p) const { return Inside(rect_, p); }
  T& operator[](Point p) { return cells_[Index(p)]; }
  const T& operator[](Point p) const { return cells_[Index(p)]; }
  std::vector<T>& cells() { return cells_; }  // row by row

  static bool Inside(const Rect& r, Point p) { return p.x >= r.x && p.y >= r.y && p.x < r.right() && p.y < r.bottom(); }

 private:
  size_t Index(Point p) const { return static_cast<size_t>((p.y - rect_.y) * rect_.width + p.x - rect_.x); }

  Rect rect_;
  std::vector<T> cells_;
};

// Rows from top to bottom, each from left to right.
template <class Visit>
void ForEachPoint(const Rect& rect, Visit&& visit) {
  for (int64_t y = rect.y; y < rect.bottom(); ++y)
    for (int64_t x = rect.x; x < rect.right(); ++x) visit(Point{x, y});
}

constexpr Point Step(Point from, Point by, int64_t times = 1) { return {from.x + by.x * times, from.y + by.y * times}; }
constexpr int64_t SquaredDistance(Point a, Point b) { return (a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y); }
inline constexpr Point kFourWays[] = {{-1, 0}, {1, 0}, {0, -1}, {0, 1}};

struct Rgb {
  uint16_t r, g, b;
};

struct Yuv {
  int32_t y, u, v;

  static constexpr Yuv Of(Rgb p) {
    return {(4899 * p.r + 9617 * p.g + 1868 * p.b + 8192) >> 14, (8372 * p.b - 5554 * p.g - 2818 * p.r + 8192) / 16384,
            (8372 * p.r - 7012 * p.g - 1360 * p.b + 8192) / 16384};
  }
  constexpr Rgb ToRgb() const {
    return {Clamp16((y * 8192 + 11231 * v + 4096) / 8192), Clamp16((y * 8192 - 5718 * v - 2753 * u + 4096) / 8192),
            Clamp16((y * 8192 + 14189 * u + 4096) / 8192)};
  }
  constexpr void Add(const Yuv& other, int32_t times) {
    y += other.y * times, u += other.u * times, v += other.v * times;
  }
  constexpr int64_t SquaredChromaDistance(const Yuv& other) const {
    return SquaredDistance({u, v}, {other.u, other.v});
  }
};

enum class Spot : uint32_t { Dark = 0, Bright = 1 };

// A spot with the pixels around it, as far as the picture has them.
struct Site {
  Patch<Rgb> pixels;
  Point centre;
  int64_t radius;
  Spot spot;
  struct Columns {
    int64_t first, end;
  };
  std::vector<Columns> shown;  // of each row; empty where the picture has no empty corners

  bool Shows(Point p) const {
    if (!pixels.Holds(p) || shown.empty()) return pixels.Holds(p);
    const Columns row = shown[static_cast<size_t>(p.y - pixels.rect().y)];
    return p.x >= row.first && p.x < row.end;
  }
  Rect square() const { return SquareAround(centre, radius); }        // of the maps
  Rect clipped() const { return square().Intersect(pixels.rect()); }  // where they have pixels
  bool InCircle(Point p) const { return SquaredDistance(p, centre) < radius * radius; }
};

// 0 for a clean pixel, kSpotCell for dust; the repair leaves further values.
using SpotMap = Patch<uint8_t>;
inline constexpr uint8_t kSpotCell = 127;

// Spot cells that touch along their sides.
struct Region {
  std::vector<Point> cells;
  Rect box;
};
std::vector<Region> LabelMapRegions(const SpotMap& map);

// Over the clipped square.
Patch<uint16_t> ExtractLuminanceMap(const Site& site);

}  // namespace zel::dust
