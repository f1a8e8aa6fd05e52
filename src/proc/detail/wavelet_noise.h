// Reduces vertical stripes: a wavelet transform of three levels sets them apart from the picture, where small ones are
// shrunk. Planes are changed in place.
#pragma once

#include <cstdint>

#include "ZelCore.h"
#include "base/plane.h"

namespace zel {

// Each colour of a mosaic by itself, measured against the noise of every column near the sensor's upper edge.
ZelError WaveletNoiseReduceRaw(Plane<uint16_t> mosaic);
// One plane with a fixed threshold; places with structure keep their stripes.
ZelError WaveletNoiseReduce(Plane<uint16_t> plane);

}  // namespace zel
