#include "imageserver/retouching/retouching.h"

#include "camera/raw_levels.h"
#include "image/rows.h"
#include "imageserver/open/refresh.h"
#include "imageserver/parameters/develop_parameters.h"
#include "imageserver/rules/retouch_settings.h"
#include "property/image_area_record.h"
#include "property/retouching/stamp_scaling.h"
#include "retouch/dust/dust_list.h"
#include "retouch/editing/focus_stacking_server.h"
#include "retouch/editing/part_adjustment_server.h"
#include "run/tables/lens_tables.h"

using namespace zel;

namespace {

enum Mode : uint32_t { kStamps = 0, kParts = 1, kSecondImage = 2 };
constexpr ZelError kRefused = kZelError_NullPointer;  // hosts know 96 for a mode, group or picture that does not fit

ZelRef<CZelCopyStampServer> MakeEditingServer(uint32_t mode) {
  if (mode == kParts) return MakeZel<CZelPartAdjustmentServer>();
  if (mode == kSecondImage) return MakeZel<CZelFocusStackingServer>();
  return MakeZel<CZelCopyStampServer>();
}

void Start(PhotoState& photo, CZelCopyStampServer& editing) {
  Check(Refresh(photo));  // the caller may just have committed edits
  if (!photo.parse->HasValue(prop::ImageArea)) throw CZelException(kZelError_DataMissing);
  CZelCombinedRecipe settings(photo.layersWithoutProcess());
  editing.Start(BuildDevelopParameters(photo), settings, ZelHistorySizeOf(photo.parse.get()));
}

// A history tells on which size of the picture its edits count. The photo can get another RAW size while a mode is
// open.
ZelRef<CZelCopyStampHistoryData> AtSizeOfPhoto(const ZelRef<CZelCopyStampHistoryData>& history,
                                               CZelPropertyContainer* parse) {
  return ZelHistoryFits(parse, *history) ? history : ScaleStampHistory(*history, ZelHistorySizeOf(parse));
}

// Merges edits into the stored history. `sizeAtStart` is the size that the photo had when the mode was started.
void Store(PhotoLayers& photo, const CZelCopyStampServer::Edited& edited, const tagZelSize& sizeAtStart) {
  const auto* stored = CZelCombinedRecipe(photo.layersWithoutProcess()).GetObject<CZelCopyStampHistoryData>(edited.id);
  // A recipe from outside can hold stamps where part adjustments belong, and the other way round. The edits replace
  // such a history: merged with themselves they stay as they are.
  const bool isSameKind = stored && stored->type() == edited.history->type();
  const auto merged = (isSameKind ? stored : edited.history)->MergeFrom(*edited.history);
  merged->SetImageSize(sizeAtStart);  // for the stored strokes too, as the mode began with them
  constexpr ZelStateWords kEdited{.state = {}, .valueMark = 0, .stateMark = {}};  // as SetPropertyData marks a value
  Check(photo.memory->AdoptPropertyValue(edited.id, kEdited,
                                         CZelAnyValue::OfObject(AtSizeOfPhoto(merged, photo.parse.get()))));
}

// Tells the stamp and dust histories of the memory recipe which RAW size they belong to.
void StoreRawSizeOfHistories(CZelRecipe& memory, const FileFacts& facts) {
  if (!facts.rawSizes) return;
  for (const ZelPropertyID id : {kZelPropertyCopyStampHistory, kZelPropertyDustDeleteHistory})
    if (auto* history = As<CZelCopyStampHistoryData>(static_cast<CZelObject*>(memory.EditValue(id))))
      history->SetCoordinateScale(ZelGetRawSizeScale256(facts.rawSizeCode));
}

void StoreDustDeletionAndRawSize(PhotoState& photo, const CZelCopyStampServer& editing) {
  const CZelCopyStampHistoryData* dust = editing.GetDustDeleteHistory();
  if (!dust) return;  // only the mode for stamps has one
  const bool wasStored = photo.memory->HasValue(kZelPropertyDustDeleteHistory) ||
                         (photo.file && photo.file->HasValue(kZelPropertyDustDeleteHistory));
  // A photo without dust data gets no empty history: it would count as edited.
  if (wasStored || photo.parse->HasValue(kZelPropertyDustDeleteData)) {
    const auto deletion = dust->CloneFull();
    if (deletion->imageSize().width == 0) deletion->SetImageSize(editing.photoSize());  // an empty one tells none
    Check(photo.memory->SetPropertyData(kZelPropertyDustDeleteHistory, 0, 0,
                                        AtSizeOfPhoto(deletion, photo.parse.get()).get()));
  }
  StoreRawSizeOfHistories(*photo.memory, photo.facts);
}

void Commit(PhotoState& photo, CZelCopyStampServer& editing) {
  for (const CZelCopyStampServer::Edited& edited : editing.Commit()) Store(photo, edited, editing.photoSize());
  StoreDustDeletionAndRawSize(photo, editing);
  if (As<CZelPartAdjustmentServer>(&editing)) {
    CZelCombinedRecipe settings(photo.layersWithoutProcess());
    const ZelPartAdjustmentState state = ZelCollectPartAdjustmentState(settings);
    Check(photo.memory->Set(prop::PartAdjustmentState, state));
  }
  editing.MarkCommitted();
}

// What part adjustments are rendered from.
struct PartPictures {
  CZelImage& plain;         // the photo without any of them
  CZelImage& withoutMoire;  // the same with its moire reduced, for the moire group
};

// Throws for pictures that cannot show a stroke of `group`, before it is recorded. `shown` is the picture to render
// onto; null stands for a copy of the plain one.
PartPictures PicturesForStroke(CZelImageArray& images, const CZelImage* shown, ICZelPropertyContainer& settings,
                               uint32_t group) {
  const auto item = [&](uint32_t index) { return images.Item(index) ? images.Item(index)->get() : nullptr; };
  CZelImage *const plain = item(0), *const withoutMoire = item(1);
  if (!plain) throw CZelException(kZelError_NullPointer);
  if (!shown) shown = plain;
  if (!RgbView16::Of(*shown, RgbView16::Grey::Taken)) throw CZelException(kZelError_NotSupported);

  // The moire group blends both pictures pixel by pixel, so they need the same size. Hosts bring the one without
  // moire once the group shows strokes. For the first stroke the plain picture stands in, and nothing shows yet.
  const bool showsMoireStrokes = ZelIsGroupShown(ZelCollectPartAdjustmentState(settings), kZelMoireGroup);
  const bool isMoireStroke = group == kZelMoireGroup + 1;  // hosts count from 1
  if (showsMoireStrokes && !withoutMoire) throw CZelException(kZelError_PartMissing);
  const PartPictures pictures{*plain, withoutMoire ? *withoutMoire : *plain};
  if (showsMoireStrokes || isMoireStroke)
    for (const CZelImage* picture : {&pictures.plain, &pictures.withoutMoire})
      if (ValidSizeOf(*picture) != ValidSizeOf(*shown)) throw CZelException(kRefused);
  return pictures;
}

}  // namespace

