#include "retouch/editing/copy_stamp_server.h"

#include <algorithm>

#include "retouch/dust/dust_list.h"
#include "retouch/dust/dust_reduction.h"
#include "retouch/history_conversion.h"
#include "retouch/line_walk.h"
#include "retouch/stamps/undo_applyers.h"

using namespace zel;

void CZelCopyStampServer::Start(ZelRef<CZelPropertyServer> run, ICZelPropertyContainer& settings,
                                tagZelSize photoSize) {
  photoSize_ = photoSize;
  converter_ = CZelCopyStampCoordinateAxisConverter(std::move(run), 1.0);
  LoadHistories(settings);
  modified_ = false;
}

void CZelCopyStampServer::LoadHistories(ICZelPropertyContainer& settings) {
  const auto* stored = settings.GetObject<History>(kZelPropertyCopyStampHistory);
  const auto before =
      std::exchange(history_, stored ? ConvertCopyStampHistory(*stored, *converter_) : MakeZel<History>());
  history_->SetTimeStampNow();
  if (before) TakeSavedAreas(*before);
  dustHistory_ = MakeZel<History>();
  hasDustList_ = settings.HasValue(kZelPropertyDustDeleteData);
  if (const auto* dust = settings.GetObject<History>(kZelPropertyDustDeleteHistory)) SetDustDeleteHistory(*dust);
}

void CZelCopyStampServer::SetDustDeleteHistory(const History& history) {
  if (dustHistory_) dustHistory_ = history.CloneFull();
}

void CZelCopyStampServer::RotateQuarterTurn(ZelQuarterTurn direction) {
  converter_->RotateQuarterTurn(direction);
  TurnHistories(direction);
}

void CZelCopyStampServer::TurnHistories(ZelQuarterTurn direction) {
  history_->RotateQuarterTurn(direction, geometry().size);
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
  history_->TruncateAfterCurrent();
  return record;
}

CCopyStampPositionInfo CZelCopyStampServer::Paint(ZelStampCanvas canvas, tagZelPoint source, tagZelPoint destination,
                                                  const CCopyStampInfo* stroke, ZelBrushMask& brush) {
  canvas.converter = &*converter_;
  canvas.savesAreas = true;
  auto position = CCopyStampPositionInfo::Stamp(WithinReach(source), WithinReach(destination), 0, nullptr, {}, 0);
  if (brush.radius() > LargestBrushRadius(canvas.to.size())) return position;
  const Point to = PixelOf(position.destination), from = stroke ? PixelOf(stroke->positions.back().destination) : to;
  const auto way = from == to ? std::nullopt : std::optional<LineWalk>({{from, to}, brush.radius()});
  ZelStampResult result = ZelStampPosition(canvas, PixelOf(position.source), to, way, brush);
  if (!result.done) return position;
  position.SetSavedArea(std::move(result.savedArea), result.changed.Record());
  position.applied = 1;
  modified_ = true;
  return position;
}

ZelError CZelCopyStampServer::ApplyStamp(CZelImage* image, tagZelPoint source, tagZelPoint destination) {
  if (!image) return kZelError_NullPointer;
  if (mask_.shape() > CZelStampMask::kHard) return kZelError_PartMissing;  // no file could hold it
  const ZelStampCanvas canvas(*image);
  const CCopyStampPositionInfo painted = mask_.size() == 0 && !mask_.IsHard()
                                             ? CCopyStampPositionInfo{}
                                             : Paint(canvas, source, destination, nullptr, mask_);
  history_->AddCopyStampRecord(geometry(), mask_.shape(), mask_.size(), WithinReach(source), WithinReach(destination),
                               painted.savedArea, painted.changedRect, painted.applied);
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
  position.brushSize = mask_.size();
  history_->AddPosition(std::move(position));
  return kZelError_None;
}

ZelError CZelCopyStampServer::ApplyDustReduction(CZelImage& image, uint32_t mode, tagZelPoint point) {
  if (mode > 1) return kZelError_NullPointer;
  if (!RgbView16::Of(image)) return kZelError_NotSupported;
  auto position = CreateDustReductionPosition(image, point, mask_.size(), mode);
  if (!position) return kZelError_NotSupported;
  history_->AddDustReductionRecord(geometry(), std::move(*position), mode);
  modified_ = true;
  return kZelError_None;
}

