/*
 * Paints from a second picture into the first, with undo and redo that need no second picture.
 * Instead of replaying stamps, it swaps saved areas with the image: steps_ starts as a copy of
 * covered_, and each swap leaves in it what the opposite move will need. Undo swaps from the
 * newest record back and redo goes forward, so overlapping strokes come out right.
 */
#include "retouch/editing/focus_stacking_server.h"

#include "retouch/line_walk.h"
#include "retouch/stamps/copy_stamp_applyer.h"

using namespace zel;

// The stored settings are ignored, and dustHistory_ stays null, so ApplyDustDeleteData answers
// kZelError_PartMissing here.
void CZelFocusStackingServer::LoadHistories(ICZelPropertyContainer&) { history_ = MakeZel<History>(); }

void CZelFocusStackingServer::TurnHistories(ZelQuarterTurn direction) {
  CZelCopyStampServer::TurnHistories(direction);
  steps_.RotateQuarterTurn(direction);
}

ZelError CZelFocusStackingServer::SetMaskParamsEx(uint32_t, uint32_t size, uint32_t strength) {
  gainMask_.SetParams(size, strength);
  return kZelError_None;
}

CCopyStampPositionInfo CZelFocusStackingServer::PaintFrom(CZelImage& image, CZelImage& second, tagZelPoint source,
                                                          tagZelPoint destination, const CCopyStampInfo* stroke) {
  ForgetBudget();  // a budget for each position: no develop plays them all
  CCopyStampPositionInfo position = Paint(ZelStampCanvas(image, &second), source, destination, stroke, gainMask_);
  position.brushSize = gainMask_.size();
  position.strength = gainMask_.strength();
  return position;
}

ZelError CZelFocusStackingServer::ApplyStampWith2Image(CZelImage* image, CZelImage& second, tagZelPoint source,
                                                       tagZelPoint destination) {
  if (!image) return kZelError_NullPointer;
  const CCopyStampPositionInfo painted = PaintFrom(*image, second, source, destination, nullptr);
  history_->AddTwoImageStampRecord(geometry(), painted.brushSize, painted.strength, WithinReach(source),
                                   WithinReach(destination), painted.changedRect, painted.applied);
  return painted.applied ? kZelError_None : kZelError_DataMissing;
}

ZelError CZelFocusStackingServer::ApplyLineStampWith2Image(CZelImage* image, CZelImage& second, tagZelPoint source,
                                                           tagZelPoint destination) {
  if (!image) return kZelError_NullPointer;
  const CCopyStampInfo* stroke = OpenStroke(CCopyStampInfo::kCopyStamp);
  if (!stroke) return kZelError_PartMissing;
  history_->AddPosition(PaintFrom(*image, second, source, destination, stroke));
  return kZelError_None;
}

ZelError CZelFocusStackingServer::TakeBack(CZelImage& image, size_t left, History::Move move) {
  const RgbView16 pixels = ZelStampCanvas(image).to;
  // With nothing to redo, the copy takes in all strokes painted since. While a redo is possible,
  // steps_ holds the undone pixels, and copying would lose them.
  if (!history_->CanRedo()) steps_ = covered_;
  if (!steps_.Holds(left)) return kZelError_PartMissing;
  // From current() down to `left`: with a current() of 2 and left 0, it swaps 2, 1, 0. A later
  // stroke may have saved pixels of an earlier one and must go first.
  for (auto record = static_cast<size_t>(history_->current() + 1); record-- > left;) steps_.Exchange(record, pixels);
  Move(move);
  return kZelError_None;
}

ZelError CZelFocusStackingServer::Replay(CZelImage& image, size_t first, size_t end) {
  const RgbView16 pixels = ZelStampCanvas(image).to;
  for (size_t record = first; record < end; ++record) steps_.Exchange(record, pixels);
  // After the swap steps_ holds the pixels from before the strokes again, which is what covered_
  // has to hold for records in force.
  covered_ = steps_;
  return kZelError_None;
}

std::vector<CZelCopyStampServer::Edited> CZelFocusStackingServer::Commit() {
  history_->DropUnappliedCurrentRecord();
  // An empty list gives the photo no history to merge.
  return {};
}
