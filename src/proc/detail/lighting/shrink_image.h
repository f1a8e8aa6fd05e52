// The shrink image: the whole source at a few hundred pixels, as the sensor saw it. It depends on no setting, so a
// photo keeps it, and every part of the photo is lit by the same judgement of the whole.
#pragma once

#include <array>

#include "step/step.h"

// The start of the camera model's block kZelPropertyModelShadowHighlight.
struct ZelShrinkRecord {
  uint32_t unused1[2];
  tagZelSize size, secondSize;                            // of the shrink image, and of a coarser one
  uint32_t unused2, smoothing, unused3, secondSmoothing;  // 1: smoothed after the reduction

  // Throws 13 without the block, and for sizes that are none.
  static ZelShrinkRecord Of(CZelPropertyServer& run);
};
static_assert(sizeof(ZelShrinkRecord) == 40);

// Makes the shrink image, in red, green and blue, of a decoded mosaic or of RAW data of reduced size.
class CZelOhyearShrinkProc final : public CZelBaseProc {
 public:
  explicit CZelOhyearShrinkProc(zel::ZelRef<CZelPropertyServer> server);

 private:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band&) override { return kZelError_None; }
};

namespace zel {

bool CorrectsVignetting(CZelPropertyServer& run);

// The shrink image of the run with its white balance, and without the vignetting of the lens if so wanted and set: red,
// green, blue and luminance, in any size. Throws 12 when the run has none.
ZelRef<CZelImage> BalancedShrinkImage(CZelPropertyServer& run, bool correctVignetting);

// The white balance that the data of the run still lack, as gains for red, green and blue. RAW data of reduced size get
// it in the RAW stage, and previews for the screen have that of an earlier moment until then.
std::array<double, 3> MissingGains(CZelPropertyServer& run);
// How much brighter the missing gains make grey.
double MissingBalance(CZelPropertyServer& run);

}  // namespace zel
