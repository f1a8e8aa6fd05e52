// What a camera model tells the automatic brightness of RAW files (kZelPropertyModelAutoBrightness). Levels count on 12
// bits. A spread tells how far the dark or the bright half of a picture lies from middle grey.
#pragma once

#include <cstddef>
#include <cstdint>

namespace zel {

struct BvxRawParams {
  // With faces, in EV: the middle level stays between the first two, counted from the middle of black and white, and
  // above the third, counted from where it was.
  double highestMiddle, lowestMiddle, mostLift;
  int32_t spreadFrom, spreadTo;               // over this range the targets come to count in full
  int32_t lowTargets[8], highTargets[8];      // for the outputs 0, 16 ... 240
  int32_t shadowPerMille, highlightPerMille;  // of the pixels may lie beyond black and white
  int32_t blackReduction;
  int32_t highestShadow;  // twice the highest black level
  int32_t whiteReference, highestWhite;
  int32_t unused120;
  int32_t whitePullPercent;                           // of the way down to the brightest pixels
  int32_t lowestWhite;                                // without faces, in hundredths of an EV from the reference
  int32_t highestMiddleWithoutFaces;                  // in hundredths of an EV from where it was
  int32_t softenFrom, softenTo;                       // over this spread of the dark half the correction is softened,
  int32_t softenBase, softenedMiddle, softenedBlack;  // to these shares of the base
  int32_t unused156;
};
static_assert(sizeof(BvxRawParams) == 160 && offsetof(BvxRawParams, shadowPerMille) == 96 &&
              offsetof(BvxRawParams, whitePullPercent) == 124 && offsetof(BvxRawParams, softenFrom) == 136);

// The part of kZelPropertyModelShadowHighlight that turns those targets into the settings for shadows and highlights.
struct BvxRawThresholds {
  struct Step {
    int32_t threshold;
    uint8_t others[32];
  };
  uint8_t before[1160];
  Step shadows[5];  // for 0 to 4
  uint8_t between[72];
  Step highlights[5];  // for -4 to 0
  uint8_t behind[176];
};
static_assert(sizeof(BvxRawThresholds) == 1768 && offsetof(BvxRawThresholds, highlights) == 1412);

}  // namespace zel
