// Makes colours of a mosaic at full quality. All of it works on the square roots of the light, where an error shows
// alike at every brightness.
//  - Green is a mix of four guesses, from the north, south, west and east, each weighted by how little the difference
//    of colours changes there: I. Pekkucuksen, Y. Altunbasak, "Gradient based threshold free color filter array
//    interpolation" (2010). Where colours bend alike, a second round carries the differences further.
//  - Red and blue follow green only as far as they are seen to do nearby, which keeps strong colours clean: D. Kiku and
//    others, "Minimized-Laplacian residual interpolation for color image demosaicking" (2014).
#pragma once

#include <cstdint>

#include "base/geometry.h"
#include "base/plane.h"
#include "base/scratch.h"

namespace zel {

// One for each worker.
class DirectionalDemosaic {
 public:
  static constexpr int32_t kReach = 15;     // samples around a pixel on which it depends
  static constexpr int32_t kWidest = 1056;  // of what one call fills

  // Fills red, green, blue and, where it has a fourth plane, luminance of `out` with what lies at `corner` of the
  // mosaic; corner.x is even. The mosaic starts with green and red in its first row and goes on beyond its edges as in
  // a mirror. Samples below 0 count as 0, results lie between 0 and 32767.
  void Fill(Plane<const int16_t> mosaic, Point corner, const Plane<uint16_t> (&out)[4]);

  struct Rings;

 private:
  Scratch<Rings> memory_;
  Rings* rings_ = nullptr;
};

}  // namespace zel
