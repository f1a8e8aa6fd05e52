#include "step/step_kinds.h"

namespace zel {
namespace {

constexpr StepKindInfo kKinds[] = {
    {1, 10, "DummyProc"},
    {2, 1, "ThroughProc"},
    {5, 2, "TwainDecodeProc"},
    {6, 20, "LosslessDecodeProc"},
    {3, 100, "CVXProc"},
    {7, 4, "InterpolateHalfProc"},
    {8, 100, "InterpolateFullHQProc"},
    {9, 8, "InterpolateFullLowQualityProc"},
    {25, 2, "HighlightRangeCorrectionProc"},
    {10, 2, "WbProc"},
    {22, 4, "OhyearProc"},
    {12, 2, "YUV2RGBYProc"},
    {13, 2, "YUVY2RGBYProc"},
    {14, 2, "SRAW2RGBYProc"},
    {11, 2, "RGBWbProc"},
    {15, 8, "RawRecipeProc"},
    {16, 4, "RGBRecipeProc"},
    {17, 4, "UnSharpMaskProc"},
    {18, 2, "SharpnessProc"},
    {19, 2, "90RotationProc"},
    {20, 6, "DistortionCorrectionProc"},
    {21, 2, "ZelVignettingCorrectionProc"},
    {23, 4, "ProfileProc"},
    {24, 2, "8AxisProfileProc"},
    {26, 2, "OhyearShrinkProc"},
    {27, 2, "OhyearShrinkProc2"},
    {28, 2, "ActualColorSpaceProfileProc"},
    {29, 2, "SRAWColorAberrationProc"},
    {30, 2, "SRAWNoiseReductionProc"},
    {31, 10, "JpegNRProc"},
    {32, 4, "PonyProc"},
    {39, 5, "TkrCorrectionProc"},
    {40, 5, "LiraCorrectionProc"},
    {38, 10, "MoireProc"},
    {41, 2, "MedianProc"},
    {42, 2, "PostFilterProc"},
    {44, 30, "LiptonProc"},
    {45, 10, "PostApcProc"},
};

}  // namespace

const StepKindInfo* FindStepKind(uint32_t kind) {
  for (const StepKindInfo& info : kKinds)
    if (info.kind == kind) return &info;
  return nullptr;
}

}  // namespace zel
