// kZelPropertyModelCurves, as the module of a camera model delivers it.
#pragma once

#include "colour/curves/curve_records.h"

struct ZelModelCurves {
  ZelCurvePoints depth, chroma, tone;
  ZelCurvePoints redTone, blueTone;  // with the tone tables of the camera
  ZelCurvePoints hdrTone;
  ZelCurvePoints hdrLevels;  // what a host is shown as the curve of HDR developing
};
static_assert(sizeof(ZelModelCurves) == 1918 && offsetof(ZelModelCurves, tone) == 548 &&
              offsetof(ZelModelCurves, hdrTone) == 1370);
