// A value for every distance from the optical centre, as the kernels of the lens corrections look it up: straight
// between the entries, level beyond the last.
#pragma once

#include <cmath>
#include <cstdint>
#include <cstring>
#include <vector>

namespace zel {

// Passed by value; owns nothing.
struct RadialLookup {
  const float* values = nullptr;  // one more than `last` tells
  float entriesPerPixel = 0, last = 0;

  static constexpr int32_t kRun = 256;

  explicit operator bool() const { return values != nullptr; }

  // Replaces each of up to kRun radii by its value. Fetching has a loop of its own, so that the others use vectors.
  void LookUp(float* radii, int32_t count) const {
    int32_t below[kRun];
    for (int32_t i = 0; i < count; ++i) {
      float place = radii[i] * entriesPerPixel;
      place = place >= 1 ? place : 0;
      place = place < last ? place : last;
      below[i] = static_cast<int32_t>(place);
      radii[i] = place - static_cast<float>(below[i]);
    }
    float pairs[2 * kRun];
#pragma GCC unroll 8
    for (int32_t i = 0; i < count; ++i) std::memcpy(pairs + 2 * i, values + below[i], 2 * sizeof(float));
    for (int32_t i = 0; i < count; ++i) radii[i] = pairs[2 * i] + (pairs[2 * i + 1] - pairs[2 * i]) * radii[i];
  }
  float At(float radius) const {
    LookUp(&radius, 1);
    return radius;
  }
};

class RadialTable {
 public:
  RadialTable() = default;
  // valueOf(i) for each of `count` entries; fewer than two make no table. What files hold can give any number, so the
  // values are limited to what no kernel stumbles over.
  template <class ValueOf>
  RadialTable(size_t count, double entriesPerPixel, ValueOf&& valueOf) {
    if (count < 2) return;
    entriesPerPixel_ = Limited(entriesPerPixel);
    values_.resize(count + 1);
    for (size_t i = 0; i < count; ++i) values_[i] = Limited(valueOf(i));
    values_[count] = values_[count - 1];
  }

  bool empty() const { return values_.empty(); }
  RadialLookup lookup() const {
    if (empty()) return {};
    return {values_.data(), entriesPerPixel_, static_cast<float>(values_.size() - 2)};
  }

 private:
  static float Limited(double value) {
    constexpr double kMost = 16384;
    return std::isnan(value) ? 0 : static_cast<float>(value < -kMost ? -kMost : value > kMost ? kMost : value);
  }

  std::vector<float> values_;
  float entriesPerPixel_ = 0;
};

}  // namespace zel
