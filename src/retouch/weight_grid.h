// How much of an edit each pixel gets: the grids behind all brushes.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "base/geometry.h"

namespace zel {

inline constexpr int32_t kWeightBits = 14;
inline constexpr int32_t kFullWeight = 1 << kWeightBits;

// Of two samples of 16 bits, rounded. The full weight gives the first, 0 the second.
constexpr int32_t BlendByWeight(int32_t source, int32_t destination, int32_t weight) {
  return (source * weight + destination * (kFullWeight - weight) + kFullWeight / 2) >> kWeightBits;
}

class WeightGrid {
 public:
  WeightGrid() = default;
  // All weights 0.
  explicit WeightGrid(Size size) : size_(size), storedRows_(size.height), cells_(CellCount()) {}
  // A square around one pixel whose weights follow from the distance to it. Its lower half is its upper one.
  static WeightGrid Round(int64_t radius, const std::function<uint16_t(double distance)>& weightAt);

  Size size() const { return size_; }
  const uint16_t* Row(int64_t y) const { return cells_.data() + StoredRow(y) * size_.width; }
  uint16_t* Row(int64_t y) { return cells_.data() + StoredRow(y) * size_.width; }

 private:
  size_t CellCount() const { return static_cast<size_t>(storedRows_ * size_.width); }
  int64_t StoredRow(int64_t y) const { return y < storedRows_ ? y : size_.height - 1 - y; }

  Size size_;
  int64_t storedRows_ = 0;
  std::vector<uint16_t> cells_;
};

// The soft edge of a brush: nearly full where it begins (0), half in its middle, nearly nothing at its end (1).
uint16_t SoftEdgeWeight(double across);

}  // namespace zel
