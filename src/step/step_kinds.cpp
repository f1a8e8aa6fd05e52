/*
 * Holds the weight and name of the kinds of steps in one constant table and looks them up by kind.
 * StepWeight reads it when a step is built, so a weight here sets how much of a run's progress
 * that step accounts for.
 */
#include "step/step_kinds.h"

namespace zel {
namespace {

// Weights are relative: kStepLosslessDecode with 20 counts ten times as much as kStepWb with 2.
// Rows may stand in any order, since the lookup compares kinds and does not index.
constexpr StepKindInfo kKinds[] = {
    {kStepDummy, 10, "DummyProc"},
    {kStepThrough, 1, "ThroughProc"},
    {kStepTwainDecode, 2, "TwainDecodeProc"},
    {kStepLosslessDecode, 20, "LosslessDecodeProc"},
    {kStepCVX, 100, "CVXProc"},
    {kStepInterpolateHalf, 4, "InterpolateHalfProc"},
    {kStepInterpolateFullHQ, 100, "InterpolateFullHQProc"},
    {kStepInterpolateFullLowQuality, 8, "InterpolateFullLowQualityProc"},
    {kStepHighlightRangeCorrection, 2, "HighlightRangeCorrectionProc"},
    {kStepWb, 2, "WbProc"},
    {kStepOhyear, 4, "OhyearProc"},
    {kStepYUV2RGBY, 2, "YUV2RGBYProc"},
    {kStepYUVY2RGBY, 2, "YUVY2RGBYProc"},
    {kStepSRAW2RGBY, 2, "SRAW2RGBYProc"},
    {kStepRGBWb, 2, "RGBWbProc"},
    {kStepRawRecipe, 8, "RawRecipeProc"},
    {kStepRGBRecipe, 4, "RGBRecipeProc"},
    {kStepUnSharpMask, 4, "UnSharpMaskProc"},
    {kStepSharpness, 2, "SharpnessProc"},
    {kStep90Rotation, 2, "90RotationProc"},
    {kStepDistortionCorrection, 6, "DistortionCorrectionProc"},
    {kStepVignettingCorrection, 2, "ZelVignettingCorrectionProc"},
    {kStepProfile, 4, "ProfileProc"},
    {kStep8AxisProfile, 2, "8AxisProfileProc"},
    {kStepOhyearShrink, 2, "OhyearShrinkProc"},
    {kStepOhyearShrink2, 2, "OhyearShrinkProc2"},
    {kStepActualColorSpaceProfile, 2, "ActualColorSpaceProfileProc"},
    {kStepSRAWColorAberration, 2, "SRAWColorAberrationProc"},
    {kStepSRAWNoiseReduction, 2, "SRAWNoiseReductionProc"},
    {kStepJpegNR, 10, "JpegNRProc"},
    {kStepPony, 4, "PonyProc"},
    {kStepTkrCorrection, 5, "TkrCorrectionProc"},
    {kStepLiraCorrection, 5, "LiraCorrectionProc"},
    {kStepMoire, 10, "MoireProc"},
    {kStepMedian, 2, "MedianProc"},
    {kStepPostFilter, 2, "PostFilterProc"},
    {kStepLipton, 30, "LiptonProc"},
    {kStepPostApc, 10, "PostApcProc"},
};

}  // namespace

// The pointer leads into the constant table, so it stays valid and nobody frees it. If a kind
// stood there twice, the first row would win.
const StepKindInfo* FindStepKind(uint32_t kind) {
  for (const StepKindInfo& info : kKinds)
    if (info.kind == kind) return &info;
  return nullptr;
}

}  // namespace zel