Retouching::Retouching(PhotoState& photo) : photo_(photo) {}
Retouching::~Retouching() = default;

CZelPartAdjustmentServer* Retouching::parts() const { return As<CZelPartAdjustmentServer>(server_.get()); }

template <class Server, class Work>
ZelError Retouching::WhileEditing(Work&& work, ZelError otherKind) {
  const ReadyScope scope(photo_);
  if (!server_) return kZelError_PartMissing;
  auto* editing = As<Server>(server_.get());
  return editing ? work(*editing) : otherKind;
}

// Stamps show in the host's image, part adjustments only through the settings of the photo: each change of theirs goes
// there at once. So does a revert without an image, which is for good; other moves refuse to go without one.
ZelError Retouching::Navigate(Move move, CZelImage* image) {
  return WhileEditing([&](CZelCopyStampServer& editing) {
    Check((editing.*move)(image));
    if (parts() || !image) Commit(photo_, editing);
    return kZelError_None;
  });
}

ZelError Retouching::PaintPart(Stroke stroke, CZelImageArray& images, CZelImage::Ref& image, tagZelPoint offset,
                               tagZelPoint point) {
  const auto paint = [&](CZelPartAdjustmentServer& editing) {
    CZelCombinedRecipe settings(photo_.layersWithoutProcess());
    const PartPictures pictures = PicturesForStroke(images, image.get(), settings, editing.selectedGroup());
    Check((editing.*stroke)(nullptr, point, point));  // only records the stroke, which has no source; Render shows it
    const WorkerLimit limit(WorkersForSize(ValidSizeOf(pictures.plain)));
    const ZelError error = Guarded([&] {
      Commit(photo_, editing);
      if (!image) {
        image = pictures.plain.Duplicate();
        offset = {0, 0};
      }
      return editing.Render(ZelCollectPartAdjustmentState(settings), *image, {offset.x, offset.y}, pictures.plain,
                            pictures.withoutMoire);
    });
    if (error != kZelError_None) {
      editing.TakeLastPositionOut();
      Commit(photo_, editing);
    }
    return error;
  };
  return WhileEditing<CZelPartAdjustmentServer>(paint, kZelError_PartMissing);
}

