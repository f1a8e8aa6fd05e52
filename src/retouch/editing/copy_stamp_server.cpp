/*
 * Paints edits into the host's picture and keeps the history in step with it. Start sets up the
 * converter and loads the histories; after that an edit is charged to a budget, the pixels it
 * covers go to covered_, and its record is added last. Undo and Revert put covered pixels back, or
 * restore everything and replay the earlier records, while Redo replays the next one. The
 * history's current record ties these together, since covered_ is indexed by record number and the
 * budget depends on which records are in force.
 */
#include "retouch/editing/copy_stamp_server.h"

#include <algorithm>

#include "retouch/dust/dust_list.h"
#include "retouch/dust/dust_reduction.h"
#include "retouch/history_conversion.h"
#include "retouch/line_walk.h"
#include "retouch/stamps/copy_stamp_applyer.h"

using namespace zel;

namespace {

// How many records both have at the same places from the first on.
size_t CountCommonRecords(const CZelCopyStampHistoryData& a, const CZelCopyStampHistoryData& b) {
  // Only the destination pixels count; sources and brush sizes may differ.
  const auto isAtSamePlace = [](const auto& p, const auto& q) {
    return PixelOf(p.destination) == PixelOf(q.destination);
  };
  const auto isSame = [&](const CCopyStampInfo& p, const CCopyStampInfo& q) {
    return std::ranges::equal(p.positions, q.positions, isAtSamePlace);
  };
  // The shorter history bounds the result: three records against five that begin with the same
  // three give 3.
  return static_cast<size_t>(std::ranges::mismatch(a.records(), b.records(), isSame).in1 - a.records().begin());
}

}  // namespace

void CZelCopyStampServer::Start(ZelRef<CZelPropertyServer> run, ICZelPropertyContainer& settings,
                                tagZelSize photoSize) {
  photoSize_ = photoSize;
  converter_ = CZelCopyStampCoordinateAxisConverter(std::move(run), 1.0);
  // The old history is kept until the new one is loaded, because the records they share decide
  // which covered pixels stay valid.
  const auto before = std::exchange(history_, nullptr);
  // The converter has to exist by now, as loading converts the stored records with it.
  LoadHistories(settings);
  covered_.KeepRecords(before ? CountCommonRecords(*before, *history_) : 0);
  ForgetBudget();
  modified_ = false;
}

void CZelCopyStampServer::LoadHistories(ICZelPropertyContainer& settings) {
  const auto* stored = settings.GetObject<History>(kZelPropertyCopyStampHistory);
  history_ = stored ? ConvertCopyStampHistory(*stored, *converter_) : MakeZel<History>();
  history_->SetTimeStampNow();
  // An empty history comes first because SetDustDeleteHistory stores nothing while dustHistory_ is
  // null.
  dustHistory_ = MakeZel<History>();
  hasDustList_ = settings.HasValue(kZelPropertyDustDeleteData);
  if (const auto* dust = settings.GetObject<History>(kZelPropertyDustDeleteHistory)) SetDustDeleteHistory(*dust);
}

void CZelCopyStampServer::SetDustDeleteHistory(const History& history) {
  if (dustHistory_) dustHistory_ = history.CloneFull();
}

void CZelCopyStampServer::RotateQuarterTurn(ZelQuarterTurn direction) {
  // geometry() reads the converter, so it turns first and the histories receive the size it
  // reports afterwards.
  converter_->RotateQuarterTurn(direction);
  TurnHistories(direction);
}

void CZelCopyStampServer::TurnHistories(ZelQuarterTurn direction) {
  history_->RotateQuarterTurn(direction, geometry().size);
  covered_.RotateQuarterTurn(direction);
}

// ---- painting ----

ZelError CZelCopyStampServer::SetMaskParams(uint32_t shape, uint32_t size) {
  mask_.SetParams(shape, size);
  return kZelError_None;
}

