// Develops a mosaic at full size and in full quality. The step prepares the picture, chooses the operation that fills
// it, and has large pictures made in several parts so that their progress is seen.
#pragma once

#include "step/step.h"

class CZelInterpolateFullHQProc final : public CZelBaseProc {
 public:
  explicit CZelInterpolateFullHQProc(zel::ZelRef<CZelPropertyServer> server, const CZelProcScaleMul* scale = nullptr)
      : CZelBaseProc(std::move(server), zel::kStepInterpolateFullHQ, scale) {}

  bool done() const { return done_; }

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;
  void Finish(CZelImage* input) override;

 private:
  zel::ZelRef<CZelImage> source_;
  bool done_ = false;
};