// ---- beginning and ending ----

// A mode that is open keeps its kind and goes on, in the geometry that the photo has now. Where that kind takes no part
// adjustments, a host that asks for them is refused.
ZelError Retouching::StartCopyStampProcess(uint32_t wanted) {
  const ReadyScope scope(photo_);
  if (isOpen() && wanted == kParts && !parts()) return kZelError_NotSupported;
  if (isOpen() && server_->modified()) Commit(photo_, *server_);
  const auto editing = isOpen() ? server_ : MakeEditingServer(wanted);
  server_ = nullptr;  // a mode that cannot go on has ended
  Start(photo_, *editing);
  server_ = editing;
  return kZelError_None;
}

ZelError Retouching::StartCopyStampProcessEx(uint32_t wanted) {
  if (wanted > kSecondImage) return kRefused;
  const LockScope scope(*photo_.lock);
  lastNumberAllowsReset_ = wanted != kSecondImage;
  return StartCopyStampProcess(wanted);
}

ZelError Retouching::EndCopyStampProcess() {
  return WhileEditing([&](CZelCopyStampServer& editing) {
    editing.DiscardRedo();
    const auto ended = std::move(server_);  // the mode ends even when its edits cannot be stored
    if (editing.modified()) Commit(photo_, editing);
    return kZelError_None;
  });
}

ZelError Retouching::ResetCopyStampProcess() {
  const LockScope scope(*photo_.lock);
  const bool isFromSecondImage = As<CZelFocusStackingServer>(server_.get());  // whatever number was given since
  if (!lastNumberAllowsReset_ || isFromSecondImage) return kRefused;
  return WhileEditing([&](CZelCopyStampServer& before) {
    const auto editing = MakeEditingServer(parts() ? kParts : kStamps);
    editing->TakeBrushFrom(before);
    Start(photo_, *editing);
    server_ = editing;
    return kZelError_None;
  });
}

ZelError Retouching::IsCopyStampMode(uint32_t* flag) {
  const ReadyScope scope(photo_);
  *flag = isOpen();
  return kZelError_None;
}

ZelError Retouching::CommitEdits() {
  return WhileEditing([&](CZelCopyStampServer& editing) {
    Commit(photo_, editing);
    return kZelError_None;
  });
}

// ---- painting ----

ZelError Retouching::SetCopyStampMask(uint32_t shape, uint32_t size) {
  return WhileEditing([&](auto& editing) { return editing.SetMaskParams(shape, size); });
}
ZelError Retouching::SetCopyStampMaskEx(uint32_t shape, uint32_t size, uint32_t strength) {
  return WhileEditing([&](auto& editing) { return editing.SetMaskParamsEx(shape, size, strength); });
}

// The strokes of part adjustments come through PaintPart, which shows them.
ZelError Retouching::ApplyCopyStamp(CZelImage* image, tagZelPoint source, tagZelPoint destination) {
  return WhileEditing(
      [&](auto& editing) { return parts() ? kZelError_PartMissing : editing.ApplyStamp(image, source, destination); });
}
ZelError Retouching::ApplyLineCopyStamp(CZelImage* image, tagZelPoint source, tagZelPoint destination) {
  return WhileEditing([&](auto& editing) {
    return parts() ? kZelError_PartMissing : editing.ApplyLineStamp(image, source, destination);
  });
}

ZelError Retouching::ApplyCopyStampWith2Image(CZelImage* image, CZelImage& second, tagZelPoint source,
                                              tagZelPoint destination) {
  return WhileEditing<CZelFocusStackingServer>(
      [&](auto& editing) { return editing.ApplyStampWith2Image(image, second, source, destination); });
}
ZelError Retouching::ApplyLineCopyStampWith2Image(CZelImage* image, CZelImage& second, tagZelPoint source,
                                                  tagZelPoint destination) {
  return WhileEditing<CZelFocusStackingServer>(
      [&](auto& editing) { return editing.ApplyLineStampWith2Image(image, second, source, destination); });
}

ZelError Retouching::ApplyDustReduction(CZelImage& image, uint32_t mode, tagZelPoint point) {
  return WhileEditing([&](auto& editing) { return editing.ApplyDustReduction(image, mode, point); });
}

