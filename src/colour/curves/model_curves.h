// kZelPropertyModelCurves and kZelPropertyModelLevelPoints, as the module of a camera model delivers them.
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

// What the level record as shot is made from. Its points lie where ZelModelCurves has those of `tone`.
#pragma pack(push, 2)
struct ZelModelLevelPoints {
  ZelCurvePoints unread1[2];
  ZelCurvePoints curve;
  uint16_t unread2;
  int32_t pointCount;  // counts in the place of the curve's own
  uint8_t unread3[264];
  uint32_t middleLevel;
  uint8_t unread4[822];
};
#pragma pack(pop)
static_assert(sizeof(ZelModelLevelPoints) == 1918 && offsetof(ZelModelLevelPoints, curve) == 548 &&
              offsetof(ZelModelLevelPoints, pointCount) == 824 && offsetof(ZelModelLevelPoints, middleLevel) == 1092);
