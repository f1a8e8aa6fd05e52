// How large a distortion-corrected picture can be without empty borders.
#pragma once

#include <cstdint>

#include "lens/distortion_mapping.h"

struct ZelCropScale {
  double width, height;
  double scale;    // by which a picture that is too large was made smaller
  bool fitsFrame;  // for lenses with a choice of distortion modes: the size is cut to a fixed frame
};

namespace zel {

// For cameras that record the size: also notes in the settings by how much that exceeds the size found here.
ZelCropScale ComputeDistortionCropScale(const ZelLensMapping& lens, const tagZelFPoint& captured,
                                        ICZelPropertyContainer& settings);

// The first of three neighbouring radii that the inverse part no longer tells apart; 0 when there are none.
int32_t FindInverseTablePlateau(uint32_t width, uint32_t height, const int32_t* inverse);

// The y coordinate of the undistorted point for a distorted one, both in pixels from the centre, negated; with a
// negative amount mirrored at the distorted one. `entries` of the inverse part count.
int32_t ZelCalcDistortionShift(const int32_t* inverse, double x, double y, double millimetresPerPixel, int32_t entries,
                               double amount);

}  // namespace zel
