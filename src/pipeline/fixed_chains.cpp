#include "pipeline/fixed_chains.h"

#include "proc/colour/colour_models.h"
#include "proc/colour/profile_steps.h"
#include "proc/colour/rgb_recipe.h"
#include "proc/detail/colour_moire.h"
#include "proc/detail/jpeg_noise.h"
#include "proc/detail/output_sharpness.h"
#include "proc/lens/vignetting.h"
#include "step/step_chain.h"

using namespace zel;

ZelError ZelRunJpegDevelopChain(const ZelRef<CZelPropertyServer>& run, CZelImage& source, ZelImageRef& output) {
  StepChain chain(run);
  chain.Add<CZelProfileProc>();
  chain.Add<CZelRGBRecipeProc>();
  chain.Add<CZel8AxisProfileProc>();
  chain.Add<CZelActualColorSpaceProfileProc>();
  chain.Add<CZelSharpnessProc>();
  chain.Add<CZelColorMoireReductionProc>();
  return chain.Run(source, output);
}

ZelError ZelRunRGBColorChain(const ZelRef<CZelPropertyServer>& run, CZelImage& source, ZelImageRef& output) {
  StepChain chain(run);
  chain.Add<CZelRGBRecipeProc>();
  chain.Add<CZel8AxisProfileProc>();
  chain.Add<CZelActualColorSpaceProfileProc>();
  chain.Add<CZelColorMoireReductionProc>();
  return chain.Run(source, output);
}

ZelError ZelRunEmbeddedImageColorChain(const ZelRef<CZelPropertyServer>& run, CZelImage& source, ZelImageRef& output) {
  StepChain chain(run);
  chain.Add<CZelProfileProc>().withoutPreset = true;
  chain.Add<CZelActualColorSpaceProfileProc>();
  return chain.Run(source, output);
}

ZelError ZelRunJpegNoiseReduction(const ZelRef<CZelPropertyServer>& run, CZelImage& source, ZelImageRef& output) {
  const double luminance = run->GetOr(prop::LuminanceNoiseReduction, 0);
  const double chrominance = run->GetOr(prop::ChrominanceNoiseReduction, 0);
  if (luminance == 0 && chrominance == 0) {
    output = ZelImageRef::Retain(&source);
    return kZelError_None;
  }
  StepChain chain(run);
  chain.Add<CZelJpegNRProc>();
  return chain.Run(source, output);
}

ZelError ZelConvertRGBYOutputToRGB(const ZelRef<CZelPropertyServer>& run, CZelImage& source, ZelImageRef& output) {
  StepChain chain(run);
  chain.Add<CZelVignettingCorrectionProc>();
  chain.Add<CZelRGBY2RGBProc>();
  // The host has heard the develop come to its end.
  const bool wasOff = run->reports.off();
  run->reports.SetOff(true);
  const ZelError error = chain.Run(source, output);
  run->reports.SetOff(wasOff);
  return error;
}
