#include "pipeline/fixed_chains.h"

#include "pipeline/missing_steps.h"
#include "pipeline/step_chain.h"

using namespace zel;

namespace {

ZelError LeaveOutAll(CZelPropertyServer& run, std::initializer_list<MissingStep> steps) {
  for (const MissingStep step : steps)
    if (const ZelError error = LeaveOut(run, step); error != kZelError_None) return error;
  return kZelError_None;
}

}  // namespace

ZelError ZelRunJpegDevelopChain(const ZelRef<CZelPropertyServer>& run, CZelImage& source, ZelImageRef& output) {
  if (const ZelError error = LeaveOutAll(*run, {MissingStep::Profile, MissingStep::RGBRecipe, MissingStep::Sharpness,
                                                MissingStep::ColorMoireReduction});
      error != kZelError_None)
    return error;
  return StepChain(run).Run(source, output);
}

ZelError ZelRunRGBColorChain(const ZelRef<CZelPropertyServer>& run, CZelImage& source, ZelImageRef& output) {
  if (const ZelError error =
          LeaveOutAll(*run, {MissingStep::Profile, MissingStep::RGBRecipe, MissingStep::ColorMoireReduction});
      error != kZelError_None)
    return error;
  return StepChain(run).Run(source, output);
}

ZelError ZelRunEmbeddedImageColorChain(const ZelRef<CZelPropertyServer>& run, CZelImage& source, ZelImageRef& output) {
  return StepChain(run).Run(source, output);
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
