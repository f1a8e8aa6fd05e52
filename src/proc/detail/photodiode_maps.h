// Some sensors have two photodiodes at each place, which look through the left and the right half of the lens. What is
// in focus lies at the same place in both pictures, everything else is shifted along the rows. These kernels find out
// by how much.
#pragma once

#include "base/plane.h"
#include "proc/raw/raw_values.h"

namespace zel {

// The ends of a shift map, -127 and 127, stand for so many pixels of the sensor.
inline constexpr double kLargestPhotodiodeShift = 6;

// All mosaics start with green and red, and have one size.
// The half of the light that `both` holds beside `half`; like these it stands on the black level.
void TakeOtherHalf(Plane<const uint16_t> both, Plane<const uint16_t> half, const CellValues& black,
                   Plane<uint16_t> other);

struct PhotodiodePictures {
  Plane<const uint16_t> both, first, second;
  int32_t full;  // from this value of `both` on, its halves do not add up to it
};
// `shift`: how far to the right the first picture lies from the second. `certainty`: 0 to 255, and 0 where there is
// nothing to compare or the sensor was full.
void MeasurePhotodiodeShifts(const PhotodiodePictures& pictures, Plane<int8_t> shift, Plane<uint8_t> certainty);

}  // namespace zel
