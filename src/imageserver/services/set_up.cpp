// Settings that are worked out from the picture itself, when the host asks for it: the automatic brightness (BVX), the
// analysis for the lens restoration (CVX), the dust to be deleted. The photo stays locked meanwhile, also while a copy
// of it develops, unlike for a picture: the results become settings.
#include <algorithm>

#include "camera/model_groups.h"
#include "camera/raw_levels.h"
#include "colour/automatic/picture_brightness.h"
#include "colour/automatic/raw_brightness.h"
#include "colour/curves/fixed_spline.h"
#include "core/clone.h"
#include "core/path.h"
#include "image/picture_operations.h"
#include "imageserver/develop/process_image.h"
#include "imageserver/open/refresh.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/limited_mode.h"
#include "imageserver/rules/retouch_settings.h"
#include "imageserver/services/services.h"
#include "imageserver/settings/properties.h"
#include "imageserver/state/memory_cache.h"
#include "property/looksets.h"
#include "property/parameter_dump.h"
#include "property/process_wide.h"
#include "run/develop_predicates.h"

using namespace zel;

namespace {

struct BrightnessCurve {
  ZelPropertyID id;
  std::u16string_view logFile;
};
constexpr BrightnessCurve kCurves[] = {{kZelPropertyAutoBrightnessCurveWeak, u"JpegBVX_GammaTable_Weak.txt"},
                                       {kZelPropertyAutoBrightnessCurveNormal, u"JpegBVX_GammaTable_Normal.txt"},
                                       {kZelPropertyAutoBrightnessCurveStrong, u"JpegBVX_GammaTable_Strong.txt"}};

bool IsOr3Kind(uint32_t kind) { return kind == kZelFileKind_OR3 || kind == kZelFileKind_RAWMovie; }

// A small square of the picture, as near to `corner` as there is room for it.
tagZelRect WindowAt(tagZelPoint corner, int32_t side, tagZelSize picture) {
  const auto width = static_cast<int32_t>(picture.width), height = static_cast<int32_t>(picture.height);
  const int32_t across = std::min(side, width), down = std::min(side, height);
  return {std::clamp(corner.x, 0, width - across), std::clamp(corner.y, 0, height - down), across, down};
}

// For what the photo keeps of the work; nobody sees the picture. Without a decoded one it starts from the file.
void DevelopWindow(PhotoState& photo, CZelImage* decoded, kZelProcessSequenceType sequence, tagZelPoint corner,
                   int32_t side, const ProgressTarget& progress) {
  const tagZelRect rect = WindowAt(corner, side, FullViewSize(photo.layers()));
  const tagZelSize size{static_cast<uint32_t>(rect.width), static_cast<uint32_t>(rect.height)};
  const auto source = decoded ? static_cast<kZelImageSrc>(decoded->imageSource) : kZelImageSrc_FullView;
  RunProcessImage(photo, {.source = source,
                          .sequence = sequence,
                          .rect = rect,
                          .outputSize = size,
                          .input = decoded,
                          .progress = progress});
}

// Which items have something to do.
class DueItems {
 public:
  explicit DueItems(const PhotoState& photo) : photo_(photo), view_(photo.layers()) {}

  bool IsPictureBrightnessDue() {
    return photo_.facts.isJpegOrTiff() && view_.IsOn(prop::AutoBrightness) &&
           !std::ranges::all_of(kCurves, [&](const BrightnessCurve& curve) { return view_.HasValue(curve.id); });
  }
  bool IsRestorationDue() {
    return (photo_.facts.fileKind == kZelFileKind_OR2 || IsOr3Kind(photo_.facts.fileKind)) &&
           !IsLimitedModeSet(photo_.modes) && !IsAtReducedRawSize(photo_.facts) &&
           view_.IsOn(prop::RestorationAmount) && !view_.HasValue(kZelPropertyRestorationAnalysis);
  }
  bool IsReferencePictureDue() {
    return IsOr3Kind(photo_.facts.fileKind) && IsLatestModel(photo_.parse->GetOr(prop::ModelID, 0)) &&
           view_.GetOr(prop::UseLiraReference, 0) != 0;
  }
  bool IsDustDeletionDue() {
    return view_.IsOn(prop::DustDeleteActive) &&  // never in photos without a list of dust
           !ZelSummariseRetouchHistories(view_, photo_.parse.get()).triedDustDeletion;
  }
  bool HasStamps() { return ZelSummariseRetouchHistories(view_, photo_.parse.get()).hasStamps; }

