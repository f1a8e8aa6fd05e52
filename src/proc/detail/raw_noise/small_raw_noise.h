// Noise reduction for RAW data that cameras stored at a reduced size, and so in colour already.
#pragma once

#include "proc/operations.h"
#include "step/step.h"

// Also removes purple fringes, at full quality. Takes and makes red, green, blue and a fourth plane, which holds their
// luminance from here on whatever the settings are.
class CZelSRAWNoiseReductionProc final : public CZelBaseProc {
 public:
  explicit CZelSRAWNoiseReductionProc(zel::ZelRef<CZelPropertyServer> server)
      : CZelBaseProc(std::move(server), zel::kStepSRAWNoiseReduction) {}

 private:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;
  void Finish(CZelImage*) override { noisy_ = nullptr; }

  zel::ZelRef<CZelImage> noisy_;  // null: the output holds the colours already
};

namespace zel {

// From the colours of the first source to the four planes of an output of the same size, which is another picture.
ZelError SmallRawNoiseOperation(const OperationCall& call);
// Leaves large spots of colour. At the lowest develop quality it is weaker too.
ZelError QuickSmallRawNoiseOperation(const OperationCall& call);

}  // namespace zel
