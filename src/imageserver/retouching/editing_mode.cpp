// The retouching operations of a photo. The work is the editing server's; here it is started and ended, and what it has
// recorded goes into the memory recipe. Every operation goes by the class of the server that exists.
#include "imageserver/retouching/editing_mode.h"

#include "camera/raw_levels.h"
#include "imageserver/develop/develop_parameters.h"
#include "imageserver/retouching/retouch_settings.h"
#include "imageserver/settings/memory_recipe.h"
#include "property/image_area_record.h"
#include "property/retouching/stamp_scaling.h"
#include "retouch/dust/dust_list.h"
#include "retouch/editing/focus_stacking_server.h"
#include "retouch/editing/part_adjustment_server.h"
#include "run/tables/lens_tables.h"

using namespace zel;

namespace {

// StartCopyStampProcessEx turns away numbers above kSecondImage, so a mode added at the end needs
// that check moved too.
enum Mode : uint32_t { kStamps = 0, kParts = 1, kSecondImage = 2 };

template <class Work>
ZelError WhenRefreshed(CZelImageServer& s, Work&& work) {
  // Checks and exceptions inside the work become the returned error here. The same thread must be
  // able to take the lock twice, as StartCopyStampProcessEx already holds it when it gets here.
  // The refresh comes before the work, which reads the parsed file and the settings.
  return Guarded([&] {
    const LockScope scope(*s.lock);
    Check(s.Refresh());
    return work();
  });
}

// 12 outside an editing mode, `otherKind` in one of another class.
template <class Server = CZelCopyStampServer, class Work>
ZelError WhileEditing(CZelImageServer& s, Work&& work, ZelError otherKind = kZelError_NotSupported) {
  return WhenRefreshed(s, [&] {
    if (!s.editor.server) return kZelError_PartMissing;
    // The servers for parts and for a second image are copy stamp servers too, so the default
    // class accepts every mode.
    auto* editing = As<Server>(s.editor.server.get());
    return editing ? work(*editing) : otherKind;
  });
}

// ZelReadGroupSetting asks this outside an editing mode too, so As has to answer null for a null
// server.
CZelPartAdjustmentServer* PartsOf(CZelImageServer& s) { return As<CZelPartAdjustmentServer>(s.editor.server.get()); }

ZelRef<CZelCopyStampServer> MakeEditingServer(uint32_t mode) {
  switch (mode) {
    case kStamps:
      return MakeZel<CZelCopyStampServer>();
    case kParts:
      return MakeZel<CZelPartAdjustmentServer>();
    case kSecondImage:
      return MakeZel<CZelFocusStackingServer>();
    default:
      // Restart passes fixed modes and StartCopyStampProcessEx tests its number, so only
      // StartCopyStampProcess can lead here.
      throw CZelException(kZelError_OutOfMemory);
  }
}

void Start(CZelImageServer& s, CZelCopyStampServer& editing) {
  s.Require(prop::TrimmedSize);  // a photo without a size cannot be edited
  if (!s.parse->HasValue(prop::ImageArea)) throw CZelException(kZelError_DataMissing);
  CZelCombinedRecipe settings(s.layersWithoutProcess());
  // The server starts from the settings as the memory recipe has them now, so edits that are to
  // survive a new start must be committed before.
  editing.Start(BuildDefaultDevelopParameters(s), settings, ZelHistorySizeOf(s.parse.get()));
}

// For the size that the photo has now: the next refresh drops a history of another.
ZelRef<CZelCopyStampHistoryData> FittedToPhoto(ZelRef<CZelCopyStampHistoryData> history, const tagZelSize& madeAt,
                                               CZelPropertyContainer* parse) {
  // Must come first: the test and the scaling get no other word of the size in which the
  // coordinates were made.
  history->SetImageSize(madeAt);
  return ZelHistoryFits(parse, *history) ? history : ScaleStampHistory(*history, ZelHistorySizeOf(parse));
}

// What nobody has touched stays as it was stored, in the geometry in which it was made.
void Store(CZelImageServer& s, const CZelCopyStampServer::Edited& edited, const tagZelSize& madeAt) {
  const auto* stored = CZelCombinedRecipe(s.layersWithoutProcess()).GetObject<CZelCopyStampHistoryData>(edited.id);
  // A photo without a history, or with one of another type, has nothing to merge into, so the
  // edited history is merged with itself.
  if (!stored || stored->type() != edited.history->type()) stored = edited.history;
  const auto merged = FittedToPhoto(stored->MergeFrom(*edited.history), madeAt, s.parse.get());
  Check(s.memory->AdoptPropertyValue(edited.id, {.state = {}, .state2 = 0, .state3 = {}},
                                     CZelAnyValue::OfObject(merged)));
}

// Tells the stamp and dust histories of the memory recipe which RAW size they belong to.
void SetHistoryScaleTags(CZelImageServer& s) {
  if (!s.facts.rawSizes) return;
  for (const ZelPropertyID id : {kZelPropertyCopyStampHistory, kZelPropertyDustDeleteHistory})
    if (auto* history = As<CZelCopyStampHistoryData>(static_cast<CZelObject*>(s.memory->EditValue(id))))
      history->SetCoordinateScale(ZelGetRawSizeScale256(s.facts.rawSizeCode));
}

// A photo without a list gets no empty history: it would count as edited.
void StoreDustDeletion(CZelImageServer& s, const CZelCopyStampServer& editing) {
  const CZelCopyStampHistoryData* dust = editing.GetDustDeleteHistory();
  if (!dust) return;
  // A list counts as stored in the memory recipe or in the file. Without either, only dust data
  // from the camera lets the history through.
  const bool wasStored =
      s.memory->HasValue(kZelPropertyDustDeleteHistory) || (s.file && s.file->HasValue(kZelPropertyDustDeleteHistory));
  if (wasStored || s.parse->HasValue(kZelPropertyDustDeleteData)) {
    // Width 0 means that the history has no size of its own, and it counts as made at the size
    // being edited. A size that it does have goes first, since scaling from a wrong one would move
    // the spots.
    const tagZelSize madeAt = dust->imageSize().width != 0 ? dust->imageSize() : editing.photoSize();
    // FittedToPhoto writes a size into what it gets, so it works on a copy and the history of the
    // editing server stays as it is.
    const auto stored = FittedToPhoto(dust->CloneFull(), madeAt, s.parse.get());
    Check(s.memory->SetPropertyData(kZelPropertyDustDeleteHistory, 0, 0, stored.get()));
  }
  SetHistoryScaleTags(s);
}

ZelError Commit(CZelImageServer& s, CZelCopyStampServer& editing) {
  for (const CZelCopyStampServer::Edited& edited : editing.Commit()) Store(s, edited, editing.photoSize());
  StoreDustDeletion(s, editing);
  if (PartsOf(s)) {
    CZelCombinedRecipe settings(s.layersWithoutProcess());
    // Collected only after the histories above were stored, because it is worked out from the
    // settings that hold them.
    const ZelPartAdjustmentState state = ZelCollectPartAdjustmentState(settings);
    Check(s.memory->Set(prop::PartAdjustmentState, state));
  }
  // Comes last: if a step above throws, the edits do not count as committed.
  editing.MarkCommitted();
  return kZelError_None;
}

// Part adjustments show through the photo's settings only, so each change of theirs goes there at once.
ZelError Navigate(CZelImageServer& s, ZelError (CZelCopyStampServer::*move)(CZelImage*), CZelImage* image) {
  return WhileEditing(s, [&](CZelCopyStampServer& editing) {
    // A move that fails leaves through Check, and nothing is committed.
    Check((editing.*move)(image));
    // Without an image the step is stored at once in every mode. With one, stamps wait for
    // CommitCopyStamp, for EndCopyStampProcess or for another StartCopyStampProcess.
    return PartsOf(s) || !image ? Commit(s, editing) : kZelError_None;
  });
}

ZelError Restart(CZelImageServer& s, uint32_t mode) {
  return WhileEditing(s, [&](CZelCopyStampServer& before) {
    const auto editing = MakeEditingServer(mode);
    // Only the brush passes over. Nothing is committed here, so edits that the old server still
    // holds go with it.
    editing->TakeBrushFrom(before);
    Start(s, *editing);
    // Set only after Start has succeeded: if that throws, the old server stays in use.
    s.editor.server = editing;
    return kZelError_None;
  });
}

// Nothing is recorded unless it can be shown.
ZelError PaintPart(CZelImageServer& s, decltype(&CZelCopyStampServer::ApplyStamp) stroke, CZelImageArray& images,
                   CZelImage::Ref& image, tagZelPoint offset, tagZelPoint point) {
  // The order keeps the rule above: the tests come before the stroke, the commit then puts the
  // stroke into the settings, and Render draws from those settings.
  const auto paint = [&](CZelPartAdjustmentServer& editing) {
    const auto item = [&](uint32_t index) { return images.Item(index) ? images.Item(index)->get() : nullptr; };
    CZelImage *plain = item(0), *reduced = item(1);
    if (!plain) return kZelError_NullPointer;
    // The picture to draw on is the host's if it gave one, otherwise a copy of the plain one, so
    // that is the one tested.
    if (!RgbView16::Of(image ? *image : *plain, RgbView16::Grey::Taken)) return kZelError_NotSupported;
    CZelCombinedRecipe settings(s.layersWithoutProcess());
    const ZelPartAdjustmentState before = ZelCollectPartAdjustmentState(settings);
    const bool moire = ZelIsGroupShown(before, kZelMoireGroup);
    if (!reduced && moire) return kZelError_PartMissing;
    // Render needs a picture in this place. While the moire group is not shown, the plain one
    // serves.
    if (!reduced) reduced = plain;
    // The selected group counts from 1 and the group index from 0, so index n is selected as n +
    // 1. The sizes must agree as soon as moire is shown or about to be painted.
    if (moire || editing.selectedGroup() == kZelMoireGroup + 1) {
      const Size size = ValidSizeOf(image ? *image : *plain);
      if (ValidSizeOf(*plain) != size || ValidSizeOf(*reduced) != size) return kZelError_NullPointer;
    }

    // The null image keeps the server from drawing; the picture comes from Render below.
    Check((editing.*stroke)(nullptr, point, point));
    Check(Commit(s, editing));
    // The offset belongs to the host's image. A copy covers the whole plain picture and so begins
    // at 0, 0.
    if (!image) image = plain->Duplicate(), offset = {0, 0};
    // The state is collected anew, as the stroke can have brought in a group that `before` lacks.
    return editing.Render(ZelCollectPartAdjustmentState(settings), *image, {offset.x, offset.y}, *plain, *reduced);
  };
  return WhileEditing<CZelPartAdjustmentServer>(s, paint, kZelError_PartMissing);
}

}  // namespace

