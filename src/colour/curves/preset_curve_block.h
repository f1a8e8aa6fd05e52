// The tone and colour curves that a camera records for the Lookset of a shot (kZelPropertyAsShotLooksetCurves).
// container/ fills the record, the tables of a Lookset are made from it.
#pragma once

#include <cstddef>
#include <cstdint>

struct ZelPresetCurve {
  uint16_t x[20], y[20];  // as many points as the block says
};

struct ZelPresetCurveBlock {
  uint32_t pointCount;     // of every curve
  uint32_t matrix[3][20];  // signed coefficients, 16.16
  ZelPresetCurve curves[3];
  ZelPresetCurve asShotCurves[3];  // for the Lookset as shot and for Lookset 135
  uint16_t referenceX[10], referenceY[10];
  uint32_t hasFineCurve;    // no camera records one: a run puts it in
  uint32_t fineCurve[256];  // for each level of 8 bits, the light behind it
  uint16_t tail[44];        // [41], [42]: levels between which the strength fades
};
static_assert(sizeof(ZelPresetCurveBlock) == 1880 && offsetof(ZelPresetCurveBlock, curves) == 244 &&
              offsetof(ZelPresetCurveBlock, asShotCurves) == 484 && offsetof(ZelPresetCurveBlock, referenceX) == 724 &&
              offsetof(ZelPresetCurveBlock, tail) == 1792);
