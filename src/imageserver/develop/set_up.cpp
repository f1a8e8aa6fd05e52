// Settings that are worked out from the picture itself, when the host asks for it: the automatic brightness, the
// analysis for the lens restoration, the dust to be deleted. The photo stays locked meanwhile, also while a copy of it
// develops.
#include "imageserver/develop/set_up.h"

#include <algorithm>

#include "camera/model_groups.h"
#include "camera/raw_levels.h"
#include "colour/automatic/picture_brightness.h"
#include "colour/automatic/raw_brightness.h"
#include "colour/curves/fixed_spline.h"
#include "core/clone.h"
#include "core/path.h"
#include "imageserver/develop/develop_parameters.h"
#include "imageserver/develop/pipeline_runner.h"
#include "imageserver/open/file_rules.h"
#include "imageserver/retouching/retouch_settings.h"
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
// DueItems looks for all three: one missing curve is enough to make the analysis due again.
constexpr BrightnessCurve kCurves[] = {{kZelPropertyAutoBrightnessCurveWeak, u"JpegBVX_GammaTable_Weak.txt"},
                                       {kZelPropertyAutoBrightnessCurveNormal, u"JpegBVX_GammaTable_Normal.txt"},
                                       {kZelPropertyAutoBrightnessCurveStrong, u"JpegBVX_GammaTable_Strong.txt"}};

bool IsJpegOrTiff(uint32_t kind) {
  return kind == kZelFileKind_JPEG || kind == kZelFileKind_TIFF || kind == kZelFileKind_TIFF16;
}
bool IsOr3Kind(uint32_t kind) { return kind == kZelFileKind_OR3 || kind == kZelFileKind_RAWMovie; }

// A small square of the picture, as near to `corner` as there is room for it.
tagZelRect WindowAt(tagZelPoint corner, int32_t side, tagZelSize picture) {
  const auto width = static_cast<int32_t>(picture.width), height = static_cast<int32_t>(picture.height);
  // Shrinking the window to a small picture first keeps the upper bounds of the clamps at 0 or
  // more. For a side of 256 in a picture 300 wide, a corner at 256 moves to 44, so that the window
  // ends at 300.
  const int32_t across = std::min(side, width), down = std::min(side, height);
  return {std::clamp(corner.x, 0, width - across), std::clamp(corner.y, 0, height - down), across, down};
}

// Only what the photo keeps of it counts. Without a decoded picture it starts from the source.
void DevelopWindow(CZelImageServer& photo, CZelImage* decoded, kZelProcessSequenceType sequence, tagZelPoint corner,
                   int32_t side, CZelProcessImageInfo& info) {
  const tagZelRect rect = WindowAt(corner, side, FullViewSize(photo.layers()));
  const tagZelSize size{static_cast<uint32_t>(rect.width), static_cast<uint32_t>(rect.height)};
  ICZelImageServer::Image unused;
  Check(decoded ? photo.ProcessImageWithImageEx(*decoded, sequence, kZelProcessLV_All, rect, size, &info, unused)
                : photo.ProcessImageEx(kZelImageSrc_FullView, sequence, kZelProcessLV_All, rect, size, &info, unused));
}

// Which items have something to do.
class DueItems {
 public:
  // RunDueItems makes a new one for each question, so that every answer is based on the layers as
  // the item before left them.
  explicit DueItems(const CZelImageServer& photo) : s(photo), view_(photo.layers()) {}

