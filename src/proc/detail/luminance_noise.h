// Smooths the brightness of a picture where it holds noise and no edges, at three sizes of detail at once. Colours keep
// their hue: all channels of a pixel move by the same amount.
#pragma once

#include "ZelCore.h"
#include "proc/detail/colour_planes.h"

namespace zel {

// Pictures less than this wide or high are left as they are, by both filters.
inline constexpr int32_t kLeastNoiseSize = 100;

// In place; `strength` from 0 to 10 blends the smoothed picture in, up to 20 also smooths more.
ZelError ReduceLuminanceNoise(const ColourPlanes<uint16_t>& picture, double strength);

}  // namespace zel
