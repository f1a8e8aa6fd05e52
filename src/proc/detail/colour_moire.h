// Takes false-colour patterns out of developed pictures.
#pragma once

#include "proc/detail/moire_blocks.h"
#include "step/step.h"

// Hands its input on as it is unless the setting is switched on with a level from 1 to 5; else the output is a picture
// of its own, or the input when an earlier step of the run made that.
class CZelColorMoireReductionProc final : public CZelBaseProc {
 public:
  explicit CZelColorMoireReductionProc(zel::ZelRef<CZelPropertyServer> server);

  // 1 to 5: takes the place of the settings. For users inside the engine, to be set before the step runs.
  int32_t fixedLevel = 0;

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;

 private:
  int32_t LevelOfRun() const;
  template <class T>
  ZelError Reduce(zel::Band& band);

  int32_t level_ = 0;
  bool inPlace_ = false;
};
