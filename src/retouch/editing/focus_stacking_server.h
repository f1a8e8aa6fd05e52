// Retouching with stamps that copy from a second picture, such as one shot of a focus stack. It changes the host's
// picture only: nothing of it is stored with the photo.
#pragma once

#include "retouch/editing/copy_stamp_server.h"

class CZelFocusStackingServer final : public CZelCopyStampServer {
 public:
  // The second pictures are the host's, so strokes cannot be played again, neither to undo older ones nor to redo any.
  // Pixels are kept for all of them instead.
  CZelFocusStackingServer() { covered_ = ZelCoveredPixels(SIZE_MAX); }

  // Ignores the shape.
  ZelError SetMaskParamsEx(uint32_t shape, uint32_t size, uint32_t strength) override;
  // As ApplyStamp and ApplyLineStamp; 96 for a second picture that is not like the first.
  ZelError ApplyStampWith2Image(CZelImage* image, CZelImage& second, tagZelPoint source, tagZelPoint destination);
  ZelError ApplyLineStampWith2Image(CZelImage* image, CZelImage& second, tagZelPoint source, tagZelPoint destination);
  ZelError Revert(CZelImage* image) override { return image ? CZelCopyStampServer::Revert(image) : kZelError_None; }
  void TakeSavedAreas(const History&) override {}  // no develop plays its strokes
  std::vector<Edited> Commit() override;

 private:
  ~CZelFocusStackingServer() override = default;
  void LoadHistories(ICZelPropertyContainer& settings) override;
  void TurnHistories(zel::ZelQuarterTurn direction) override;
  void PayForHistory(zel::WorkBudget&) const override {}  // nothing of it is stored
  ZelError Replay(CZelImage& image, size_t first, size_t end) override;
  ZelError TakeBack(CZelImage& image, size_t left, History::Move move) override;
  zel::CCopyStampPositionInfo PaintFrom(CZelImage& image, CZelImage& second, tagZelPoint source,
                                        tagZelPoint destination, const zel::CCopyStampInfo* stroke);

  CZelStampGainMask gainMask_;
  // The pixels of all strokes, while some are undone. `covered_` forgets the undone ones with the next click, even one
  // that changes nothing.
  ZelCoveredPixels steps_;
};
