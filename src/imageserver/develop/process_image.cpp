// Requests for pictures: brings what a host asks into one form, decodes the source when no earlier request left one,
// and gives the picture the size that was asked for.
#include <algorithm>

#include "base/numbers.h"
#include "base/parallel.h"
#include "camera/request_names.h"
#include "core/clone.h"
#include "core/weighted_progress.h"
#include "image/image_kind.h"
#include "imageserver/develop/photodiode_stages.h"
#include "imageserver/develop/pipeline_runner.h"
#include "imageserver/develop/source_key.h"
#include "imageserver/retouching/retouch_settings.h"
#include "proc/photodiode_operation.h"
#include "property/image_area_record.h"
#include "run/develop_predicates.h"
#include "run/geometry/output_geometry.h"
#include "run/geometry/reduction.h"
#include "run/lens_state.h"
#include "step/step_kinds.h"

using namespace zel;

namespace {

using Image = ICZelImageServer::Image;

bool IsNothing(const tagZelRect& rect) { return rect.x == 0 && rect.y == 0 && rect.width == 0 && rect.height == 0; }
tagZelSize SizeOf(const tagZelRect& rect) {
  return {static_cast<uint32_t>(rect.width), static_cast<uint32_t>(rect.height)};
}
bool IsSame(const tagZelSize& a, const tagZelSize& b) { return a.width == b.width && a.height == b.height; }

// The first level of a fast preview shows the picture as it lies on the sensor; the later ones correct it. The host's
// own settings are never touched for that: edits made meanwhile would be lost.
ZelRef<CZelRecipe> WithoutGeometry(const CZelPropertyContainer& memory) {
  const ZelRef<CZelObject> copy = memory.Clone();
  auto recipe = ZelRef<CZelRecipe>::Retain(As<CZelRecipe>(copy.get()));
  recipe->SetIfHeld(prop::FineRotation, 0);
  recipe->SetIfHeld(prop::Orientation, 0);
  recipe->SetIfHeld(prop::DistortionCorrection, 0);
  recipe->SetStateIfHeld(prop::DistortionCorrection, 0);
  recipe->SetIfHeld(prop::FocalLengthOverrideFraction, 0);
  recipe->SetIfHeld(prop::DistortionMode, 0);
  recipe->SetModified(false);
  return recipe;
}

// Kinds of work that start from the decoded source.
bool StartsFromSource(uint32_t sequence) {
  switch (sequence) {
    case kZelProcessSequenceType_Normal:
    case kZelProcessSequenceType_LensPreview:
    case kZelProcessSequenceType_CopyStamp:
    case kZelProcessSequenceType_ExpComposite:
    case kZelProcessSequenceType_HDRComposite:
    case kZelProcessSequenceType_PartAdjustment:
      return true;
    default:
      return ZelIsFastPreviewSequence(sequence);
  }
}

class ImageRequest {
 public:
  ImageRequest(CZelImageServer& server, const ZelDevelopRequest& request) : s(server), request_(request) {}
  ZelError Run(Image& output);

 private:
  void Complete();
  bool NeedsSecondPhotodiodes();
  void AttachPhotodiodeMaps(Image decoded);
  bool NeedsDecoding();
  bool IsSmallWhole();
  bool NeedsRestoration();
  ZelError Decode(const ProgressTarget& progress, Image& decoded);
  ZelError Restore(const ProgressTarget& progress, Image& restored);

