// Luminance of 8 bits as the alignment looks at it: reduced, counted, and cut at its median.
#pragma once

#include <array>

#include "hdr/planes.h"

namespace zel::hdr {

// Smoothed and halved so many times, at least once.
OwnedPlane<uint8_t> ReducePlane(Plane<const uint8_t> plane, int halvings);

struct PlaneLevels {
  explicit PlaneLevels(Plane<const uint8_t> plane) : full(plane), quarter(ReducePlane(plane, 2)) {}
  Plane<const uint8_t> full;
  OwnedPlane<uint8_t> quarter;
};

// Levels below the median become 0, all others 255.
void MakeMedianBitmap(Plane<uint8_t> plane);

inline Plane<const uint8_t> PartOf(Plane<const uint8_t> plane, const Rect& inside) {
  const tagZelRect part = inside.Record();
  return plane.Part(part.x, part.y, part.width, part.height);
}

}  // namespace zel::hdr
