// Takes blotches of colour out of a picture and leaves its brightness alone: each pixel takes the colour of a neighbour
// picked at random when that is close enough, and what comes out is smoothed.
#pragma once

#include "ZelCore.h"
#include "proc/detail/colour_planes.h"

namespace zel {

// In place; `strength` from 0 to 20, above that it counts on a scale to 100. Pictures less than 100 pixels wide or high
// are left as they are.
ZelError ReduceChrominanceNoise(const ColourPlanes<uint16_t>& picture, double strength);

}  // namespace zel