  CZelImageServer& s;
  ZelDevelopRequest request_;
  ZelRef<CZelRecipe> plainRecipe_;
  std::shared_ptr<const DecodedSource> store_;  // where Decode keeps the source, if anywhere, and under which key
  std::vector<uint8_t> key_;
  tagZelSize fullSize_{};  // of the full view, where the request leaves something open or is a first level
};

// Whatever the host left open means the whole picture at the size in which it is developed.
void ImageRequest::Complete() {
  const LockScope scope(*s.lock);
  if (ZelIsFastPreviewFirstLevel(request_.sequence, request_.level)) {
    plainRecipe_ = WithoutGeometry(*LayersOf(s, request_).memory);
    request_.recipe = plainRecipe_.get();
  }
  const bool whole = IsNothing(request_.rect), anySize = request_.outputSize.width == 0;
  if (whole || anySize || request_.recipe) {
    fullSize_ = FullViewSize(LayersOf(s, request_));
    if (whole) request_.rect = {0, 0, static_cast<int32_t>(fullSize_.width), static_cast<int32_t>(fullSize_.height)};
    if (anySize) request_.outputSize = SizeOf(request_.rect);
  }
}

// Settings that need the maps of the other photodiodes, unless the request brings them. Fast developing does without
// them, and at half of the size nothing is sharpened with them.
bool ImageRequest::NeedsSecondPhotodiodes() {
  if (request_.source != kZelImageSrc_FullView || request_.info->values.developQuality.value_or(2) == 1 ||
      !UsesPhotodiodeMaps(request_.sequence))
    return false;
  const LockScope scope(*s.lock);
  CZelCombinedRecipe view(LayersOf(s, request_));
  if (!ZelIsDvSettingActive(view)) return false;
  RefuseOtherPhotodiodeSettings(view);
  const auto* brought = As<CZelImageArray>(request_.info->attachedInput.get());
  const CZelImage* certainty = ZelFindImageInArray(brought, kImageKind_Certainty);
  if (certainty && FocusRecord::Of(*certainty).version == FocusRecord::kVersion) return false;
  uint32_t ratio = kZelProcessRatio_Full;
  Check(ZelSelectProcessRatio(request_.rect, request_.outputSize.width, &ratio, nullptr, true));
  return ratio == kZelProcessRatio_Full;
}

// The maps are those of the file, whatever picture the host starts from. `decoded` is null when it starts from one.
void ImageRequest::AttachPhotodiodeMaps(Image decoded) {
  if (!decoded) Check(Decode({}, decoded));
  const ICZelImageServer::Images staged = RunSubEngineStages(s, request_, *decoded, store_.get(), key_);
  const auto maps = MakeZel<CZelImageArray>();  // without the main picture, which the develop may let go
  for (const Image& image : *staged)
    if (image->imageKind != kImageKind_Stage) maps->Append(image);
  request_.info->attachedInput = maps;
}

bool ImageRequest::NeedsDecoding() {
  return request_.source == kZelImageSrc_FullView && !request_.input && StartsFromSource(request_.sequence);
}

// A JPEG file that is shown as a whole at half its size or less: it decodes to half the size in one go. Parts of it may
// begin between the pixels of that.
bool ImageRequest::IsSmallWhole() {
  const bool first = ZelIsFastPreviewFirstLevel(request_.sequence, request_.level);
  if (request_.sequence != kZelProcessSequenceType_Normal && !first) return false;
  const LockScope scope(*s.lock);
  return s.facts.fileKind == kZelFileKind_JPEG && s.status.developable && s.parse->HasValue(prop::ImageArea) &&
         request_.rect.x == 0 && request_.rect.y == 0 &&
         IsSame(SizeOf(request_.rect), FullViewSize(LayersOf(s, request_))) &&
         uint64_t{2} * request_.outputSize.width <= static_cast<uint32_t>(request_.rect.width);
}

ZelError ImageRequest::Decode(const ProgressTarget& progress, Image& decoded) {
  const uint32_t halvings = IsSmallWhole();
  ZelDevelopRequest decode;
  decode.sourceHalvings = halvings;
  decode.sequence = kZelProcessSequenceType_Decode;
  decode.keepSourceDepth = true;
  decode.withoutFileRecipe = true;
  decode.prepare = false;
  ZelRef<CZelRecipe> settings;
  {
    const LockScope scope(*s.lock);
    ZelImageAreaRecord area{};
    if (const ZelError error = s.parse->Get(prop::ImageArea, &area); error != kZelError_None)
      return kZelError_NotAnImage;
    decode.outputSize = {area.validWidth, area.validHeight};
    decode.rect = {0, 0, static_cast<int32_t>(area.validWidth), static_cast<int32_t>(area.validHeight)};
    settings = SettingsForDecoding(LayersOf(s, request_));
    decode.recipe = settings.get();
    // Without develop support the embedded thumbnail stands in, which is soon decoded again.
    if (s.modes.memoryCacheLevel != 0 && s.status.developable) store_ = s.kept.decoded;
    if (store_) key_ = SourceKeyOf(LayersOf(s, decode));
  }
  if (store_ && (decoded = store_->Find(key_, halvings))) return kZelError_None;
  const auto info = CloneOf(*request_.info);  // the usual picture, whatever form the host wants in the end
  decode.info = info.get();
  decode.info->values.imageMemoryMode = 0;
  decode.info->values.cloudImageMode = 0;
  decode.info->progress = progress;
  decode.sourceKey = &key_;  // another thread may choose another frame before the decode begins
  ZelError error = RunDevelopPipeline(s, decode, decoded);
  if (halvings != 0 && (error == kZelError_NotAnImage || error == kZelError_NotSupported)) {
    decode.sourceHalvings = 0;  // progressive files decode as a whole only
    error = RunDevelopPipeline(s, decode, decoded);
  }
  if (error != kZelError_None) return error;
  if (!decoded) return kZelError_OutOfMemory;
  decoded->workingCopy = store_ ? 0 : 1;  // a picture that is kept is not changed by this develop either
  if (store_) store_->Keep(key_, decoded, halvings);
  return kZelError_None;
}

// Lens aberrations are removed from the decoded source, before anything else is done with it.
bool ImageRequest::NeedsRestoration() {
  const CZelImage* input = request_.input;
  if (request_.source != kZelImageSrc_FullView || !StartsFromSource(request_.sequence) ||
      (input && (input->colorModel != kZelColorModel_Mosaic || input->processedProcType == kStepCVX)) ||
      !IsSame(SizeOf(request_.rect), request_.outputSize))
    return false;
  const LockScope scope(*s.lock);
  CZelCombinedRecipe view(LayersOf(s, request_));
  if (view.StateOf(prop::RestorationAmount) == 0 || !(view.GetOr(prop::RestorationAmount, 0) > 0) ||
      !ZelIsCVXEnabled(view, *s.parse))
    return false;
  return s.facts.fileKind != kZelFileKind_OR3 || view.GetOr(prop::RawSizeCode, 1) == 1;
}

ZelError ImageRequest::Restore(const ProgressTarget& progress, Image& restored) {
  // With the rectangle and the settings of the request, so that both find the same area of the sensor.
  ZelDevelopRequest restore;
  restore.sequence = kZelProcessSequenceType_CVX;
  restore.input = request_.input;
  restore.recipe = request_.recipe;
  restore.rect = request_.rect;
  if (!request_.recipe) {  // stamps are played with the photo's own settings, and what they copy is restored too
    const LockScope scope(*s.lock);
    restore.rect = ZelWithSourcesOfStamps(s, request_.rect);
  }
  restore.outputSize = SizeOf(restore.rect);
  const auto info = CloneOf(*request_.info);
  restore.info = info.get();
  restore.info->progress = progress;
  const ZelError error = RunDevelopPipeline(s, restore, restored);
  return error == kZelError_None && !restored ? kZelError_OutOfMemory : error;
}

ZelError ImageRequest::Run(Image& output) {
  const tagZelSize asked = request_.outputSize;
  const bool resample = asked.width != 0 && asked.height != 0;
  Complete();
  const double shrink = static_cast<double>(request_.outputSize.width) / SizeOf(request_.rect).width;
  if (request_.sequence == kZelProcessSequenceType_HDRComposite && !IsSame(SizeOf(request_.rect), request_.outputSize))
    return kZelError_NotSupported;

  // A preview whose reduction the host chooses is developed at the full size and reduced at the end.
  uint32_t ratio = kZelProcessRatio_Full;
  if (request_.level == kZelProcessLV_1st && request_.info->values.imageReductionMode == 1) {
    Check(ZelSelectProcessRatio(request_.rect, request_.outputSize.width, &ratio, nullptr, false));
    request_.outputSize = SizeOf(request_.rect);
  }
  if (plainRecipe_ && ZelIsFastHalfPreviewSequence(request_.sequence))
    request_.outputSize = {std::max(fullSize_.width / 2, 1u), std::max(fullSize_.height / 2, 1u)};
  const bool measures = NeedsSecondPhotodiodes();

  // The wrapper sits on a copy of the host's information, which other threads may use at the same time.
  const auto info = CloneOf(*request_.info);
  request_.info = info.get();
  const bool decodes = NeedsDecoding(), restores = NeedsRestoration();
  CZelPluralProgressWrapper progress;
  if (decodes || restores) {
    progress.Attach(info.get());
    std::vector<uint32_t> weights(size_t{decodes} + restores, 20);
    weights.push_back(100 - 20 * static_cast<uint32_t>(weights.size()));
    progress.SetStepWeights(weights);
  }
  Image decoded, restored;
  const auto tell = [&](uint32_t percent) {
    if (!decodes && !restores) return kZelError_None;
    uint32_t stop = 0;
    const uint32_t answer = CZelPluralProgressWrapper::OnProgress(percent, &progress, &stop);
    return answer != 0 || stop == 1 ? kZelError_Stopped : kZelError_None;
  };
  if (decodes) {
    ZelError error = Decode(info->progress, decoded);
    if (error == kZelError_None) error = tell(100);  // also when there was nothing to decode
    if (error != kZelError_None) return error;
    request_.input = decoded.get();
    request_.ownSource = true;
  }
  if (measures) AttachPhotodiodeMaps(decoded);
  if (restores) {
    ZelError error = tell(0);
    if (error == kZelError_None) error = Restore(info->progress, restored);
    if (error == kZelError_None) error = tell(100);
    if (error != kZelError_None) return error;
    request_.input = restored.get();
  }
  if (const ZelError error = tell(0); error != kZelError_None) return error;
  if (const ZelError error = RunDevelopPipeline(s, request_, output); error != kZelError_None) return error;
  if (!output) return kZelError_None;  // some kinds of work only prepare values

  if (resample && !IsSame(request_.outputSize, asked)) {
    output = output->CreateResizedImage(asked, 0);
    output->processRatio = ratio;
    output->scale = shrink;
  }
  const bool keepsStage =
      request_.sequence == kZelProcessSequenceType_Decode || request_.sequence == kZelProcessSequenceType_CVX;
  if (!keepsStage) output->imageKind = kImageKind_Main;
  output->workingCopy = 0;
  return kZelError_None;
}

// A file without a picture that can be developed may still have a thumbnail to show.
bool HasPicture(CZelImageServer& server) {
  const LockScope scope(*server.lock);
  if (server.status.developable && server.parse->HasValue(prop::ImageArea)) return true;
  ZelImageAreaRecord thumbnail{};
  return server.parse->Get(prop::ThumbnailImageArea, &thumbnail) == kZelError_None && thumbnail.present != 0 &&
         thumbnail.validWidth != 0 && thumbnail.validHeight != 0;
}

ZelError Process(CZelImageServer& server, ZelDevelopRequest request, CZelProcessImageInfo* info, Image& output) {
  return Guarded([&] {
    output = nullptr;
    if (const ZelError error = server.Refresh(); error != kZelError_None) return error;
    if (!HasPicture(server)) return kZelError_NotAnImage;
    ZelRef<CZelProcessImageInfo> usual;
    if (!info) {
      usual = MakeZel<CZelProcessImageInfo>();
      usual->progress = server.progress;
      info = usual.get();
    }
    request.info = info;
    const WorkerLimit limit(
        WorkersFor(info->values.threadPriority.value_or(request.threadPriority), ThreadCountOf(*info)));
    Image made;
    const ZelError error = ImageRequest(server, request).Run(made);
    if (error == kZelError_None) output = std::move(made);
    return error;
  });
}

}  // namespace

