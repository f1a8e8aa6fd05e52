#include "retouch/editing/focus_stacking_server.h"

#include "retouch/line_walk.h"
#include "retouch/stamps/copy_stamp_applyer.h"

using namespace zel;

void CZelFocusStackingServer::LoadHistories(ICZelPropertyContainer&) {
  history_ = MakeZel<History>();
  second_ = nullptr;
}

ZelError CZelFocusStackingServer::SetMaskParamsEx(uint32_t, uint32_t size, uint32_t strength) {
  gainMask_.SetParams(size, strength);
  return kZelError_None;
}

CCopyStampPositionInfo CZelFocusStackingServer::PaintFrom(CZelImage& image, CZelImage& second, tagZelPoint source,
                                                          tagZelPoint destination, const CCopyStampInfo* stroke) {
  ForgetBudget();  // no develop plays this
  CCopyStampPositionInfo position = Paint(ZelStampCanvas(image, &second), source, destination, stroke, gainMask_);
  position.brushSize = gainMask_.size();
  position.strength = gainMask_.strength();
  if (position.applied && !second_) second_ = CZelImage::Ref::Retain(&second);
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

std::vector<CZelCopyStampServer::Edited> CZelFocusStackingServer::Commit() {
  history_->DropUnappliedCurrentRecord();
  return {};
}
