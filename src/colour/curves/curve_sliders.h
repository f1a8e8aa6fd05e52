// Brightness and contrast as two sliders (-100 to 100) over a tone curve: what a curve stands for, and a curve moved so
// that it stands for a value. Also the slider for a focal length within the range of a lens.
#pragma once

#include "colour/curves/curve_records.h"

int32_t ZelCalcBrightnessFromLevels(const ZelToneCurve& curve);
int32_t ZelCalcContrastFromLevels(const ZelToneCurve& curve);

// Both move the whole curve; its points stay at least 4 apart. True when they had to be moved apart for that: the curve
// then stands for other values than before, which the caller stores.
bool ZelApplyBrightnessToToneCurve(double value, ZelToneCurve& curve);
// `brightness` is the value of the other slider, which a steep or a plain curve does not tell by itself.
bool ZelApplyContrastToToneCurve(double value, double brightness, ZelToneCurve& curve);

// Widens the limits of curves that reach beyond them, which would be cut off: sliders narrow the limits, and hosts that
// draw a curve anew move only its points.
void ZelWidenLimitsToPoints(ZelToneCurveSet& curves);

struct ZelCurveSliders {
  double brightness = 0, contrast = 0;
  bool operator==(const ZelCurveSliders&) const = default;
};

// A curve that sliders move. Each move rounds its points, so all start from the curve as the host drew it: sliders that
// are back where they were leave it unchanged.
class ZelCurveOnSliders {
 public:
  // Moves a curve whose sliders stand at `shown`, and answers where they stand then. A curve that does not show that
  // position yet is taken along.
  ZelCurveSliders Move(ZelCurveSliders shown, double ZelCurveSliders::*slider, double value, ZelToneCurve& curve);
  // The sliders that a curve stands for: `shown` where that explains its ends, as these tell it only to a step or so.
  static ZelCurveSliders Of(ZelCurveSliders shown, const ZelToneCurve& curve);

 private:
  struct Placed {
    ZelToneCurve curve{};
    ZelCurveSliders at;
  };
  void Begin(ZelCurveSliders shown, const ZelToneCurve& curve);
  static bool Put(ZelCurveSliders sliders, const Placed& start, ZelToneCurve& curve);

  Placed drawn_, base_;  // as the host has drawn it, and with plain ends where the sliders alone have moved them
  ZelToneCurve moved_{};
  ZelCurveSliders wanted_;
};

// The range reaches 2 to both sides of `centre`, within the limits. Fractions lie between 0 and 1.
double ZelFractionToRangeValue(int32_t min, int32_t max, double centre, double fraction);
double ZelRangeValueToFraction(int32_t min, int32_t max, double centre, double value);