ZelError CZelCopyStampServer::SetMaskParamsEx(uint32_t shape, uint32_t size, uint32_t) {
  return SetMaskParams(shape, size);
}

void CZelCopyStampServer::TakeBrushFrom(const CZelCopyStampServer& other) {
  mask_.SetParams(other.mask_.shape(), other.mask_.size());
}

// A record from another geometry is stored as it was before its conversion, so nothing can be added to it.
CCopyStampInfo* CZelCopyStampServer::OpenStroke(uint32_t kind) {
  CCopyStampInfo* record = history_->GetCurrentRecord();
  if (!record || record->kind != kind || record->positions.size() >= CCopyStampInfo::kMostPositions ||
      history_->OriginalOf(static_cast<size_t>(history_->current())))
    return nullptr;
  return record;
}

void CZelCopyStampServer::PayForHistory(WorkBudget& budget) const {
  // The sum is made before the cast, so a current() of -1 charges no records instead of wrapping
  // to a huge number.
  PayForStamps(budget, *history_, 0, static_cast<size_t>(history_->current() + 1), converter_->scaledSize());
}

WorkBudget& CZelCopyStampServer::Budget() {
  if (!budget_) {
    // The budget is stored only once the history has been charged. If that throws, budget_ stays
    // empty and the next call starts afresh.
    auto budget = std::make_unique<WorkBudget>(converter_->scaledSize(), WorkBudget::Use::Painting);
    PayForHistory(*budget);
    budget_ = std::move(budget);
  }
  return *budget_;
}

CCopyStampPositionInfo CZelCopyStampServer::Paint(ZelStampCanvas canvas, tagZelPoint source, tagZelPoint destination,
                                                  const CCopyStampInfo* stroke, ZelBrushMask& brush) {
  // A new stroke replaces one that changed nothing. This is skipped while a stroke goes on, since
  // `stroke` points to the current record, which may itself be unapplied.
  if (!stroke) history_->DropUnappliedCurrentRecord();
  canvas.converter = &*converter_;
  canvas.covered = &covered_;
  auto position = CCopyStampPositionInfo::Stamp(WithinReach(source), WithinReach(destination), 0, {}, 0);
  // A continued stroke is painted as a line from its last destination; when both fall on the same
  // pixel, no line is needed.
  const Point to = PixelOf(position.destination), from = stroke ? PixelOf(stroke->positions.back().destination) : to;
  const auto way = from == to ? std::nullopt : std::optional<LineWalk>({{from, to}, brush.radius()});
  const Size whole = canvas.to.size();
  const bool paints = !brush.IsEmpty() && brush.radius() <= LargestBrushRadius(whole);
  // Paying comes before covered_ and the pixels are touched, so an edit beyond the budget leaves
  // both as they were.
  if (paints) {
    if (!brush.HasWeights()) PayForBrush(Budget(), brush.radius());
    ZelPayForStampPosition(Budget(), whole, way, brush.radius(), brush.IsHard());
  }
  // A new stroke is entered under the number its record will get when the caller adds it. This
  // happens even if nothing is painted, so that a following line finds its entry.
  stroke ? covered_.Continue(static_cast<size_t>(history_->current()), whole)
         : covered_.Begin(static_cast<size_t>(history_->current() + 1), whole);
  if (!paints) return position;
  const ZelStampResult result = ZelStampPosition(canvas, PixelOf(position.source), to, way, brush);
  if (!result.done) return position;
  position.changedRect = result.changed.Record();
  position.applied = 1;
  modified_ = true;
  return position;
}

