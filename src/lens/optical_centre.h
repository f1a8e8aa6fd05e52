// Where the axis of the lens meets the picture, when a shifted lens or a moving sensor put it beside the middle. All
// offsets count in pixels of the photo at the RAW size in use.
#pragma once

#include <optional>

#include "property/property_container.h"

// kZelPropertyLensCorrectionOffsets: the centre of each correction as the camera tells it, to the right and downwards.
struct ZelLensCorrectionOffsets {
  tagZelPoint vignetting, aberration, distortion, restoration;
};

namespace zel::prop {
inline constexpr auto LensCorrectionOffsets =
    RecordProperty<ZelLensCorrectionOffsets, kZelPropertyLensCorrectionOffsets>();
}

namespace zel {

// The size of a pixel in millimetres; 0 when the file does not tell.
double PixelPitchOf(ICZelPropertyContainer& settings);

// Nothing for files that do not tell them.
std::optional<ZelLensCorrectionOffsets> LensCorrectionOffsetsOf(ICZelPropertyContainer& settings);

// Of a tilt-shift lens, to the right and upwards. With the distortion table of a shot that the camera corrected, it is
// moved like a point of the picture.
tagZelFPoint GetOpticalCenterOffset(ICZelPropertyContainer& settings, const int32_t* table);

// The centre of one correction beside the middle of the captured picture, to the right and downwards: as the camera
// tells it, or as the lens was shifted.
using ZelLensCentre = tagZelPoint ZelLensCorrectionOffsets::*;
tagZelFPoint CentreOf(ICZelPropertyContainer& settings, ZelLensCentre correction);
// The same for pictures without distortion; always the middle where offsets are recorded and the first mode is on.
tagZelFPoint CentreWithoutDistortion(ICZelPropertyContainer& settings, ZelLensCentre correction);

}  // namespace zel
