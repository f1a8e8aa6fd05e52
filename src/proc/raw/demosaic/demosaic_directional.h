// Makes colours of a mosaic, sample by sample along the direction in which the picture changes least: D. Menon,
// S. Andriani, G. Calvagno, "Demosaicing with directional filtering and a posteriori decision" (2007), in integers.
#pragma once

#include <cstdint>

#include "base/geometry.h"
#include "base/plane.h"

namespace zel {

// Fills `rows` of red, green, blue and luminance. The mosaic starts with green and red in its first row; samples below
// 0 count as 0, results lie between 0 and 32767. It reads rows around the part, and mirrors those that do not exist.
void DemosaicDirectional(Plane<const int16_t> mosaic, const Plane<uint16_t> (&out)[4], int32_t top, int32_t bottom);

}  // namespace zel
