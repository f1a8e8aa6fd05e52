// When a run needs the small picture of its source that the steps for lighting compare with, and what it is made of.
#include "proc/detail/lighting/shrink_image.h"

#include "pipeline/develop_server.h"
#include "pipeline/work_kinds.h"
#include "proc/detail/lighting/automatic_lighting.h"
#include "proc/detail/lighting/inner_steps.h"
#include "proc/detail/lighting/shadows_highlights.h"
#include "property/image_area_record.h"
#include "step/step_kinds.h"

using namespace zel;

namespace {

bool IsShrinkImageNeeded(CZelPropertyServer& run) {
  return IsRawDevelop(run) && run.values.imageSource == kZelImageSrc_FullView &&
         run.GetOr(prop::RunDemosaicOnly, 0) != 1 && (AdjustsShadowsOrHighlights(run) || WantsAutomaticLighting(run));
}

// A photo keeps what is made of it for all later requests, so it has to be all of the source, as it was decoded: no
// part, and nothing that depends on a setting.
bool IsWholeSource(CZelPropertyServer& run, const CZelImage& picture) {
  const bool small = run.GetOr(prop::IsSmallRaw, 0) == 1;
  if (picture.processedProcType != kStepDecoded || (!small && picture.colorModel != kZelColorModel_Mosaic))
    return false;
  return std::ranges::any_of(std::array{prop::ImageArea, prop::FullImageArea}, [&](auto property) {
    const ZelImageAreaRecord area = run.GetOr(property, {});
    return picture.ValidWidth() == area.validWidth && picture.ValidHeight() == area.validHeight;
  });
}

}  // namespace

ZelError CZelDevelopServer::MakeOhyearShrinkImage(CZelImage* input, Image& shrunk, bool forced) {
  shrunk = nullptr;
  if (!forced && !IsShrinkImageNeeded(run())) return kZelError_None;
  Image source = Image::Retain(input);
  if (!source || !IsWholeSource(run(), *source)) {
    const SilentProgress silent(run());
    if (const ZelError error = Decode(source); error != kZelError_None) return error;
    if (!source) return kZelError_NoInputImage;
  }
  shrunk = RunInnerStep<CZelOhyearShrinkProc>(run(), *source);
  return kZelError_None;
}

ZelError CZelDevelopServer::CacheOhyearShrinkImage(CZelImage* input) {
  if (run().shrinkImage || !WorkKindOf(run().values.sequenceType).lighting.Has(run().values.level))
    return kZelError_None;
  return MakeOhyearShrinkImage(input, run().shrinkImage, false);
}
