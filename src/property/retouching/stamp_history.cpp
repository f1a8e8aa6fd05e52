/*
 * Keeps a list of edits and a position in it: records up to current_ count, later ones can be
 * redone. New edits enter through AddEdit, which stamps the time and may drop the later ones,
 * while copying and merging append finished records through AddRecord. Beside the records runs
 * originalIndex_, which leads from a converted record to its earlier form in originals_, so
 * whatever inserts or removes a record must move the index along. Reading builds everything aside
 * and replaces the members at the end.
 */
#include "property/retouching/stamp_history.h"

#include <algorithm>
#include <chrono>

#include "property/stream_reader.h"

using namespace zel;

namespace {

// One position with a nonzero applied value is enough; a record without positions has changed
// nothing.
bool HasChanged(const CCopyStampInfo& record) {
  return std::ranges::any_of(record.positions, &CCopyStampPositionInfo::applied);
}

}  // namespace

// ---- adding ----

void CZelCopyStampHistoryData::KeepRecords(size_t count) {
  // The minimum makes this a pure shortening, as a plain resize could append blank records.
  // Originals are cleared only when no index slot is left. Until then unused ones stay in place,
  // because removing them would shift the numbers that other slots hold.
  records_.resize(std::min(records_.size(), count));
  if (originalIndex_.size() > records_.size()) originalIndex_.resize(records_.size());
  if (originalIndex_.empty()) originals_.clear();
}

// The record goes right behind the current one. With five records and current_ at 2, an edit that
// changed something keeps records 0 to 2 and becomes number 3, the last. One that changed nothing
// is also inserted as number 3, but the two old records behind it stay and can still be redone.
void CZelCopyStampHistoryData::AddEdit(CCopyStampInfo record) {
  record.timeStamp = timeStamp_;
  ++current_;
  if (HasChanged(record)) KeepRecords(static_cast<size_t>(current_));
  // A slot is needed only if the index reaches this far, since a record beyond its end counts as
  // having no original.
  if (static_cast<size_t>(current_) < originalIndex_.size())
    originalIndex_.insert(originalIndex_.begin() + current_, kNoOriginal);
  records_.insert(records_.begin() + current_, std::move(record));
}

void CZelCopyStampHistoryData::AddCopyStampRecord(const ZelEditGeometry& geometry, uint32_t brushShape,
                                                  uint32_t brushSize, const tagZelPoint& source,
                                                  const tagZelPoint& destination, const tagZelRect& changedRect,
                                                  uint32_t applied) {
  CCopyStampInfo record;
  record.geometry = geometry;
  record.brushShape = brushShape;
  record.positions.push_back(CCopyStampPositionInfo::Stamp(source, destination, brushSize, changedRect, applied));
  AddEdit(std::move(record));
}

void CZelCopyStampHistoryData::AddTwoImageStampRecord(const ZelEditGeometry& geometry, uint32_t gainSize,
                                                      uint32_t gainStrength, const tagZelPoint& source,
                                                      const tagZelPoint& destination, const tagZelRect& changedRect,
                                                      uint32_t applied) {
  CCopyStampInfo record;
  record.geometry = geometry;
  // The gain values travel in the general fields: the size as brushSize, the strength as strength.
  record.positions.push_back(
      CCopyStampPositionInfo::Stamp(source, destination, gainSize, changedRect, applied, gainStrength));
  AddEdit(std::move(record));
}

void CZelCopyStampHistoryData::AddDustReductionRecord(const ZelEditGeometry& geometry, CCopyStampPositionInfo position,
                                                      uint32_t mode) {
  // Leaving before AddEdit keeps the redoable records too.
  if (mode > 1) return;
  CCopyStampInfo record;
  record.geometry = geometry;
  record.kind = mode == 0 ? CCopyStampInfo::kDustRepair0 : CCopyStampInfo::kDustRepair1;
  // Shape 2 is the one that ReadStampRecord accepts for dust kinds; with another the stored
  // history could not be read again.
  record.brushShape = 2;
  record.positions.push_back(std::move(position));
  AddEdit(std::move(record));
}

