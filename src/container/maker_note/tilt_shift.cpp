/*
 * Works out where the optical centre of a shifted or tilted lens lies, first in millimetres on the
 * sensor and then in pixels of the RAW data in use. The container carries everything between the
 * functions: StorePixelPitch puts the pitch there, and ZelCalcTiltShiftGeometry reads it, or
 * derives it if it is absent. ZelRescaleLensOffsets separately brings recorded correction offsets
 * to the current size.
 */
#include "container/maker_note/tilt_shift.h"

#include <cmath>
#include <numbers>
#include <span>

#include "base/numbers.h"
#include "container/store.h"
#include "lens/debug_config.h"
#include "lens/lens_records.h"
#include "lens/optical_centre.h"

namespace zel {
namespace {

double Radians(double degrees) { return degrees / 180 * std::numbers::pi; }

uint32_t WidthOf(CZelPropertyContainer& data) { return data.GetOr(prop::FullImageArea, {}).validWidth; }

// The width of the picture to which recorded sizes belong; 0 was never recorded.
uint32_t ReferenceWidth(CZelPropertyContainer& data, uint32_t width) {
  const uint32_t reference = data.GetOr(prop::PixelPitchReferenceWidth, 0);
  return reference != 0 ? reference : width;
}

// The pixels of RAW data that the camera reduced are larger than those of its sensor.
uint32_t PitchOfStoredPixels(CZelPropertyContainer& data) {
  const uint32_t pitch = data.GetOr(prop::RecordedPixelPitch, 0), width = WidthOf(data);
  if (width == 0 || data.GetOr(prop::IsSmallRaw, 0) == 0) return pitch;
  // Half the width means pixels twice as large: reference 6000, width 3000 and pitch 4000 give
  // 8000. The product is formed in 64 bits because it can exceed 32.
  return static_cast<uint32_t>(uint64_t{ReferenceWidth(data, width)} * pitch / width);
}

void ApplyOverrides(CZelPropertyContainer& data, const ZelLensDebugSettings& settings) {
  const auto apply = [&data](Property<double> property, double value) {
    // A 0 means no override, so a recorded angle or shift cannot be set to 0 this way.
    if (value != 0) Store(data, property, value);
  };
  apply(prop::LensShift, settings.tsLensShift);
  apply(prop::LensTilt, settings.tsLensTilt);
  apply(prop::LensRotation, settings.tsLensAllRevo);
  apply(prop::LensTiltRotation, settings.tsLensTsRevo);
  if (settings.tsLensEnable) Store(data, prop::IsTiltShiftLens, 1);
}

}  // namespace

double TiltShiftAberrationAmount(double radius, uint32_t lensId) {
  // From 12 mm on, for each further one.
  constexpr double kFirst = 12, kCurve94[] = {100, 75, 16, 8}, kCurve95[] = {100, 90, 70, 20, 12};
  const std::span<const double> curve = lensId == 94   ? std::span<const double>(kCurve94)
                                        : lensId == 95 ? std::span<const double>(kCurve95)
                                                       : std::span<const double>();
  // Written as a negation so that a radius that is not a number also ends here with the full
  // amount.
  if (curve.empty() || !(radius > kFirst)) return 100;
  const auto last = static_cast<double>(curve.size() - 1);
  // Must precede the interpolation, which reads the point after k. Lens 94 stays at 8 from 15 mm
  // on, lens 95 at 12 from 16 mm on.
  if (radius - kFirst >= last) return curve.back();
  const auto k = static_cast<size_t>(radius - kFirst);
  // For lens 94 at 13.5 mm, k is 1 and the result is 0.5 * (16 - 75) + 75 = 45.5.
  return (radius - kFirst - static_cast<double>(k)) * (curve[k + 1] - curve[k]) + curve[k];
}

void StorePixelPitch(CZelPropertyContainer& data) {
  if (data.HasValue(prop::RecordedPixelPitch)) Store(data, prop::PixelPitch, PitchOfStoredPixels(data));
}

void ZelCalcTiltShiftGeometry(CZelPropertyContainer& data) {
  // Comes first because the overrides go into the same properties that are read below.
  if (const auto settings = ActiveLensDebugSettings()) ApplyOverrides(data, *settings);
  double x = 0, y = 0;
  if (data.GetOr(prop::IsTiltShiftLens, 0) == 1) {
    const uint32_t pitch = data.GetOr(prop::PixelPitch, PitchOfStoredPixels(data));  // follows the RAW size
    const double shift = data.GetOr(prop::LensShift, 0), tilt = data.GetOr(prop::LensTilt, 0);
    const double rotation = data.GetOr(prop::LensRotation, 0);
    // The quarter turn sets the effect of the tilt at right angles to its axis. With both
    // rotations 0, tilt moves the centre along x and shift moves it along y.
    const double across = Radians(data.GetOr(prop::LensTiltRotation, 0) + rotation + 90);
    const double moved = std::tan(Radians(tilt)) * data.GetOr(prop::LensTiltDistance, 0);
    const double centerX = std::sin(across) * moved + std::sin(Radians(rotation)) * shift;
    const double centerY = std::cos(across) * moved + std::cos(Radians(rotation)) * shift;

    const double amount = TiltShiftAberrationAmount(std::hypot(centerX, centerY), data.GetOr(prop::LensID, 0));
    ZelLensParam param = {};
    // Read first so that the other corrections survive when the whole record is stored again.
    data.ReadIfPresent(prop::AsShotLensCorrections, &param);
    param.chromaticAberrationValue = ToInt(amount);
    Store(data, prop::AsShotLensCorrections, param);
    if (pitch != 0) {
      constexpr double kNanometres = 1000.0 * 1000.0;  // in a millimetre
      // The sign turns round and millimetres become pixels: 5 mm at a pitch of 5000 nm give -1000.
      x = -centerX * kNanometres / pitch;
      y = -centerY * kNanometres / pitch;
    }
  }
  // Stored for other lenses too, as 0, so that no earlier offset remains.
  Store(data, prop::OpticalCenterOffsetX, x);
  Store(data, prop::OpticalCenterOffsetY, y);
}

void ZelRescaleLensOffsets(CZelPropertyContainer& data, double factor) {
  auto offsets = LensCorrectionOffsetsOf(data);
  const uint32_t width = WidthOf(data);
  if (!offsets || data.GetOr(prop::RawSizeIndex, 0) == 0 || width == 0) return;
  // With width 3000, reference 6000 and factor 0.5 the scale is 0.25, so an offset of 100 becomes
  // 25.
  const double scale = static_cast<double>(width) / ReferenceWidth(data, width) * factor;
  for (tagZelPoint* point : {&offsets->vignetting, &offsets->aberration, &offsets->distortion, &offsets->restoration})
    *point = {ToInt(point->x * scale), ToInt(point->y * scale)};
  Store(data, prop::LensCorrectionOffsets, *offsets);
}

}  // namespace zel