 private:
  const PhotoState& photo_;
  CZelCombinedRecipe view_;
};

class SetUp {
 public:
  SetUp(PhotoState& photo, Retouching& retouching, const SetUpInputs& inputs)
      : photo_(photo), retouching_(retouching), inputs_(inputs) {
    if (inputs.info) progress_ = inputs.info->progress;
  }

  // All but the reference picture and the brightness of RAW files, which hosts ask for by name.
  void RunDueItems() {
    if (DueItems(photo_).IsPictureBrightnessDue()) AnalysePicture();
    if (DueItems(photo_).IsRestorationDue()) AnalyseForRestoration();
    if (DueItems(photo_).IsDustDeletionDue()) DeleteDustUnderStamps();
  }

  void Run(ZelPropertyID item) {
    if (item == kZelPropertyAutoBrightness) AnalysePicture();
    if (item == kZelPropertyRawAutoBrightness) AnalyseRaw();
    if (item == kZelPropertyRestorationAmount) AnalyseForRestoration();
    if (item == kZelPropertyDustDeleteActive) DeleteDust();
    if (item == kZelPropertyUseLiraReference) RefuseIfBrightnessNeedsReference();
  }

 private:
  // The host has to tell that it looked for faces, also when it found none.
  ZelRef<CZelFaceInfoArray> Faces() const {
    auto* faces = CZelCombinedRecipe(photo_.layers()).GetObject<CZelFaceInfoArray>(kZelPropertyFaceInfo);
    if (!faces) throw CZelException(kZelError_DataMissing);
    return ZelRef<CZelFaceInfoArray>::Retain(faces);
  }

  // Hosts expect these codes.
  CZelImage& GivenImage() const {
    auto* image = As<CZelImage>(inputs_.object);
    if (!image) throw CZelException(inputs_.object ? kZelError_NotSupported : kZelError_OutOfMemory);
    return *image;
  }

  void AnalysePicture() {
    if (!photo_.facts.isJpegOrTiff()) return;
    CZelCombinedRecipe view(photo_.layers());
    const auto faces = Faces();
    // Dust deletion, which may be due for the same picture, needs 16 bits.
    const auto narrow = CopyImage(GivenImage(), 8);
    const ZelError error = AnalyzeBVXJpeg(*narrow, faces->items(), view);  // stores its curves in the memory recipe
    if (ZelIsImageParameterLogEnabled()) DumpCurves(view);
    Check(error);
  }

  void DumpCurves(ICZelPropertyContainer& view) const {
    constexpr uint32_t kSigned32 = 8;
    const CZelPath* path = photo_.filePath();
    for (const auto& [id, logFile] : kCurves)
      if (HalfStepCurve curve{}; path && view.ReadRecord(id, &curve))
        ZelDumpParameterArray(FileNameOf(path->view()), logFile, kSigned32, curve.data(), std::ssize(curve));
  }

  void AnalyseRaw() {
    if (IsLimitedModeSet(photo_.modes) || !photo_.facts.isRaw() || IsDevelopedInHDRMode(photo_)) return;
    const auto faces = Faces();
    if (!photo_.model) throw CZelException(kZelError_DataMissing);
    // The analysis reads the blocks of the camera model from process data of their own: those of the photo keep the
    // blocks that its tables were made with.
    const auto blocks = MakeZel<CZelProcessData>(photo_.cameraParameterData);
    ZelLayers layers = photo_.layers();
    layers.process = blocks.get();
    CZelCombinedRecipe settings(layers);
    for (const ZelPropertyID id : {kZelPropertyModelMovieParameters, kZelPropertyModelAutoBrightness,
                                   kZelPropertyModelShadowHighlight, kZelPropertyModelToneParameters}) {
      std::vector<uint8_t> block(FindPropertyType(id)->bytes);
      const auto bytes = static_cast<uint32_t>(block.size());
      Check(photo_.model->GetDevelopPropertyData(settings, id, 0, bytes, block.data()));
      Check(blocks->SetPropertyData(id, 0, bytes, block.data()));
    }
    const auto before = CloneOf(photo_.memory);                 // for when the develop below fails or is stopped
    before->RemoveWhatIsMissingIn(*photo_.memory);              // a clone has room for every setting
    Check(AnalyzeBVX(GivenImage(), faces->items(), settings));  // writes its results into the memory recipe
    StoreInPresets(settings);
    SwitchAutoBrightnessOff();            // it would brighten the picture once more
    if (photo_.kept.shrinkImage) return;  // the next develop is quick enough, and makes its tables itself
    const ZelError error = Guarded([&] {
      MakeShrinkImage();
      return kZelError_None;
    });
    if (error != kZelError_None) photo_.memory = before;
    Check(error);
  }