  bool PictureBrightness() {
    return IsJpegOrTiff(s.facts.fileKind) && view_.IsOn(prop::AutoBrightness) &&
           !std::ranges::all_of(kCurves, [&](const BrightnessCurve& curve) { return view_.HasValue(curve.id); });
  }
  bool Restoration() {
    // A stored analysis ends the need, whatever amount is set now.
    return (s.facts.fileKind == kZelFileKind_OR2 || IsOr3Kind(s.facts.fileKind)) &&
           view_.IsOn(prop::RestorationAmount) && !view_.HasValue(kZelPropertyRestorationAnalysis);
  }
  bool ReferencePicture() {
    // The parsed values may be missing, so they are tested before the model is read from them. A
    // file without a model ID counts as model 0.
    return IsOr3Kind(s.facts.fileKind) && s.parse && ZelIsModelIndexAtLeast102(s.parse->GetOr(prop::ModelID, 0)) &&
           view_.GetOr(prop::UseLiraReference, 0) != 0;
  }
  // `obstacle` is 12 where the file has no dust data, or where stamps lie on the picture already.
  bool DustDelete(ZelError& obstacle) {
    // Leaves `obstacle` as it was, so a deletion that is switched off never reports an error.
    if (!view_.IsOn(prop::DustDeleteActive)) return false;
    const ZelRetouchSummary summary = ZelSummariseRetouchHistories(view_, s.parse.get());
    const bool due = summary.dustDeleteAvailable && !summary.dustDeleteActive;
    // Missing dust data is an obstacle although nothing is due then. Stamps are one only while the
    // deletion still has to be done, and in that case the answer is true and the obstacle is set
    // as well.
    if (!summary.dustDeleteAvailable || (due && summary.copyStampActive)) obstacle = kZelError_PartMissing;
    return due;
  }

 private:
  const CZelImageServer& s;
  CZelCombinedRecipe view_;
};

// Carries out the items that are due, or the one that the host names. Results go into the photo
// itself, while the trial develops for them run on a copy, from which only the analysis and the
// caches are brought back. One object serves one call, and the photo's lock has to be held for as
// long as it works.
class SetUp {
 public:
  SetUp(CZelImageServer& photo, CZelImage* decoded, CZelObject* object, const CZelProcessImageInfo* request)
      : s(photo), decoded_(decoded), object_(object), info_(SetUpInformation(request)) {}

  void RunDueItems() {
    if (DueItems(s).PictureBrightness()) AnalysePicture();
    if (DueItems(s).Restoration()) AnalyseForRestoration();
    // The obstacle can be ignored: stamps are put aside for the time of the deletion, and without
    // dust data nothing is due.
    if (ZelError ignored = kZelError_None; DueItems(s).DustDelete(ignored)) DeleteDustUnderStamps();
  }

  // Does not ask whether the item is due; what tests there are lie in the methods. An item that is
  // not listed does nothing and counts as success. Dust is deleted here with the stamps left in
  // place, unlike in RunDueItems.
  void Run(ZelPropertyID item) {
    if (item == kZelPropertyAutoBrightness) AnalysePicture();
    if (item == kZelPropertyRawAutoBrightness) AnalyseRaw();
    if (item == kZelPropertyRestorationAmount) AnalyseForRestoration();
    if (item == kZelPropertyDustDeleteActive) DeleteDust();
  }

 private:
  // The host has to tell that it looked for faces, also when it found none.
  ZelRef<CZelFaceInfoArray> Faces() const {
    auto* faces = CZelCombinedRecipe(s.layers()).GetObject<CZelFaceInfoArray>(kZelPropertyFaceInfo);
    if (!faces) throw CZelException(kZelError_DataMissing);
    // A reference of its own keeps the list alive while the analysis works on the same layers.
    return ZelRef<CZelFaceInfoArray>::Retain(faces);
  }

  CZelImage& GivenImage() const {
    auto* image = As<CZelImage>(object_);
    // A missing object and an object that is not a picture are told apart by their errors.
    if (!image) throw CZelException(object_ ? kZelError_NotSupported : kZelError_OutOfMemory);
    return *image;
  }

  void AnalysePicture() {
    // Other kinds of file leave without an error, before the host's faces and picture are asked
    // for.
    if (!IsJpegOrTiff(s.facts.fileKind)) return;
    CZelCombinedRecipe view(s.layers());
    const auto faces = Faces();
    const ZelError error = AnalyzeBVXJpeg(GivenImage(), faces->items(), view);
    // Comes before the check, so that curves are logged even when the analysis reports an error.
    if (ZelIsImageParameterLogEnabled()) DumpCurves(view);
    Check(error);
  }

