// The steps that graphs are made of, each with the options that its place asks for. A place is named after the class of
// its step; where a class stands in several places, they differ by what it works for.
//
// The names are given. Those that occur beside the steps: Dv the newest group of cameras; CVX taking out the blur of
// the lens; RawCSup colourless highlights of early cameras; SRAW RAW data that the camera stored small and in colour;
// Z3E the legacy engine; RGBY red, green and blue with a plane of luminance; Lookset a look, which is tone, colour and
// sharpness.
#pragma once

#include <algorithm>

#include "step/step.h"

namespace zel {

enum class GraphStep : uint8_t {
  Through,  // hands on the decoded picture
  Wb,       // of the mosaic
  RGBWb,    // of a thumbnail
  InterpolateFullHQ,
  InterpolateFullLowQuality,
  InterpolateHalf,
  SRAW2RGBY,
  SRAWColorAberration,
  SRAWNoiseReduction,
  RGB2YUV,
  Pony,  // noise reduction where demosaicing was quick or small
  YUV2RGBY,
  HighlightRangeCorrection,
  VignettingCorrection,
  PreGammaSharp,    // sharpening by focus, which the second photodiodes tell (MXRAW)
  DebugMXRAW,       // exchanges the luminance with a file, see ZelSetImageLogInfo
  KTO,              // automatic brightness on the RAW data
  LiraCorrection,   // stands for matching a reference picture, and hands everything on
  Ohyear,           // shadows and highlights: a gain for each pixel, which the RAW recipe applies
  OhyearMix,        // applies it where pictures are combined before that
  TkrRecipe,        // a RAW recipe on trial, which only the next step looks at
  TkrCorrection,    // finds the veil of haze and stray light, which the RAW recipe takes off
  UnSharpMask,      // sharpening, as a plane beside the picture that the RAW recipe adds
  RawRecipe,        // exposure, tone curve and colours of the look
  CompositeRecipe,  // a RAW recipe for pictures that were put together from several
  Lipton,           // UnSharpMask of the newest cameras
  Median,           // takes out specks of colour
  PostApc,          // adds the plane of Lipton
  RecipedYUV2RGB,
  AfterGammaPony,  // smooths colours once more behind the tone curve
  Profile,
  RGBRecipe,                // tone curves, saturation and hue of the host
  EightAxisProfile,         // the changes of single hues
  ActualColorSpaceProfile,  // to colour spaces that nothing is developed in
  Sharpness,                // of the finished picture
  ColorMoireReduction,
};
inline constexpr size_t kGraphStepCount = static_cast<size_t>(GraphStep::ColorMoireReduction) + 1;

// From the colours that the camera means to those of the output: the last steps of the graphs, and the only ones for
// pictures that are in colour already.
inline constexpr GraphStep kColourSteps[] = {GraphStep::Profile,          GraphStep::RGBRecipe,
                                             GraphStep::EightAxisProfile, GraphStep::ActualColorSpaceProfile,
                                             GraphStep::Sharpness,        GraphStep::ColorMoireReduction};
static_assert(std::ranges::is_sorted(kColourSteps));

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