void CZelCopyStampHistoryData::AddPartAdjustmentRecord(const ZelEditGeometry& geometry, const tagZelPoint& destination,
                                                       uint32_t brushSize, uint32_t strength, uint32_t applied) {
  CCopyStampInfo record;
  record.geometry = geometry;
  record.kind = CCopyStampInfo::kPartAdjustment;
  record.positions.push_back(CCopyStampPositionInfo::SingleValue(destination, brushSize, strength, applied));
  AddEdit(std::move(record));
}

void CZelCopyStampHistoryData::AddPosition(CCopyStampPositionInfo position) {
  // An applied position changes the picture on which the undone edits were based, so they are
  // dropped. One that was not applied leaves them alone.
  if (position.applied != 0) TruncateAfterCurrent();
  if (CCopyStampInfo* record = GetCurrentRecord()) record->positions.push_back(std::move(position));
}

void CZelCopyStampHistoryData::SetDustDeleteRecords(const ZelEditGeometry& geometry,
                                                    std::vector<CCopyStampPositionInfo> positions) {
  // This also empties the index and the originals, so the new records start without any.
  KeepRecords(0);
  for (CCopyStampPositionInfo& position : positions) {
    CCopyStampInfo& record = records_.emplace_back();
    record.geometry = geometry;
    record.kind = CCopyStampInfo::kDustDelete;
    record.brushShape = 2;
    record.positions.push_back(std::move(position));
  }
  // All new records count at once; without positions this gives -1, the empty history.
  current_ = static_cast<int32_t>(records_.size()) - 1;
  status_ = 0;
}

// The record goes to the end while current_ moves by one, so the two agree only if current_ was at
// the last record before. The index may be shorter than the list and is filled up first: with
// three records and one slot it grows to three, and the new slot becomes number 3 like its record.
void CZelCopyStampHistoryData::AddRecord(CCopyStampInfo record) {
  originalIndex_.resize(records_.size(), kNoOriginal);
  originalIndex_.push_back(kNoOriginal);
  records_.push_back(std::move(record));
  ++current_;
}

void CZelCopyStampHistoryData::AddConvertedRecord(CCopyStampInfo converted, CCopyStampInfo original) {
  AddRecord(std::move(converted));
  originals_.push_back(std::move(original));
  // AddRecord has just made the last slot for this record, so it can be pointed at the original
  // that was pushed last.
  originalIndex_.back() = static_cast<uint32_t>(originals_.size() - 1);
}

const CCopyStampInfo* CZelCopyStampHistoryData::OriginalOf(size_t index) const {
  const uint32_t original = index < originalIndex_.size() ? originalIndex_[index] : kNoOriginal;
  // The marker kNoOriginal is larger than any real index, so this one test covers both it and a
  // slot that leads nowhere.
  return original < originals_.size() ? &originals_[original] : nullptr;
}

const CCopyStampInfo& CZelCopyStampHistoryData::PaintedAs(size_t index) const {
  const CCopyStampInfo* original = OriginalOf(index);
  // Positions added or dropped after a conversion change the record but not its original. Once the
  // counts differ, the positions no longer pair up and the record itself is returned. The index
  // must be that of an existing record.
  return original && original->positions.size() == records_[index].positions.size() ? *original : records_[index];
}

// ---- moving and dropping ----

void CZelCopyStampHistoryData::MoveCurrent(Move move) {
  // This is -1 for an empty list, so Redo and ApplyAll then stay at -1 as well.
  const auto last = static_cast<int32_t>(records_.size()) - 1;
  switch (move) {
    case Move::RevertAll:
      current_ = -1;
      break;
    case Move::Undo:
      current_ = std::max(current_ - 1, -1);
      break;
    case Move::Redo:
      current_ = std::min(current_ + 1, last);
      break;
    case Move::ApplyAll:
      current_ = last;
      break;
  }
}

