// The filters of the Pony step, on luma of 14 bits and two signed colour differences. First medians; then each pixel
// takes the colour of a neighbour picked at random, where that looks alike, which turns spots into fine grain; at high
// levels that grain is smoothed. Each filter leaves a rim of the picture as it is.
#pragma once

#include <array>
#include <vector>

#include "base/plane.h"
#include "proc/detail/colour_smoothing.h"
#include "proc/detail/raw_noise/noise_levels.h"

namespace zel {

template <class T>
struct LumaColourPlanes {
  Plane<T> luma, u, v;
};

struct PonySettings {
  NoiseLevels levels;
  bool wideMedian = false;  // colours get the plain median of 5 x 5 samples
  int32_t radius = 11;      // in which neighbours are picked
  int32_t rim = 12;         // where none are
  // With these a place of the photo picks the same neighbour in every part of it.
  tagZelFPoint offset{};  // of the first pixel in the whole picture
  tagZelFPoint centre{};  // of the whole picture
};

class PonyFilters {
 public:
  PonyFilters(const PonySettings& settings, int32_t width);

  // Both write the rows from `top` up to `bottom`, and read rows around them. The second one leaves luma alone.
  void TakeMedians(const LumaColourPlanes<const int16_t>& in, const LumaColourPlanes<int16_t>& out, int32_t top,
                   int32_t bottom) const;
  void ScatterColours(const LumaColourPlanes<const int16_t>& in, Plane<int16_t> u, Plane<int16_t> v, int32_t top,
                      int32_t bottom) const;

 private:
  struct ColourRow {
    int16_t *u, *v;
  };
  // `work` has room for four rows.
  void ScatterRow(const LumaColourPlanes<const int16_t>& in, int32_t y, ColourRow to, int16_t* work) const;
  bool smooths() const { return settings_.levels.colour > 10; }

  const PonySettings settings_;
  const std::array<int8_t, kRandomSteps + 1> steps_;
  std::array<int16_t, 1024> tolerances_;  // of luma and of colour, from black to white
  std::vector<uint32_t> columnPlaces_;    // in the order of the steps
  uint32_t wholeWidth_;
};

}  // namespace zel
