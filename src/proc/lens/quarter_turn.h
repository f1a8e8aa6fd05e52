// Turns a developed picture upright, by quarters of a circle.
#pragma once

#include "step/step.h"

class CZel90RotationProc final : public CZelBaseProc {
 public:
  // Its pictures carry the same step kind as those of the lens correction that comes before it.
  explicit CZel90RotationProc(zel::ZelRef<CZelPropertyServer> run) : CZelBaseProc(std::move(run), zel::kStepRGBWb) {}

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;
  void Finish(CZelImage*) override { source_ = nullptr; }

 private:
  zel::ZelRef<CZelImage> source_;
  int32_t angle_ = 0;
};
