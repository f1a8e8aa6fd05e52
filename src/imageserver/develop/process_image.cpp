#include "imageserver/develop/process_image.h"

#include <algorithm>

#include "base/numbers.h"
#include "camera/request_names.h"
#include "core/clone.h"
#include "core/weighted_progress.h"
#include "image/image_kind.h"
#include "image/rows.h"
#include "imageserver/develop/photodiode_stages.h"
#include "imageserver/develop/pipeline_runner.h"
#include "imageserver/edits/raw_size_change.h"
#include "imageserver/open/seen_picture.h"
#include "imageserver/retouching/process_rects.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/settings/recipes.h"
#include "pipeline/work_kinds.h"
#include "proc/photodiode_operation.h"
#include "property/image_area_record.h"
#include "run/computed_properties.h"
#include "run/develop_predicates.h"
#include "run/geometry/output_geometry.h"
#include "run/geometry/reduction.h"
#include "run/lens_state.h"
#include "step/step_kinds.h"

using namespace zel;

namespace {

using Image = ZelRef<CZelImage>;

bool IsNothing(const tagZelRect& rect) { return rect.x == 0 && rect.y == 0 && rect.width == 0 && rect.height == 0; }
tagZelSize SizeOf(const tagZelRect& rect) {
  return {static_cast<uint32_t>(rect.width), static_cast<uint32_t>(rect.height)};
}
bool IsSame(const tagZelSize& a, const tagZelSize& b) { return a.width == b.width && a.height == b.height; }

bool HasProportionsOf(const tagZelSize& area, const tagZelSize& size) {
  const double width = area.width, height = area.height;
  return std::abs(size.width * height - size.height * width) <= width + height;  // but for rounding
}

// The size for the first level of a fast preview: later levels measure it by one scale, so it needs the proportions of
// its area. That is `asked` where it has them, else the smallest size whose long and short side are no shorter than
// asked.
tagZelSize InProportion(const tagZelSize& asked, const tagZelSize& area) {
  if (HasProportionsOf(area, asked) || asked.height == 0) return asked;  // an empty one is refused
  const double width = area.width, height = area.height;
  const double scale = std::max(std::max(asked.width, asked.height) / std::max(width, height),
                                std::min(asked.width, asked.height) / std::min(width, height));
  return {std::max(RoundToInt<uint32_t>(width * scale), 1u), std::max(RoundToInt<uint32_t>(height * scale), 1u)};
}

// A half preview has whatever size the host asked for. Before a later level it gets its proportions back.
Image WithProportionsRestored(CZelImage* input) {
  Image level = Image::Retain(input);
  if (!input || !ZelIsFastPreviewFirstLevel(input->processSequenceType, input->processLevel)) return level;
  const CZelImage::DevelopRecord& asked = input->develop;
  const tagZelSize area{RoundToInt<uint32_t>(asked.requestedRect.width),
                        RoundToInt<uint32_t>(asked.requestedRect.height)};
  const tagZelSize size{input->ValidWidth(), input->ValidHeight()}, wanted = InProportion(size, area);
  const bool hasSizeOfHost = size.width == asked.outputWidth && size.height == asked.outputHeight;
  if (!hasSizeOfHost || IsSame(size, wanted)) return level;
  level = input->CreateResizedImage(wanted, 0);
  level->scale = static_cast<double>(wanted.width) / area.width;
  return level;
}

// The first level of a fast preview shows the picture as it lies on the sensor; the later ones correct it. The host's
// own settings are never touched for that: edits made meanwhile would be lost.
ZelRef<CZelRecipe> WithoutGeometry(const CZelPropertyContainer& memory) {
  auto recipe = ZelRef<CZelRecipe>::Retain(As<CZelRecipe>(memory.Clone().get()));
  recipe->SetIfHeld(prop::FineRotation, 0);
  recipe->SetIfHeld(prop::Orientation, 0);
  recipe->SetIfHeld(prop::DistortionCorrection, 0);
  recipe->SetStateIfHeld(prop::DistortionCorrection, 0);
  recipe->SetIfHeld(prop::FocalLengthOverrideFraction, 0);
  recipe->SetIfHeld(prop::DistortionMode, 0);
  recipe->SetModified(false);
  return recipe;
}

class ImageRequest {
 public:
  ImageRequest(PhotoMoment& photo, const ZelDevelopRequest& request) : photo_(photo), request_(request) {}
  Image Run();

 private:
  void Complete();
  bool IsFirstLevel() const { return ZelIsFastPreviewFirstLevel(request_.sequence, request_.level); }
  Image Develop();
  bool NeedsSecondPhotodiodes();
  void AttachPhotodiodeMaps(const Source& source);
  bool NeedsDecoding();
  bool IsSmallWhole();
  bool NeedsRestoration();
  Source Decode(const ProgressTarget& progress);
  Image DecodeStandIn(const ProgressTarget& progress);
  Image Restore();

