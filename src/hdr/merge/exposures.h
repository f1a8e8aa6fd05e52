// How much light each shot of a bracket let in, from what the camera recorded.
#pragma once

#include <span>

#include "core/object.h"

namespace zel::hdr {

inline constexpr size_t kMostFrames = 3;

// In stops; more light is a higher number. 1 for a photo that does not tell time, F-number and ISO speed.
double ComputeHdrExposureValue(CZelObject& photo);

struct ExposureRange {
  double darkest, middle, brightest;  // without a shot between the two others, the middle is the brightest
};
ExposureRange FindHdrExposureRange(std::span<const double> values);

// What the codes of a shot are divided by. Very dark and very bright brackets are shifted as a whole.
double ComputeHdrExposureFactor(double value, const ExposureRange& range);

}  // namespace zel::hdr
