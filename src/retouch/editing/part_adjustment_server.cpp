#include "retouch/editing/part_adjustment_server.h"

#include "retouch/history_conversion.h"
#include "retouch/line_walk.h"

using namespace zel;

void CZelPartAdjustmentServer::LoadHistories(ICZelPropertyContainer& settings) {
  decltype(groups_) loaded;
  for (size_t group = 0; group < kZelPartGroupCount; ++group) {
    const auto* stored = settings.GetObject<CZelPartAdjustmentHistoryData>(kZelPartAdjustmentHistories[group]);
    loaded[group] =
        stored ? ConvertPartAdjustmentHistory(*stored, *converter_) : MakeZel<CZelPartAdjustmentHistoryData>();
  }
  groups_ = std::move(loaded);
  SelectGroup(1);
}

bool CZelPartAdjustmentServer::SelectGroup(uint32_t group) {
  if (group > kZelPartGroupCount) return false;
  history_ = group == 0 ? MakeZel<CZelPartAdjustmentHistoryData>() : groups_[group - 1];
  selected_ = group;
  return true;
}

void CZelPartAdjustmentServer::TurnHistories(ZelQuarterTurn direction) {
  for (const auto& group : groups_) group->RotateQuarterTurn(direction, geometry().size);
}

// ---- the settings of the selected group ----

CZelRecipe& CZelPartAdjustmentServer::Settings() const {
  return static_cast<CZelPartAdjustmentHistoryData&>(*history_).groupRecipe();
}

ZelError CZelPartAdjustmentServer::GetPropertySize(ZelPropertyID id, uint32_t index, uint32_t* valueType,
                                                   uint32_t* size) {
  return IsPartAdjustmentProperty(id) ? Settings().GetPropertySize(id, index, valueType, size) : kZelError_NotSupported;
}
ZelError CZelPartAdjustmentServer::GetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* data) {
  return IsPartAdjustmentProperty(id) ? Settings().GetPropertyData(id, index, size, data) : kZelError_NotSupported;
}
ZelError CZelPartAdjustmentServer::SetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data) {
  return IsPartAdjustmentProperty(id) ? Settings().SetPropertyData(id, index, size, data) : kZelError_NotSupported;
}
ZelError CZelPartAdjustmentServer::GetPropertyState(ZelPropertyID id, uint32_t* state) {
  return IsPartAdjustmentProperty(id) ? Settings().GetPropertyState(id, state) : kZelError_NotSupported;
}
ZelError CZelPartAdjustmentServer::SetPropertyState(ZelPropertyID id, uint32_t state) {
  return IsPartAdjustmentProperty(id) ? Settings().SetPropertyState(id, state) : kZelError_NotSupported;
}

ZelError CZelPartAdjustmentServer::ResetGroupProperty(ZelPropertyID id) {
  if (!IsPartAdjustmentProperty(id)) return kZelError_NotSupported;
  ResetGroupRecipeProperty(&Settings(), id, true);
  return kZelError_None;
}

// ---- strokes ----

ZelError CZelPartAdjustmentServer::SetMaskParamsEx(uint32_t, uint32_t size, uint32_t strength) {
  brush_ = {size, strength};
  return kZelError_None;
}

void CZelPartAdjustmentServer::TakeBrushFrom(const CZelCopyStampServer& other) {
  if (const auto* parts = dynamic_cast<const CZelPartAdjustmentServer*>(&other)) brush_ = parts->brush_;
}

// What is recorded has to show in every develop.
ZelError CZelPartAdjustmentServer::CheckStroke() const {
  if (selected_ == 0) return kZelError_PartMissing;
  return brush_.radius() > LargestBrushRadius(converter_->scaledSize()) ? kZelError_OutOfMemory : kZelError_None;
}

ZelError CZelPartAdjustmentServer::ApplyStamp(CZelImage*, tagZelPoint, tagZelPoint point) {
  if (const ZelError error = CheckStroke(); error != kZelError_None) return error;
  history_->AddPartAdjustmentRecord(geometry(), WithinReach(point), brush_.size, brush_.strength, 1);
  modified_ = true;
  return kZelError_None;
}

ZelError CZelPartAdjustmentServer::ApplyLineStamp(CZelImage*, tagZelPoint, tagZelPoint point) {
  if (const ZelError error = CheckStroke(); error != kZelError_None) return error;
  if (!OpenStroke(CCopyStampInfo::kPartAdjustment)) return kZelError_PartMissing;
  history_->AddPosition(CCopyStampPositionInfo::SingleValue(WithinReach(point), brush_.size, brush_.strength, 1));
  modified_ = true;
  return kZelError_None;
}

ZelError CZelPartAdjustmentServer::MoveIf(bool possible, History::Move move) {
  if (!possible) return kZelError_PartMissing;
  Move(move);
  return kZelError_None;
}

std::vector<CZelCopyStampServer::Edited> CZelPartAdjustmentServer::Commit() {
  std::vector<Edited> edited;
  for (size_t group = 0; group < kZelPartGroupCount; ++group) {
    groups_[group]->DropUnappliedCurrentRecord();
    edited.push_back({kZelPartAdjustmentHistories[group], groups_[group].get()});
  }
  return edited;
}

ZelError CZelPartAdjustmentServer::Render(const ZelPartAdjustmentState& state, CZelImage& image, Point offset,
                                          CZelImage& unblended, CZelImage& reduced) {
  CZelPartAdjustmentApplyer::Groups shown{};
  for (size_t group = 0; group < kZelPartGroupCount; ++group)
    if (ZelIsGroupShown(state, group)) shown[group] = groups_[group].get();
  return applyer_.ApplyPartAdjustments({image, offset, converter_->scaledSize(), &unblended, &reduced}, shown);
}
