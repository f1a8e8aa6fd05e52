/*
 * Finds the optical centre that a lens correction works around, in pixels from the middle of the
 * picture. Recorded offsets for the single corrections come first; without them the shift of a
 * tilt-shift lens counts, and other lenses stay in the middle.
 */
#include "lens/optical_centre.h"

#include <algorithm>
#include <cmath>

#include "lens/radial_distortion.h"

namespace zel {
namespace {

// Damaged records tell any number.
double Limited(double pixels) {
  constexpr double kFarOutside = 1 << 22;
  // NaN needs its own test because std::clamp would pass it through.
  return std::isnan(pixels) ? 0 : std::clamp(pixels, -kFarOutside, kFarOutside);
}

}  // namespace

double PixelPitchOf(ICZelPropertyContainer& settings) {
  const uint32_t nanometres = settings.GetOr(prop::PixelPitch, 0);
  return PitchInMillimetres(nanometres != 0 ? nanometres : settings.GetOr(prop::RecordedPixelPitch, 0));
}

std::optional<ZelLensCorrectionOffsets> LensCorrectionOffsetsOf(ICZelPropertyContainer& settings) {
  return settings.IsOn(prop::LensCorrectionOffsets) ? settings.TryGet(prop::LensCorrectionOffsets) : std::nullopt;
}

tagZelFPoint GetOpticalCenterOffset(ICZelPropertyContainer& settings, const int32_t* table) {
  if (settings.GetOr(prop::IsTiltShiftLens, 0) != 1) return {0, 0};
  const tagZelFPoint shift{Limited(settings.GetOr(prop::OpticalCenterOffsetX, 0)),
                           Limited(settings.GetOr(prop::OpticalCenterOffsetY, 0))};
  // The shift goes through the distortion only if the camera had already corrected it in the shot.
  if (settings.GetOr(prop::AsShotDistortionOn, 0) != 1) return shift;
  return MapPointThroughDistortion(shift, settings.GetOr(prop::DistortionCorrection, 0), PixelPitchOf(settings), table);
}

tagZelFPoint CentreOf(ICZelPropertyContainer& settings, ZelLensCentre correction) {
  if (const auto offsets = LensCorrectionOffsetsOf(settings))
    return {Limited((*offsets.*correction).x), Limited((*offsets.*correction).y)};
  const tagZelFPoint shift = GetOpticalCenterOffset(settings, nullptr);
  // The vertical shift changes its sign here, while recorded offsets are used as they stand.
  return {shift.x, -shift.y};
}

tagZelFPoint CentreWithoutDistortion(ICZelPropertyContainer& settings, ZelLensCentre correction) {
  // Distortion mode 1 together with recorded offsets puts the centre in the middle, whatever those
  // offsets say.
  const bool inMiddle = settings.IsOn(prop::LensCorrectionOffsets) && settings.GetOr(prop::DistortionMode, 0) == 1;
  return inMiddle ? tagZelFPoint{} : CentreOf(settings, correction);
}

}  // namespace zel