// ---- beginning and ending ----

// A mode that is open goes on, in the geometry that the photo has now.
ZelError CZelImageServer::StartCopyStampProcess(uint32_t wanted) {
  return WhenRefreshed(*this, [&] {
    // Open stamps become parts through ResetCopyStampProcessStep2 only. Other wishes are ignored
    // while a mode is open: asking for kSecondImage during stamps goes on with stamps.
    if (editor.server && wanted == kParts && !PartsOf(*this)) return kZelError_NotSupported;
    // Start reads the settings again, so edits that are not in them yet would be missing from the
    // new start.
    if (editor.server && editor.server->modified()) Check(Commit(*this, *editor.server));
    const auto editing = editor.server ? editor.server : MakeEditingServer(wanted);
    editor.server = nullptr;  // one that could not start has ended
    Start(*this, *editing);
    editor.server = editing;
    return kZelError_None;
  });
}

ZelError CZelImageServer::StartCopyStampProcessEx(uint32_t wanted) {
  if (wanted > kSecondImage) return kZelError_NullPointer;
  // Held across both steps, so that no other thread comes between the mode and its server.
  const LockScope scope(*lock);
  editor.mode = wanted;
  return StartCopyStampProcess(wanted);
}

ZelError CZelImageServer::EndCopyStampProcess() {
  return WhileEditing(*this, [&](CZelCopyStampServer& editing) {
    // Before the commit, so that steps which were undone are given up first.
    editing.DiscardRedo();
    // Guarded a second time, so that a failed commit comes back as a value and the mode ends all
    // the same.
    const ZelError error = editing.modified() ? Guarded([&] { return Commit(*this, editing); }) : kZelError_None;
    editor.server = nullptr;
    return error;
  });
}

