// The retouching edits of one picture in the order in which they were made, with the place up to which they count: what
// follows it was undone and can be redone. Recipes hold one history for stamps, one for dust deletion and six for the
// groups of part adjustments; editing servers add to them, develop runs play them again.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "property/recipe.h"
#include "property/retouching/stamp_record.h"

class ZelCoveredPixels;

class CZelCopyStampHistoryData : public CZelObject {
 public:
  static constexpr uint32_t kNoOriginal = 0xFFFFFFFF;
  static constexpr uint32_t kUnscaled = 0xFFFFFFFF;

  explicit CZelCopyStampHistoryData(const tagZelSize& imageSize = {})
      : CZelCopyStampHistoryData(kZelObjectType_CopyStampHistoryData, imageSize) {}

  zel::ZelRef<CZelObject> Clone() const override;
  ZelError Write(CZelStream& stream) override;
  // 45 for records that cannot be; nothing changes then.
  ZelError Read(CZelStream& stream) override;
  // Compares what counts: the records up to the current one.
  ZelError IsEqual(CZelObject& other, uint32_t* equal) override;
  // A plain history with the same records.
  zel::ZelRef<CZelCopyStampHistoryData> CloneFull() const;

  // ---- adding edits: drops what could be redone, unless they change nothing ----
  void AddCopyStampRecord(const ZelEditGeometry& geometry, uint32_t brushShape, uint32_t brushSize,
                          const tagZelPoint& source, const tagZelPoint& destination, const tagZelRect& changedRect,
                          uint32_t applied);
  void AddTwoImageStampRecord(const ZelEditGeometry& geometry, uint32_t gainSize, uint32_t gainStrength,
                              const tagZelPoint& source, const tagZelPoint& destination, const tagZelRect& changedRect,
                              uint32_t applied);
  // Modes 0 and 1; any other adds nothing.
  void AddDustReductionRecord(const ZelEditGeometry& geometry, zel::CCopyStampPositionInfo position, uint32_t mode);
  void AddPartAdjustmentRecord(const ZelEditGeometry& geometry, const tagZelPoint& destination, uint32_t brushSize,
                               uint32_t strength, uint32_t applied);
  // To the current record, if there is one.
  void AddPosition(zel::CCopyStampPositionInfo position);
  // Replaces everything by one record for each position.
  void SetDustDeleteRecords(const ZelEditGeometry& geometry, std::vector<zel::CCopyStampPositionInfo> positions);

  // ---- adding records as they are: the current position moves on by one ----
  void AddRecord(zel::CCopyStampInfo record);
  // A record in other coordinates, together with the one it was made from.
  void AddConvertedRecord(zel::CCopyStampInfo converted, zel::CCopyStampInfo original);

  enum class Move : uint32_t { RevertAll = 0, Undo = 1, Redo = 2, ApplyAll = 3 };
  void MoveCurrent(Move move);
  // Forgets the current record when it changed nothing: it was kept only because the stroke could still enter the
  // picture. Stored histories may hold such records.
  void DropUnappliedCurrentRecord();
  // Forgets the last position of the current record, and a record without any.
  void DropLastPosition();
  // Forgets what could be redone.
  void TruncateAfterCurrent();
  // Turns the positions with the picture, which has `newSize` afterwards. Each record keeps its painted form as its
  // original.
  void RotateQuarterTurn(zel::ZelQuarterTurn direction, const tagZelSize& newSize);
  // Records that are added from now on carry this moment. It is not stored with the history.
  void SetTimeStampNow();

  // A new history: this one with the changes of its copy `edited`. What both share keeps its original form.
  virtual zel::ZelRef<CZelCopyStampHistoryData> MergeFrom(const CZelCopyStampHistoryData& edited) const;

  // ---- copies for undoing and redoing; false, with `target` emptied, when there is nothing to copy ----
  bool CopyNextRecord(CZelCopyStampHistoryData& target) const;
  bool CopyRecordsUpToCurrent(CZelCopyStampHistoryData& target) const;
  bool CopyCurrentRecord(CZelCopyStampHistoryData& target) const;

  // ---- questions ----
  bool IsEmpty() const { return current_ < 0; }
  // A stroke that changed nothing is no step.
  bool CanUndo() const { return current_ >= (IsCurrentUnapplied() ? 1 : 0); }
  bool CanRedo() const { return current_ + 1 < static_cast<int32_t>(records_.size()); }
  bool HasCopyStamp() const;  // of what counts
  bool HasStampOrDustRepair() const;
  bool HasDustReductionStamp() const;  // dust reduction alone
  bool HasDustDeleteRecord() const;