ZelError zel::RunProcessImage(CZelImageServer& server, const ZelDevelopRequest& request, Image& output) {
  return Process(server, request, request.info, output);
}

ZelError CZelImageServer::ProcessImage(kZelImageSrc source, kZelProcessLV level, tagZelRect rect, tagZelSize size,
                                       Image& image) {
  return ProcessImageEx(source, kZelProcessSequenceType_Normal, level, rect, size, nullptr, image);
}

ZelError CZelImageServer::ProcessImageWithImage(CZelImage& input, kZelProcessLV level, tagZelRect rect, tagZelSize size,
                                                Image& image) {
  return ProcessImageWithImageEx(input, kZelProcessSequenceType_Normal, level, rect, size, nullptr, image);
}

ZelError CZelImageServer::ProcessImageEx(kZelImageSrc source, kZelProcessSequenceType sequence, kZelProcessLV level,
                                         tagZelRect rect, tagZelSize size, CZelProcessImageInfo* info, Image& image) {
  ZelDevelopRequest request;
  request.source = source;
  request.sequence = sequence;
  request.level = level;
  request.rect = rect;
  request.outputSize = size;
  return Process(*this, request, info, image);
}

ZelError CZelImageServer::ProcessImageWithImageEx(CZelImage& input, kZelProcessSequenceType sequence,
                                                  kZelProcessLV level, tagZelRect rect, tagZelSize size,
                                                  CZelProcessImageInfo* info, Image& image, CZelObject* extra,
                                                  Images* images) {
  ZelDevelopRequest request;
  request.source = static_cast<kZelImageSrc>(input.imageSource);
  request.sequence = sequence;
  request.level = level;
  request.rect = rect;
  request.outputSize = size;
  request.input = &input;
  request.extra = extra;
  request.images = images;
  return Process(*this, request, info, image);
}