  PhotoMoment& photo_;
  ZelDevelopRequest request_;
  ZelRef<CZelRecipe> withoutGeometry_;  // the recipe of a first level
  tagZelSize fullSize_{};  // of the picture asked for, where the request leaves something open or is a first level
};

// Whatever the host left open means all of the picture that it asks for, at the size in which that is developed.
void ImageRequest::Complete() {
  // The first level of a picture for clicks is an ordinary preview: only the later one leaves out the host's curves and
  // colours.
  if (request_.sequence == kZelProcessSequenceType_RGBClick && request_.level == kZelProcessLV_1st)
    request_.sequence = kZelProcessSequenceType_FastPreview;
  bool isQuarterTurned = false;
  if (IsFirstLevel()) {
    isQuarterTurned = CZelCombinedRecipe(LayersOf(photo_, request_)).GetOr(prop::Orientation, 0) % 180 != 0;
    withoutGeometry_ = WithoutGeometry(*LayersOf(photo_, request_).memory);
    request_.recipe = withoutGeometry_.get();
  }
  const bool whole = IsNothing(request_.rect), anySize = request_.outputSize.width == 0;
  if (whole || anySize || IsFirstLevel()) {
    fullSize_ = ShownSize(LayersOf(photo_, request_), request_.source);
    if (whole) request_.rect = {0, 0, static_cast<int32_t>(fullSize_.width), static_cast<int32_t>(fullSize_.height)};
    if (anySize) request_.outputSize = SizeOf(request_.rect);
  }
  if (!IsFirstLevel()) return;
  // A half preview gets the size that the host asked for at the end of Run, and its proportions back before a later
  // level.
  tagZelSize& size = request_.outputSize;
  const tagZelSize area = SizeOf(request_.rect), lying{size.height, size.width};
  if (!ZelIsFastHalfPreviewSequence(request_.sequence)) {
    size = InProportion(size, area);
  } else if (isQuarterTurned && !HasProportionsOf(area, size) && HasProportionsOf(area, lying)) {
    size = lying;  // asked for as the host shows the photo
  }
}

// Settings that need the maps of the other photodiodes, unless the request brings them. Fast developing does without
// them, and at half of the size nothing is sharpened with them.
bool ImageRequest::NeedsSecondPhotodiodes() {
  if (request_.source != kZelImageSrc_FullView || request_.info->values.developQuality == kFastQuality ||
      !UsesPhotodiodeMaps(request_.sequence, request_.level))
    return false;
  CZelCombinedRecipe view(LayersOf(photo_, request_));
  if (!ZelIsDvSettingActive(view)) return false;
  const auto* brought = As<CZelImageArray>(request_.info->attachedInput.get());
  const CZelImage* certainty = ZelFindImageInArray(brought, kImageKind_Certainty);
  if (certainty && FocusRecord::Of(*certainty).version == FocusRecord::kVersion) return false;
  uint32_t ratio = kZelProcessRatio_Full;
  Check(ZelSelectProcessRatio(request_.rect, request_.outputSize.width, &ratio, nullptr, true));
  return ratio == kZelProcessRatio_Full;
}

void ImageRequest::AttachPhotodiodeMaps(const Source& source) {
  const auto staged = RunSubEngineStages(photo_, request_, source);
  const auto maps = MakeZel<CZelImageArray>();  // without the main picture, which the develop may let go
  for (const Image& image : *staged)
    if (image->imageKind != kImageKind_Stage) maps->Append(image);
  request_.info->attachedInput = maps;
}

bool ImageRequest::NeedsDecoding() {
  return request_.source == kZelImageSrc_FullView && !request_.input && WorkKindOf(request_.sequence).startsFromSource;
}

// A JPEG file that is shown as a whole at half its size or less: it decodes to half the size in one go. Parts of it may
// begin between the pixels of that.
bool ImageRequest::IsSmallWhole() {
  if (request_.sequence != kZelProcessSequenceType_Normal && !IsFirstLevel()) return false;
  return photo_.facts.fileKind == kZelFileKind_JPEG && photo_.parse->HasValue(prop::ImageArea) &&
         request_.rect.x == 0 && request_.rect.y == 0 &&
         IsSame(SizeOf(request_.rect), FullViewSize(LayersOf(photo_, request_))) &&
         uint64_t{2} * request_.outputSize.width <= static_cast<uint32_t>(request_.rect.width);
}

Source ImageRequest::Decode(const ProgressTarget& progress) {
  if (!photo_.status.developable) return {DecodeStandIn(progress), nullptr, {}};
  const uint32_t halvings = IsSmallWhole() ? 1 : 0;
  return DecodeSource(photo_, request_, progress, halvings);
}

// Without develop support the embedded thumbnail stands in for the source. Its colours are matched, which takes a run
// of its own; it is not kept.
Image ImageRequest::DecodeStandIn(const ProgressTarget& progress) {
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
  decode.outputSize = SizeOf(decode.rect);
  decode.info = info.get();
  decode.recipe = noSettings.get();
  decode.keepSourceDepth = true;
  Image picture = RunDevelopPipeline(photo_, decode);
  if (!picture) throw CZelException(kZelError_OutOfMemory);
  picture->workingCopy = 1;
  return picture;
}

// Lens aberrations are removed from the decoded source, before anything else is done with it. Hosts expect that of
// pictures at full size only.
bool ImageRequest::NeedsRestoration() {
  const CZelImage* input = request_.input;
  const bool isRestored =
      input && (input->colorModel != kZelColorModel_Mosaic || input->processedProcType == kStepCVX);  // or past that
  if (request_.source != kZelImageSrc_FullView || !WorkKindOf(request_.sequence).startsFromSource || isRestored ||
      !IsSame(SizeOf(request_.rect), request_.outputSize))
    return false;
  CZelCombinedRecipe view(LayersOf(photo_, request_));
  if (view.StateOf(prop::RestorationAmount) == 0 || !(view.GetOr(prop::RestorationAmount, 0) > 0) ||
      !ZelIsCVXEnabled(view, *photo_.parse))
    return false;
  return photo_.facts.fileKind != kZelFileKind_OR3 || view.GetOr(prop::RawSizeCode, 1) == 1;
}

Image ImageRequest::Restore() {
  // With the rectangle and the settings of the request, so that both find the same area of the sensor.
  ZelDevelopRequest restore;
  restore.sequence = kZelProcessSequenceType_CVX;
  restore.input = request_.input;
  restore.recipe = request_.recipe;
  // What stamps copy is restored too. A first level shows none.
  restore.rect = IsFirstLevel() ? request_.rect : ZelWithSourcesOfStamps(photo_, request_.rect);
  restore.outputSize = SizeOf(restore.rect);
  restore.info = request_.info;
  Image restored = RunDevelopPipeline(photo_, restore);
  if (!restored) throw CZelException(kZelError_OutOfMemory);
  return restored;
}

Image ImageRequest::Develop() {
  const bool measures = NeedsSecondPhotodiodes();

  // The wrapper sits on a copy of the host's information, which other threads may use at the same time.
  const auto info = CloneOf(*request_.info);
  request_.info = info.get();
  const bool decodes = NeedsDecoding(), restores = NeedsRestoration();
  CZelPluralProgressWrapper progress;
  if (decodes || restores) {
    progress.Attach(info.get());
    constexpr uint32_t kStage = 20;  // percent; the rest is for the develop itself
    std::vector<uint32_t> weights(size_t{decodes} + restores, kStage);
    weights.push_back(100 - kStage * static_cast<uint32_t>(weights.size()));
    progress.SetStepWeights(weights);
  }
  const auto tell = [&](uint32_t percent) {
    uint32_t stop = 0;
    Check(static_cast<ZelError>(CZelPluralProgressWrapper::OnProgress(percent, &progress, &stop)));
  };
  Source source;
  if (decodes) {
    source = Decode(info->progress);
    tell(100);  // also when there was nothing to decode
    request_.input = source.picture.get();
    request_.ownSource = true;
  }
  // The maps are those of the file, whatever picture the host starts from.
  if (measures) AttachPhotodiodeMaps(decodes ? source : Decode({}));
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

Image ImageRequest::Run() {
  const bool hasSize = request_.outputSize.width != 0 && request_.outputSize.height != 0;
  Complete();
  const tagZelSize area = SizeOf(request_.rect), wanted = request_.outputSize;
  if (request_.sequence == kZelProcessSequenceType_HDRComposite && !IsSame(area, wanted))
    throw CZelException(kZelError_NotSupported);
  const Image input = WithProportionsRestored(request_.input);
  request_.input = input.get();

  // Two kinds of previews are developed at a size of their own and get the one that was asked for in the end: half
  // previews, and first levels that the host wants to be reduced only when they are finished.
  constexpr uint32_t kReduceFinished = 1;
  const bool isHalf = IsFirstLevel() && ZelIsFastHalfPreviewSequence(request_.sequence);
  const bool isReducedLast =
      request_.level == kZelProcessLV_1st && request_.info->values.imageReductionMode == kReduceFinished;
  if (isReducedLast) request_.outputSize = area;
  if (isHalf) request_.outputSize = {std::max(fullSize_.width / 2, 1u), std::max(fullSize_.height / 2, 1u)};
  Image output = Develop();
  if (!output) return nullptr;

  if (hasSize && (isHalf || isReducedLast) && !IsSame({output->ValidWidth(), output->ValidHeight()}, wanted)) {
    output = output->CreateResizedImage(wanted, 0);
    output->processRatio = kZelProcessRatio_Full;
    if (isReducedLast) Check(ZelSelectProcessRatio(request_.rect, wanted.width, &output->processRatio, nullptr, false));
    output->scale = static_cast<double>(wanted.width) / area.width;
    output->develop.outputWidth = wanted.width, output->develop.outputHeight = wanted.height;
  }
  if (request_.sequence != kZelProcessSequenceType_Decode && request_.sequence != kZelProcessSequenceType_CVX)
    output->imageKind = kImageKind_Main;
  output->workingCopy = 0;
  return output;
}

int32_t WorkersForPhoto(const ZelLayers& layers, kZelImageSrc source) {
  tagZelSize size{};
  const ZelError unknown =
      ZelGetComputedPropertyData(layers, ZelTrimIndexToPropertyId(source), kZelSizeIndex_Stored, sizeof size, &size);
  return unknown != kZelError_None ? WorkerCount() : WorkersForSize({size.width, size.height});
}

// A file without a picture that can be developed may still have a thumbnail to show.
bool HasPicture(const PhotoState& photo) {
  if (photo.status.developable && photo.parse->HasValue(prop::ImageArea)) return true;
  ZelImageAreaRecord thumbnail{};
  return photo.parse->Get(prop::ThumbnailImageArea, &thumbnail) == kZelError_None && thumbnail.present != 0 &&
         thumbnail.validWidth != 0 && thumbnail.validHeight != 0;
}

// Settings of a request count as if the host had given them to the photo. Those without a RAW size or a frame leave
// that of the photo.
void TakeSettings(PhotoMoment& photo, const CZelRecipe& given) {
  const auto settings = CloneOf(given);
  settings->SetFileKind(kZelFileKind_Unknown);  // they may come from a RAW file or another one
  for (const ZelPropertyID id : {kZelPropertyRawSizeCode, kZelPropertyFrameSelection, kZelPropertyMovieFrameSelection})
    if (!settings->HasValue(id)) photo.memory->CopyIfHeld(*settings, id);
  const ZelError error = ReplaceRecipe(photo, settings.get());
  if (error == kZelError_NotSupported) return;  // some files have no settings, but still a small picture to show
  Check(error);
  Check(Refresh(photo));
}

}  // namespace

Image zel::RunProcessImage(PhotoState& photo, const ZelDevelopRequest& request) {
  PhotoMoment moment(photo);
  return RunProcessImage(moment, request);
}

Image zel::RunProcessImage(PhotoMoment& photo, const ZelDevelopRequest& asked) {
  if (!HasPicture(photo)) throw CZelException(kZelError_NotAnImage);
  const bool readsFile = asked.source != kZelImageSrc_FullView || !photo.status.developable ||
                         (!asked.input && !WorkKindOf(asked.sequence).startsFromSource);  // else DecodeSource checks it
  if (readsFile) RequireSeenPicture(photo);
  ZelDevelopRequest request = asked;
  ZelRef<CZelProcessImageInfo> completed;
  if (asked.info->recipe) {
    completed = CloneOf(*asked.info);
    TakeSettings(photo, *asked.info->recipe);
    completed->recipe = photo.memory;
    request.info = completed.get();
  }
  const CZelProcessImageInfo& info = *request.info;
  const int32_t threads = ThreadCountOf(info.values);
  const int32_t workers = WorkersFor(info.values.threadPriority.value_or(kUsualPriority), threads);
  const WorkerLimit limit(threads >= 0 ? workers
                                       : std::min(workers, WorkersForPhoto(LayersOf(photo, request), request.source)));
  Image picture;
  const ZelError error = Guarded([&] {
    picture = ImageRequest(photo, request).Run();
    return kZelError_None;
  });
  // Another program moved the picture while it was read: what came of that, an error too, does not count. The photo
  // knows the new place now.
  if (readsFile && PictureHasMoved(photo)) return RunProcessImage(photo, asked);
  Check(error);
  return picture;
}

Image zel::DevelopFullView(PhotoState& photo, kZelProcessSequenceType sequence, CZelProcessImageInfo& info) {
  Image image = RunProcessImage(photo, {.sequence = sequence, .rect = {}, .outputSize = {}, .info = &info});
  if (!image) throw CZelException(kZelError_PartMissing);
  return image;
}

ZelRef<CZelProcessImageInfo> zel::SetUpInformation(const CZelProcessImageInfo* request) {
  auto info = MakeZel<CZelProcessImageInfo>();
  if (request) info->progress = request->progress;
  return info;
}
