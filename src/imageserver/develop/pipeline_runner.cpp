#include "imageserver/develop/pipeline_runner.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "camera/request_names.h"
#include "imageserver/develop/decode_source.h"
#include "imageserver/develop/lens_diagnostics.h"
#include "imageserver/develop/request_log.h"
#include "imageserver/develop/source_key.h"
#include "imageserver/retouching/retouching.h"
#include "imageserver/retouching/run_histories.h"
#include "lens/restoration/lens_blur.h"
#include "pipeline/develop_server.h"
#include "pipeline/work_kinds.h"
#include "proc/photodiode_operation.h"
#include "property/image_area_record.h"
#include "run/computed_properties.h"
#include "run/develop_predicates.h"
#include "run/geometry/output_geometry.h"
#include "run/geometry/reduction.h"
#include "run/lens_state.h"

namespace zel {
namespace {

// Neighbour pixels that a later level of a preview develops beside those that were asked for, so that filters see them.
struct Margins {
  uint32_t left = 0, right = 0, top = 0, bottom = 0;
  bool any() const { return left + right + top + bottom != 0; }
};

// Whole pixels of the photo that are almost whole ones of the result too: else the part would lie beside its place, and
// the edge of a straightened photo would take in the dark of the empty corners. Even, as the cells of the sensor are.
int32_t MarginAt(double scale) {
  constexpr int32_t kLeast = 16, kMost = 32;
  const auto aside = [scale](int32_t margin) { return std::abs(margin * scale - std::round(margin * scale)); };
  int32_t best = kLeast;
  for (int32_t margin = kLeast; margin <= kMost; margin += 2)
    if (aside(margin) < aside(best) - 1e-6) best = margin;
  return best;
}

void WidenAxis(int32_t& start, int32_t& length, uint32_t full, double scale, uint32_t& before, uint32_t& after) {
  const int32_t margin = MarginAt(scale);
  if (static_cast<uint32_t>(length) >= full) return;
  int32_t first = 0, last = 0;
  if (start > margin) {
    start -= margin;
    length += margin;
    first = margin;
  }
  if (int64_t{start} + margin + length < full) {
    length += margin;
    last = margin;
  }
  before = static_cast<uint32_t>(first * scale + 0.5);
  after = static_cast<uint32_t>(last * scale + 0.5);
}

// A first level that holds only a part of the photo has no neighbours to give.
bool ShowsPart(const CZelImage* input) {
  return input && (input->develop.requestedRect.width < input->develop.sourceSize.width ||
                   input->develop.requestedRect.height < input->develop.sourceSize.height);
}

// A file that the engine cannot develop still shows its embedded thumbnail. A picture file whose thumbnail is made from
// the main image shows that.
kZelImageSrc ShownSource(const PhotoState& photo, kZelImageSrc asked) {
  if (photo.status.developable) return asked;
  ZelImageAreaRecord thumbnail{}, main{};
  const bool fromMain = photo.facts.isJpegOrTiff() &&
                        photo.parse->Get(prop::ThumbnailImageArea, &thumbnail) == kZelError_None &&
                        photo.parse->Get(prop::ImageArea, &main) == kZelError_None && thumbnail.format == main.format &&
                        thumbnail.offset == main.offset;
  return fromMain ? kZelImageSrc_FullView : kZelImageSrc_DCFThumbnail;
}

class PipelineRun {
 public:
  PipelineRun(PhotoMoment& photo, const ZelDevelopRequest& request) : photo_(photo), request_(request) {}
  ZelRef<CZelImage> Develop();

 private:
  using Image = ZelRef<CZelImage>;

  void Widen();
  void ChooseSource();
  uint32_t GpuMode() const;
  void BuildParameters();
  void SwitchOffRetouching(CZelRecipe& ownRecipe);
  void PrepareLens();
  void LendShrinkImage();
  void PrepareShrinkImage(CZelDevelopServer& develop);
  Image MakePicture(CZelDevelopServer& develop);
  void TakeResults(ZelError result);
  void Describe(CZelImage& picture) const;
  void NarrowValidRect(CZelImage& image) const;