ZelError CZelImageServer::ResetCopyStampProcessStep1() { return Restart(*this, kStamps); }
ZelError CZelImageServer::ResetCopyStampProcessStep2() { return Restart(*this, kParts); }

ZelError CZelImageServer::IsCopyStampMode(uint32_t* flag) {
  if (!flag) return kZelError_NullPointer;
  // Not WhileEditing, because being outside a mode is an answer here and no error. If the refresh
  // fails, the flag stays untouched.
  return WhenRefreshed(*this, [&] {
    *flag = editor.server ? 1 : 0;
    return kZelError_None;
  });
}

ZelError CZelImageServer::CommitCopyStamp() {
  return WhileEditing(*this, [&](CZelCopyStampServer& editing) { return Commit(*this, editing); });
}

// ---- painting ----

ZelError CZelImageServer::SetCopyStampMask(uint32_t shape, uint32_t size) {
  return WhileEditing(*this, [&](auto& editing) { return editing.SetMaskParams(shape, size); });
}
ZelError CZelImageServer::SetCopyStampMaskEx(uint32_t shape, uint32_t size, uint32_t strength) {
  return WhileEditing(*this, [&](auto& editing) { return editing.SetMaskParamsEx(shape, size, strength); });
}

ZelError CZelImageServer::ApplyCopyStamp(CZelImage* image, tagZelPoint source, tagZelPoint destination) {
  // The stroke stays in the editing server and reaches the memory recipe with the next commit.
  // ApplyLineCopyStamp does the same.
  return WhileEditing(*this, [&](auto& editing) { return editing.ApplyStamp(image, source, destination); });
}
ZelError CZelImageServer::ApplyLineCopyStamp(CZelImage* image, tagZelPoint source, tagZelPoint destination) {
  return WhileEditing(*this, [&](auto& editing) { return editing.ApplyLineStamp(image, source, destination); });
}

