// How a camera model sharpens its RAW data (kZelPropertyModelSharpening). Camera-model plug-ins write the block for the
// settings of a run; proc/detail/sharpening reads it.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

// Weights of the samples from three before to three behind a pixel.
using ZelSharpTaps = std::array<int32_t, 7>;
// One value for every 16 levels.
using ZelSharpTable = std::array<uint32_t, 1024>;

// Three straight pieces. Breaks and starts count in 128, slopes in eighths, that of the last piece in 1/4096; a fine
// piece is steeper by half a unit.
struct ZelSharpGainCurve {
  int16_t unused;
  int16_t slope1, break1;
  int16_t slope2, start2, break2;
  int16_t slope3, start3;
  int16_t fine1, fine2, fine3;
};

struct ZelSharpThresholdCurve {
  struct Point {
    int16_t value, unused;
  };
  Point points[4];  // at the entries 0, 64, 256 and 512
  int16_t scale;    // 64 is neutral
};

// Detail is looked for in four branches: H across rows that were smoothed along them, V the other way round, X in both
// directions at once, and RAPC, a band-pass of wider reach. H and V each mix a narrow high-pass and a wider band-pass.
struct ZelSharpeningBlock {
  double thresholdScale;
  double hHighWeight, hBandWeight, vHighWeight, vBandWeight;  // in 1/32
  double hWeight, vWeight, xWeight;
  double positiveGain, negativeGain;
  ZelSharpTaps horizontalLowPass, hHighPass, hBandPass;
  ZelSharpTaps horizontalHighPass, xHighPass;
  ZelSharpTaps verticalLowPass, vHighPass, vBandPass;
  ZelSharpTable vThreshold, hThreshold, xThreshold;
  ZelSharpTable amount;  // of the correction, by that of the detail
  // By the level around a pixel, 128 neutral. Ordinary pictures use the first 1024; HDR ones all, 16 times as large.
  std::array<uint32_t, 16384> positiveLevelGain, negativeLevelGain;
  int32_t upperLimit, lowerLimit;
  int32_t positivePercent, negativePercent;
  uint32_t gainMapMode;  // ZelSharpGainMapMode
  uint32_t reserved1;

  double rapcWeight;
  uint32_t rapcSwitch;  // 1: on
  uint32_t rapcBlend;   // eighths of the second of the two wide low-passes
  ZelSharpTaps rapcHorizontal, rapcVertical[3], rapcWide[2];
  ZelSharpTable rapcThreshold;
  uint8_t reserved2[16388];

  // Not 0: curves take the place of the tables of thresholds and amounts.
  uint32_t bandPassSwitch;
  ZelSharpGainCurve rapcCurve, vHighCurve, vBandCurve, hHighCurve, hBandCurve;
  ZelSharpThresholdCurve thresholdCurve;
  std::array<int32_t, 5> meanWeights;
  uint32_t reserved3;

  double highlightStops;  // of extended range, over which both limits move to
  int32_t limitTarget;
  uint8_t reserved4[2220];
};
static_assert(sizeof(ZelSharpeningBlock) == 170840 && offsetof(ZelSharpeningBlock, vThreshold) == 304 &&
              offsetof(ZelSharpeningBlock, upperLimit) == 147760 &&
              offsetof(ZelSharpeningBlock, rapcWeight) == 147784 &&
              offsetof(ZelSharpeningBlock, rapcThreshold) == 147968 &&
              offsetof(ZelSharpeningBlock, bandPassSwitch) == 168452 &&
              offsetof(ZelSharpeningBlock, meanWeights) == 168584 &&
              offsetof(ZelSharpeningBlock, limitTarget) == 168616);

// Where the gains for shadows and highlights count.
enum ZelSharpGainMapMode : uint32_t {
  kZelSharpGainMap_Levels = 1,            // before the tone table, and so everywhere
  kZelSharpGainMap_Mean = 2,              // in the level around a pixel
  kZelSharpGainMap_MeanAndThreshold = 3,  // and in its own
};