  // Develops take these settings from the block of the Lookset.
  static void StoreInPresets(CZelCombinedRecipe& settings) {
    const uint32_t lookset = settings.GetOr(prop::LooksetID, kNoLookset);
    ZelPresetBlock block{};
    ZelLevelRecord levels{};
    Check(settings.GetPropertyData(ZelLooksetPropertyId(lookset), 0, sizeof block, &block));
    Check(settings.Get(prop::LevelRecord, &levels));
    Check(settings.Get(prop::Shadow, &block.shadow));
    Check(settings.Get(prop::Highlight, &block.highlight));
    block.levels = levels.levels;
    block.contrast = 0;  // the new levels make the contrast
    Check(settings.Set(prop::LooksetContrast, 0));
    for (const uint32_t target : ZelPresetTargetList(lookset))
      Check(settings.SetPropertyData(ZelLooksetPropertyId(target), 0, sizeof block, &block));
  }

  // A state counts only in the layer that has the value.
  void SwitchAutoBrightnessOff() {
    CZelCombinedRecipe view(photo_.layers());
    if (uint32_t value = 0;
        view.IsOn(prop::AutoBrightness) && view.Get(prop::AutoBrightness, &value) == kZelError_None) {
      Check(photo_.memory->Set(prop::AutoBrightness, value));
      Check(photo_.memory->SetPropertyState(prop::AutoBrightness, 0));
    }
  }

  // By a small develop, so that the next one for the host finds it, with the tables for the new levels.
  void MakeShrinkImage() {
    PhotoState copy(photo_);
    tagZelRect trimmed{};
    Check(ReadValue(copy, prop::TrimRect, &trimmed));
    DevelopWindow(copy, inputs_.decoded, kZelProcessSequenceType_Normal, {trimmed.x, trimmed.y}, 64, progress_);
    Check(CopyCacheDataTo(copy, photo_));
  }

  void AnalyseForRestoration() {
    if (IsLimitedModeSet(photo_.modes) || IsAtReducedRawSize(photo_.facts)) return;
    if (!photo_.facts.isRaw() || photo_.facts.smallRaw) return SwitchRestorationOff();
    if (CZelCombinedRecipe(photo_.layers()).HasValue(kZelPropertyRestorationAnalysis)) return;

    constexpr double kUsualAmount = 50;  // with 0 a develop restores nothing
    PhotoState copy(photo_);
    if (CZelCombinedRecipe(copy.layers()).GetOr(prop::RestorationAmount, kUsualAmount) == 0)
      Check(WriteValue(copy, prop::RestorationAmount, kUsualAmount));
    auto decoded = ZelRef<CZelImage>::Retain(inputs_.decoded);
    if (!decoded)
      decoded = RunProcessImage(
          copy, {.sequence = kZelProcessSequenceType_Decode, .rect = {}, .outputSize = {}, .progress = progress_});
    if (!decoded) throw CZelException(kZelError_PartMissing);
    DevelopWindow(copy, decoded.get(), kZelProcessSequenceType_CVX, {256, 256}, 256, progress_);
    // The hand-over passes on the analysis too, but does nothing while a player shows a frame.
    if (const auto* analysis = copy.memory->GetObject<CZelObject>(kZelPropertyRestorationAnalysis))
      Check(WriteProperty(photo_, kZelPropertyRestorationAnalysis, 0, 0, analysis));
    Check(CopyCacheDataTo(copy, photo_));
  }

