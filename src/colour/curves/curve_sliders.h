// Brightness and contrast as two sliders (-100 to 100) over a tone curve: what a curve stands for, and a curve moved so
// that it stands for a value. Also the slider for a focal length within the range of a lens.
#pragma once

#include "colour/curves/curve_records.h"

int32_t ZelCalcBrightnessFromLevels(const ZelToneCurve& curve);
int32_t ZelCalcContrastFromLevels(const ZelToneCurve& curve);

// Both move the whole curve; its points stay at least 4 apart. True when they had to be moved apart for that: the curve
// then stands for other values than before, which the caller stores.
bool ZelApplyBrightnessToToneCurve(double value, ZelToneCurve& curve);
bool ZelApplyContrastToToneCurve(double value, ZelToneCurve& curve);

// The range reaches 2 to both sides of `centre`, within the limits. Fractions lie between 0 and 1.
double ZelFractionToRangeValue(int32_t min, int32_t max, double centre, double fraction);
double ZelRangeValueToFraction(int32_t min, int32_t max, double centre, double value);
