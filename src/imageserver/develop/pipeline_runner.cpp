#include "imageserver/develop/pipeline_runner.h"

#include <algorithm>
#include <chrono>

#include "base/numbers.h"
#include "camera/raw_levels.h"
#include "camera/request_names.h"
#include "imageserver/develop/decode_source.h"
#include "imageserver/develop/lens_diagnostics.h"
#include "imageserver/develop/margins.h"
#include "imageserver/develop/request_log.h"
#include "imageserver/develop/source_key.h"
#include "imageserver/edits/raw_size_change.h"
#include "imageserver/retouching/retouching.h"
#include "imageserver/retouching/run_histories.h"
#include "lens/restoration/lens_blur.h"
#include "pipeline/develop_server.h"
#include "proc/photodiode_operation.h"
#include "property/image_area_record.h"
#include "run/develop_predicates.h"
#include "run/geometry/output_geometry.h"

namespace zel {
namespace {

// A file that the engine cannot develop shows its embedded thumbnail, or its main image where it names that as its
// thumbnail too.
kZelImageSrc ShownSource(const PhotoState& photo, kZelImageSrc asked) {
  if (photo.status.developable) return asked;
  ZelImageAreaRecord thumbnail{}, main{};
  const bool fromMain = photo.facts.isJpegOrTiff() &&
                        photo.parse->Get(prop::ThumbnailImageArea, &thumbnail) == kZelError_None &&
                        photo.parse->Get(prop::ImageArea, &main) == kZelError_None && thumbnail.format == main.format &&
                        thumbnail.offset == main.offset;
  return fromMain ? kZelImageSrc_FullView : kZelImageSrc_DCFThumbnail;
}

// The picture that is shown in the place of the one asked for has a size of its own.
void AskForShownSource(const PhotoState& photo, ZelDevelopRequest& request) {
  const kZelImageSrc shown = ShownSource(photo, request.source);
  if (shown == request.source) return;
  const ZelLayers layers = LayersOf(photo, request);
  const tagZelSize from = ShownSize(layers, request.source), to = ShownSize(layers, shown);
  const auto convert = [](int32_t& start, int32_t& length, double scale) {
    start = ToInt(start * scale);
    length = std::max(ToInt(length * scale + 0.5), 1);
  };
  convert(request.rect.x, request.rect.width, static_cast<double>(to.width) / from.width);
  convert(request.rect.y, request.rect.height, static_cast<double>(to.height) / from.height);
  request.source = shown;
}

bool AsksForRawData(const PhotoState& photo, const ZelDevelopRequest& request) {
  return photo.facts.isRaw() && !ZelIsEmbeddedImageSource(request.source);
}

// One request: all that it is developed with, and what the photo keeps of it.
class PipelineRun {
 public:
  PipelineRun(PhotoMoment& photo, const ZelDevelopRequest& asked);
  ZelRef<CZelImage> MakePicture();
  void MakeShrinkImage();  // a small copy of the source, by which steps judge the lighting

 private:
  // Of an input the source that it was made from counts, not that of the request.
  bool ShowsFullView() const { return run_->values.imageSource == kZelImageSrc_FullView; }
  void BuildParameters();
  void PrepareForRawData();
  uint32_t GpuMode() const;
  ZelError TellEnd() const;
  void TakeResults(ZelError result);
  void Describe(CZelImage& picture) const;