  const std::vector<zel::CCopyStampInfo>& records() const { return records_; }
  int32_t current() const { return current_; }
  // Null without one. Good until records are added or dropped.
  zel::CCopyStampInfo* GetCurrentRecord() { return current_ < 0 ? nullptr : &records_[static_cast<size_t>(current_)]; }
  zel::CCopyStampInfo* GetRecord(uint32_t index) { return index < records_.size() ? &records_[index] : nullptr; }
  // The record from which a converted one was made, or null.
  const zel::CCopyStampInfo* OriginalOf(size_t index) const;
  // The record as it was painted; it has as many positions.
  const zel::CCopyStampInfo& PaintedAs(size_t index) const;

  const tagZelSize& imageSize() const { return imageSize_; }
  void SetImageSize(const tagZelSize& size) { imageSize_ = size; }
  uint32_t status() const { return status_; }  // of the last automatic dust deletion; not stored
  void SetStatus(uint32_t status) { status_ = status; }
  uint32_t scaleTag() const { return scaleTag_; }
  void SetCoordinateScale(uint32_t value) { scaleTag_ = value | 0xFFFF0000; }  // in 1/256

  // What its edits covered when they were played; see retouch/stamps/covered_pixels.h. Neither copied nor stored.
  std::shared_ptr<const ZelCoveredPixels> covered;
  // Of the picture that its edits were converted for, against the one that they were painted in. Neither copied nor
  // stored.
  double scale = 1;

 protected:
  CZelCopyStampHistoryData(ZelObjectType type, const tagZelSize& imageSize) : CZelObject(type), imageSize_(imageSize) {}
  // Everything but the scale tag, and what was covered.
  void TakeAllFrom(const CZelCopyStampHistoryData& other);
  void MergeRecordsInto(const CZelCopyStampHistoryData& edited, CZelCopyStampHistoryData& merged) const;
  virtual uint32_t StampKind() const { return zel::CCopyStampInfo::kCopyStamp; }
  ZelError CompareRecords(CZelObject& other, uint32_t* equal) const;

 private:
  void AddEdit(zel::CCopyStampInfo record);
  bool IsCurrentUnapplied() const;
  void DropCurrentRecord();
  void KeepRecords(size_t count);  // the first ones
  bool CopyRange(CZelCopyStampHistoryData& target, int64_t first, int64_t end) const;
  bool AnyAppliedOf(std::initializer_list<uint32_t> kinds) const;

  std::vector<zel::CCopyStampInfo> records_;
  int32_t current_ = -1;  // the last record that counts
  // For each record the index of the one it was converted from, or kNoOriginal; may end before the records do.
  std::vector<uint32_t> originalIndex_;
  std::vector<zel::CCopyStampInfo> originals_;
  tagZelSize imageSize_;
  uint32_t status_ = 0;
  int64_t timeStamp_ = zel::CCopyStampInfo::kNoTime;
  uint32_t scaleTag_ = kUnscaled;
};

// The strokes of one group of part adjustments, and the settings that they paint.
class CZelPartAdjustmentHistoryData : public CZelCopyStampHistoryData {
 public:
  explicit CZelPartAdjustmentHistoryData(const tagZelSize& imageSize = {});

  zel::ZelRef<CZelObject> Clone() const override;
  ZelError Write(CZelStream& stream) override;
  ZelError Read(CZelStream& stream) override;
  ZelError IsEqual(CZelObject& other, uint32_t* equal) override;
  zel::ZelRef<CZelCopyStampHistoryData> MergeFrom(const CZelCopyStampHistoryData& edited) const override;

  CZelRecipe& groupRecipe() const { return *groupRecipe_; }
  // Takes over the settings; null resets all of them.
  void SetGroupRecipe(const CZelRecipe* recipe) { zel::IfPossible(groupRecipe_->MergeFrom(recipe)); }

 protected:
  uint32_t StampKind() const override { return zel::CCopyStampInfo::kPartAdjustment; }

 private:
  zel::ZelRef<CZelRecipe> groupRecipe_;
};

namespace zel {

// The five settings of a part-adjustment group.
bool IsPartAdjustmentProperty(ZelPropertyID id);
// Sets one of them to its default, with `neutral` to the value that changes nothing. Other ids are ignored.
void ResetGroupRecipeProperty(CZelRecipe* recipe, ZelPropertyID id, bool neutral = false);

}  // namespace zel