ZelError CZelImageServer::ApplyCopyStampWith2Image(CZelImage* image, CZelImage& second, tagZelPoint source,
                                                   tagZelPoint destination) {
  return WhileEditing<CZelFocusStackingServer>(
      *this, [&](auto& editing) { return editing.ApplyStampWith2Image(image, second, source, destination); });
}
ZelError CZelImageServer::ApplyLineCopyStampWith2Image(CZelImage* image, CZelImage& second, tagZelPoint source,
                                                       tagZelPoint destination) {
  return WhileEditing<CZelFocusStackingServer>(
      *this, [&](auto& editing) { return editing.ApplyLineStampWith2Image(image, second, source, destination); });
}

ZelError CZelImageServer::ApplyDustReduction(CZelImage& image, uint32_t spot, tagZelPoint point) {
  return WhileEditing(*this, [&](auto& editing) { return editing.ApplyDustReduction(image, spot, point); });
}

ZelError CZelImageServer::ApplyDustDeleteData(CZelImage& image) {
  return WhileEditing(*this, [&](CZelCopyStampServer& editing) {
    // Makes sure of the process, which is used without a test below.
    Check(EnsureProcessData(*this));
    // The process is among these layers, so the parameters can take in the lens data that is
    // prepared next.
    CZelCombinedRecipe settings(layers());
    // Without data of the lens the spots are looked for where the list has them.
    if (const ZelError error = PrepareLensCorrectionData(*process, settings); error != kZelError_DataMissing)
      Check(error);
    const ZelError error = editing.ApplyDustDeleteData(image, ZelDustDeleteParameters::Of(settings));
    // Stored at once, without waiting for a commit, and also when the server reported an error.
    StoreDustDeletion(*this, editing);
    return error;
  });
}

ZelError CZelImageServer::ApplyPartStamp(CZelImageArray& images, Image& image, tagZelPoint offset, tagZelPoint point) {
  return PaintPart(*this, &CZelCopyStampServer::ApplyStamp, images, image, offset, point);
}
ZelError CZelImageServer::ApplyLinePartStamp(CZelImageArray& images, Image& image, tagZelPoint offset,
                                             tagZelPoint point) {
  return PaintPart(*this, &CZelCopyStampServer::ApplyLineStamp, images, image, offset, point);
}

