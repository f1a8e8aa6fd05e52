// An ordinary develop of RAW data with the GPU module: steps here prepare the whole source, the module makes its
// colours, and steps here give them their tones. The asked area is cut out last.
#include <algorithm>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "modules/gpu_module.h"
#include "pipeline/develop_server.h"
#include "pipeline/finish_geometry.h"
#include "pipeline/fixed_chains.h"
#include "pipeline/step_catalogue.h"
#include "proc/colour/colour_models.h"
#include "proc/detail/lighting/shadows_highlights.h"
#include "proc/detail/sharpening/photodiode_sharpening.h"
#include "proc/raw/highlight_colour.h"
#include "proc/raw/raw_values.h"
#include "proc/raw/small_raw_colours.h"
#include "run/develop_predicates.h"
#include "step/step_chain.h"

using namespace zel;

namespace {

using Image = ZelRef<CZelImage>;
using Run = ZelRef<CZelPropertyServer>;

constexpr uint32_t kOrElseWithout = 2;      // as the mode of a request; 1 insists on the GPU
constexpr uint64_t kFewPixels = 6'000'000;  // up to here a picture at half size is developed whole and reduced

ZelRef<CZelBaseProc> Step(GraphStep step, const Run& run) { return MakeGraphStep(step, {.run = run}); }

// A file that tells no black levels gets none.
void TellBalance(CZelPropertyServer& run, const CellValues& black, const CellValues& gains) {
  if (run.HasValue(prop::RawBlackLevels)) Check(run.parseData()->Set(prop::RawBlackLevels, black));
  Check(run.processData()->Set(prop::RunWhiteBalanceGains, gains));
}

// What the stages change in a run. It is put back at the end, because a develop without the GPU may follow.
class StageValues {
 public:
  explicit StageValues(CZelPropertyServer& run)
      : run_(run),
        black_(run.GetOr(prop::RawBlackLevels, CellValues::Same(0))),
        gains_(run.GetOr(prop::RunWhiteBalanceGains, kDefaultGains)),
        sharpnessMode_(run.GetOr(prop::SharpnessMode, 0)) {}
  void Restore() const {
    TellBalance(run_, black_, gains_);
    if (run_.GetOr(prop::SharpnessMode, 0) != sharpnessMode_) run_.SetIfHeld(prop::SharpnessMode, sharpnessMode_);
  }

 private:
  CZelPropertyServer& run_;
  const CellValues black_, gains_;
  const uint32_t sharpnessMode_;
};

// Some cameras need a step on the balanced mosaic that no module has. The module then finds nothing left to balance.
// Answers whether that step was the automatic tone.
bool BalanceFirst(const Run& run, Image& mosaic) {
  constexpr uint32_t kColouredHighlights[] = {7, 8, 9, 11, 12, 13, 14, 15, 16, 17, 19};
  const uint32_t model = run->GetOr(prop::ModelID, 0);
  const bool tone = ZelIsModelIndexAtLeast79(model, run->GetOr(prop::UsesKTOStep, 0));
  if (!tone && !std::ranges::binary_search(kColouredHighlights, GetModelIndex(model))) return false;
  StepChain chain(run);
  chain.Add(Step(GraphStep::Wb, run));
  chain.Add(tone ? Step(GraphStep::KTO, run) : MakeZel<CZelRawCSupProc>(run));
  mosaic = chain.Run(*mosaic);
  TellBalance(*run, CellValues::Same(0), CellValues::Same(1024));
  return tone;
}

Image CorrectVignetting(const Run& run, CZelImage& source, bool smallRaw) {
  StepChain chain(run);
  if (smallRaw) chain.Add<CZelSRAW2RGBYProc>(CZelSRAW2RGBYProc::Output::WithLuminance);
  chain.Add(Step(GraphStep::VignettingCorrection, run));
  Image corrected = chain.Run(source);
  return smallRaw ? corrected->CreateCompactCopy() : corrected;
}

// The RAW recipe gets the picture and, at full size, what sharpens it; else the picture twice.
Image GiveTones(const Run& run, CZelImage& colours) {
  const auto through = Step(GraphStep::Through, run), recipe = Step(GraphStep::RawRecipe, run);
  const ZelRef<CZelBaseProc> luminance = MakeZel<CZelRGB2RGBYProc>(run);
  const auto detail =
      Step(run->values.ratio == kZelProcessRatio_Full ? GraphStep::UnSharpMask : GraphStep::Through, run);
  through->LinkTo(luminance.get());
  luminance->LinkTo(detail.get());
  luminance->LinkTo(recipe.get());
  detail->LinkTo(recipe.get());
  through->SetOutputImage(Image::Retain(&colours));
  for (const auto& step : {luminance, detail, recipe}) Check(step->Execute());
  return Image::Retain(recipe->outputImage());
}

// Settings whose steps neither this way of developing nor a module has.
bool NeedsOwnSteps(CZelPropertyServer& run) {
  return run.GetOr(prop::HDRMode, 0) == 1 || ZelIsGen100GroupModel(run.GetOr(prop::ModelID, 0)) ||
         AdjustsShadowsOrHighlights(run) || IsMXRAWSharpeningActive(run) || run.IsOn(prop::PackagePlanes);
}

tagZelSize HalfOf(const CZelImage& image) { return {std::max(image.width / 2, 1u), std::max(image.height / 2, 1u)}; }

tagZelRect Halved(const tagZelRect& rect) {
  return {rect.x / 2, rect.y / 2, std::max(rect.width / 2, 1), std::max(rect.height / 2, 1)};
}

Image Halve(const CZelImage& image, const tagZelRect& valid) {
  tagZelRect whole{0, 0, static_cast<int32_t>(image.width), static_cast<int32_t>(image.height)};
  Image half = image.CreatePartialImageWithResize(whole, HalfOf(image), CZelImage::kAutomaticMode, false);
  half->SetValidRect(Halved(valid));
  half->workingCopy = 1;
  return half;
}

}  // namespace

