// An unsharp mask on luminance with a radius of one pixel. Small details, which may be noise, get less of it, and so do
// single bright or dark points. All channels move by the same amount, so colours only become brighter or darker.
#pragma once

#include "ZelCore.h"
#include "proc/detail/colour_planes.h"

namespace zel {

// `amount` in percent (-32767 to 32767), negative ones soften. `to` may be `from`. Pictures less than 3 pixels wide or
// high are only copied.
ZelError SharpenLuminance(const ColourPlanes<const uint16_t>& from, const ColourPlanes<uint16_t>& to, int32_t amount);
ZelError SharpenLuminance(const ColourPlanes<const uint8_t>& from, const ColourPlanes<uint8_t>& to, int32_t amount);

// How much of the amount a detail gets, in 1/1024, by its size. Larger ones get all of it.
inline constexpr int32_t kCoringEntries = 1280;
int32_t SharpnessCoring(int32_t detail);

}  // namespace zel