ZelError CZelImageServer::GetPartAdjustmentGroupCount(uint32_t* count) {
  const auto tell = [&](CZelPartAdjustmentServer&) {
    // With a null count, the call only tells whether part adjustment is open.
    if (count) *count = kZelPartGroupCount;
    return kZelError_None;
  };
  return WhileEditing<CZelPartAdjustmentServer>(*this, tell, kZelError_PartMissing);
}

ZelError CZelImageServer::SelectPartAdjustmentGroup(uint32_t group) {
  return WhileEditing<CZelPartAdjustmentServer>(
      *this, [&](auto& editing) { return editing.SelectGroup(group) ? kZelError_None : kZelError_NullPointer; },
      kZelError_PartMissing);
}

// ---- back and forth ----

ZelError CZelImageServer::GetCopyStampCapability(uint32_t* dust, uint32_t* undo, uint32_t* revert, uint32_t* redo,
                                                 uint32_t* applyAll) {
  // Begins with zeros, so outside an editing mode all flags are 0 beside the error.
  CZelCopyStampServer::Capability can{};
  const ZelError error = WhileEditing(*this, [&](CZelCopyStampServer& editing) {
    can = editing.GetCapability();
    return kZelError_None;
  });
  // Revert is possible whenever undo is, and applying all whenever redo is, so they share values.
  // The host may leave out flags it does not need.
  for (const auto& [flag, value] :
       {std::pair{dust, can.deleteDust}, {undo, can.undo}, {revert, can.undo}, {redo, can.redo}, {applyAll, can.redo}})
    if (flag) *flag = value;
  return error;
}

ZelError CZelImageServer::RevertCopyStamp(CZelImage* image) {
  return Navigate(*this, &CZelCopyStampServer::Revert, image);
}
ZelError CZelImageServer::UndoCopyStamp(CZelImage* image) { return Navigate(*this, &CZelCopyStampServer::Undo, image); }
ZelError CZelImageServer::RedoCopyStamp(CZelImage* image) { return Navigate(*this, &CZelCopyStampServer::Redo, image); }
ZelError CZelImageServer::ApplyAllCopyStamp(CZelImage* image) {
  return Navigate(*this, &CZelCopyStampServer::ApplyAll, image);
}

// ---- the settings of the photo ----

std::optional<ZelError> ZelReadGroupSetting(CZelImageServer& server, ZelPropertyID id, const ZelGroupCall& call) {
  // An empty answer means that the setting is not handled here: it is none of part adjustment, or
  // no such mode is open. An error is an answer. This takes no lock and does not refresh.
  if (!IsPartAdjustmentProperty(id) || !PartsOf(server)) return std::nullopt;
  return call(*server.editor.server);
}

std::optional<ZelError> ZelWriteGroupSetting(CZelImageServer& server, ZelPropertyID id, const ZelGroupCall& call) {
  const auto error = ZelReadGroupSetting(server, id, call);
  // An empty answer does not equal kZelError_None and so passes through without a commit. After a
  // success the result is that of the commit.
  return error == kZelError_None ? server.CommitCopyStamp() : error;
}

std::optional<ZelError> ZelRevertGroupSetting(CZelImageServer& server, ZelPropertyID id) {
  // The call runs only after ZelReadGroupSetting has found a server for parts, so the pointer is
  // not null here. Going through the write also commits the reset.
  return ZelWriteGroupSetting(server, id, [&](CZelObject&) { return PartsOf(server)->ResetGroupProperty(id); });
}

void ZelTurnEditingMode(CZelImageServer& server, uint32_t direction) {
  // Higher numbers are no quarter turn and change nothing; the test has to come before the cast.
  if (server.editor.server && direction <= static_cast<uint32_t>(ZelQuarterTurn::Clockwise))
    server.editor.server->RotateQuarterTurn(static_cast<ZelQuarterTurn>(direction));
}

void ZelFollowSetRecipe(CZelImageServer& server, CZelRecipe& given) {
  const auto* dust = given.GetObject<CZelCopyStampHistoryData>(kZelPropertyDustDeleteHistory);
  // The open server has a dust history of its own, which StoreDustDeletion writes back. Without
  // this step the next commit would put the old list over the given one. A recipe without a list
  // leaves the server's as it is.
  if (dust && server.editor.server) server.editor.server->SetDustDeleteHistory(*dust);
}
