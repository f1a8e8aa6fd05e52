// Ghosts: where something moved between the shots, each channel may be taken from another shot, and the merged pixel
// gets a hue that none of them has.
#pragma once

#include "hdr/planes.h"

namespace zel::hdr {

// Whether a hue lies clearly outside the shortest arc that holds the hues of up to three shots; all in degrees. Fewer
// than two hues, and hues that are spread over half the circle, allow every other.
bool IsHueOutsideArc(std::span<const double> hues, double hue);

// Row y of the softened mask: marks stay 255, other pixels become the mean of 5 x 5. `sums` has room for a row. False,
// with nothing written, when no mark is near the row.
bool BlurGhostMaskRow(Plane<const uint8_t> mask, int32_t y, uint16_t* sums, uint8_t* out);

}  // namespace zel::hdr