  void DumpCurves(ICZelPropertyContainer& view) const {
    constexpr uint32_t kSigned32 = 8;
    const CZelPath* path = s.GetFilePath();
    // Curves that cannot be read are passed over, and a photo without a path dumps none.
    for (const auto& [id, logFile] : kCurves)
      if (HalfStepCurve curve{}; path && ReadRecord(view, id, &curve))
        ZelDumpParameterArray(FileNameOf(path->view()), logFile, kSigned32, curve.data(), std::ssize(curve));
  }

  void AnalyseRaw() {
    const bool hdr = ZelIsModelInListB(s.facts.modelID) && !s.facts.smallRaw &&
                     CZelCombinedRecipe(s.layers()).GetOr(prop::HDRMode, 0) == 1;
    // Leaves before the faces are asked for, so a host need not have looked for any where this
    // analysis does not apply.
    if (IsLimitedModeSet(s.modes) || !ZelIsRawFileKind(s.facts.fileKind) || hdr) return;
    const auto faces = Faces();
    if (!s.model) throw CZelException(kZelError_DataMissing);
    // The model's parameter blocks go into a container made for this analysis. It replaces the
    // process layer in a local copy of the layers only, so the photo's own layers stay as they
    // are. It has to live as long as `view`, which reads through it.
    const auto blocks = MakeZel<CZelProcessData>(s.cameraParameterData);
    ZelLayers layers = s.layers();
    layers.process = blocks.get();
    CZelCombinedRecipe view(layers);
    for (const ZelPropertyID id : {kZelPropertyModelMovieParameters, kZelPropertyModelAutoBrightness,
                                   kZelPropertyModelShadowHighlight, kZelPropertyModelToneParameters}) {
      // The property type gives the size of the block, which the model then has to fill completely
      // from offset 0.
      std::vector<uint8_t> block(FindPropertyType(id)->bytes);
      const auto bytes = static_cast<uint32_t>(block.size());
      Check(s.model->GetDevelopPropertyData(view, id, 0, bytes, block.data()));
      Check(blocks->SetPropertyData(id, 0, bytes, block.data()));
    }
    // StoreInPresets reads the levels, shadow and highlight through this same view, so it has to
    // follow the analysis and cannot use a view of the plain layers.
    Check(AnalyzeBVX(GivenImage(), faces->items(), view));
    StoreInPresets(view);
    SwitchOff(prop::AutoBrightness);  // it would come on top
    // Not needed where the photo already keeps such an image.
    if (!s.kept.shrinkImage) Prime();
  }

  // Develops take these settings from the block of the Lookset.
  static void StoreInPresets(CZelCombinedRecipe& view) {
    const uint32_t lookset = view.GetOr(prop::LooksetID, kNoLookset);
    ZelPresetBlock block{};
    ZelLevelRecord levels{};
    // The block of the current Lookset is the base: only levels, shadow, highlight and contrast
    // are replaced, and the result is written whole to each target. The other fields of a target
    // therefore become those of the current Lookset too.
    Check(view.GetPropertyData(ZelLooksetPropertyId(static_cast<int32_t>(lookset)), 0, sizeof block, &block));
    Check(view.Get(prop::LevelRecord, &levels));
    Check(view.Get(prop::Shadow, &block.shadow));
    Check(view.Get(prop::Highlight, &block.highlight));
    block.levels = levels.levels;
    // Zero both in the block and in the separate setting, so that the two agree.
    block.contrast = 0;
    Check(view.Set(prop::LooksetContrast, 0));
    for (const uint32_t target : ZelPresetTargetList(lookset))
      Check(view.SetPropertyData(ZelLooksetPropertyId(static_cast<int32_t>(target)), 0, sizeof block, &block));
  }

