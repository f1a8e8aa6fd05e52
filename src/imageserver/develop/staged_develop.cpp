#include "imageserver/develop/staged_develop.h"

#include "base/geometry.h"
#include "camera/request_names.h"
#include "core/clone.h"
#include "core/weighted_progress.h"
#include "image/image_kind.h"
#include "imageserver/develop/photodiode_stages.h"
#include "imageserver/develop/pipeline_runner.h"
#include "imageserver/retouching/process_rects.h"
#include "pipeline/work_kinds.h"
#include "proc/photodiode_operation.h"
#include "property/image_area_record.h"
#include "run/develop_predicates.h"
#include "run/geometry/reduction.h"
#include "run/lens_state.h"
#include "step/step_kinds.h"

using namespace zel;

namespace {

using Image = ZelRef<CZelImage>;

class StagedDevelop {
 public:
  StagedDevelop(PhotoMoment& photo, const ZelDevelopRequest& request)
      : photo_(photo), request_(request), info_(CloneOf(*request.info)) {
    request_.info = info_.get();
  }
  Image Run();

 private:
  bool IsFirstLevel() const { return ZelIsFastPreviewFirstLevel(request_.sequence, request_.level); }
  bool NeedsDecoding();
  bool IsSmallWhole();
  Source Decode(const ProgressTarget& progress);
  Image DecodeStandIn(const ProgressTarget& progress);
  bool NeedsPhotodiodeMaps();
  void AttachPhotodiodeMaps(const Source& source);
  bool NeedsRestoration();
  Image Restore();

