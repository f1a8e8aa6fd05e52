// Ends the first stage of pictures that are put together from several: applies what the RAW stage would apply before
// its tone curves, so that the pictures can be added as light.
#pragma once

#include "step/step.h"

// Makes red, green and blue with white balance, exposure and the gain map, if there is one.
class CZelOhyearMixProc final : public CZelBaseProc {
 public:
  explicit CZelOhyearMixProc(zel::ZelRef<CZelPropertyServer> server);

  struct Rules {
    std::array<int64_t, 3> gains{1024, 1024, 1024}, weights{};
    bool balances = false;
    int64_t exposure = 512;
    int64_t limit = 0, gainedLimit = 0, clip = 0;
  };

 private:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;
  void Finish(CZelImage*) override { source_ = nullptr; }

  zel::ZelRef<CZelImage> source_;
  Rules rules_;
};
