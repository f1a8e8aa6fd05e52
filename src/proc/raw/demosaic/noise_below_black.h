// In the dark, noise reaches below black, where the colours of a picture end. What is cut off there leaves their mean
// too bright, most in the colour with the highest gain: night skies, brought up by a few stops, would turn purple.
#pragma once

#include "base/geometry.h"
#include "base/plane.h"
#include "base/scratch.h"

namespace zel {

// One for each worker.
class NoiseBelowBlack {
 public:
  static constexpr int32_t kReach = 31;     // samples around a pixel that count; parts of a photo bring 48 along
  static constexpr int32_t kWidest = 1024;  // of a tile

  // Takes off red and blue by how much the cut brightened them more than green. `colours` were made from the mosaic at
  // `corner`, and have a luminance too; corner.x is even. The mosaic starts with green and red in its first row.
  void Balance(Plane<const int16_t> mosaic, Point corner, const Plane<uint16_t> (&colours)[4]);

  struct Sums;

 private:
  Scratch<Sums> memory_;
};

}  // namespace zel
