// The tone tables of RAW develops: one lookup that joins the user's curve, an exposure change around a pivot, the end
// points of input and output, and the shaping of shadows and highlights.
#pragma once

#include <cstdint>

#include "colour/curves/curve_records.h"

// The first values of process property 0x2E0F09. Neutral: {0, 100, 1, 1, 2, 0}.
struct ZelToneHeader {
  double word0;
  double kneeLimit;
  double strength;          // of the compression of highlights
  double easeFrom, easeTo;  // between these ratios of compression the strength eases to 1
  double exposure;          // EV
};
static_assert(sizeof(ZelToneHeader) == 48);

// The camera's base curve and gain for pictures in HDR process mode.
void ZelFillBaseToneCurve(uint32_t* table, int32_t n, uint32_t modelId);
void ZelFillBaseToneGain(uint32_t* table, int32_t n, uint32_t modelId);

// `mid`, `high` and `low` are the input points on 12 bits, `outputMax` is 511 or 32767 (positions; 511 divides
// positions and values by 64), `lookupMax` 1023 or 65535. `inverse` (may be null) receives, for each entry, where it
// came from. Clip flag 1 counts only a highlight above and a shadow below 0. Top flag 0: positions on 15 bits and
// values cut at the output's high end; 1: positions on 16 bits and shaping by the tables of the style.
void ZelBuildToneTable(const ZelToneHeader& header, uint32_t* table, int32_t n, const ZelCurvePoints& points,
                       uint32_t mid, uint32_t high, uint32_t low, uint32_t outputMax, uint32_t lookupMax,
                       double highlight, double shadow, int32_t pivot, uint32_t* inverse, uint32_t clipFlag,
                       uint32_t topFlag, uint32_t styleId, uint32_t styleFlag, uint32_t level);

// The same for 12-bit input and 15-bit output, whose range is given relative to the curve's last point.
void ZelBuildToneTable12To14(const ZelToneHeader& header, uint32_t* table, int32_t n, const ZelCurvePoints& points,
                             uint32_t mid, uint32_t high, uint32_t low, uint32_t outputLow, uint32_t outputHigh,
                             double highlight, double shadow, int32_t pivot, uint32_t clipFlag);

void ReshapeShadowHighlightByTables(uint32_t* table, double highlight, double shadow, int32_t length,
                                    int32_t lookupSize, uint32_t styleId, uint32_t styleFlag, uint32_t level);
