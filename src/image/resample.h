// The one resampler behind previews, thumbnails and final sizes. Where a side shrinks to half and less it averages the
// area that each new pixel covers, elsewhere it interpolates; pixel centres stay where they are. Results do not depend
// on the number of workers.
#pragma once

#include <cstdint>

#include "ZelCore.h"

namespace zel {

// How a side is interpolated. Every other number counts as kResample_Cubic.
inline constexpr uint32_t kResample_Cubic = 0;
inline constexpr uint32_t kResample_Linear = 2;  // never leaves the range of the neighbouring samples; shrinks by areas

// Fills the destination with the whole source. Pixels have 1 to 4 interleaved channels of 8 or 16 bits; sizes are in
// pixels. Answers 96 for null planes, empty sizes and pixels of another kind, 3 when memory runs out.
ZelError ResamplePlane(uint32_t method, uint32_t channels, uint32_t bits, const void* source, tagZelSize sourceSize,
                       uint32_t sourceRowBytes, void* destination, tagZelSize destinationSize,
                       uint32_t destinationRowBytes);

// The same with a part of the source, which must lie inside it. Pixels around the part help to interpolate its edges.
// mode: 0 the caller reduces, 1 it enlarges; each side is treated by its own ratio either way.
ZelError ResamplePlaneRect(uint32_t mode, uint32_t channels, uint32_t bits, const void* source, tagZelSize sourceSize,
                           uint32_t sourceRowBytes, const tagZelRect& rect, void* destination,
                           tagZelSize destinationSize, uint32_t destinationRowBytes);

// The same from 8 to 16 bits, for one channel: averages keep their fractions.
ZelError WidenPlaneRect(const void* source, tagZelSize sourceSize, uint32_t sourceRowBytes, const tagZelRect& rect,
                        void* destination, tagZelSize destinationSize, uint32_t destinationRowBytes);

}  // namespace zel