bool CZelCopyStampHistoryData::IsCurrentUnapplied() const {
  if (current_ < 0) return false;
  const CCopyStampInfo& record = records_[static_cast<size_t>(current_)];
  // StampKind is virtual, so a part-adjustment history looks for its own strokes here and a plain
  // one for copy stamps. Records of other kinds are never taken as unapplied.
  return record.kind == StampKind() && !HasChanged(record);
}

void CZelCopyStampHistoryData::DropUnappliedCurrentRecord() {
  if (IsCurrentUnapplied()) DropCurrentRecord();
}

void CZelCopyStampHistoryData::DropLastPosition() {
  CCopyStampInfo* record = GetCurrentRecord();
  // A record must keep at least one position, as ReadStampRecord refuses an empty one; the last
  // position therefore goes together with its record.
  if (record && record->positions.size() > 1) return record->positions.pop_back();
  if (record) DropCurrentRecord();
}

// Needs a current record, which both callers make sure of. Records that can be redone move up by
// one and stay redoable. The original remains in originals_ unused, so that the other slots keep
// their meaning.
void CZelCopyStampHistoryData::DropCurrentRecord() {
  records_.erase(records_.begin() + current_);
  if (static_cast<size_t>(current_) < originalIndex_.size()) originalIndex_.erase(originalIndex_.begin() + current_);
  --current_;
}

void CZelCopyStampHistoryData::TruncateAfterCurrent() { KeepRecords(static_cast<size_t>(current_ + 1)); }

void CZelCopyStampHistoryData::RotateQuarterTurn(ZelQuarterTurn direction, const tagZelSize& newSize) {
  // The loop writes slots by record number, so each record needs one first.
  originalIndex_.resize(records_.size(), kNoOriginal);
  for (size_t i = 0; i < records_.size(); ++i) {
    // The copy must be taken before the positions are turned. A record that already has an
    // original keeps it, so after two turns the original is still the form from before the first.
    if (!OriginalOf(i)) {
      originals_.push_back(records_[i]);
      originalIndex_[i] = static_cast<uint32_t>(originals_.size() - 1);
    }
    TurnCopyStampPositions(records_[i], direction, newSize);
  }
}

// Counts whole seconds. Only AddEdit hands the value on; records added by AddRecord keep the time
// they came with.
void CZelCopyStampHistoryData::SetTimeStampNow() {
  using namespace std::chrono;
  timeStamp_ = duration_cast<seconds>(system_clock::now().time_since_epoch()).count();
}

// ---- copies ----

bool CZelCopyStampHistoryData::CopyRange(CZelCopyStampHistoryData& target, int64_t first, int64_t end) const {
  // The copy is finished before the target is touched, so the target may even be this history. Its
  // image size, status and time stamp stay as they were.
  const auto copies = MakeZel<CZelCopyStampHistoryData>();
  // A range that does not fit copies nothing. With three records and current_ at 2, the next
  // record would be the range 3 to 4, which ends past the list; with current_ at -1, the current
  // record would start at -1.
  if (first >= 0 && end <= static_cast<int64_t>(records_.size())) {
    for (auto i = static_cast<size_t>(first); i < static_cast<size_t>(end); ++i) {
      const CCopyStampInfo* original = OriginalOf(i);
      original ? copies->AddConvertedRecord(records_[i], *original) : copies->AddRecord(records_[i]);
    }
  }
  target.records_ = std::move(copies->records_);
  target.originals_ = std::move(copies->originals_);
  target.originalIndex_ = std::move(copies->originalIndex_);
  target.current_ = copies->current_;
  return target.current_ >= 0;
}