  PhotoMoment& photo_;
  ZelDevelopRequest request_;
  const ZelRef<CZelProcessImageInfo> info_;  // a copy: other threads may use that of the host at the same time
};

bool StagedDevelop::NeedsDecoding() {
  return request_.source == kZelImageSrc_FullView && !request_.input && WorkKindOf(request_.sequence).startsFromSource;
}

// A JPEG file that is shown as a whole at half its size or less: it decodes to half the size in one go. A part of it
// may begin between two pixels of the half, so it is decoded at full size, like work that shows no picture yet.
bool StagedDevelop::IsSmallWhole() {
  if (request_.sequence != kZelProcessSequenceType_Normal && !IsFirstLevel()) return false;
  if (photo_.facts.fileKind != kZelFileKind_JPEG || !photo_.parse->HasValue(prop::ImageArea)) return false;
  const tagZelSize full = FullViewSize(LayersOf(photo_, request_));
  return Rect::From(request_.rect) == Rect::Of({full.width, full.height}) &&
         uint64_t{2} * request_.outputSize.width <= static_cast<uint32_t>(request_.rect.width);
}

Source StagedDevelop::Decode(const ProgressTarget& progress) {
  if (!photo_.status.developable) return {DecodeStandIn(progress), nullptr, {}};
  const uint32_t halvings = IsSmallWhole() ? 1 : 0;
  return DecodeSource(photo_, request_, progress, halvings);
}

// Without develop support the embedded thumbnail stands in for the source. It passes the colour steps of embedded
// pictures, which takes a run of its own, and is not kept.
Image StagedDevelop::DecodeStandIn(const ProgressTarget& progress) {
  ZelImageAreaRecord area{};
  if (photo_.parse->Get(prop::ImageArea, &area) != kZelError_None) throw CZelException(kZelError_NotAnImage);
  const auto info = CloneOf(*request_.info);  // the usual picture, whatever form the host wants in the end
  info->values.imageMemoryMode = 0;
  info->values.cloudImageMode = 0;
  info->progress = progress;
  const auto noSettings = MakeZel<CZelRecipe>();
  ZelDevelopRequest decode;
  decode.sequence = kZelProcessSequenceType_Decode;
  decode.rect = {0, 0, static_cast<int32_t>(area.validWidth), static_cast<int32_t>(area.validHeight)};
  decode.outputSize = {area.validWidth, area.validHeight};
  decode.info = info.get();
  decode.recipe = noSettings.get();
  decode.keepSourceDepth = true;
  Image picture = RunDevelopPipeline(photo_, decode);
  if (!picture) throw CZelException(kZelError_OutOfMemory);
  picture->workingCopy = 1;
  return picture;
}

// The maps are for sharpening with the second photodiodes. Fast develops do without, and so do those at half the size
// or less.
bool StagedDevelop::NeedsPhotodiodeMaps() {
  if (request_.source != kZelImageSrc_FullView || request_.info->values.developQuality == kFastQuality ||
      !UsesPhotodiodeMaps(request_.sequence, request_.level))
    return false;
  CZelCombinedRecipe view(LayersOf(photo_, request_));
  if (!ZelUsesSecondPhotodiodes(view)) return false;
  const auto* brought = As<CZelImageArray>(request_.info->attachedInput.get());
  const CZelImage* certainty = ZelFindImageInArray(brought, kImageKind_Certainty);
  const bool bringsMaps = certainty && FocusRecord::Of(*certainty).version == FocusRecord::kVersion;
  if (bringsMaps) return false;
  uint32_t ratio = kZelProcessRatio_Full;
  Check(ZelSelectProcessRatio(request_.rect, request_.outputSize.width, &ratio, nullptr, /*atLeastHalf=*/true));
  return ratio == kZelProcessRatio_Full;
}

void StagedDevelop::AttachPhotodiodeMaps(const Source& source) {
  const auto staged = RunBothPhotodiodeStages(photo_, request_, source);
  const auto maps = MakeZel<CZelImageArray>();  // without the main picture, so that the develop can free it early
  for (const Image& image : *staged)
    if (image->imageKind != kImageKind_Stage) maps->Append(image);
  request_.info->attachedInput = maps;
}

// A restoration works on the decoded source, before anything else does. Hosts expect it of pictures at full size only.
bool StagedDevelop::NeedsRestoration() {
  if (request_.source != kZelImageSrc_FullView || !WorkKindOf(request_.sequence).startsFromSource) return false;
  const CZelImage* input = request_.input;
  const bool isDecodedSource = !input || input->colorModel == kZelColorModel_Mosaic;
  const bool isRestored = input && input->processedProcType == kStepCVX;
  if (!isDecodedSource || isRestored) return false;
  const bool isReduced = static_cast<uint32_t>(request_.rect.width) != request_.outputSize.width ||
                         static_cast<uint32_t>(request_.rect.height) != request_.outputSize.height;
  CZelCombinedRecipe view(LayersOf(photo_, request_));
  return !isReduced && view.GetOr(prop::RestorationAmount, 0) > 0 && ZelIsCVXEnabled(view, *photo_.parse);
}

Image StagedDevelop::Restore() {
  // With the rectangle and the settings of the request, so that the develop finds the same area of the sensor.
  ZelDevelopRequest restore;
  restore.sequence = kZelProcessSequenceType_CVX;
  restore.input = request_.input;
  restore.recipe = request_.recipe;
  // What stamps copy is restored too. A first level shows none.
  restore.rect = IsFirstLevel() ? request_.rect : GrownBySourcesOfStamps(photo_, request_.rect);
  restore.outputSize = {static_cast<uint32_t>(restore.rect.width), static_cast<uint32_t>(restore.rect.height)};
  restore.info = request_.info;
  Image restored = RunDevelopPipeline(photo_, restore);
  if (!restored) throw CZelException(kZelError_OutOfMemory);
  return restored;
}

Image StagedDevelop::Run() {
  const bool needsMaps = NeedsPhotodiodeMaps(), decodes = NeedsDecoding(), restores = NeedsRestoration();
  CZelPluralProgressWrapper progress;  // not attached without a stage, as the develop then reports by itself
  if (decodes || restores) {
    progress.Attach(info_.get());
    constexpr uint32_t kStage = 20;  // percent; the rest is for the develop itself
    std::vector<uint32_t> weights(size_t{decodes} + restores, kStage);
    weights.push_back(100 - kStage * static_cast<uint32_t>(weights.size()));
    progress.SetStepWeights(weights);
  }
  // 0 begins a stage, 100 ends it; a host may stop at either. Decoding begins by itself, as nothing comes before it.
  const auto tell = [&](uint32_t percent) {
    uint32_t stop = 0;
    Check(static_cast<ZelError>(CZelPluralProgressWrapper::OnProgress(percent, &progress, &stop)));
  };
  Source source;
  if (decodes) {
    source = Decode(info_->progress);
    tell(100);  // also when an earlier request had left the source
    request_.input = source.picture.get();
    request_.ownSource = true;
  }
  // The maps are those of the file, whatever picture the host starts from.
  if (needsMaps) AttachPhotodiodeMaps(decodes ? source : Decode(/*progress=*/{}));
  Image restored;
  if (restores) {
    tell(0);
    restored = Restore();
    tell(100);
    request_.input = restored.get();
  }
  tell(0);
  return RunDevelopPipeline(photo_, request_);
}

}  // namespace

Image zel::DevelopInStages(PhotoMoment& photo, const ZelDevelopRequest& request) {
  return StagedDevelop(photo, request).Run();
}
