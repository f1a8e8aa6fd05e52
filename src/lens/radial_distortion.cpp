#include "lens/radial_distortion.h"

#include <cmath>

using namespace zel;

bool zel::ReadLensCorrectionOffsets(ICZelPropertyContainer& settings, int32_t (&offsets)[8]) {
  uint32_t state = 0;
  return settings.GetPropertyState(kZelPropertyLensCorrectionOffsets, &state) == kZelError_None && state == 1 &&
         settings.GetPropertyData(kZelPropertyLensCorrectionOffsets, 0, sizeof offsets, offsets) == kZelError_None;
}

tagZelFPoint MapRadialDistortion(const tagZelFPoint& point, double amount, const int32_t* table) {
  if (!table) return point;
  const double scale = ForwardScale(table, LensSteps(std::hypot(point.x, point.y)), amount);
  return {scale * point.x, scale * point.y};
}

tagZelFPoint MapPointThroughDistortion(const tagZelPoint& point, double amount, double millimetresPerPixel,
                                       const int32_t* table) {
  const double u = millimetresPerPixel;
  const tagZelFPoint pixels{static_cast<double>(point.x), static_cast<double>(point.y)};
  if (amount == 0 || !table || !(u > 0)) return pixels;
  const tagZelFPoint moved = MapRadialDistortion({pixels.x * u, pixels.y * u}, amount / 100, table);
  return {moved.x / u, moved.y / u};
}

tagZelFPoint GetOpticalCenterOffset(ICZelPropertyContainer& settings, const int32_t* table) {
  using U32 = Property<uint32_t>;
  using F64 = Property<double>;
  if (settings.GetOr(U32{kZelPropertyIsTiltShiftLens}, 0) != 1) return {0, 0};
  const tagZelFPoint shift{settings.GetOr(F64{kZelPropertyOpticalCenterOffsetX}, 0),
                           settings.GetOr(F64{kZelPropertyOpticalCenterOffsetY}, 0)};
  constexpr F64 kX{kZelPropertyCachedOpticalCenterX}, kY{kZelPropertyCachedOpticalCenterY};
  const auto isKnown = [&](F64 property) {
    uint32_t state = 0;
    return settings.GetPropertyState(property.id, &state) == kZelError_None && state == 1 &&
           settings.HasValue(property.id);
  };
  if (!isKnown(kX) || !isKnown(kY)) {
    if (!table) return shift;
    const double pitch = PitchInMillimetres(settings.GetOr(U32{kZelPropertyRecordedPixelPitch}, 0));
    if (!(pitch > 0)) return shift;
    const double amount = settings.GetOr(F64{kZelPropertyDistortionCorrection}, 1.0) / 100;
    const tagZelFPoint moved = MapRadialDistortion({shift.x * pitch, shift.y * pitch}, amount, table);
    (void)settings.SetPropertyState(kX.id, 1);
    (void)settings.SetPropertyState(kY.id, 1);
    (void)settings.Set(kX, moved.x / pitch);
    (void)settings.Set(kY, moved.y / pitch);
  }
  if (settings.GetOr(U32{kZelPropertyAsShotDistortionOn}, 0) != 1) return shift;
  return {settings.GetOr(kX, shift.x), settings.GetOr(kY, shift.y)};
}
