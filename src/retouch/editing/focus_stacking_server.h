// Retouching with stamps that copy from a second picture, such as one shot of a focus stack. It changes the host's
// picture only: nothing of it is stored with the photo.
#pragma once

#include "retouch/editing/copy_stamp_server.h"

class CZelFocusStackingServer final : public CZelCopyStampServer {
 public:
  // The shape does not count.
  ZelError SetMaskParamsEx(uint32_t shape, uint32_t size, uint32_t strength) override;
  // As ApplyStamp and ApplyLineStamp; 96 for a second picture that is not like the first.
  ZelError ApplyStampWith2Image(CZelImage* image, CZelImage& second, tagZelPoint source, tagZelPoint destination);
  ZelError ApplyLineStampWith2Image(CZelImage* image, CZelImage& second, tagZelPoint source, tagZelPoint destination);
  ZelError Revert(CZelImage* image) override { return image ? CZelCopyStampServer::Revert(image) : kZelError_None; }
  std::vector<Edited> Commit() override;

 private:
  ~CZelFocusStackingServer() override = default;
  void LoadHistories(ICZelPropertyContainer& settings) override;
  CZelImage* SecondImage() override { return second_.get(); }
  void PayForHistory(zel::WorkBudget&) const override {}  // nothing of it is stored
  zel::CCopyStampPositionInfo PaintFrom(CZelImage& image, CZelImage& second, tagZelPoint source,
                                        tagZelPoint destination, const zel::CCopyStampInfo* stroke);

  CZelStampGainMask gainMask_;
  CZelImage::Ref second_;  // of the first stamp that changed something; what is redone copies from it
};
