#include "proc/detail/lighting/ohyear.h"

#include "camera/model_groups.h"
#include "proc/colour/colour_models.h"
#include "proc/detail/lighting/automatic_lighting.h"
#include "proc/detail/lighting/coarse_planes.h"
#include "proc/detail/lighting/inner_steps.h"
#include "proc/detail/lighting/ohyear_luminance.h"
#include "proc/detail/lighting/shadows_highlights.h"
#include "proc/detail/lighting/shrink_image.h"
#include "proc/detail/work_planes.h"
#include "proc/lens/vignetting.h"
#include "proc/raw/demosaic/package_mosaic.h"

using namespace zel;

namespace {

// The gains apply to what the automatic brightness leaves, so its effect is worked out where it has not run yet.
void AnticipateAutomaticLighting(CZelPropertyServer& run, CZelImage& luminance, const PictureWindow& window) {
  if (WantsAutomaticLighting(run) && !luminance.ktoDone)
    BrightenLuminance(run, luminance, window, 2.0 * std::max(ExposureFactor(run), 1) / 512);
}

// The luminance of the whole photo in two small sizes.
std::array<ZelRef<CZelImage>, 2> CoarseLuminances(CZelPropertyServer& run) {
  const ZelShrinkRecord record = ZelShrinkRecord::Of(run);
  const auto balanced = BalancedShrinkImage(run, true);
  auto coarse = MakeWorkPlane(*balanced);
  Check(FindOhyearLuminance({run, {balanced.get()}, *coarse, {}}));
  AnticipateAutomaticLighting(run, *coarse, {{0, 1.0 * coarse->width}, {0, 1.0 * coarse->height}});
  auto coarsest = CZelImage::CreateUncleared(record.secondSize, kZelColorModel_Work, kZelPixelOrder_Planar, true, 16);
  ReducePlanes(*coarse, *coarsest, record.secondSmoothing == 1);
  return {std::move(coarse), std::move(coarsest)};
}

}  // namespace

CZelOhyearProc::CZelOhyearProc(ZelRef<CZelPropertyServer> server) : CZelBaseProc(std::move(server), kStepOhyear) {}

ZelError CZelOhyearProc::Prepare(CZelImage* input) {
  constexpr uint32_t kSmallest = 8;
  CZelImage* source = sourceImage(input);
  if (!source) return kZelError_NoInputImage;
  // Margins count: a narrow part of a photo is lit like its surroundings.
  if (!AdjustsShadowsOrHighlights(run()) || source->width < kSmallest || source->height < kSmallest)
    return kZelError_None;
  source_ = ZelRef<CZelImage>::Retain(source);
  SetOutputImage(MakeWorkPlane(*source));
  return kZelError_None;
}

// The newest cameras correct their mosaic, so whatever is in colour at the start of a graph has been corrected too.
bool CZelOhyearProc::IsFreeOfVignetting() const {
  const CZelBaseProc* step = this;
  for (; !step->inputs().empty(); step = step->inputs()[0])
    if (As<CZelVignettingCorrectionProc>(step->inputs()[0])) return true;
  return ZelIsGen100GroupModel(run().GetOr(prop::ModelID, 0)) && source_->colorModel != kZelColorModel_Mosaic;
}

// The luminance of the source as the RAW stage will see it.
ZelError CZelOhyearProc::FindLuminance(Band& band, CZelImage& luminance, double share) const {
  ZelRef<CZelImage> picture = source_;
  if (picture->colorModel == kZelColorModel_Mosaic && run().IsOn(prop::PackagePlanes))
    picture = RebalancePackageMosaic(run(), *picture);
  if (picture->colorModel == kZelColorModel_Three) picture = RunInnerStep<CZelYUV2RGBYProc>(run(), *picture);
  if (picture->colorModel == kZelColorModel_RGB) picture = RunInnerStep<CZelRGB2RGBYProc>(run(), *picture);
  VignettingGains vignetting;
  if (!IsFreeOfVignetting() && CorrectsVignetting(run()))
    vignetting = {run(), {picture->validRect.x, picture->validRect.y}, false};
  return FindOhyearLuminance({run(), {picture.get()}, luminance, {}, &band, 0, share}, vignetting, MissingGains(run()));
}

ZelError CZelOhyearProc::Process(Band& band) {
  constexpr double kLuminanceShare = 40;
  if (!source_) return kZelError_None;
  CZelImage& map = *outputImage();
  const auto coarse = CoarseLuminances(run());
  const auto luminance = MakeWorkPlane(map);
  const ZelError found = FindLuminance(band, *luminance, kLuminanceShare);
  source_ = nullptr;
  if (found != kZelError_None) return found;

  const PictureWindow window = PictureWindow::Of(run(), map);
  AnticipateAutomaticLighting(run(), *luminance, window);
  const ZelRef<CZelImage> placed[] = {MakeWorkPlane(map), MakeWorkPlane(map)};
  for (size_t i = 0; i < 2; ++i) PlaceBicubic(LuminancePlane(*coarse[i]), window, LuminancePlane(*placed[i]));
  return RunOperation(
      Operation::Ohyear,
      {run(), {luminance.get(), placed[0].get(), placed[1].get()}, map, {}, &band, kLuminanceShare, 100});
}