ZelError CZelCopyStampServer::ApplyDustDeleteData(CZelImage& image, const ZelDustDeleteParameters& parameters) {
  if (!dustHistory_) return kZelError_PartMissing;
  if (!RgbView16::Of(image)) return kZelError_NotSupported;
  const ZelError error = Guarded([&] {
    if (!CanDeleteDust()) return hasDustList_ ? kZelError_PartMissing : kZelError_NotSupported;
    auto spots = DetectDustDeleteData(image, parameters);
    if (spots.empty()) return kZelError_DataMissing;
    dustHistory_->SetDustDeleteRecords(geometry(), std::move(spots));
    dustHistory_->SetImageSize(photoSize_);
    modified_ = true;
    return kZelError_None;
  });
  dustHistory_->SetStatus(error);
  return error;
}

// ---- back and forth ----

CZelCopyStampServer::Capability CZelCopyStampServer::GetCapability() const {
  return {.deleteDust = CanDeleteDust(), .undo = history_->CanUndo(), .redo = history_->CanRedo()};
}

void CZelCopyStampServer::Move(History::Move move) {
  history_->MoveCurrent(move);
  modified_ = true;
}

ZelError CZelCopyStampServer::TakeBack(CZelImage& image, const History& records, History::Move move) {
  const ZelError error = CZelUndoCopyStampApplyer(records).Restore(image);
  if (error == kZelError_None) Move(move);
  return error;
}

ZelError CZelCopyStampServer::Revert(CZelImage* image) {
  if (!image) {
    SetDustDeleteHistory(*MakeZel<History>());
    Move(History::Move::RevertAll);
    DiscardRedo();
    return kZelError_None;
  }
  const auto records = MakeZel<History>();
  if (!history_->CopyRecordsUpToCurrent(*records)) return kZelError_PartMissing;
  return TakeBack(*image, *records, History::Move::RevertAll);
}

ZelError CZelCopyStampServer::Undo(CZelImage* image) {
  if (!image) return kZelError_NullPointer;
  const auto records = MakeZel<History>();
  if (!history_->CopyCurrentRecord(*records)) return kZelError_PartMissing;
  return TakeBack(*image, *records, History::Move::Undo);
}

ZelError CZelCopyStampServer::Redo(CZelImage* image) {
  if (!image) return kZelError_NullPointer;
  const auto next = MakeZel<History>();
  if (!history_->CopyNextRecord(*next)) return kZelError_PartMissing;
  const ZelError error = Replay(*image, *next);
  if (error == kZelError_None) Move(History::Move::Redo);
  return error;
}

// The picture may be another one than the record was made on, and a record from a file has no saved area.
ZelError CZelCopyStampServer::Replay(CZelImage& image, const History& next) {
  if (!RgbView16::Of(image)) return kZelError_NotSupported;
  ZelSaveAreaOfRecord(*history_->GetRecord(static_cast<uint32_t>(history_->current() + 1)), image);
  const Rect whole = Rect::Of(ValidSizeOf(image));
  return CZelCopyStampApplyer(whole.size(), whole, next, &*converter_).ApplyToImage(image, whole);
}

ZelError CZelCopyStampServer::ApplyAll(CZelImage* image) {
  ZelError error = Redo(image);
  while (error == kZelError_None && history_->CanRedo()) error = Redo(image);
  return error;
}

void CZelCopyStampServer::DiscardRedo() { history_->TruncateAfterCurrent(); }

void CZelCopyStampServer::TakeSavedAreas(const History& played) {
  uint32_t index = 0;
  for (const CCopyStampInfo& record : played.records()) {
    CCopyStampInfo* own = history_->GetRecord(index++);
    const auto isAtSamePlace = [](const auto& a, const auto& b) {
      return PixelOf(a.destination) == PixelOf(b.destination);
    };
    if (!own || !std::ranges::equal(own->positions, record.positions, isAtSamePlace)) return;
    if (std::ranges::none_of(record.positions, [](const auto& position) { return position.savedArea.get(); })) continue;
    for (size_t i = 0; i < record.positions.size(); ++i)
      own->positions[i].SetSavedArea(record.positions[i].savedArea, record.positions[i].changedRect);
  }
}

std::vector<CZelCopyStampServer::Edited> CZelCopyStampServer::Commit() {
  history_->DropUnappliedCurrentRecord();
  return {{kZelPropertyCopyStampHistory, history_.get()}};
}
