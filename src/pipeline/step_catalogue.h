// The steps that graphs are made of, each with the options that its place asks for. A place is named after the class of
// its step; where a class stands in several places, they differ by what it works for.
#pragma once

#include "step/step.h"

namespace zel {

enum class GraphStep : uint8_t {
  Through,
  Wb,     // of the mosaic
  RGBWb,  // of a thumbnail
  InterpolateFullHQ,
  InterpolateFullLowQuality,
  InterpolateHalf,
  SRAW2RGBY,
  SRAWColorAberration,
  SRAWNoiseReduction,
  RGB2YUV,
  Pony,
  YUV2RGBY,
  HighlightRangeCorrection,
  VignettingCorrection,
  PreGammaSharp,
  DebugMXRAW,
  KTO,
  LiraCorrection,
  Ohyear,
  OhyearMix,
  TkrRecipe,  // a RAW recipe whose picture only the Tkr correction looks at
  TkrCorrection,
  UnSharpMask,
  RawRecipe,
  CompositeRecipe,  // a RAW recipe for pictures that were put together from several
  Lipton,
  Median,
  PostApc,
  RecipedYUV2RGB,
  AfterGammaPony,
  Profile,
  RGBRecipe,
  EightAxisProfile,
  ActualColorSpaceProfile,
  Sharpness,
  ColorMoireReduction,
};
inline constexpr size_t kGraphStepCount = static_cast<size_t>(GraphStep::ColorMoireReduction) + 1;

// What steps depend on beside the settings of the run.
struct StepSetup {
  const ZelRef<CZelPropertyServer>& run;
  const CZelProcScaleMul* demosaicScale = nullptr;
  bool balanced = false;         // the mosaic has its white balance already
  bool reducesNoise = false;     // noise reduction follows a demosaicing at half size
  bool convertsColours = false;  // a conversion of colours follows a fast demosaicing
  bool demosaicedFast = false;   // the colours come from that demosaicing
};

ZelRef<CZelBaseProc> MakeGraphStep(GraphStep step, const StepSetup& setup);
// A letter or two, as in the order of steps that diagnostics print.
const char* ShortName(GraphStep step);

}  // namespace zel