  // A state counts only in the layer that has the value.
  template <class T>
  void SwitchOff(Property<T> property) {
    CZelCombinedRecipe view(s.layers());
    if (T value{}; view.IsOn(property) && view.Get(property, &value) == kZelError_None) {
      // The value may come from another layer, such as the file's settings. It is copied to the
      // memory recipe first, as a state of 0 would not count there without it.
      Check(s.memory->Set(property, value));
      Check(s.memory->SetPropertyState(property, 0));
    }
  }

  // Makes what the new levels need, so that the next develop finds it.
  void Prime() {
    // Develops a window of 64 by 64 at the corner of the trimmed area. The copy takes all side
    // effects of that develop, and only its caches return to the photo.
    const auto copy = CopyOfPhoto(s);
    const tagZelRect trimmed = copy->Require(prop::TrimRect);
    DevelopWindow(*copy, decoded_, kZelProcessSequenceType_Normal, {trimmed.x, trimmed.y}, 64, *info_);
    Check(copy->CopyCacheDataTo(s));
  }

  void AnalyseForRestoration() {
    if (IsLimitedModeSet(s.modes) || s.facts.rawSizeCode == 2 || s.facts.rawSizeCode == 3) return;
    if (!ZelIsRawFileKind(s.facts.fileKind) || s.facts.smallRaw) {
      // A file that cannot be restored gets its amount set to 0 and switched off, but only if the
      // memory recipe holds one. Otherwise there is nothing to undo.
      if (ZelGetSystemSettingF0522() != 0 || !s.memory->Exists(prop::RestorationAmount)) return;
      Check(s.memory->Set(prop::RestorationAmount, 0));
      return Check(s.memory->SetPropertyState(prop::RestorationAmount, 0));
    }
    // An existing analysis is kept, so asking for the item again costs nothing.
    if (CZelCombinedRecipe(s.layers()).HasValue(kZelPropertyRestorationAnalysis)) return;

    constexpr double kUsualAmount = 50;
    const auto copy = CopyOfPhoto(s);
    // An amount of 0 becomes 50 on the copy alone, so that the analysis has something to work with
    // while the photo keeps its 0. A missing amount is read as 50 here and not written.
    if (CZelCombinedRecipe(copy->layers()).GetOr(prop::RestorationAmount, kUsualAmount) == 0)
      Check(copy->Set(prop::RestorationAmount, kUsualAmount));
    // A source that the host has decoded already saves decoding the file again.
    const auto decoded =
        decoded_ ? ZelRef<CZelImage>::Retain(decoded_) : DevelopFullView(*copy, kZelProcessSequenceType_Decode, *info_);
    DevelopWindow(*copy, decoded.get(), kZelProcessSequenceType_CVX, {256, 256}, 256, *info_);
    // The analysis is what the develop left in the copy's memory recipe. If it left none, the
    // photo gets the caches only.
    if (const auto* analysis = copy->memory->GetObject<CZelObject>(kZelPropertyRestorationAnalysis))
      Check(s.SetPropertyData(kZelPropertyRestorationAnalysis, 0, 0, analysis));
    Check(copy->CopyCacheDataTo(s));
  }

  void DeleteDust() {
    CZelImage& image = GivenImage();
    // A stamp session that is already open is used and stays open. One that is opened here is also
    // closed here.
    const bool starts = !s.editor.server;
    if (starts) Check(s.StartCopyStampProcess(0));
    // The result is kept instead of checked at once, because an exception would leave the session
    // open. The error of the deletion takes precedence over that of closing.
    const ZelError applied = s.ApplyDustDeleteData(image);
    const ZelError ended = starts ? s.EndCopyStampProcess() : kZelError_None;
    Check(applied);
    Check(ended);
  }