bool CZelCopyStampHistoryData::CopyNextRecord(CZelCopyStampHistoryData& target) const {
  return CopyRange(target, current_ + 1, current_ + 2);
}
bool CZelCopyStampHistoryData::CopyRecordsUpToCurrent(CZelCopyStampHistoryData& target) const {
  return CopyRange(target, 0, current_ + 1);
}
bool CZelCopyStampHistoryData::CopyCurrentRecord(CZelCopyStampHistoryData& target) const {
  return CopyRange(target, current_, current_ + 1);
}

void CZelCopyStampHistoryData::TakeAllFrom(const CZelCopyStampHistoryData& other) {
  records_ = other.records_;
  originals_ = other.originals_;
  originalIndex_ = other.originalIndex_;
  current_ = other.current_;
  imageSize_ = other.imageSize_;
  status_ = other.status_;
  timeStamp_ = other.timeStamp_;
}

ZelRef<CZelObject> CZelCopyStampHistoryData::Clone() const { return CloneFull(); }

ZelRef<CZelCopyStampHistoryData> CZelCopyStampHistoryData::CloneFull() const {
  auto copy = MakeZel<CZelCopyStampHistoryData>();
  copy->TakeAllFrom(*this);
  return copy;
}

// Expects a newly made `merged`. Walks both lists from the start and takes this history's records
// as long as they match. After the first difference all further records come from `edited`, even
// if a later one matches again: A B C merged with A X C gives A from here, then X and C from the
// edited copy.
void CZelCopyStampHistoryData::MergeRecordsInto(const CZelCopyStampHistoryData& edited,
                                                CZelCopyStampHistoryData& merged) const {
  // The own size counts only when both sides are set.
  merged.imageSize_ = imageSize_.width && imageSize_.height ? imageSize_ : edited.imageSize_;
  bool common = true;
  for (size_t i = 0; i < edited.records_.size(); ++i) {
    // A converted record that nobody touched stands for its original.
    const CCopyStampInfo* partner = edited.OriginalOf(i);
    if (!partner || partner->timeStamp != edited.records_[i].timeStamp) partner = &edited.records_[i];
    common = common && i < records_.size() && IsSameCopyStampInfo(records_[i], *partner);
    merged.AddRecord(common ? records_[i] : *partner);
  }
  // AddRecord has moved the position to the last record; this puts it back, so that edits undone
  // in the copy can still be redone.
  merged.current_ = edited.current_;
}

ZelRef<CZelCopyStampHistoryData> CZelCopyStampHistoryData::MergeFrom(const CZelCopyStampHistoryData& edited) const {
  auto merged = MakeZel<CZelCopyStampHistoryData>();
  MergeRecordsInto(edited, *merged);
  return merged;
}

// ---- questions ----

bool CZelCopyStampHistoryData::AnyAppliedOf(std::initializer_list<uint32_t> kinds) const {
  // The range ends after the current record and is empty when current_ is -1.
  return std::any_of(records_.begin(), records_.begin() + (current_ + 1), [&](const CCopyStampInfo& record) {
    return std::find(kinds.begin(), kinds.end(), record.kind) != kinds.end();
  });
}

bool CZelCopyStampHistoryData::HasCopyStamp() const { return AnyAppliedOf({CCopyStampInfo::kCopyStamp}); }
bool CZelCopyStampHistoryData::HasStampOrDustRepair() const {
  return AnyAppliedOf({CCopyStampInfo::kCopyStamp, CCopyStampInfo::kDustRepair0, CCopyStampInfo::kDustRepair1});
}
bool CZelCopyStampHistoryData::HasDustReductionStamp() const {
  return AnyAppliedOf({CCopyStampInfo::kDustRepair0, CCopyStampInfo::kDustRepair1});
}
bool CZelCopyStampHistoryData::HasDustDeleteRecord() const {
  // The first record is enough, because SetDustDeleteRecords replaces the whole list by records of
  // this kind.
  return current_ >= 0 && records_.front().kind == CCopyStampInfo::kDustDelete;
}