  PhotoMoment& photo_;
  ZelDevelopRequest request_;  // with margins, and for the source that is shown
  Margins margins_;
  bool showsAll_ = false;  // of the full view
  ZelRef<CZelPropertyServer> run_;
  ZelRef<CZelDevelopServer> server_;
  std::vector<uint8_t> shrinkKey_;  // of the source that the shrink image is made of
};

PipelineRun::PipelineRun(PhotoMoment& photo, const ZelDevelopRequest& asked) : photo_(photo), request_(asked) {
  if (asked.rect.width == 0 || asked.rect.height == 0 || asked.outputSize.width == 0 || asked.outputSize.height == 0)
    throw CZelException(kZelError_NullPointer);
  // Margins are measured in the picture that is asked for, all that follows in the one that is shown.
  if (AsksForRawData(photo, asked)) margins_ = AddMargins(photo_, request_);
  AskForShownSource(photo_, request_);
  const tagZelSize full = FullViewSize(LayersOf(photo_, request_));
  showsAll_ = static_cast<uint32_t>(request_.rect.width) == full.width &&
              static_cast<uint32_t>(request_.rect.height) == full.height;
  BuildParameters();
  ApplyLensDiagnostics(*run_);
  if (AsksForRawData(photo, asked)) PrepareForRawData();
  server_ = ZelCreateDevelopServer(run_, photo_.model);
  if (!server_) throw CZelException(kZelError_OutOfMemory);
  ZelConvertHistoriesForRun(*run_, request_, server_->GetOutputScale());
}

void PipelineRun::BuildParameters() {
  run_ = BuildDevelopParameters(photo_, request_);
  const CZelProcessImageInfo::Values& wanted = request_.info->values;
  run_->progress = request_.info->progress;
  run_->imageArray = request_.info->attachedInput;
  run_->SetAttachedObject(photo_.specialPluginObject.get());
  CZelProcessData& process = *run_->processData();
  if (wanted.cloudImageMode != 0)
    process.SetIfHeld(prop::RunCloudImageMode, static_cast<int32_t>(wanted.cloudImageMode));
  process.SetIfHeld(prop::RunSIMDPriority, static_cast<int32_t>(wanted.simdPriority));
  process.SetIfHeld(kZelPropertyRunProcessingRecord, wanted.processingRecord);
  // Refuses now what the develop would find no place for in the source.
  if (const ZelPropertyID sizeId = ZelSizePropertyOfSource(run_->values.imageSource); sizeId != 0)
    Check(ZelCalcSourceRectForOutputRect(*run_, sizeId, request_.rect, request_.outputSize, nullptr, nullptr));
}

void PipelineRun::PrepareForRawData() {
  const bool restores = request_.sequence == kZelProcessSequenceType_CVX;
  if (restores && run_->IsOn(prop::RestorationAmount)) Check(AttachLensObject(*run_, *run_->parseData()));
  if (!ShowsFullView()) return;
  const bool develops = !restores && request_.sequence != kZelProcessSequenceType_Decode;
  if (develops && ZelUsesSecondPhotodiodes(*run_)) RefusePhotodiodeSettingsButSharpening(*run_);
  // Like a source that is kept, the shrink image is good for as long as the key is the same.
  shrinkKey_ = SourceKeyOf(*SettingsForDecoding(LayersOf(photo_, request_)), *photo_.parse);
  if (shrinkKey_ == photo_.kept.shrinkKey) run_->shrinkImage = photo_.kept.shrinkImage;
}

bool HasLevelsFarAboveThoseShot(CZelPropertyServer& run) {
  ZelLevelRecord used{}, shot{};
  CZelPropertyContainer* captured = run.layers().atCapture;
  return captured && run.ReadRecord(prop::LevelRecord, &used) && captured->ReadRecord(prop::LevelRecord, &shot) &&
         (used.levels.white > 2 * shot.levels.white || used.levels.middle > 2 * shot.levels.middle);
}

// A host asks for the GPU or no picture (mode 1), or for the GPU or else a develop without it (mode 2). What no GPU
// module can do is developed without it in both.
uint32_t PipelineRun::GpuMode() const {
  const CZelProcessImageInfo::Values& wanted = request_.info->values;
  if (wanted.gpuAccelerationMode == 0 || wanted.imageReductionMode != 0 || !ShowsFullView() ||
      run_->GetOr(prop::RawSizeCode, kFullRawSize) != kFullRawSize || run_->GetOr(prop::IsLegacyEngineModel, 0) != 0)
    return 0;
  if (wanted.gpuAccelerationMode == 1 && HasLevelsFarAboveThoseShot(*run_)) return 0;  // hosts know it so
  return wanted.gpuAccelerationMode;
}

// Some hosts want a last report.
ZelError PipelineRun::TellEnd() const {
  const ProgressTarget& host = request_.info->progress;
  if (!host.function || host.option == 0) return kZelError_None;
  uint32_t stop = 0;
  const auto answer = static_cast<ZelError>(host.function(100, host.context, &stop));
  return answer == kZelError_None && stop == 1 ? kZelError_Stopped : answer;
}

ZelRef<CZelImage> PipelineRun::MakePicture() {
  ZelRef<CZelImage> picture;
  const ZelError developed = server_->ProcessImage(request_.input, picture, request_.extra, request_.images, GpuMode());
  const ZelError result = developed == kZelError_None ? TellEnd() : developed;
  // A picture for the cloud keeps its margins in sight, and was not developed with the photo's settings: the photo
  // learns nothing from it.
  if (request_.isForCloud()) {
    Check(result);
    return picture;
  }
  // This code tells of damaged data, but a host may stop a develop with any code, also with this one.
  const bool isDamaged = developed == kZelError_NotAnImage && run_->reports.stopCode() == kZelError_None;
  // The input for a full view had been decoded before. Where it turns out damaged there is nothing to develop in this
  // photo, and its settings go. They stay when a source does not decode, as somebody may still be writing the file,
  // or when only a preview or thumbnail is damaged.
  if (isDamaged && request_.input && ShowsFullView()) {
    photo_.status.developable = false;
    DropAllSettings(photo_);
  }
  TakeResults(result);
  Check(result);
  if (picture) Describe(*picture);
  return picture;
}

void PipelineRun::MakeShrinkImage() {
  if (run_->shrinkImage || !request_.input) return;  // an earlier one is still good, or the host gave no picture
  const ZelError result = Guarded([&] {
    run_->shrinkImage = server_->MakeShrinkImage(request_.input);
    return kZelError_None;
  });
  if (!request_.isForCloud()) TakeResults(result);
  Check(result);
}

// What later requests need of a run, also of one that failed.
void PipelineRun::TakeResults(ZelError result) {
  if (run_->shrinkImage) {
    photo_.kept.shrinkImage = run_->shrinkImage;
    photo_.kept.shrinkKey = shrinkKey_;
  }
  if (result != kZelError_None) return NoteDecodeFailure(photo_, *run_);
  if (request_.sequence == kZelProcessSequenceType_CVX) {
    constexpr auto kFilter = ZelCacheSlot::RestorationFilter;
    photo_.process->slot(kFilter) = run_->processData()->slot(kFilter);
    // The analysis of the photo, which is saved with its settings.
    if (const auto* analysis = run_->GetObject<CZelObject>(kZelPropertyRestorationAnalysis))
      photo_.memory->SetObjectIfHeld(kZelPropertyRestorationAnalysis, analysis);
  }
  if (request_.retouching) request_.retouching->TakeSavedAreas(*run_);
}

void PipelineRun::Describe(CZelImage& picture) const {
  // Stored pictures carry this record, though the engine does not read it.
  if (showsAll_ && ShowsFullView() && ZelIsFastPreviewFirstLevel(request_.sequence, request_.level)) {
    auto& [x, y, width, height, outputWidth, outputHeight] = picture.develop.firstPreviewLevel;
    x = request_.rect.x, y = request_.rect.y, width = request_.rect.width, height = request_.rect.height;
    outputWidth = request_.outputSize.width, outputHeight = request_.outputSize.height;
  }
  HideMargins(margins_, picture);
}

// For hosts that want the first move of a slider to be as quick as the later ones.
void PrepareShrinkImage(PhotoMoment& photo, ZelDevelopRequest request) {
  if (!AsksForRawData(photo, request) || request.source == kZelImageSrc_Thumbnail) return;  // developed without one
  request.prepare = false;  // the shrink image needs no tables
  PipelineRun(photo, request).MakeShrinkImage();
}

}  // namespace

ZelRef<CZelImage> RunDevelopPipeline(PhotoMoment& photo, const ZelDevelopRequest& request) {
  const auto start = std::chrono::steady_clock::now();
  ZelRef<CZelImage> picture;
  if (request.sequence == kZelProcessSequenceType_PrepareHilightShadowParameter) {
    PrepareShrinkImage(photo, request);
  } else {
    picture = PipelineRun(photo, request).MakePicture();
  }
  if (IsRequestTimingOn())
    LogProcessRequest(photo.photo(), request, /*input=*/nullptr,
                      std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  return picture;
}

}  // namespace zel
