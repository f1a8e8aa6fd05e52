/*
 * Turns a GraphStep into a step object, or into its short name for diagnostics. Both lookups use
 * the enumerator's value as the index into one constant table, so the table has to follow the
 * enumeration row for row. A row holds a plain function that builds the step from a StepSetup: the
 * template Make serves steps that need nothing but the run, while the named functions turn further
 * fields of the setup, or fixed choices, into constructor arguments. Nothing is kept here between
 * calls.
 */
#include "pipeline/step_catalogue.h"

#include <algorithm>

#include "pipeline/debug_step.h"
#include "proc/colour/colour_models.h"
#include "proc/colour/profile_steps.h"
#include "proc/colour/rgb_recipe.h"
#include "proc/detail/colour_moire.h"
#include "proc/detail/lighting/lighting_steps.h"
#include "proc/detail/lighting/ohyear.h"
#include "proc/detail/lighting/ohyear_mix.h"
#include "proc/detail/output_sharpness.h"
#include "proc/detail/raw_noise/after_gamma_pony.h"
#include "proc/detail/raw_noise/colour_median.h"
#include "proc/detail/raw_noise/pony.h"
#include "proc/detail/raw_noise/small_raw_noise.h"
#include "proc/detail/sharpening/photodiode_sharpening.h"
#include "proc/detail/sharpening/sharpening_steps.h"
#include "proc/lens/colour_fringes.h"
#include "proc/lens/vignetting.h"
#include "proc/raw/demosaic/demosaic_fast.h"
#include "proc/raw/demosaic/demosaic_full.h"
#include "proc/raw/demosaic/demosaic_half.h"
#include "proc/raw/highlight_range.h"
#include "proc/raw/recipe/raw_recipe.h"
#include "proc/raw/small_raw_colours.h"
#include "proc/raw/white_balance_steps.h"

