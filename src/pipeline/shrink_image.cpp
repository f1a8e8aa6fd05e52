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

CZelDevelopServer::Image CZelDevelopServer::MakeShrinkImage(CZelImage* input) {
  Image source = Image::Retain(input);
  if (!source || !IsWholeSource(run(), *source)) {
    const SilentProgress silent(run());
    source = Decode();
    if (!source) throw CZelException(kZelError_NoInputImage);
  }
  return RunInnerStep<CZelOhyearShrinkProc>(run(), *source);
}

void CZelDevelopServer::CacheShrinkImage(CZelImage* input) {
  const RunValues& values = run().values;
  if (!run().shrinkImage && WorkKindOf(values.sequenceType).lighting.Has(values.level) && IsShrinkImageNeeded(run()))
    run().shrinkImage = MakeShrinkImage(input);
}
