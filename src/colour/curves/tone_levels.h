// Turns recipe values and facts about the camera model into the tables and records of the tone stages. Pure functions.
#pragma once

#include <cstdint>

#include "camera/model_parameters.h"
#include "colour/curves/curve_records.h"
#include "property/preset_records.h"

namespace zel {

// a up to entry k1, a ramp up to k2, b from there on.
void FillRampTable(uint16_t* table, int32_t n, uint32_t a, int32_t k1, int32_t b, int32_t k2);

// Gains in 1/128 over n entries: lifted shadows for the highest sensitivities of some models, else flat.
void BuildHighIsoCurve(uint16_t* table, int32_t n, int32_t enable, uint32_t iso, uint16_t modelIndex, int32_t disable);

// Stretches three curves of 1024 entries to a white level below 4095, bending back to the end above their knees.
// Outputs 1, 3 and 4 belong to the curves; output 2 is all 0, for completeness; the engine does without.
struct ZelChannelCurve {
  const uint16_t* curve;
  uint16_t threshold;
  int32_t knee;
};
void ResampleChannelCurves(uint16_t* output1, uint16_t* output2, uint16_t* output3, uint16_t* output4,
                           const ZelChannelCurve& first, const ZelChannelCurve& second, const ZelChannelCurve& third,
                           int32_t whiteLevel);

struct ZelToneCurvePoints {
  uint32_t bitDepth;
  uint32_t levels[4];
  uint32_t pointCount;  // at most 10 count
  ZelToneCurvePoint points[10];
};

// The curve block of the process data for a curve; false without points or bit depth.
bool BuildToneCurveRecord(uint32_t identifier, ZelToneCurvePoints* input, ZelCurveBlock* output);

void InitNormalizedGainRecord(const ZelPresetLevels& levels, const ZelCurvePoints& curve, double shadow,
                              double highlight, uint32_t linearTone, uint32_t hdrMode, uint32_t gamutTable,
                              ZelCurveBlock* output);

// Brightness-like levels in percent; only recent compact models change them.
void CompressLevelAboveBase(uint32_t modelId, double value, uint32_t base, double* out, uint16_t force);

// Scales *value by f and answers the gain in 1/1024 that makes up for it. The value and mode 1 are for completeness;
// the engine does without.
int32_t ComputeCompensatedGain1024(uint32_t* value, double f, int32_t level, int32_t mode, int32_t flag);

void BuildClampedRampTable256(uint16_t table[256], const ZelRampRecord& record);

}  // namespace zel