namespace zel {
namespace {

using Step = ZelRef<CZelBaseProc>;

// An instance such as Make<CZelWbProc> has the signature of Entry::make, so its address can stand
// in the table. A step that begins to depend on another field of the setup needs a function of its
// own.
template <class T>
Step Make(const StepSetup& setup) {
  return MakeZel<T>(setup.run);
}

Step MakeKTO(const StepSetup& setup) {
  // The scale lives only until this function returns, so the pointer is good only while the step
  // is being constructed.
  const CZelProcScaleMul slow(4);
  return MakeZel<CZelKTOProc>(setup.run, &slow);
}

Step MakeFullHQ(const StepSetup& setup) { return MakeZel<CZelInterpolateFullHQProc>(setup.run, setup.demosaicScale); }

Step MakeFast(const StepSetup& setup) {
  // The plane of luminance is asked for only when no conversion of colours follows.
  return MakeZel<CZelInterpolateFullLowQualityProc>(setup.run,
                                                    ZelFastDemosaicOptions{.withLuminance = !setup.convertsColours});
}

Step MakeHalf(const StepSetup& setup) {
  using Colours = ZelHalfDemosaicOptions::Colours;
  // Gains and black level must be applied once, either by white balance or here. With balanced and
  // reducesNoise both true this gives false, false and YUV; with both false it gives true, true
  // and RGBY.
  return MakeZel<CZelInterpolateHalfProc>(
      setup.run, ZelHalfDemosaicOptions{.applyGains = !setup.balanced,
                                        .subtractBlack = !setup.balanced,  // white balance took it off already
                                        .colours = setup.reducesNoise ? Colours::YUV : Colours::RGBY});
}

Step MakePony(const StepSetup& setup) {
  // The offset is worked out from the run only behind a fast demosaicing; elsewhere it is zero.
  return MakeZel<CZelPonyProc>(setup.run, setup.demosaicedFast ? PonyOffsetAtFullSize(*setup.run) : 0.0);
}

Step MakeHighlightRange(const StepSetup& setup) {
  return MakeZel<CZelHighlightRangeCorrectionProc>(setup.run, setup.run->values.imageSource == kZelImageSrc_Thumbnail);
}

Step MakeTkrRecipe(const StepSetup& setup) {
  return MakeZel<CZelRawRecipeProc>(setup.run, CZelRawRecipeProc::Options{.feedsTkr = true});
}
Step MakeCompositeRecipe(const StepSetup& setup) {
  return MakeZel<CZelRawRecipeProc>(setup.run, CZelRawRecipeProc::Options{.extraGains = false});
}

struct Entry {
  // Repeats the index of the row so that the order can be checked at compile time; the lookups do
  // not read it.
  GraphStep step;
  // Not unique: RawRecipe and CompositeRecipe both print R.
  const char* name;
  Step (*make)(const StepSetup& setup);
};

constexpr Entry kCatalogue[] = {
    {GraphStep::Through, "T", Make<CZelThroughProc>},
    {GraphStep::Wb, "W", Make<CZelWbProc>},
    {GraphStep::RGBWb, "RW", Make<CZelRGBWbProc>},
    {GraphStep::InterpolateFullHQ, "I", MakeFullHQ},
    {GraphStep::InterpolateFullLowQuality, "L", MakeFast},
    {GraphStep::InterpolateHalf, "IH", MakeHalf},
    {GraphStep::SRAW2RGBY, "SY", Make<CZelSRAW2RGBYProc>},
    {GraphStep::SRAWColorAberration, "SA", Make<CZelSRAWColorAberrationProc>},
    {GraphStep::SRAWNoiseReduction, "SN", Make<CZelSRAWNoiseReductionProc>},
    {GraphStep::RGB2YUV, "Y1", Make<CZelRGB2YUVProc>},
    {GraphStep::Pony, "P", MakePony},
    {GraphStep::YUV2RGBY, "Y2", Make<CZelYUV2RGBYProc>},
    {GraphStep::HighlightRangeCorrection, "H", MakeHighlightRange},
    {GraphStep::VignettingCorrection, "V", Make<CZelVignettingCorrectionProc>},
    {GraphStep::PreGammaSharp, "S", Make<CPreGammaSharpProc_forMXRAW>},
    {GraphStep::DebugMXRAW, "G", Make<CZelDebugMXRAWProc>},
    {GraphStep::KTO, "KT", MakeKTO},
    {GraphStep::LiraCorrection, "Li", Make<CZelLiraCorrectionProc>},
    {GraphStep::Ohyear, "O", Make<CZelOhyearProc>},
    {GraphStep::OhyearMix, "M", Make<CZelOhyearMixProc>},
    {GraphStep::TkrRecipe, "R1", MakeTkrRecipe},
    {GraphStep::TkrCorrection, "K", Make<CZelTkrCorrectionProc>},
    {GraphStep::UnSharpMask, "U", Make<CZelUnSharpMaskProc>},
    {GraphStep::RawRecipe, "R", Make<CZelRawRecipeProc>},
    {GraphStep::CompositeRecipe, "R", MakeCompositeRecipe},
    {GraphStep::Lipton, "Lp", Make<CZelLiptonProc>},
    {GraphStep::Median, "Md", Make<CZelMedianProc>},
    {GraphStep::PostApc, "Pa", Make<CZelPostApcProc>},
    {GraphStep::RecipedYUV2RGB, "RY", Make<CZelRecipedYUV2RGBProc>},
    {GraphStep::AfterGammaPony, "AG", Make<CZelAfterGammaPonyProc>},
    {GraphStep::Profile, "Pf", Make<CZelProfileProc>},
    {GraphStep::RGBRecipe, "Rg", Make<CZelRGBRecipeProc>},
    {GraphStep::EightAxisProfile, "A8", Make<CZel8AxisProfileProc>},
    {GraphStep::ActualColorSpaceProfile, "Ac", Make<CZelActualColorSpaceProfileProc>},
    {GraphStep::Sharpness, "Sh", Make<CZelSharpnessProc>},
    {GraphStep::ColorMoireReduction, "Cm", Make<CZelColorMoireReductionProc>},
};
// An enumerator without a row stops the build here. The count is derived from the last enumerator,
// so a step added behind ColorMoireReduction needs kGraphStepCount changed as well.
static_assert(std::size(kCatalogue) == kGraphStepCount);
// Rows out of order would hand out the wrong step without any sign at run time.
static_assert(std::ranges::is_sorted(kCatalogue, {}, &Entry::step));

}  // namespace

ZelRef<CZelBaseProc> MakeGraphStep(GraphStep step, const StepSetup& setup) {
  // Pony has the value 10 and reads row 10, which holds MakePony. The range is not checked, so the
  // argument has to be one of the enumerators.
  return kCatalogue[static_cast<size_t>(step)].make(setup);
}

const char* ShortName(GraphStep step) { return kCatalogue[static_cast<size_t>(step)].name; }

}  // namespace zel
