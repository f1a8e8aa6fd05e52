// The tone tables of RAW develops: one lookup that joins the user's curve, an exposure change around a pivot, the end
// points of input and output, and the shaping of shadows and highlights.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "camera/model_parameters.h"
#include "colour/curves/curve_records.h"

// The camera's base curve and gain for pictures in HDR process mode.
void ZelFillBaseToneCurve(uint32_t* table, int32_t n, uint32_t modelId);
void ZelFillBaseToneGain(uint32_t* table, int32_t n, uint32_t modelId);

struct ZelToneRequest {
  ZelToneHeader header;
  ZelCurvePoints points;
  uint32_t low = 0, mid = 300, high = 4095;  // of the input, on 12 bits
  int32_t pivot = 1200;                      // around which the exposure changes, on 14 bits
  double highlight = 0, shadow = 0;
  bool oneWay = false;  // only a highlight above and a shadow below 0 count

  // The rest is for ZelBuildToneTable alone.
  uint32_t outputMax = 32767;  // of positions; 511 divides positions and values by 64
  uint32_t lookupMax = 65535;  // or 1023
  // Without a style, positions are on 15 bits and values are cut at the output's high end. With one they are on 16
  // bits, and shadows and highlights are shaped by its tables.
  struct Style {
    uint32_t id;
    bool extendedRange;
    uint32_t modelIndex;
  };
  std::optional<Style> style = {};
};

namespace zel {

// `inverse` (may be null) receives, for each entry, where it came from.
void ZelBuildToneTable(const ZelToneRequest& request, std::span<uint32_t> table, uint32_t* inverse = nullptr);
// The same for 12-bit input and 15-bit output, whose range is given relative to the curve's last point.
void ZelBuildToneTable12To14(const ZelToneRequest& request, std::span<uint32_t> table, uint32_t outputLow,
                             uint32_t outputHigh);

void ReshapeShadowHighlightByTables(uint32_t* table, double highlight, double shadow, int32_t length,
                                    int32_t lookupSize, uint32_t styleId, uint32_t styleFlag, uint32_t level);

}  // namespace zel
