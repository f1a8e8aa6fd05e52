#include "lens/radial_distortion.h"

#include <cmath>

using namespace zel;

bool zel::ReadLensCorrectionOffsets(ICZelPropertyContainer& settings, int32_t (&offsets)[8]) {
  return settings.IsOn(kZelPropertyLensCorrectionOffsets) &&
         settings.GetPropertyData(kZelPropertyLensCorrectionOffsets, 0, sizeof offsets, offsets) == kZelError_None;
}

tagZelFPoint zel::MapRadialDistortion(const tagZelFPoint& point, double amount, const int32_t* table) {
  if (!table) return point;
  const double scale = ForwardScale(table, LensSteps(std::hypot(point.x, point.y)), amount);
  return {scale * point.x, scale * point.y};
}

tagZelFPoint zel::MapPointThroughDistortion(const tagZelPoint& point, double amount, double millimetresPerPixel,
                                            const int32_t* table) {
  const double u = millimetresPerPixel;
  const tagZelFPoint pixels{static_cast<double>(point.x), static_cast<double>(point.y)};
  if (amount == 0 || !table || !(u > 0)) return pixels;
  const tagZelFPoint moved = MapRadialDistortion({pixels.x * u, pixels.y * u}, amount / 100, table);
  return {moved.x / u, moved.y / u};
}

tagZelFPoint zel::GetOpticalCenterOffset(ICZelPropertyContainer& settings, const int32_t* table) {
  if (settings.GetOr(prop::IsTiltShiftLens, 0) != 1) return {0, 0};
  const tagZelFPoint shift{settings.GetOr(prop::OpticalCenterOffsetX, 0),
                           settings.GetOr(prop::OpticalCenterOffsetY, 0)};
  const auto isKnown = [&](Property<double> property) {
    return settings.IsOn(property.id) && settings.HasValue(property.id);
  };
  if (!isKnown(prop::CachedOpticalCenterX) || !isKnown(prop::CachedOpticalCenterY)) {
    if (!table) return shift;
    const double pitch = PitchInMillimetres(settings.GetOr(prop::RecordedPixelPitch, 0));
    if (!(pitch > 0)) return shift;
    const double amount = settings.GetOr(prop::DistortionCorrection, 1.0) / 100;
    const tagZelFPoint moved = MapRadialDistortion({shift.x * pitch, shift.y * pitch}, amount, table);
    settings.SetStateIfHeld(prop::CachedOpticalCenterX, 1);
    settings.SetStateIfHeld(prop::CachedOpticalCenterY, 1);
    settings.SetIfHeld(prop::CachedOpticalCenterX, moved.x / pitch);
    settings.SetIfHeld(prop::CachedOpticalCenterY, moved.y / pitch);
  }
  if (settings.GetOr(prop::AsShotDistortionOn, 0) != 1) return shift;
  return {settings.GetOr(prop::CachedOpticalCenterX, shift.x), settings.GetOr(prop::CachedOpticalCenterY, shift.y)};
}
