// Smooths the colours of a RAW picture at half size or less once more behind the tone curve, which brings out what
// noise the shadows have left.
#pragma once

#include <array>

#include "step/step.h"

// Luma stays. Hands its input on below a colour level of 10, for small RAW data and for pictures less than 8 pixels
// wide or high. 7 for pictures that are not planar colours of 16 bits.
class CZelAfterGammaPonyProc final : public CZelBaseProc {
 public:
  explicit CZelAfterGammaPonyProc(zel::ZelRef<CZelPropertyServer> server)
      : CZelBaseProc(std::move(server), zel::kStepPony) {}

 private:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;

  bool works_ = false;
  std::array<int, 3> channels_{};
};
