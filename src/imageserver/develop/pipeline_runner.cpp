#include "imageserver/develop/pipeline_runner.h"

#include <algorithm>
#include <chrono>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "camera/request_names.h"
#include "imageserver/develop/lens_diagnostics.h"
#include "imageserver/develop/request_log.h"
#include "imageserver/develop/set_up.h"
#include "imageserver/develop/source_key.h"
#include "imageserver/retouching/retouch_settings.h"
#include "imageserver/retouching/run_histories.h"
#include "lens/restoration/lens_blur.h"
#include "pipeline/develop_server.h"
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

void WidenAxis(int32_t& start, int32_t& length, uint32_t full, double scale, uint32_t& before, uint32_t& after) {
  constexpr int32_t kMargin = 16;
  if (static_cast<uint32_t>(length) >= full) return;
  int32_t first = 0, last = 0;
  if (start > kMargin) {
    start -= kMargin;
    length += kMargin;
    first = kMargin;
  }
  if (int64_t{start} + kMargin + length < full) {
    length += kMargin;
    last = kMargin;
  }
  before = static_cast<uint32_t>(first * scale + 0.5);
  after = static_cast<uint32_t>(last * scale + 0.5);
}

class PipelineRun {
 public:
  PipelineRun(CZelImageServer& server, const ZelDevelopRequest& request) : s(server), r(request) {}
  ZelError Run(ZelRef<CZelImage>& output) {
    const auto start = std::chrono::steady_clock::now();
    const ZelDevelopRequest asked = r;
    const ZelError error = Develop(output);
    if (IsRequestTimingOn())
      LogProcessRequest(s, asked, nullptr,
                        std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    return error;
  }

 private:
  using Image = ZelRef<CZelImage>;

  ZelError Develop(Image& output);
  void Widen();
  void ChooseSource();
  ZelError Measure();
  void ChooseQuality();
  uint32_t GpuMode() const;
  ZelError BuildParameters();
  ZelError PrepareLens();
  void HandObjectsToRun();
  ZelError PrepareShrinkImage(CZelDevelopServer& develop);
  ZelError TakeResults(ZelError result, Image& output);
  void NarrowValidRect(CZelImage& image) const;

  CZelImageServer& s;
  ZelDevelopRequest r;
  Margins margins_;
  bool raw_ = false;        // RAW data are developed, not an embedded picture
  bool fullFrame_ = false;  // the whole full view is asked for
  bool decodedBefore_ = false;
  ZelRef<CZelPropertyServer> run_;
  std::vector<uint8_t> sourceKey_;
};

void PipelineRun::Widen() {
  const bool laterPreview = ZelIsFastPreviewLaterLevel(r.sequence, r.level);
  const uint32_t model = s.parse->GetOr(prop::ModelKey, s.facts.modelID);
  if (!raw_ || !(laterPreview || (r.level != kZelProcessLV_1st && r.sequence == kZelProcessSequenceType_Normal &&
                                  !ZelIsLegacyEngineModel(model) && !ZelIsSystemCameraModel(model))))
    return;
  const double sx = static_cast<double>(r.outputSize.width) / static_cast<uint32_t>(r.rect.width);
  const double sy = static_cast<double>(r.outputSize.height) / static_cast<uint32_t>(r.rect.height);
  if (sx >= 1.0 && sy >= 1.0) return;
  tagZelSize full{};
  Check(ZelGetComputedPropertyData(LayersOf(s, r), ZelTrimIndexToPropertyId(r.source), 0, sizeof full, &full));
  WidenAxis(r.rect.x, r.rect.width, full.width, sx, margins_.left, margins_.right);
  WidenAxis(r.rect.y, r.rect.height, full.height, sy, margins_.top, margins_.bottom);
  r.outputSize.width += margins_.left + margins_.right;
  r.outputSize.height += margins_.top + margins_.bottom;
}

// A file that the engine cannot develop still shows its embedded thumbnail. A picture file whose thumbnail is made from
// the main image shows that.
void PipelineRun::ChooseSource() {
  if (s.status.developable) return;
  const bool picture = s.facts.fileKind == kZelFileKind_JPEG || s.facts.fileKind == kZelFileKind_TIFF ||
                       s.facts.fileKind == kZelFileKind_TIFF16;
  ZelImageAreaRecord thumbnail{}, main{};
  if (picture && s.parse->Get(prop::ThumbnailImageArea, &thumbnail) == kZelError_None &&
      s.parse->Get(prop::ImageArea, &main) == kZelError_None && thumbnail.format == main.format &&
      thumbnail.offset == main.offset) {
    r.source = kZelImageSrc_FullView;
  } else {
    r.source = kZelImageSrc_DCFThumbnail;
  }
}

ZelError PipelineRun::Measure() {
  CZelCombinedRecipe view(LayersOf(s, r));
  bool wholeOnly =
      r.source != kZelImageSrc_Thumbnail && r.source != kZelImageSrc_DCFThumbnail && r.level != kZelProcessLV_2nd;
  if (const auto* dust = view.GetObject<CZelCopyStampHistoryData>(kZelPropertyDustDeleteHistory))
    wholeOnly |= dust->status() == 0 && dust->HasDustDeleteRecord();
  r.halfSizeAtMost = wholeOnly;
  uint32_t ratio = 0;
  const ZelError error = ZelSelectProcessRatio(r.rect, r.outputSize.width, &ratio, nullptr, r.halfSizeAtMost);
  r.ratio = static_cast<kZelProcessRatio>(ratio);
  return error;
}

void PipelineRun::ChooseQuality() {
  const CZelProcessImageInfo::Values& wanted = r.info->values;
  r.threadPriority = wanted.threadPriority.value_or(4);
  r.developQuality = ZelIsRawFileKind(s.facts.fileKind) ? wanted.developQuality.value_or(2) : 2;
  r.hdrSubMode = r.input && r.input->hdrSubMode != 0 ? r.input->hdrSubMode : wanted.hdrQuality.value_or(0);
  r.cloudImageMode = wanted.cloudImageMode;
  r.progress = r.info->progress;
  if (r.input && r.input->imageSource >= 0) r.source = static_cast<kZelImageSrc>(r.input->imageSource);
}

// What a GPU module cannot do is developed without it, also when the host insists on it.
uint32_t PipelineRun::GpuMode() const {
  const CZelProcessImageInfo::Values& wanted = r.info->values;
  if (wanted.gpuAccelerationMode == 0 || wanted.imageReductionMode != 0 || r.source != kZelImageSrc_FullView ||
      run_->GetOr(prop::RawSizeCode, 1) != 1 || run_->GetOr(prop::IsLegacyEngineModel, 0) != 0)
    return 0;
  ZelLevelRecord used{}, shot{};
  CZelPropertyContainer* captured = run_->layers().atCapture;
  const bool stretched = wanted.gpuAccelerationMode == 1 && captured && ReadRecord(*run_, prop::LevelRecord, &used) &&
                         ReadRecord(*captured, prop::LevelRecord, &shot) &&
                         (used.levels.white > 2 * shot.levels.white || used.levels.middle > 2 * shot.levels.middle);
  return stretched ? 0 : wanted.gpuAccelerationMode;
}

ZelError PipelineRun::BuildParameters() {
  ChooseQuality();
  {
    const LockScope scope(*s.lock);
    if (r.sourceKey) *r.sourceKey = SourceKeyOf(LayersOf(s, r));
    run_ = BuildDevelopParameters(s, r);
  }
  const CZelProcessImageInfo::Values& wanted = r.info->values;
  RunValues& values = run_->values;
  values.eightBitOutput = wanted.imageMemoryMode != 0;
  values.keepSourceDepth = r.keepSourceDepth;
  values.ownSource = r.ownSource;
  values.sourceHalvings = r.sourceHalvings;
  values.gpuMode = GpuMode();
  run_->imageArray = r.info->attachedInput;
  values.simdPriority = wanted.simdPriority;
  values.developThreadCount = ThreadCountOf(*r.info);
  {
    const LockScope scope(*s.lock);
    values.imageArrayPass = s.imageArrayPass;
    run_->SetAttachedObject(s.specialPluginObject.get());
  }
  if (CZelProcessData* process = run_->processData()) {
    if (wanted.cloudImageMode != 0)
      process->SetIfHeld(prop::RunCloudImageMode, static_cast<int32_t>(wanted.cloudImageMode));
    process->SetIfHeld(prop::RunSIMDPriority, static_cast<int32_t>(wanted.simdPriority));
    process->SetIfHeld(kZelPropertyRunProcessingRecord, wanted.reserved);
  }
  const bool laterComposite =
      (r.sequence == kZelProcessSequenceType_ExpComposite || r.sequence == kZelProcessSequenceType_HDRComposite) &&
      r.level != kZelProcessLV_1st && r.input;
  if (laterComposite) {
    values.ratio = static_cast<kZelProcessRatio>(r.input->processRatio);
    values.freeScale = r.input->scale;
  }
  // A recipe for this request alone can switch retouching off without having a history of its own.
  if (const auto& recipe = r.info->recipe) {
    constexpr ZelPropertyID kSwitches[][2] = {{kZelPropertyCopyStampActive, kZelPropertyCopyStampHistory},
                                              {kZelPropertyDustDeleteActive, kZelPropertyDustDeleteHistory}};
    for (const auto& [active, history] : kSwitches) {
      uint32_t state = 1;
      if (recipe->GetPropertyState(active, &state) != kZelError_None || state != 0) continue;
      run_->SetStateIfHeld(active, 0);
      run_->SetStateIfHeld(history, 0);
      const ZelLayers layers = run_->layers();
      for (CZelPropertyContainer* layer : {layers.memory, layers.file})
        if (layer) layer->ResetIfHeld(history);
    }
  }
  const ZelPropertyID sizeId = ZelTrimIndexToPropertyId(r.source);
  return sizeId == 0 ? kZelError_None
                     : ZelCalcSourceRectForOutputRect(*run_, sizeId, r.rect, r.outputSize, nullptr, nullptr);
}

// The shrink image holds for as long as a decoded source would.
void PipelineRun::HandObjectsToRun() {
  if (!raw_ || r.source != kZelImageSrc_FullView) return;
  const LockScope scope(*s.lock);
  ZelLayers layers = LayersOf(s, r);
  const auto decoding = SettingsForDecoding(layers);
  layers.memory = decoding.get();
  sourceKey_ = SourceKeyOf(layers);
  if (sourceKey_ == s.kept.shrinkKey) run_->shrinkImage = s.kept.shrinkImage;
}

// For hosts that want the first move of a slider to be as quick as the later ones.
ZelError PipelineRun::PrepareShrinkImage(CZelDevelopServer& develop) {
  if (!r.input || run_->shrinkImage) return kZelError_None;
  return develop.MakeOhyearShrinkImage(r.input, run_->shrinkImage, true);
}

ZelError PipelineRun::PrepareLens() {
  ApplyLensDiagnostics(*run_);
  if (!raw_ || r.sequence == kZelProcessSequenceType_Decode) return kZelError_None;
  if (r.sequence == kZelProcessSequenceType_CVX)
    return run_->IsOn(prop::RestorationAmount) ? AttachLensObject(*run_, *run_->parseData()) : kZelError_None;
  return AsksForUnknownLensCorrection(*run_, run_->layers().atCapture) ? kZelError_NotSupported : kZelError_None;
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

ZelError PipelineRun::TakeResults(ZelError result, Image& output) {
  if (r.info->values.cloudImageMode == kZelCloudImage) return result;
  const LockScope scope(*s.lock);
  if (run_->shrinkImage) s.kept.shrinkImage = run_->shrinkImage, s.kept.shrinkKey = sourceKey_;
  // A damaged preview or thumbnail, or a source that does not decode, says nothing against the settings of the photo.
  if (result == kZelError_NotAnImage && r.source == kZelImageSrc_FullView && decodedBefore_) {
    s.status.developable = false;
    s.CleanUpParseData();
  }
  if (result != kZelError_None) {
    if (s.process && run_->GetOr(prop::RunDecodeFailed, 0) == 1) s.process->SetIfHeld(prop::RunDecodeFailed, 1);
  } else if (r.sequence == kZelProcessSequenceType_CVX) {
    constexpr auto kProfile = ZelCacheSlot::RestorationFilter;
    if (s.process && run_->processData()) s.process->slot(kProfile) = run_->processData()->slot(kProfile);
    if (const auto* analysis = run_->GetObject<CZelObject>(kZelPropertyRestorationAnalysis))
      s.memory->SetObjectIfHeld(kZelPropertyRestorationAnalysis, analysis);
  }
  if (result == kZelError_None) ZelHandOverSavedAreas(s, *run_);
  if (output && fullFrame_ && r.source == kZelImageSrc_FullView && ZelIsFastPreviewFirstLevel(r.sequence, r.level)) {
    const auto number = [](auto value) { return static_cast<double>(value); };
    const double record[] = {number(r.rect.x),      number(r.rect.y),           number(r.rect.width),
                             number(r.rect.height), number(r.outputSize.width), number(r.outputSize.height)};
    std::copy(std::begin(record), std::end(record), output->develop.firstPreviewLevel);
  }
  if (output && margins_.any()) NarrowValidRect(*output);
  s.ApplyMemoryCacheLevel();
  return result;
}

ZelError PipelineRun::Develop(Image& output) {
  output = nullptr;
  if (const ZelError error = s.Refresh(); error != kZelError_None) return error;
  const bool prepareOnly = r.sequence == kZelProcessSequenceType_PrepareHilightShadowParameter;
  {
    const LockScope scope(*s.lock);
    raw_ = ZelIsRawFileKind(s.facts.fileKind) && !ZelIsEmbeddedImageSource(r.source);
    if (prepareOnly && !(raw_ && r.source != kZelImageSrc_Thumbnail)) return kZelError_None;
    if (!r.info || r.rect.width == 0 || r.rect.height == 0 || r.outputSize.width == 0 || r.outputSize.height == 0)
      return kZelError_NullPointer;
    if (prepareOnly) r.prepare = false;
    decodedBefore_ = r.input != nullptr;
    Widen();
    ChooseSource();
    const tagZelSize full = FullViewSize(LayersOf(s, r));
    fullFrame_ =
        static_cast<uint32_t>(r.rect.width) == full.width && static_cast<uint32_t>(r.rect.height) == full.height;
    if (const ZelError error = Measure(); error != kZelError_None) return error;
  }
  if (const ZelError error = BuildParameters(); error != kZelError_None) return error;
  if (const ZelError error = PrepareLens(); error != kZelError_None) return error;

  ZelRef<CZelModelObject> model;
  {
    const LockScope scope(*s.lock);
    model = s.model;
  }
  const auto develop = ZelCreateDevelopServer(run_, model);
  if (!develop) return kZelError_OutOfMemory;
  ZelConvertHistoriesForRun(*run_, r, develop->GetOutputScale());
  HandObjectsToRun();
  if (prepareOnly) return TakeResults(PrepareShrinkImage(*develop), output);
  AddReferencePicture(s, *run_, r.info);

  ZelError result =
      Guarded([&] { return develop->ProcessImage(r.input, output, r.extra, r.images, run_->values.gpuMode); });
  if (result == kZelError_None && r.progress.function && r.progress.option != 0) {
    uint32_t stop = 0;
    if (r.progress.function(100, r.progress.context, &stop) != 0 || stop == 1) result = kZelError_Stopped;
  }
  if (result != kZelError_None) output = nullptr;
  return TakeResults(result, output);
}

}  // namespace

int32_t ThreadCountOf(const CZelProcessImageInfo& info) {
  return info.values.threadCount >> 28 == 0xF ? -1 : static_cast<int32_t>(info.values.threadCount);
}

ZelLayers LayersOf(const PhotoLayers& server, const ZelDevelopRequest& request) {
  ZelLayers layers = server.layers();
  if (request.info && request.info->recipe) layers.memory = request.info->recipe.get();
  if (request.recipe) layers.memory = request.recipe;
  if (request.withoutFileRecipe) layers.file = nullptr;
  return layers;
}

tagZelSize FullViewSize(const ZelLayers& layers) {
  tagZelSize size{};
  Check(ZelGetComputedPropertyData(layers, prop::TrimmedSize, 0, sizeof size, &size));
  if (size.width == 0 || size.height == 0) throw CZelException(kZelError_DataMissing);
  return size;
}

ZelError RunDevelopPipeline(CZelImageServer& server, ZelDevelopRequest request, ZelRef<CZelImage>& output) {
  return Guarded([&] { return PipelineRun(server, request).Run(output); });
}

}  // namespace zel
