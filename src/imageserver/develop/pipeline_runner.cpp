#include "imageserver/develop/pipeline_runner.h"

#include <algorithm>
#include <chrono>
#include <utility>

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

bool HasLevelsFarAboveThoseShot(CZelPropertyServer& run) {
  ZelLevelRecord used{}, shot{};
  CZelPropertyContainer* captured = run.layers().atCapture;
  return captured && run.ReadRecord(prop::LevelRecord, &used) && captured->ReadRecord(prop::LevelRecord, &shot) &&
         (used.levels.white > 2 * shot.levels.white || used.levels.middle > 2 * shot.levels.middle);
}

class PipelineRun {
 public:
  PipelineRun(PhotoMoment& photo, const ZelDevelopRequest& request) : photo_(photo), request_(request) {}
  ZelRef<CZelImage> Develop();

 private:
  using Image = ZelRef<CZelImage>;

  void ChooseSource();
  uint32_t GpuMode() const;
  void BuildParameters();
  void PrepareSteps();
  void LendShrinkImage();
  Image MakePicture(CZelDevelopServer& develop);
  void TakeResults(ZelError result);
  void Describe(CZelImage& picture) const;

  PhotoMoment& photo_;
  ZelDevelopRequest request_;
  Margins margins_;
  bool isRawDevelop_ = false;  // RAW data are asked for; ChooseSource can still put an embedded picture in their place
  bool showsAll_ = false;      // the whole full view is asked for
  bool foundDamage_ = false;   // a step found the data of its picture damaged
  ZelRef<CZelPropertyServer> run_;
  std::vector<uint8_t> sourceKey_;
};

// A picture that stands in for another one has a size of its own.
void PipelineRun::ChooseSource() {
  const kZelImageSrc asked = std::exchange(request_.source, ShownSource(photo_, request_.source));
  if (request_.source == asked) return;
  const ZelLayers layers = LayersOf(photo_, request_);
  const tagZelSize from = ShownSize(layers, asked), to = ShownSize(layers, request_.source);
  const auto convert = [](int32_t& start, int32_t& length, double scale) {
    start = ToInt(start * scale);
    length = std::max(ToInt(length * scale + 0.5), 1);
  };
  convert(request_.rect.x, request_.rect.width, static_cast<double>(to.width) / from.width);
  convert(request_.rect.y, request_.rect.height, static_cast<double>(to.height) / from.height);
}

// A host asks for the GPU or no picture (mode 1), or for the GPU or else a develop without it (mode 2). What no GPU
// module can do is developed without it in both.
uint32_t PipelineRun::GpuMode() const {
  const CZelProcessImageInfo::Values& wanted = request_.info->values;
  if (wanted.gpuAccelerationMode == 0 || wanted.imageReductionMode != 0 || request_.source != kZelImageSrc_FullView ||
      run_->GetOr(prop::RawSizeCode, kFullRawSize) != kFullRawSize || run_->GetOr(prop::IsLegacyEngineModel, 0) != 0)
    return 0;
  if (wanted.gpuAccelerationMode == 1 && HasLevelsFarAboveThoseShot(*run_)) return 0;  // hosts know it so
  return wanted.gpuAccelerationMode;
}

void PipelineRun::BuildParameters() {
  run_ = BuildDevelopParameters(photo_, request_);
  request_.source = run_->values.imageSource;  // an input keeps the one that it was made from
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
  if (const ZelPropertyID sizeId = ZelSizePropertyOfSource(request_.source); sizeId != 0)
    Check(ZelCalcSourceRectForOutputRect(*run_, sizeId, request_.rect, request_.outputSize, nullptr, nullptr));
}

// The shrink image is a small copy of the source by which steps judge the lighting. Like a source that is kept, it is
// good for as long as the key is the same.
void PipelineRun::LendShrinkImage() {
  if (!isRawDevelop_ || request_.source != kZelImageSrc_FullView) return;
  sourceKey_ = SourceKeyOf(*SettingsForDecoding(LayersOf(photo_, request_)), *photo_.parse);
  if (sourceKey_ == photo_.kept.shrinkKey) run_->shrinkImage = photo_.kept.shrinkImage;
}

ZelRef<CZelImage> PipelineRun::MakePicture(CZelDevelopServer& develop) {
  Image picture;
  const ZelError developed = develop.ProcessImage(request_.input, picture, request_.extra, request_.images, GpuMode());
  // This code tells of damaged data, but a host may stop a develop with any code, also with this one.
  foundDamage_ = developed == kZelError_NotAnImage && run_->reports.stopCode() == kZelError_None;
  Check(developed);
  const ProgressTarget& host = request_.info->progress;
  const bool wantsLastReport = host.function && host.option != 0;
  if (!wantsLastReport) return picture;
  uint32_t stop = 0;
  Check(static_cast<ZelError>(host.function(100, host.context, &stop)));
  if (stop == 1) throw CZelException(kZelError_Stopped);
  return picture;
}

