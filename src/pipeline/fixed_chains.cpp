/*
 * Puts together short chains of steps and runs each of them once on a finished or embedded colour
 * picture. RunColourSteps picks its steps from one shared list, so a JPEG develop and a histogram
 * differ only in where they begin and whether they sharpen.
 */
#include "pipeline/fixed_chains.h"

#include "proc/colour/colour_models.h"
#include "proc/colour/profile_steps.h"
#include "proc/detail/jpeg_noise.h"
#include "proc/detail/lighting/inner_steps.h"
#include "proc/lens/vignetting.h"

using namespace zel;

using Image = ZelRef<CZelImage>;
using Run = ZelRef<CZelPropertyServer>;

Image zel::RunColourSteps(const Run& run, CZelImage& source, GraphStep first, bool sharpens) {
  StepChain chain(run);
  // The comparison goes by the numeric order of GraphStep, so a new colour step needs a value that
  // fits its place in the list.
  for (const GraphStep step : kColourSteps)
    if (step >= first && (sharpens || step != GraphStep::Sharpness)) chain.Add(MakeGraphStep(step, {.run = run}));
  return chain.Run(source);
}

Image ZelRunJpegDevelopChain(const Run& run, CZelImage& source) {
  return RunColourSteps(run, source, GraphStep::Profile, true);
}

Image ZelRunRGBColorChain(const Run& run, CZelImage& source) {
  return RunColourSteps(run, source, GraphStep::RGBRecipe, false);
}

Image ZelRunEmbeddedImageColorChain(const Run& run, CZelImage& source) {
  StepChain chain(run);
  chain.Add<CZelProfileProc>().withoutPreset = true;
  chain.Add<CZelActualColorSpaceProfileProc>();
  return chain.Run(source);
}

Image ZelRunJpegNoiseReduction(const Run& run, CZelImage& source) {
  StepChain chain(run);
  chain.Add<CZelJpegNRProc>();
  return chain.Run(source);
}

Image ZelConvertRGBYOutputToRGB(const Run& run, CZelImage& source) {
  StepChain chain(run);
  chain.Add<CZelVignettingCorrectionProc>();
  chain.Add<CZelRGBY2RGBProc>();
  // Must be in place before Run, or the host would hear progress again.
  const SilentProgress silent(*run);  // the host has heard the develop come to its end
  return chain.Run(source);
}