ZelError CZelCopyStampServer::ApplyStamp(CZelImage* image, tagZelPoint source, tagZelPoint destination) {
  if (!image) return kZelError_NullPointer;
  if (mask_.shape() > CZelStampMask::kHard) return kZelError_PartMissing;  // records cannot store it
  const ZelStampCanvas canvas(*image);
  // Painting comes before the record is added, because Paint numbers the stroke as current() + 1.
  const CCopyStampPositionInfo painted = Paint(canvas, source, destination, nullptr, mask_);
  history_->AddCopyStampRecord(geometry(), mask_.shape(), mask_.size(), WithinReach(source), WithinReach(destination),
                               painted.changedRect, painted.applied);
  // The record stays in the history despite this code, and ApplyLineStamp can go on from outside
  // the picture.
  return painted.applied ? kZelError_None : kZelError_DataMissing;
}

ZelError CZelCopyStampServer::ApplyLineStamp(CZelImage* image, tagZelPoint source, tagZelPoint destination) {
  if (!image) return kZelError_NullPointer;
  const ZelStampCanvas canvas(*image);
  // A record has one shape for all its positions.
  const CCopyStampInfo* current = history_->GetCurrentRecord();
  CCopyStampInfo* stroke =
      current && current->brushShape == mask_.shape() ? OpenStroke(CCopyStampInfo::kCopyStamp) : nullptr;
  if (!stroke) return kZelError_PartMissing;
  CCopyStampPositionInfo position = Paint(canvas, source, destination, stroke, mask_);
  // The size is noted for each position, so it may change within a stroke, while another shape
  // needs a new one.
  position.brushSize = mask_.size();
  history_->AddPosition(std::move(position));
  return kZelError_None;
}

ZelError CZelCopyStampServer::ApplyDustReduction(CZelImage& image, uint32_t mode, tagZelPoint point) {
  if (mode > 1) return kZelError_NullPointer;
  const auto pixels = RgbView16::Of(image);
  if (!pixels) return kZelError_NotSupported;
  history_->DropUnappliedCurrentRecord();
  covered_.Begin(static_cast<size_t>(history_->current() + 1), pixels->size());
  // Saved before the repair gets the image; afterwards, undo would only bring back the repaired
  // pixels.
  covered_.Save(*pixels, SquareAround({point.x, point.y}, mask_.size()));
  auto position = CreateDustReductionPosition(image, point, mask_.size(), mode, Budget(), &*converter_);
  if (!position) return kZelError_NotSupported;
  history_->AddDustReductionRecord(geometry(), std::move(*position), mode);
  modified_ = true;
  return kZelError_None;
}

ZelError CZelCopyStampServer::ApplyDustDeleteData(CZelImage& image, const ZelDustDeleteParameters& parameters) {
  // CanDeleteDust reads dustHistory_ without a check of its own whenever there is a dust list.
  if (!dustHistory_) return kZelError_PartMissing;
  if (!RgbView16::Of(image)) return kZelError_NotSupported;
  const ZelError error = Guarded([&] {
    // With a list, the obstacle is an earlier deletion or an edit that can be undone; edits that
    // were all undone do not count.
    if (!CanDeleteDust()) return hasDustList_ ? kZelError_PartMissing : kZelError_NotSupported;
    auto spots = DetectDustDeleteData(image, parameters);
    if (spots.empty()) return kZelError_DataMissing;
    dustHistory_->SetDustDeleteRecords(geometry(), std::move(spots));
    dustHistory_->SetImageSize(photoSize_);
    modified_ = true;
    return kZelError_None;
  });
  if (dustHistory_->IsEmpty()) dustHistory_->SetStatus(error);  // what was deleted before stays so
  return error;
}

// ---- back and forth ----

CZelCopyStampServer::Capability CZelCopyStampServer::GetCapability() const {
  return {.deleteDust = CanDeleteDust(), .undo = history_->CanUndo(), .redo = history_->CanRedo()};
}

void CZelCopyStampServer::Move(History::Move move) {
  history_->MoveCurrent(move);
  // What was charged for the records in force no longer fits once the current record moves.
  ForgetBudget();
  modified_ = true;
}

// The picture may be another one than the records were made on.
ZelError CZelCopyStampServer::Replay(CZelImage& image, size_t first, size_t end) {
  return CZelCopyStampApplyer2(*history_, &*converter_, covered_).Apply(image, first, end);
}