  PhotoMoment& photo_;
  ZelDevelopRequest request_;
  Margins margins_;
  bool raw_ = false;          // RAW data are developed, not an embedded picture
  bool fullFrame_ = false;    // the whole full view is asked for
  bool undecodable_ = false;  // the develop found the data of its picture damaged
  ZelRef<CZelPropertyServer> run_;
  std::vector<uint8_t> sourceKey_;
};

void PipelineRun::Widen() {
  const bool laterPreview = ZelIsFastPreviewLaterLevel(request_.sequence, request_.level);
  const uint32_t model = photo_.parse->GetOr(prop::ModelKey, photo_.facts.modelID);
  const bool finishedOfCompact = request_.sequence == kZelProcessSequenceType_Normal &&
                                 request_.level != kZelProcessLV_1st && !ZelIsLegacyEngineModel(model) &&
                                 !ZelIsSystemCameraModel(model);
  if (!raw_ || !(laterPreview || finishedOfCompact)) return;
  const double sx = static_cast<double>(request_.outputSize.width) / static_cast<uint32_t>(request_.rect.width);
  const double sy = static_cast<double>(request_.outputSize.height) / static_cast<uint32_t>(request_.rect.height);
  const bool isReduced = sx < 1.0 || sy < 1.0;
  if (!isReduced || (laterPreview && ShowsPart(request_.input))) return;
  // Above half size, and always outside previews, the picture is reduced only once it is finished. That mixes the
  // margins into its edge, and in a straightened photo they can hold the dark of the empty corners: it gets none then.
  const bool isReducedLast = !laterPreview || std::max(sx, sy) > 0.5;
  if (isReducedLast && CZelCombinedRecipe(LayersOf(photo_, request_)).GetOr(prop::FineRotation, 0) != 0) return;
  tagZelSize full{};
  Check(ZelGetComputedPropertyData(LayersOf(photo_, request_), ZelTrimIndexToPropertyId(request_.source), 0,
                                   sizeof full, &full));
  WidenAxis(request_.rect.x, request_.rect.width, full.width, sx, margins_.left, margins_.right);
  WidenAxis(request_.rect.y, request_.rect.height, full.height, sy, margins_.top, margins_.bottom);
  request_.outputSize.width += margins_.left + margins_.right;
  request_.outputSize.height += margins_.top + margins_.bottom;
}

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

// What a GPU module cannot do is developed without it, also when the host insists on it.
uint32_t PipelineRun::GpuMode() const {
  const CZelProcessImageInfo::Values& wanted = request_.info->values;
  if (wanted.gpuAccelerationMode == 0 || wanted.imageReductionMode != 0 || request_.source != kZelImageSrc_FullView ||
      run_->GetOr(prop::RawSizeCode, 1) != 1 || run_->GetOr(prop::IsLegacyEngineModel, 0) != 0)
    return 0;
  constexpr uint32_t kGpuOrNoPicture = 1;
  ZelLevelRecord used{}, shot{};
  CZelPropertyContainer* captured = run_->layers().atCapture;
  const bool stretched = wanted.gpuAccelerationMode == kGpuOrNoPicture && captured &&
                         run_->ReadRecord(prop::LevelRecord, &used) && captured->ReadRecord(prop::LevelRecord, &shot) &&
                         (used.levels.white > 2 * shot.levels.white || used.levels.middle > 2 * shot.levels.middle);
  return stretched ? 0 : wanted.gpuAccelerationMode;
}

void PipelineRun::BuildParameters() {
  run_ = BuildDevelopParameters(photo_, request_);
  request_.source = run_->values.imageSource;
  const CZelProcessImageInfo::Values& wanted = request_.info->values;
  run_->progress = request_.info->progress;
  run_->imageArray = request_.info->attachedInput;
  run_->SetAttachedObject(photo_.specialPluginObject.get());
  if (CZelProcessData* process = run_->processData()) {
    if (wanted.cloudImageMode != 0)
      process->SetIfHeld(prop::RunCloudImageMode, static_cast<int32_t>(wanted.cloudImageMode));
    process->SetIfHeld(prop::RunSIMDPriority, static_cast<int32_t>(wanted.simdPriority));
    process->SetIfHeld(kZelPropertyRunProcessingRecord, wanted.reserved);
  }
  if (request_.info->recipe) SwitchOffRetouching(*request_.info->recipe);
  // Refuses now what the develop would find no place for in the source.
  if (const ZelPropertyID sizeId = ZelTrimIndexToPropertyId(request_.source); sizeId != 0)
    Check(ZelCalcSourceRectForOutputRect(*run_, sizeId, request_.rect, request_.outputSize, nullptr, nullptr));
}

// A recipe for this request alone can switch retouching off without having a history of its own.
void PipelineRun::SwitchOffRetouching(CZelRecipe& ownRecipe) {
  constexpr ZelPropertyID kSwitches[][2] = {{kZelPropertyCopyStampActive, kZelPropertyCopyStampHistory},
                                            {kZelPropertyDustDeleteActive, kZelPropertyDustDeleteHistory}};
  for (const auto& [active, history] : kSwitches) {
    uint32_t state = 1;
    if (ownRecipe.GetPropertyState(active, &state) != kZelError_None || state != 0) continue;
    run_->SetStateIfHeld(active, 0);
    run_->SetStateIfHeld(history, 0);
    const ZelLayers layers = run_->layers();
    for (CZelPropertyContainer* layer : {layers.memory, layers.file})
      if (layer) layer->ResetIfHeld(history);
  }
}

// The shrink image holds for as long as a decoded source would.
void PipelineRun::LendShrinkImage() {
  if (!raw_ || request_.source != kZelImageSrc_FullView) return;
  sourceKey_ = SourceKeyOf(*SettingsForDecoding(LayersOf(photo_, request_)), *photo_.parse);
  if (sourceKey_ == photo_.kept.shrinkKey) run_->shrinkImage = photo_.kept.shrinkImage;
}

// For hosts that want the first move of a slider to be as quick as the later ones.
void PipelineRun::PrepareShrinkImage(CZelDevelopServer& develop) {
  if (request_.input && !run_->shrinkImage) run_->shrinkImage = develop.MakeOhyearShrinkImage(request_.input);
}

ZelRef<CZelImage> PipelineRun::MakePicture(CZelDevelopServer& develop) {
  Image picture;
  const ZelError developed = develop.ProcessImage(request_.input, picture, request_.extra, request_.images, GpuMode());
  // A host may stop a develop with any code, also with the one for damaged files.
  undecodable_ = developed == kZelError_NotAnImage && run_->reports.stopCode() == kZelError_None;
  Check(developed);
  const ProgressTarget& host = request_.info->progress;
  if (!host.function || host.option == 0) return picture;
  uint32_t stop = 0;
  Check(static_cast<ZelError>(host.function(100, host.context, &stop)));
  if (stop == 1) throw CZelException(kZelError_Stopped);
  return picture;
}

void PipelineRun::PrepareLens() {
  ApplyLensDiagnostics(*run_);
  if (!raw_ || request_.sequence == kZelProcessSequenceType_Decode) return;
  if (request_.sequence == kZelProcessSequenceType_CVX) {
    if (run_->IsOn(prop::RestorationAmount)) Check(AttachLensObject(*run_, *run_->parseData()));
    return;
  }
  if (request_.source == kZelImageSrc_FullView && ZelIsDvSettingActive(*run_)) RefuseOtherPhotodiodeSettings(*run_);
}

void PipelineRun::NarrowValidRect(CZelImage& image) const {
  tagZelFRect& v = image.validRect;
  const auto narrow = [](double& start, double& length, uint32_t before, uint32_t after, uint32_t size) {
    start = std::clamp<double>(start + before, 0, size == 0 ? 0 : size - 1);
    length = std::clamp<double>(length - before - after, 0, size);
    if (start + length > size) start = std::max<double>(size - length, 0);
  };
  narrow(v.x, v.width, margins_.left, margins_.right, image.width);
  narrow(v.y, v.height, margins_.top, margins_.bottom, image.height);
}

// What later requests need of a run, also of one that failed.
void PipelineRun::TakeResults(ZelError result) {
  if (run_->shrinkImage) photo_.kept.shrinkImage = run_->shrinkImage, photo_.kept.shrinkKey = sourceKey_;
  // The source of the photo itself has decoded, but its data are damaged, so there is nothing to develop. A damaged
  // preview or thumbnail does not tell that, nor does a source that did not decode.
  if (undecodable_ && request_.source == kZelImageSrc_FullView && request_.input) {
    photo_.status.developable = false;
    CleanUpParseData(photo_);
  }
  if (result != kZelError_None) {
    TakeDecodeFailure(photo_, *run_);
  } else if (request_.sequence == kZelProcessSequenceType_CVX) {
    constexpr auto kProfile = ZelCacheSlot::RestorationFilter;
    if (photo_.process && run_->processData()) photo_.process->slot(kProfile) = run_->processData()->slot(kProfile);
    if (const auto* analysis = run_->GetObject<CZelObject>(kZelPropertyRestorationAnalysis))
      photo_.memory->SetObjectIfHeld(kZelPropertyRestorationAnalysis, analysis);
  }
  if (result == kZelError_None && request_.retouching) request_.retouching->TakeSavedAreas(*run_);
}

void PipelineRun::Describe(CZelImage& picture) const {
  // Stored pictures carry this record, though the engine does not read it.
  if (fullFrame_ && request_.source == kZelImageSrc_FullView &&
      ZelIsFastPreviewFirstLevel(request_.sequence, request_.level)) {
    const auto number = [](auto value) { return static_cast<double>(value); };
    const double record[] = {number(request_.rect.x),           number(request_.rect.y),
                             number(request_.rect.width),       number(request_.rect.height),
                             number(request_.outputSize.width), number(request_.outputSize.height)};
    std::copy(std::begin(record), std::end(record), picture.develop.firstPreviewLevel);
  }
  if (margins_.any()) NarrowValidRect(picture);
}

ZelRef<CZelImage> PipelineRun::Develop() {
  const bool prepareOnly = request_.sequence == kZelProcessSequenceType_PrepareHilightShadowParameter;
  raw_ = photo_.facts.isRaw() && !ZelIsEmbeddedImageSource(request_.source);
  if (prepareOnly && !(raw_ && request_.source != kZelImageSrc_Thumbnail)) return nullptr;
  if (request_.rect.width == 0 || request_.rect.height == 0 || request_.outputSize.width == 0 ||
      request_.outputSize.height == 0)
    throw CZelException(kZelError_NullPointer);
  if (prepareOnly) request_.prepare = false;  // only the shrink image is made
  Widen();
  ChooseSource();
  const tagZelSize full = FullViewSize(LayersOf(photo_, request_));
  fullFrame_ = static_cast<uint32_t>(request_.rect.width) == full.width &&
               static_cast<uint32_t>(request_.rect.height) == full.height;
  BuildParameters();
  PrepareLens();
  const auto develop = ZelCreateDevelopServer(run_, photo_.model);
  if (!develop) throw CZelException(kZelError_OutOfMemory);
  ZelConvertHistoriesForRun(*run_, request_, develop->GetOutputScale());
  LendShrinkImage();

  Image picture;
  const ZelError result = Guarded([&] {
    if (prepareOnly) {
      PrepareShrinkImage(*develop);
    } else {
      picture = MakePicture(*develop);
    }
    return kZelError_None;
  });
  const bool forCloud = request_.isForCloud();
  if (!forCloud) TakeResults(result);
  Check(result);
  if (picture && !forCloud) Describe(*picture);
  return picture;
}

}  // namespace

ZelRef<CZelImage> RunDevelopPipeline(PhotoMoment& photo, const ZelDevelopRequest& request) {
  const auto start = std::chrono::steady_clock::now();
  auto picture = PipelineRun(photo, request).Develop();
  if (IsRequestTimingOn())
    LogProcessRequest(photo.photo(), request, nullptr,
                      std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  return picture;
}

}  // namespace zel