  // For small RAW files and files that are not RAW, which cannot be restored. They have no place for the setting,
  // unless lens debugging was on when a small RAW file was read (it tries the restoration on every RAW file), or the
  // host has told the photo to be of an unknown kind (SetImageType).
  void SwitchRestorationOff() {
    if (ZelIsLensDebuggingOn() || !photo_.memory->Exists(prop::RestorationAmount)) return;
    Check(photo_.memory->Set(prop::RestorationAmount, 0));
    Check(photo_.memory->SetPropertyState(prop::RestorationAmount, 0));
  }

  void DeleteDust() {
    CZelImage& image = GivenImage();
    const bool starts = !retouching_.isOpen();
    if (starts) Check(retouching_.StartCopyStampProcess(0));  // the mode for stamps, which deletes dust too
    const ZelError applied = Guarded([&] { return retouching_.ApplyDustDeleteData(image); });
    const ZelError ended = starts ? retouching_.EndCopyStampProcess() : kZelError_None;
    Check(applied);
    Check(ended);
  }

  // Dust has to be deleted before any stamp is made, and DeleteDust refuses to do it later. So the stamps are taken off
  // meanwhile; they come back whatever happens.
  void DeleteDustUnderStamps() {
    CZelCombinedRecipe view(photo_.layers());
    const auto stamps = ZelRef<CZelObject>::Retain(view.GetObject<CZelObject>(kZelPropertyCopyStampHistory));
    if (!stamps) return DeleteDust();
    const uint32_t state = view.StateOf(prop::CopyStampActive), active = view.GetOr(prop::CopyStampActive, 0);
    const ZelError error = Guarded([&] {
      ZelStoreEmptyHistory(photo_.parse.get(), *photo_.memory, kZelPropertyCopyStampHistory);
      DeleteDust();
      return kZelError_None;
    });
    Check(photo_.memory->SetPropertyData(kZelPropertyCopyStampHistory, 0, 0, stamps.get()));
    Check(photo_.memory->Set(prop::CopyStampActive, active));
    Check(photo_.memory->SetPropertyState(prop::CopyStampActive, state));
    Check(error);
  }

  // A host asks for a reference picture, which the engine cannot make. So a photo whose automatic brightness goes by
  // one is refused; for all others there is nothing to do.
  void RefuseIfBrightnessNeedsReference() {
    if (!DueItems(photo_).IsReferencePictureDue()) return;
    if (!inputs_.images) throw CZelException(kZelError_NullPointer);  // nothing uses them, but hosts expect this code
    if (IsLimitedModeSet(photo_.modes)) return;                       // that mode does without reference pictures
    // The photo knows the settings of the library from when it was opened. Those of now count too.
    const auto library = ZelGetSystemRecipeObject();
    if (CZelCombinedRecipe(photo_.layers()).StateOf(prop::AutoBrightness) != 0 ||
        (library && library->HasValue(prop::AutoBrightness) && library->StateOf(prop::AutoBrightness) != 0))
      throw CZelException(kZelError_NotSupported);
  }

  PhotoState& photo_;
  Retouching& retouching_;
  const SetUpInputs& inputs_;
  ProgressTarget progress_;
};

}  // namespace

ZelError zel::IsSetupProcessParameterNeeded(PhotoState& photo, uint32_t* flag) {
  *flag = 0;
  const ReadyScope scope(photo);
  DueItems due(photo);
  *flag = due.IsPictureBrightnessDue() || due.IsRestorationDue() || due.IsReferencePictureDue();
  if (*flag || !due.IsDustDeletionDue()) return kZelError_None;
  *flag = 1;
  // A host that deletes the dust itself has to take the stamps off first.
  return due.HasStamps() ? kZelError_PartMissing : kZelError_None;
}

ZelError zel::SetupProcessParameter(PhotoState& photo, Retouching& retouching, ZelPropertyID item,
                                    const SetUpInputs& inputs) {
  const ReadyScope scope(photo);
  const ZelError error = Guarded([&] {
    SetUp setUp(photo, retouching, inputs);
    item == 0 ? setUp.RunDueItems() : setUp.Run(item);
    return kZelError_None;
  });
  ApplyMemoryCacheLevel(photo);  // also what a failed item has made
  return error;
}
