// Tone curves and hue axes: helpers for the user's curves (ZelToneCurveSet) and the curve blocks of the process data
// from which tables are built (curve_tables.h).
#pragma once

#include <cstddef>
#include <cstdint>
#include <type_traits>

#include "ZelCore.h"

constexpr uint32_t kZelToneCurveMaxPoints = std::extent_v<decltype(ZelToneCurve::points)>;

struct ZelHueAxisRecord {
  double lower;  // degrees; the first axis wraps through 0
  double word8;
  double upper;
  uint32_t propertyId;
  uint32_t word28;
};
static_assert(sizeof(ZelHueAxisRecord) == 32 && offsetof(ZelHueAxisRecord, propertyId) == 24);

struct ZelCurvePoints {
  static constexpr uint32_t kMaxPoints = 64;

  uint16_t storedCount;  // points whose units are converted before use
  uint16_t word2;
  uint16_t count;  // points that make the curve
  uint16_t x[kMaxPoints], y[kMaxPoints];
  uint16_t inputHigh, inputLow;
  uint16_t outputHigh, outputLow;
  uint16_t word270, word272;
};
static_assert(sizeof(ZelCurvePoints) == 274 && offsetof(ZelCurvePoints, y) == 134 &&
              offsetof(ZelCurvePoints, inputHigh) == 262 && offsetof(ZelCurvePoints, outputLow) == 268);

// One curve setting of the process data.
struct ZelCurveBlock {
  uint32_t interpolation;  // point tables only: 0 spline, else straight lines
  uint32_t rangeSource;    // 0: the fractions below give the range and shadow and highlight count
  double inputLow, inputHigh, outputLow, outputHigh;  // fractions of the scale
  double shadow;                                      // counts at or below 0
  double highlight;                                   // counts at or above 0
  double pivot;  // a fraction as well; the curve tables do not read it, nor what follows the points
  ZelCurvePoints points;
  uint16_t lookset;                          // in HDR mode
  uint32_t linearTone, hdrMode, gamutTable;  // the highest bit of the last: limited mode
};
static_assert(sizeof(ZelCurveBlock) == 352 && offsetof(ZelCurveBlock, points) == 64);

namespace zel {

// The identity on 0..255.
void InitToneCurve(ZelToneCurve* curve);
void InitToneCurveSet(ZelToneCurveSet* set);
// The curve is the identity, or there is none.
bool ZelIsToneCurveDefault(const ZelToneCurve& curve);
bool ZelIsToneCurveSetDefault(const ZelToneCurveSet& set);

// Copies the points of `source` into `target`, mapped to new ranges; ends that lie inside the old ones stay inside.
// The point count of `target` is left as it is.
void RescaleToneCurvePoints(const ZelToneCurve* source, ZelToneCurve* target, double newOutputMax, double newOutputMin,
                            double newInputMax, double newInputMin);

constexpr int kHueAxisCount = 8;
void InitEightAxisHueTable(ZelHueAxisRecord table[kHueAxisCount]);

}  // namespace zel