void PipelineRun::PrepareSteps() {
  ApplyLensDiagnostics(*run_);
  if (!isRawDevelop_) return;
  const bool restores = request_.sequence == kZelProcessSequenceType_CVX;
  if (restores && run_->IsOn(prop::RestorationAmount)) Check(AttachLensObject(*run_, *run_->parseData()));
  const bool develops = !restores && request_.sequence != kZelProcessSequenceType_Decode;
  if (develops && request_.source == kZelImageSrc_FullView && ZelUsesSecondPhotodiodes(*run_))
    RefusePhotodiodeSettingsButSharpening(*run_);
}

// What later requests need of a run, also of one that failed.
void PipelineRun::TakeResults(ZelError result) {
  if (run_->shrinkImage) {
    photo_.kept.shrinkImage = run_->shrinkImage;
    photo_.kept.shrinkKey = sourceKey_;
  }
  // With an input, the full view did decode, but to damaged data: there is nothing to develop in this photo, and its
  // settings go. They stay when a source does not decode, or only a preview or thumbnail is damaged.
  if (foundDamage_ && request_.input && request_.source == kZelImageSrc_FullView) {
    photo_.status.developable = false;
    DropAllSettings(photo_);
  }
  if (result != kZelError_None) {
    NoteDecodeFailure(photo_, *run_);
    return;
  }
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
  if (showsAll_ && request_.source == kZelImageSrc_FullView &&
      ZelIsFastPreviewFirstLevel(request_.sequence, request_.level)) {
    const auto number = [](auto value) { return static_cast<double>(value); };
    const double record[] = {number(request_.rect.x),           number(request_.rect.y),
                             number(request_.rect.width),       number(request_.rect.height),
                             number(request_.outputSize.width), number(request_.outputSize.height)};
    std::copy(std::begin(record), std::end(record), picture.develop.firstPreviewLevel);
  }
  HideMargins(margins_, picture);
}

ZelRef<CZelImage> PipelineRun::Develop() {
  const bool prepareOnly = request_.sequence == kZelProcessSequenceType_PrepareHilightShadowParameter;
  isRawDevelop_ = photo_.facts.isRaw() && !ZelIsEmbeddedImageSource(request_.source);
  // The shrink image is prepared, for hosts that want the first move of a slider to be as quick as the later ones.
  // Thumbnails are developed without one.
  if (prepareOnly && (!isRawDevelop_ || request_.source == kZelImageSrc_Thumbnail)) return nullptr;
  if (request_.rect.width == 0 || request_.rect.height == 0 || request_.outputSize.width == 0 ||
      request_.outputSize.height == 0)
    throw CZelException(kZelError_NullPointer);
  if (prepareOnly) request_.prepare = false;  // the shrink image needs no tables
  if (isRawDevelop_) margins_ = AddMargins(photo_, request_);
  ChooseSource();
  const tagZelSize full = FullViewSize(LayersOf(photo_, request_));
  showsAll_ = static_cast<uint32_t>(request_.rect.width) == full.width &&
              static_cast<uint32_t>(request_.rect.height) == full.height;
  BuildParameters();
  PrepareSteps();
  const auto develop = ZelCreateDevelopServer(run_, photo_.model);
  if (!develop) throw CZelException(kZelError_OutOfMemory);
  ZelConvertHistoriesForRun(*run_, request_, develop->GetOutputScale());
  LendShrinkImage();

  Image picture;
  const ZelError result = Guarded([&] {
    if (!prepareOnly) {
      picture = MakePicture(*develop);
    } else if (request_.input && !run_->shrinkImage) {  // hosts have to give the decoded picture
      run_->shrinkImage = develop->MakeShrinkImage(request_.input);
    }
    return kZelError_None;
  });
  // A picture for the cloud keeps its margins in sight, and was not developed with the photo's settings: the photo
  // learns nothing from it.
  if (request_.isForCloud()) {
    Check(result);
    return picture;
  }
  TakeResults(result);
  Check(result);
  if (picture) Describe(*picture);
  return picture;
}

}  // namespace

ZelRef<CZelImage> RunDevelopPipeline(PhotoMoment& photo, const ZelDevelopRequest& request) {
  const auto start = std::chrono::steady_clock::now();
  auto picture = PipelineRun(photo, request).Develop();
  if (IsRequestTimingOn())
    LogProcessRequest(photo.photo(), request, /*input=*/nullptr,
                      std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  return picture;
}

}  // namespace zel