// Where a record's own pixels are no longer kept, all records go back and the earlier ones are played again. What the
// edits of an earlier mode covered is not known, so they stay in the picture.
ZelError CZelCopyStampServer::TakeBack(CZelImage& image, size_t left, History::Move move) {
  // `left` records remain and those from `left` to before `end` go. Undoing the last of five has
  // left 4 and end 5, so its own pixels suffice if they are held. Otherwise all is restored and
  // the records from covered_.first() to before 4 are replayed. A Revert of several records has
  // left 0 and replays nothing.
  const auto end = static_cast<size_t>(history_->current() + 1);
  if (covered_.Knows(end - 1)) {
    const auto pixels = RgbView16::Of(image);
    if (!pixels) return kZelError_NotSupported;
    if (left + 1 == end && covered_.Holds(left)) {
      covered_.Restore(left, *pixels);
    } else {
      covered_.RestoreAll(*pixels);
      if (covered_.first() < left) Check(Replay(image, covered_.first(), left));
    }
  }
  // The history moves last, so an early exit leaves it matching the records it had.
  Move(move);
  return kZelError_None;
}

ZelError CZelCopyStampServer::Revert(CZelImage* image) {
  if (!image) {
    SetDustDeleteHistory(*MakeZel<History>());
    // Going back first puts all records behind the current position, where DiscardRedo drops them;
    // the other way round, those in force would survive.
    Move(History::Move::RevertAll);
    DiscardRedo();
    return kZelError_None;
  }
  history_->DropUnappliedCurrentRecord();
  return history_->CanUndo() ? TakeBack(*image, 0, History::Move::RevertAll) : kZelError_PartMissing;
}

ZelError CZelCopyStampServer::Undo(CZelImage* image) {
  if (!image) return kZelError_NullPointer;
  // Otherwise an undo could be spent on a stroke that changed nothing.
  history_->DropUnappliedCurrentRecord();
  return history_->CanUndo() ? TakeBack(*image, static_cast<size_t>(history_->current()), History::Move::Undo)
                             : kZelError_PartMissing;
}

ZelError CZelCopyStampServer::Redo(CZelImage* image) {
  if (!image) return kZelError_NullPointer;
  history_->DropUnappliedCurrentRecord();
  if (!history_->CanRedo()) return kZelError_PartMissing;
  const auto next = static_cast<size_t>(history_->current() + 1);
  const ZelError error = Replay(*image, next, next + 1);
  // After a failed replay the record stays open to another Redo.
  if (error == kZelError_None) Move(History::Move::Redo);
  return error;
}

ZelError CZelCopyStampServer::ApplyAll(CZelImage* image) {
  // The first call stands outside the loop so that an empty redo list is reported as
  // kZelError_PartMissing. An error later on stops the loop and keeps what was already redone.
  ZelError error = Redo(image);
  while (error == kZelError_None && history_->CanRedo()) error = Redo(image);
  return error;
}

void CZelCopyStampServer::DiscardRedo() {
  // CanRedo has to be asked before the truncation, which removes what it looks for.
  modified_ |= history_->CanRedo();  // the stored history still has what is dropped
  history_->TruncateAfterCurrent();
}

void CZelCopyStampServer::TakeSavedAreas(const History& played) {
  // All records in force in `played` must match: with a current() of 2, the first three. Its
  // undone records do not matter.
  if (played.covered && CountCommonRecords(played, *history_) >= static_cast<size_t>(played.current() + 1))
    covered_.TakeFirst(*played.covered);
}

std::vector<CZelCopyStampServer::Edited> CZelCopyStampServer::Commit() {
  history_->DropUnappliedCurrentRecord();
  // The pointer still belongs to history_ and is valid only while this server keeps that history.
  // modified_ stays set until MarkCommitted.
  return {{kZelPropertyCopyStampHistory, history_.get()}};
}