  // Dust is found on the picture without stamps; they come back whatever happens.
  void DeleteDustUnderStamps() {
    CZelCombinedRecipe view(s.layers());
    // Held by a reference of its own, since the history in the layers is emptied below.
    const auto stamps = ZelRef<CZelObject>::Retain(view.GetObject<CZelObject>(kZelPropertyCopyStampHistory));
    if (!stamps) return DeleteDust();
    const uint32_t state = view.StateOf(prop::CopyStampActive), active = view.GetOr(prop::CopyStampActive, 0);
    // Turns an exception into an error code, so that the restoring lines below are reached in any
    // case. The error is raised after them.
    const ZelError error = Guarded([&] {
      ZelStoreEmptyRetouchHistories(s.parse.get(), *s.memory, {.copyStamp = true});
      DeleteDust();
      return kZelError_None;
    });
    // History, value and state all go into the memory recipe, whichever layer they were read from.
    Check(s.memory->SetPropertyData(kZelPropertyCopyStampHistory, 0, 0, stamps.get()));
    Check(s.memory->Set(prop::CopyStampActive, active));
    Check(s.memory->SetPropertyState(prop::CopyStampActive, state));
    Check(error);
  }

  CZelImageServer& s;
  CZelImage* const decoded_;  // may be null
  CZelObject* const object_;  // the picture that an item looks at
  const ZelRef<CZelProcessImageInfo> info_;
};

}  // namespace

ZelRef<CZelImageServer> zel::CopyOfPhoto(const CZelImageServer& photo) { return CloneOf(photo); }

ZelRef<CZelProcessImageInfo> zel::SetUpInformation(const CZelProcessImageInfo* request) {
  auto info = MakeZel<CZelProcessImageInfo>();
  if (request) info->progress = request->progress;
  return info;
}

ZelRef<CZelImage> zel::DevelopFullView(CZelImageServer& photo, kZelProcessSequenceType sequence,
                                       CZelProcessImageInfo& info) {
  ICZelImageServer::Image image;
  Check(photo.ProcessImageEx(kZelImageSrc_FullView, sequence, kZelProcessLV_All, {}, {}, &info, image));
  // Some kinds of work succeed without a picture. Making that an error lets callers use the result
  // without a test for null.
  if (!image) throw CZelException(kZelError_PartMissing);
  return image;
}

ZelError CZelImageServer::IsSetupProcessParameterNeeded(uint32_t* flag) {
  // The flag becomes 0 before the lock and the refresh, so it is defined even if those fail.
  if (!flag) return kZelError_NullPointer;
  *flag = 0;
  return Guarded([&] {
    const LockScope scope(*lock);
    Check(Refresh());
    DueItems due(*this);
    // Dust is asked about last, and only if nothing else is due. The obstacle is therefore
    // reported only when no earlier item has already answered yes. The flag keeps its answer
    // beside the error.
    ZelError obstacle = kZelError_None;
    *flag = due.PictureBrightness() || due.Restoration() || due.ReferencePicture() || due.DustDelete(obstacle);
    return obstacle;
  });
}

ZelError CZelImageServer::SetupProcessParameter(ZelPropertyID item, CZelImage* image, CZelObject* object,
                                                CZelProcessImageInfo* info, CZelImageArray* images, Images* results) {
  return Guarded([&] {
    const LockScope scope(*lock);
    Check(Refresh());
    // The inner guard catches what an item throws, so that the memory cache level is applied after
    // a failure too, still under the lock. If the refresh fails, neither happens.
    const ZelError error = Guarded([&] {
      // Handled apart from SetUp, as it fills the host's array of pictures. Where no reference
      // picture is due, this is a success without results.
      if (item == kZelPropertyUseLiraReference)
        return DueItems(*this).ReferencePicture() ? FillImageArray(images, info, results) : kZelError_None;
      SetUp setUp(*this, image, object, info);
      // Item 0 stands for everything that is due.
      item == 0 ? setUp.RunDueItems() : setUp.Run(item);
      return kZelError_None;
    });
    ApplyMemoryCacheLevel();
    return error;
  });
}
