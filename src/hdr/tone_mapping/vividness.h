// More colour where it looks natural: how much a pixel gains depends on its saturation and value, and reds, which skin
// has, gain less.
#pragma once

#include "hdr/colour_picture.h"

namespace zel::hdr {

// In place; `strength` from -100, which takes colour away, to 100.
void ApplyVividnessRow(Rows3<uint16_t> row, int32_t width, int32_t strength);

}  // namespace zel::hdr