ZelError Retouching::ApplyDustDeleteData(CZelImage& image) {
  return WhileEditing([&](CZelCopyStampServer& editing) {
    EnsureProcessData(photo_);
    CZelCombinedRecipe settings(photo_.layers());
    // Without data of the lens the spots are looked for where the list has them.
    if (const ZelError error = PrepareLensCorrectionData(*photo_.process, settings); error != kZelError_DataMissing)
      Check(error);
    const ZelError error = editing.ApplyDustDeleteData(image, ZelDustDeleteParameters::Of(settings));
    StoreDustDeletionAndRawSize(photo_, editing);  // after a failure too, whose code the history keeps
    return error;
  });
}

ZelError Retouching::ApplyPartStamp(CZelImageArray& images, CZelImage::Ref& image, tagZelPoint offset,
                                    tagZelPoint point) {
  return PaintPart(&CZelCopyStampServer::ApplyStamp, images, image, offset, point);
}
ZelError Retouching::ApplyLinePartStamp(CZelImageArray& images, CZelImage::Ref& image, tagZelPoint offset,
                                        tagZelPoint point) {
  return PaintPart(&CZelCopyStampServer::ApplyLineStamp, images, image, offset, point);
}

ZelError Retouching::GetPartAdjustmentGroupCount(uint32_t* count) {
  const auto tell = [&](CZelPartAdjustmentServer&) {
    if (count) *count = kZelPartGroupCount;
    return kZelError_None;
  };
  return WhileEditing<CZelPartAdjustmentServer>(tell, kZelError_PartMissing);
}

ZelError Retouching::SelectPartAdjustmentGroup(uint32_t group) {
  return WhileEditing<CZelPartAdjustmentServer>(
      [&](auto& editing) { return editing.SelectGroup(group) ? kZelError_None : kRefused; }, kZelError_PartMissing);
}

// ---- back and forth ----

ZelError Retouching::GetCopyStampCapability(uint32_t* dust, uint32_t* undo, uint32_t* revert, uint32_t* redo,
                                            uint32_t* applyAll) {
  const auto tell = [&](const CZelCopyStampServer::Capability& can) {
    for (const auto& [flag, value] : {std::pair{dust, can.deleteDust},
                                      {undo, can.undo},
                                      {revert, can.undo},
                                      {redo, can.redo},
                                      {applyAll, can.redo}})
      if (flag) *flag = value;
  };
  tell({});  // what stays after a failure
  return WhileEditing([&](CZelCopyStampServer& editing) {
    tell(editing.GetCapability());
    return kZelError_None;
  });
}

ZelError Retouching::RevertCopyStamp(CZelImage* image) { return Navigate(&CZelCopyStampServer::Revert, image); }
ZelError Retouching::UndoCopyStamp(CZelImage* image) { return Navigate(&CZelCopyStampServer::Undo, image); }
ZelError Retouching::RedoCopyStamp(CZelImage* image) { return Navigate(&CZelCopyStampServer::Redo, image); }
ZelError Retouching::ApplyAllCopyStamp(CZelImage* image) { return Navigate(&CZelCopyStampServer::ApplyAll, image); }

// ---- where the settings and the runs of the photo meet an open mode ----

CZelObject* Retouching::EditorThatHolds(ZelPropertyID id) const {
  return IsPartAdjustmentProperty(id) ? parts() : nullptr;
}

ZelError Retouching::RevertGroupSetting(ZelPropertyID id) {
  Check(parts()->ResetGroupProperty(id));
  return CommitEdits();
}

void Retouching::FollowQuarterTurn(uint32_t direction) {
  if (server_ && direction <= static_cast<uint32_t>(ZelQuarterTurn::Clockwise))
    server_->RotateQuarterTurn(static_cast<ZelQuarterTurn>(direction));
}

void Retouching::FollowSetRecipe(CZelRecipe& given) {
  const auto* dust = given.GetObject<CZelCopyStampHistoryData>(kZelPropertyDustDeleteHistory);
  if (dust && server_) server_->SetDustDeleteHistory(*dust);
}

void Retouching::TakeSavedAreas(CZelPropertyServer& run) {
  const LockScope scope(*photo_.lock);
  if (!server_ || run.values.sequenceType != kZelProcessSequenceType_CopyStamp) return;
  if (const auto* played = run.GetObject<CZelCopyStampHistoryData>(kZelPropertyRunCopyStampHistory))
    server_->TakeSavedAreas(*played);
}
