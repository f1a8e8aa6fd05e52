/*
 * Keeps a stroke history with settings for each of six groups and renders them onto the host's
 * picture on request. LoadHistories fills `groups_`, and SelectGroup lets `history_` share one of
 * them, so strokes, moves and settings made through `history_` reach the group that Render and
 * Commit read. A stroke only adds positions, each paid for beforehand. The applyer keeps its masks
 * between renders and can only add to them, so whatever takes strokes back, turns them or replaces
 * them has to call ForgetMasks.
 */
#include "retouch/editing/part_adjustment_server.h"

#include "retouch/history_conversion.h"
#include "retouch/line_walk.h"

using namespace zel;

void CZelPartAdjustmentServer::LoadHistories(ICZelPropertyContainer& settings) {
  // All groups are converted into a local array first, so a conversion that throws leaves the
  // histories in use as they were. A group without a stored history gets an empty one instead of
  // null.
  decltype(groups_) loaded;
  for (size_t group = 0; group < kZelPartGroupCount; ++group) {
    const auto* stored = settings.GetObject<CZelPartAdjustmentHistoryData>(kZelPartAdjustmentHistories[group]);
    loaded[group] =
        stored ? ConvertPartAdjustmentHistory(*stored, *converter_) : MakeZel<CZelPartAdjustmentHistoryData>();
  }
  groups_ = std::move(loaded);
  applyer_.KeepMasks();
  applyer_.ForgetMasks();
  // Until this call `history_` still refers to what was selected before loading.
  SelectGroup(1);
}

bool CZelPartAdjustmentServer::SelectGroup(uint32_t group) {
  if (group > kZelPartGroupCount) return false;
  // With 0, `history_` is an empty history outside `groups_`: it is still there for the methods
  // that use it, but settings made in it are neither rendered nor committed.
  history_ = group == 0 ? MakeZel<CZelPartAdjustmentHistoryData>() : groups_[group - 1];
  selected_ = group;
  ForgetBudget();
  return true;
}

void CZelPartAdjustmentServer::TurnHistories(ZelQuarterTurn direction) {
  for (const auto& group : groups_) group->RotateQuarterTurn(direction, geometry().size);
  // The masks still lie where the strokes were before the turn.
  applyer_.ForgetMasks();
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
// No mask has to be forgotten here: masks hold only the strokes, and the applyer reads the
// settings anew at each render.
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

void CZelPartAdjustmentServer::PayForHistory(WorkBudget& budget) const {
  PayForLight(budget, *history_, converter_->scaledSize());
}

// Refuses a position that would cost more than a develop can spend.
ZelError CZelPartAdjustmentServer::PayForStroke(const CCopyStampInfo* stroke, tagZelPoint point) {
  if (selected_ == 0) return kZelError_PartMissing;
  const int64_t radius = brush_.radius();
  const Size whole = converter_->scaledSize();
  if (radius > LargestBrushRadius(whole)) return kZelError_OutOfMemory;
  const Point to = PixelOf(ToFPoint(WithinReach(point))),
              from = stroke ? PixelOf(stroke->positions.back().destination) : to;
  // WayTo finds no way between equal pixels, so a brush that rested is charged nothing, though its
  // position is still recorded.
  if (stroke && from == to) return kZelError_None;
  const CCopyStampInfo* last = history_->GetCurrentRecord();
  // The brush itself is charged only when its size differs from that of the last position, or when
  // there is no current record. Going on with the same size costs just the position.
  if (!last || last->positions.back().brushSize != brush_.size) PayForBrush(Budget(), radius);
  PayForLightPosition(Budget(), stroke ? std::optional<LineWalk>({{from, to}, radius}) : std::nullopt, radius, whole);
  return kZelError_None;
}

ZelError CZelPartAdjustmentServer::ApplyStamp(CZelImage*, tagZelPoint, tagZelPoint point) {
  // Paid for before it is recorded, so a refused position leaves the history unchanged.
  if (const ZelError error = PayForStroke(nullptr, point); error != kZelError_None) return error;
  history_->AddPartAdjustmentRecord(geometry(), WithinReach(point), brush_.size, brush_.strength, 1);
  modified_ = true;
  return kZelError_None;
}

ZelError CZelPartAdjustmentServer::ApplyLineStamp(CZelImage*, tagZelPoint, tagZelPoint point) {
  const CCopyStampInfo* stroke = OpenStroke(CCopyStampInfo::kPartAdjustment);
  if (!stroke) return kZelError_PartMissing;
  if (const ZelError error = PayForStroke(stroke, point); error != kZelError_None) return error;
  history_->AddPosition(CCopyStampPositionInfo::SingleValue(WithinReach(point), brush_.size, brush_.strength, 1));
  modified_ = true;
  return kZelError_None;
}

ZelError CZelPartAdjustmentServer::MoveIf(bool possible, History::Move move) {
  if (!possible) return kZelError_PartMissing;
  Move(move);
  // Kept masks only gain strokes, so an undone one would still show.
  applyer_.ForgetMasks();
  return kZelError_None;
}

void CZelPartAdjustmentServer::DiscardRedo() {
  for (uint32_t group = 1; group <= kZelPartGroupCount; ++group) SelectGroup(group), CZelCopyStampServer::DiscardRedo();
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
  // A group stays null, and so unpainted, unless both of its words are set:
  // {0,1,0,0,0,0,1,1,1,1,1,1} shows only index 1, which is group 2, whatever strokes the others
  // hold.
  for (size_t group = 0; group < kZelPartGroupCount; ++group)
    if (ZelIsGroupShown(state, group)) shown[group] = groups_[group].get();
  return applyer_.ApplyPartAdjustments({image, offset, converter_->scaledSize(), &unblended, &reduced}, shown);
}
