// The kinds of processing steps. The kind travels with every picture a step makes, and weighs its share of the
// progress.
#pragma once

#include <cstdint>

namespace zel {

enum StepKind : uint32_t {
  kStepDummy = 1,
  kStepThrough = 2,
  kStepCVX = 3,
  kStepDecoded = 4,  // no step: marks a picture that comes straight from its decoder
  kStepTwainDecode = 5,
  kStepLosslessDecode = 6,
  kStepInterpolateHalf = 7,
  kStepInterpolateFullHQ = 8,
  kStepInterpolateFullLowQuality = 9,
  kStepWb = 10,
  kStepRGBWb = 11,
  kStepYUV2RGBY = 12,
  kStepYUVY2RGBY = 13,
  kStepSRAW2RGBY = 14,
  kStepRawRecipe = 15,
  kStepRGBRecipe = 16,
  kStepUnSharpMask = 17,
  kStepSharpness = 18,
  kStep90Rotation = 19,
  kStepDistortionCorrection = 20,
  kStepVignettingCorrection = 21,
  kStepOhyear = 22,
  kStepProfile = 23,
  kStep8AxisProfile = 24,
  kStepHighlightRangeCorrection = 25,
  kStepOhyearShrink = 26,
  kStepOhyearShrink2 = 27,
  kStepActualColorSpaceProfile = 28,
  kStepSRAWColorAberration = 29,
  kStepSRAWNoiseReduction = 30,
  kStepJpegNR = 31,
  kStepPony = 32,
  kStepRGB2YUV = 34,
  kStepRGBYConversion = 35,  // to and from pictures with a luma channel of their own
  kStepKTO = 36,
  kStepRawCSup = 37,
  kStepMoire = 38,
  kStepTkrCorrection = 39,
  kStepLiraCorrection = 40,
  kStepMedian = 41,
  kStepPostFilter = 42,
  kStepLipton = 44,
  kStepPostApc = 45,
};

struct StepKindInfo {
  uint32_t kind;
  uint32_t weight;
  const char* name;
};

// Null for kinds without an entry; those weigh 1.
const StepKindInfo* FindStepKind(uint32_t kind);
inline uint32_t StepWeight(uint32_t kind) {
  const StepKindInfo* info = FindStepKind(kind);
  return info ? info->weight : 1;
}

}  // namespace zel
