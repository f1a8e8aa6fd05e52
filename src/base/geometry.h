// Points, sizes and rectangles in whole pixels. 64 bits inside, so that sums of stored 32-bit values never wrap.
#pragma once

#include <algorithm>
#include <cstdint>

#include "ZelCore.h"
#include "base/numbers.h"

namespace zel {

struct Point {
  int64_t x = 0, y = 0;
  friend bool operator==(const Point&, const Point&) = default;
};

struct Size {
  int64_t width = 0, height = 0;
  bool empty() const { return width <= 0 || height <= 0; }
  // The size after a clockwise turn by 0, 90, 180 or 270 degrees.
  Size Turned(int degrees) const { return degrees % 180 == 0 ? *this : Size{height, width}; }
  friend bool operator==(const Size&, const Size&) = default;
};

struct Rect {
  int64_t x = 0, y = 0, width = 0, height = 0;

  static Rect From(const tagZelRect& r) { return {r.x, r.y, r.width, r.height}; }
  static Rect Of(Size size) { return {0, 0, size.width, size.height}; }
  tagZelRect Record() const {
    auto cut = [](int64_t v) { return static_cast<int32_t>(std::clamp<int64_t>(v, INT32_MIN, INT32_MAX)); };
    return {cut(x), cut(y), cut(width), cut(height)};
  }

  int64_t right() const { return x + width; }
  int64_t bottom() const { return y + height; }
  Size size() const { return {width, height}; }
  bool empty() const { return width <= 0 || height <= 0; }
  bool Contains(const Rect& r) const { return r.x >= x && r.y >= y && r.right() <= right() && r.bottom() <= bottom(); }
  // The common part; an empty rectangle (width and height 0) where there is none.
  Rect Intersect(const Rect& r) const {
    const int64_t left = std::max(x, r.x), top = std::max(y, r.y);
    const int64_t w = std::min(right(), r.right()) - left, h = std::min(bottom(), r.bottom()) - top;
    return w <= 0 || h <= 0 ? Rect{left, top, 0, 0} : Rect{left, top, w, h};
  }
  Rect Scaled(double factor) const {
    return {ToInt<int64_t>(static_cast<double>(x) * factor), ToInt<int64_t>(static_cast<double>(y) * factor),
            ToInt<int64_t>(static_cast<double>(width) * factor), ToInt<int64_t>(static_cast<double>(height) * factor)};
  }
  // Where this part of a picture of size `whole` lies after the picture was turned clockwise.
  Rect Turned(Size whole, int degrees) const {
    switch (((degrees % 360) + 360) % 360) {
      case 90:
        return {whole.height - bottom(), x, height, width};
      case 180:
        return {whole.width - right(), whole.height - bottom(), width, height};
      case 270:
        return {y, whole.width - right(), height, width};
      default:
        return *this;
    }
  }
  friend bool operator==(const Rect&, const Rect&) = default;
};

}  // namespace zel
