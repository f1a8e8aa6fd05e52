// Moves one colour of a picture towards or away from the optical centre, by a few pixels: the kernel that takes colour
// fringes out.
#pragma once

#include "ZelCore.h"
#include "base/plane.h"
#include "lens/radial_table.h"

namespace zel {

struct RadialShift {
  RadialLookup shift;      // how many pixels farther out the colour of a place was recorded
  tagZelFPoint centre;     // in pixels of the plane
  int32_t luminanceShare;  // of this colour, in 1/4096
};

// Writes row `y` of the moved plane to `out`, and adds the colour's share of the change to `luminance` unless that is
// null. Beyond its edges the plane goes on with its last samples; its sides are at least 2.
void ShiftRowRadially(const RadialShift& how, Plane<const uint16_t> from, int32_t y, uint16_t* out,
                      uint16_t* luminance);

}  // namespace zel
