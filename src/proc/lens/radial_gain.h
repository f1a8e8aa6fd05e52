// Multiplies samples by a gain that depends on their distance from the optical centre: the kernels of the vignetting
// correction. A row of gains is worked out once and serves all planes.
#pragma once

#include "lens/radial_table.h"

namespace zel {

// For `count` pixels side by side, of which the first lies (x, y) from the centre.
void RadialGainsOfRow(RadialLookup gain, float x, float y, float* gains, int32_t count);

// `in` and `out` may be the same.
void ApplyGains(const float* gains, const uint16_t* in, uint16_t* out, int32_t count);
// A row of a mosaic, whose light counts from the black levels of its even and its odd columns.
void ApplyGainsAboveBlack(const float* gains, const int16_t* in, int16_t* out, int32_t count, int32_t evenBlack,
                          int32_t oddBlack);

}  // namespace zel
