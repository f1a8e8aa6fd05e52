// Sharpening by focus, for shots that hold the picture of the second photodiodes too: two maps tell how far each place
// is from the plane of focus, and the luminance gets sharper near the chosen distance and softer far from it.
#pragma once

#include "step/step.h"

namespace zel {

// Hands its input on unless the settings ask for it. 7 when they do and a develop in full quality has no maps, 13 for
// maps of another version.
class CPreGammaSharpProc_forMXRAW final : public CZelBaseProc {
 public:
  explicit CPreGammaSharpProc_forMXRAW(ZelRef<CZelPropertyServer> server);

 private:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(Band& band) override;

  ZelRef<CZelImage> certainty_, shift_;  // null: nothing to do
};

bool IsMXRAWSharpeningActive(CZelPropertyServer& run);

}  // namespace zel