// The toned picture of the whole source, at full or at half size.
CZelDevelopServer::Image CZelDevelopServer::DevelopSourceOnGpu(CZelImage& source) {
  const tagZelRect valid{ToInt(source.validRect.x), ToInt(source.validRect.y), ToInt(source.validRect.width),
                         ToInt(source.validRect.height)};
  StageRun stage(run());
  const auto workOnWhole = [&](kZelProcessRatio ratio) {
    stage.values.ratio = ratio;
    const Area whole{.rect = {0, 0, source.validRect.width, source.validRect.height},
                     .size = {source.validRect.width, source.validRect.height}};
    MeasureRequest(&whole);
  };
  const bool smallRaw = run().GetOr(prop::IsSmallRaw, 0) != 0;
  // A picture at half size is reduced before the module, by the module or behind it.
  const bool half = run().values.ratio != kZelProcessRatio_Full;
  const bool before = half && smallRaw,
             behind = half && !smallRaw && uint64_t{source.width} * source.height < kFewPixels;
  const bool byModule = half && !before && !behind;

  Image image = CZelImage::CreateView(source);  // no step may change what a second try needs
  workOnWhole(before ? kZelProcessRatio_Half : kZelProcessRatio_Full);
  const bool toned = image->colorModel == kZelColorModel_Mosaic && BalanceFirst(server_, image);
  if (before) {
    image = Halve(*image, valid);
    run().SetIfHeld(prop::SharpnessMode, 0);
  }
  image = CorrectVignetting(server_, *image, smallRaw);

  Image colours;
  const tagZelSize size = byModule ? HalfOf(*image) : tagZelSize{image->width, image->height};
  Check(ZelGpuProcessImage(run(), *image, size, colours));
  image = CZelImage::CreateView(*colours);  // the module may keep its picture
  Check(image->ConvertPixelOrder(kZelPixelOrder_Planar, 1));
  image->CopyAttributes(source);
  image->SetValidRect(before || byModule ? Halved(valid) : valid);
  if (behind) image = Halve(*image, valid);
  if (toned) image->ktoDone = 1;

  workOnWhole(half ? kZelProcessRatio_Half : kZelProcessRatio_Full);
  return GiveTones(server_, *image);
}

CZelDevelopServer::Image CZelDevelopServer::DevelopOnGpu(const Work& work) {
  CZelImage& source = work.Input();
  const StageValues before(run());
  Image toned;
  const ZelError error = Guarded([&] {
    toned = DevelopSourceOnGpu(source);
    return kZelError_None;
  });
  before.Restore();
  MeasureRequest(&work.area);
  Check(error);
  toned = CropDecodedImage(toned.get(), work.area, run().values.ratio == kZelProcessRatio_Full ? 1 : 0.5);
  return ZelReplayDustDeleteData(server_, ZelRunJpegDevelopChain(server_, *toned));
}

CZelDevelopServer::Image CZelDevelopServer::DevelopNormally(const Work& work) {
  if (work.gpuMode == 0 || !IsRawDevelop(run()) || NeedsOwnSteps(run())) return ProcessNormal(work);
  Image output;
  const ZelError error = Guarded([&] {
    output = ZelIsGpuSwitchedOn() ? DevelopOnGpu(work) : NotProvided();
    return kZelError_None;
  });
  if (error != kZelError_None && error != kZelError_Stopped && work.gpuMode == kOrElseWithout)
    return ProcessNormal(work);
  Check(error);
  return output;
}
