#include "pipeline/fixed_chains.h"

#include "pipeline/missing_steps.h"
#include "pipeline/step_chain.h"
#include "proc/colour/profile_steps.h"
#include "proc/colour/rgb_recipe.h"

using namespace zel;

ZelError ZelRunJpegDevelopChain(const ZelRef<CZelPropertyServer>& run, CZelImage& source, ZelImageRef& output) {
  if (const ZelError error = LeaveOut(*run, MissingStep::Sharpness); error != kZelError_None) return error;
  if (const ZelError error = LeaveOut(*run, MissingStep::ColorMoireReduction); error != kZelError_None) return error;
  StepChain chain(run);
  chain.Add<CZelProfileProc>();
  chain.Add<CZelRGBRecipeProc>();
  chain.Add<CZel8AxisProfileProc>();
  chain.Add<CZelActualColorSpaceProfileProc>();
  return chain.Run(source, output);
}

ZelError ZelRunRGBColorChain(const ZelRef<CZelPropertyServer>& run, CZelImage& source, ZelImageRef& output) {
  if (const ZelError error = LeaveOut(*run, MissingStep::ColorMoireReduction); error != kZelError_None) return error;
  StepChain chain(run);
  chain.Add<CZelRGBRecipeProc>();
  chain.Add<CZel8AxisProfileProc>();
  chain.Add<CZelActualColorSpaceProfileProc>();
  return chain.Run(source, output);
}

ZelError ZelRunEmbeddedImageColorChain(const ZelRef<CZelPropertyServer>& run, CZelImage& source, ZelImageRef& output) {
  StepChain chain(run);
  chain.Add<CZelProfileProc>().withoutPreset = true;
  chain.Add<CZelActualColorSpaceProfileProc>();
  return chain.Run(source, output);
}

ZelError ZelRunJpegNoiseReduction(const ZelRef<CZelPropertyServer>& run, CZelImage& source, ZelImageRef& output) {
  const double luminance = run->GetOr(Property<double>{kZelPropertyLuminanceNoiseReduction}, 0);
  const double chrominance = run->GetOr(Property<double>{kZelPropertyChrominanceNoiseReduction}, 0);
  if (luminance != 0 || chrominance != 0) {
    if (const ZelError error = LeaveOut(*run, MissingStep::JpegNoiseReduction); error != kZelError_None) return error;
  }
  output = ZelImageRef::Retain(&source);
  return kZelError_None;
}
