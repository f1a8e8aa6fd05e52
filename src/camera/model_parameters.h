// The blocks of numbers with which a camera model develops its RAW data: kZelPropertyModelParameters and
// kZelPropertyModelToneParameters. Its module writes them; the engine reads what has a name here.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

struct ZelRampRecord {
  uint16_t p0, start, floor, height, slope, shift;
};

struct ZelModelParameters {
  struct Cross {
    int16_t negativeV, negativeU, u, v;
  };

  int16_t redFromRed, redFromBlue, blueFromRed, blueFromBlue;
  int16_t baseRed, baseGreen1, baseBlue, baseGreen2;
  Cross cross;
  int16_t blueGainPositive, blueGainNegative, redGainPositive, redGainNegative;
  Cross newestCross;  // counts instead for the newest cameras
  ZelRampRecord suppressionU, suppressionV;
  std::array<int16_t, 3> minimumWeights;
  std::array<int16_t, 3> luminance;    // weights of red, green and blue, in 1/4096
  std::array<int16_t, 3> toneOffsets;  // of black and white pictures
  uint16_t others0;
  uint32_t suppresses, boostsU, indexesByMinimum, usesColourMatrix;  // switches
  std::array<int16_t, 9> colourMatrix, outputMix;                    // 1/128 and 1/512, row by row
  uint8_t others1[144];
  std::array<double, 3> hdrLuminance;
  std::array<double, 9> hdrColours;  // from luma, blue and red difference to red, green and blue, row by row
  uint8_t others2[1168];
  int32_t hdrOutputLow, hdrOutputHigh;  // PQ codes on 14 bits
  double hdrMiddleStops;
  uint8_t others3[120];
  int32_t hdrGridLow;  // the range of the colour grid's values, on 14 bits
  uint8_t others4[12];
  int32_t hdrGridHigh;
  uint8_t others5[12];
  std::array<int32_t, 65> regions;
  std::array<int16_t, 3> regionWeights;
  uint8_t others6[6];
};
static_assert(sizeof(ZelModelParameters) == 1984 && offsetof(ZelModelParameters, suppressionU) == 40 &&
              offsetof(ZelModelParameters, luminance) == 70 && offsetof(ZelModelParameters, suppresses) == 84 &&
              offsetof(ZelModelParameters, outputMix) == 118 && offsetof(ZelModelParameters, hdrLuminance) == 280 &&
              offsetof(ZelModelParameters, hdrOutputLow) == 1544 && offsetof(ZelModelParameters, hdrGridLow) == 1680 &&
              offsetof(ZelModelParameters, hdrGridHigh) == 1696 && offsetof(ZelModelParameters, regions) == 1712 &&
              offsetof(ZelModelParameters, regionWeights) == 1972);

// Neutral: {0, 100, 1, 1, 2, 0}.
struct ZelToneHeader {
  double rampBlend;  // of the ramps on which channels reach their clip level
  double kneeLimit;
  double strength;          // of the compression of highlights
  double easeFrom, easeTo;  // between these ratios of compression the strength eases to 1
  double exposure;          // EV
};

struct ZelModelToneParameters {
  struct Limits {  // of the tables that limit colour
    uint32_t luminance, greenRed, greenBlue;
  };

  ZelToneHeader header;
  Limits thresholds, knees;
  uint32_t others0;
  uint8_t blendsRatio;  // where green clips, it follows red and blue by these parts:
  uint8_t others1[3];
  double redLed[2], blueLed[2];
};
static_assert(sizeof(ZelModelToneParameters) == 112 && offsetof(ZelModelToneParameters, thresholds) == 48 &&
              offsetof(ZelModelToneParameters, blendsRatio) == 76 && offsetof(ZelModelToneParameters, redLed) == 80);
