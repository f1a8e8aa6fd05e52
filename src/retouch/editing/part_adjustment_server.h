// Retouching with part adjustments: strokes in six groups, each with settings of its own. Nothing is painted stroke by
// stroke; the host's picture is rendered from all of them, so no saved areas are needed.
#pragma once

#include "retouch/editing/copy_stamp_server.h"
#include "retouch/parts/part_applyer.h"
#include "retouch/parts/stroke_mask.h"

class CZelPartAdjustmentServer final : public CZelCopyStampServer {
 public:
  // 1 to 6; false for a higher number. With 0 none is selected, and strokes are refused (12).
  bool SelectGroup(uint32_t group);
  uint32_t selectedGroup() const { return selected_; }

  // The five settings of the selected group; 7 for other ids.
  ZelError GetPropertySize(ZelPropertyID id, uint32_t index, uint32_t* valueType, uint32_t* size) override;
  ZelError GetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* data) override;
  ZelError SetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data) override;
  ZelError GetPropertyState(ZelPropertyID id, uint32_t* state) override;
  ZelError SetPropertyState(ZelPropertyID id, uint32_t state) override;
  // To the value that changes nothing.
  ZelError ResetGroupProperty(ZelPropertyID id);

  // The brush has no shape, and no picture is looked at. 3 also for a brush that is too large for the photo.
  ZelError SetMaskParams(uint32_t, uint32_t) override { return kZelError_PartMissing; }
  ZelError SetMaskParamsEx(uint32_t shape, uint32_t size, uint32_t strength) override;
  void TakeBrushFrom(const CZelCopyStampServer& other) override;
  ZelError ApplyStamp(CZelImage*, tagZelPoint, tagZelPoint point) override;
  ZelError ApplyLineStamp(CZelImage*, tagZelPoint, tagZelPoint point) override;
  // Drops a position that could not be shown.
  void TakeLastPositionOut() { history_->DropLastPosition(), ForgetBudget(), applyer_.ForgetMasks(); }
  ZelError ApplyDustReduction(CZelImage&, uint32_t, tagZelPoint) override { return kZelError_PartMissing; }
  ZelError Revert(CZelImage*) override { return MoveIf(history_->CanUndo(), History::Move::RevertAll); }
  ZelError Undo(CZelImage*) override { return MoveIf(history_->CanUndo(), History::Move::Undo); }
  ZelError Redo(CZelImage*) override { return MoveIf(history_->CanRedo(), History::Move::Redo); }
  void DiscardRedo() override;  // of all groups
  std::vector<Edited> Commit() override;

  // Paints the groups that `state` shows onto a picture whose corner lies at `offset`. `unblended` and `reduced` serve
  // the moire group; see the applyer.
  ZelError Render(const ZelPartAdjustmentState& state, CZelImage& image, zel::Point offset, CZelImage& unblended,
                  CZelImage& reduced);

 private:
  ~CZelPartAdjustmentServer() override = default;
  void LoadHistories(ICZelPropertyContainer& settings) override;
  void TurnHistories(zel::ZelQuarterTurn direction) override;
  ZelError MoveIf(bool possible, History::Move move);
  void PayForHistory(zel::WorkBudget& budget) const override;
  ZelError PayForStroke(const zel::CCopyStampInfo* stroke, tagZelPoint point);
  CZelRecipe& Settings() const;

  std::array<zel::ZelRef<CZelPartAdjustmentHistoryData>, kZelPartGroupCount> groups_;
  uint32_t selected_ = 1;
  ZelPartBrush brush_;
  CZelPartAdjustmentApplyer applyer_;
};
