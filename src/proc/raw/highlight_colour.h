// Takes the colour out of the highlights of a mosaic before it is developed, for a few early cameras.
#pragma once

#include "step/step.h"

class CZelRawCSupProc final : public CZelBaseProc {
 public:
  explicit CZelRawCSupProc(zel::ZelRef<CZelPropertyServer> server)
      : CZelBaseProc(std::move(server), zel::kStepRawCSup) {}

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;
};

struct ZelRawPixel {
  int32_t red, green, blue;
};
// The higher `referenceIso`, the sooner highlights lose their colour. Values from 0 to 32767.
ZelRawPixel ZelCSupPixel(int32_t referenceIso, ZelRawPixel pixel);

namespace zel {

// Green and red come first. The first and last two rows are not written.
void SuppressHighlightColour(Plane<const int16_t> in, Plane<int16_t> out, int32_t referenceIso);

}  // namespace zel
