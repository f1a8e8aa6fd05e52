// Removes single specks of colour from the RAW pictures of the newest cameras, at full size and quality.
#pragma once

#include <array>

#include "step/step.h"

// Red and blue change; green and luminance stay. The input is never changed, because the step that sharpens reads it
// too; without work it is handed on. 7 for pictures that are not planar with 16 bits.
class CZelMedianProc final : public CZelBaseProc {
 public:
  explicit CZelMedianProc(zel::ZelRef<CZelPropertyServer> server) : CZelBaseProc(std::move(server), zel::kStepMedian) {}

 private:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;

  bool works_ = false;
  std::array<int, 3> channels_{};
};