ZelError CZelCopyStampHistoryData::CompareRecords(CZelObject& other, uint32_t* equal) const {
  if (!equal) return kZelError_NullPointer;
  *equal = 0;
  // The types must be identical, so a plain history and one of part adjustments do not compare.
  // The comparison below reads as many records from the other side as from this one, which is
  // possible because current_ was found equal first.
  const auto* history = other.type() == type() ? As<CZelCopyStampHistoryData>(&other) : nullptr;
  if (!history) return kZelError_NullPointer;
  *equal = current_ == history->current_ && std::equal(records_.begin(), records_.begin() + (current_ + 1),
                                                       history->records_.begin(), IsSameCopyStampInfo);
  return kZelError_None;
}

ZelError CZelCopyStampHistoryData::IsEqual(CZelObject& other, uint32_t* equal) { return CompareRecords(other, equal); }

// ---- the stored form ----

namespace {

constexpr uint32_t kVersion = 1;

void WriteRecords(ByteWriter& out, const std::vector<CCopyStampInfo>& records) {
  out.Put(static_cast<uint32_t>(records.size()));
  for (const CCopyStampInfo& record : records) WriteStampRecord(out, record);
}

std::vector<CCopyStampInfo> ReadRecords(StreamReader& in) {
  std::vector<CCopyStampInfo> records(in.GetCount(kSmallestStampRecord));
  for (CCopyStampInfo& record : records) record = ReadStampRecord(in);
  return records;
}

}  // namespace

ZelError CZelCopyStampHistoryData::Write(CZelStream& stream) {
  ByteWriter out;
  // The first field is the one that Read takes as the scale tag. It is written as unscaled
  // whatever scaleTag_ holds.
  out.Put<uint32_t>(0xFFFFFFFF).Put(kVersion);
  WriteRecords(out, records_);
  // The index has a count of its own because it may be shorter than the records.
  out.Put(static_cast<uint32_t>(originalIndex_.size()));
  out.PutBytes(originalIndex_.data(), originalIndex_.size() * sizeof(uint32_t));
  WriteRecords(out, originals_);
  out.Put(current_).Put(imageSize_.width).Put(imageSize_.height);
  OpenScope open(stream);
  return WriteExactly(stream, out.size(), out.bytes().data());
}

ZelError CZelCopyStampHistoryData::Read(CZelStream& stream) {
  return Guarded([&] {
    OpenScope open(stream);
    StreamReader in(stream);
    const auto scaleTag = in.Get<uint32_t>();
    if (in.Get<uint32_t>() != kVersion) return kZelError_ShortRead;
    auto records = ReadRecords(in);
    std::vector<uint32_t> originalIndex(in.GetCount(sizeof(uint32_t)));
    in.Get(originalIndex.data(), originalIndex.size() * sizeof(uint32_t));
    auto originals = ReadRecords(in);
    const auto current = in.Get<int32_t>();
    // Values in braces are read from left to right, so width comes before height as in Write.
    const tagZelSize size{in.Get<uint32_t>(), in.Get<uint32_t>()};

    // Places that lead nowhere are mended, so that the edits themselves stay.
    for (uint32_t& index : originalIndex) {
      if (index >= originals.size()) index = kNoOriginal;
    }
    // Slots past the last record would be taken for those of records added later, so they are cut
    // off. A shorter index is fine as it is.
    originalIndex.resize(std::min(originalIndex.size(), records.size()));
    records_ = std::move(records);
    originalIndex_ = std::move(originalIndex);
    originals_ = std::move(originals);
    // A stored position of 7 with three records becomes 2, and with no records the result is -1.
    current_ = std::clamp(current, -1, static_cast<int32_t>(records_.size()) - 1);
    imageSize_ = size;
    scaleTag_ = scaleTag;
    return kZelError_None;
  });
}
