// A lens draws red and blue a little larger or smaller than green, which leaves coloured fringes at edges. They are
// taken out as soon as a picture has its three colours at full size: behind the demosaicing, or by the step for RAW
// data that the camera stored in colour.
#pragma once

#include "step/step.h"

namespace zel {

// In place, on planar red, green and blue of 16 bits; a fourth plane of luminance follows. Nothing happens while the
// correction is off or the lens has no table for it. 7 for a file that does not tell the size of its pixels.
ZelError CorrectColourFringes(CZelPropertyServer& run, CZelImage& picture);

}  // namespace zel

class CZelSRAWColorAberrationProc final : public CZelBaseProc {
 public:
  explicit CZelSRAWColorAberrationProc(zel::ZelRef<CZelPropertyServer> server)
      : CZelBaseProc(std::move(server), zel::kStepSRAWColorAberration) {}

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;
};
