// The sharpening of developed pictures, which stands late in a chain.
#pragma once

#include "step/step.h"

// Hands its input on as it is when the settings ask for none, and for pictures less than 3 pixels wide or high; else
// the output is a picture of its own, or the input when an earlier step of the run made that. Only the valid rectangle
// is sharpened. 7 for pictures that are not RGB or BGR.
class CZelSharpnessProc final : public CZelBaseProc {
 public:
  explicit CZelSharpnessProc(zel::ZelRef<CZelPropertyServer> server);

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;

 private:
  template <class T>
  ZelError Sharpen(zel::Band& band) const;

  int32_t amount_ = 0;  // 0: nothing to do
  bool inPlace_ = false;
};

namespace zel {

// In percent; smaller pictures get less.
int32_t OutputSharpnessAmount(CZelPropertyServer& run);

}  // namespace zel
