// For developers of filters: writes the plane of every run to a file and hands on the plane of the run before it, so
// that two of them are developed alike. Only graphs of hosts that set the path of the image log have it.
#pragma once

#include "step/step.h"

class CZelDebugMXRAWProc final : public CZelBaseProc {
 public:
  explicit CZelDebugMXRAWProc(zel::ZelRef<CZelPropertyServer> server)
      : CZelBaseProc(std::move(server), zel::kStepVignettingCorrection) {}

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;
};
