// Develops a mosaic at half size or less: every pixel comes from one cell of the colour filter and its neighbours.
#pragma once

#include "step/step.h"

struct ZelHalfDemosaicOptions {
  enum class Colours { YUV, RGB, RGBY };

  kZelProcessRatio reduction = kZelProcessRatio_Unknown;  // unknown: what the run asks for
  bool applyGains, subtractBlack;                         // whoever makes the mosaic knows what is still to be done
  Colours colours = Colours::YUV;
};

class CZelInterpolateHalfProc final : public CZelBaseProc {
 public:
  explicit CZelInterpolateHalfProc(zel::ZelRef<CZelPropertyServer> server, const ZelHalfDemosaicOptions& options);

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;
  void Finish(CZelImage* input) override;

 private:
  ZelHalfDemosaicOptions options_;
  uint32_t sizeCode_ = 1;  // the reduced RAW size that Finish still has to make
};

namespace zel {

struct HalfDemosaic {
  int32_t cell = 2;               // samples from one pixel to the next: 2, 4 or 8
  int32_t black[3]{}, gain[3]{};  // R, G, B; gains in 1/1024
  int32_t highest = 16383;        // of a channel
  bool sixGreens = false;         // greens of the next cells count too
  ZelHalfDemosaicOptions::Colours colours = ZelHalfDemosaicOptions::Colours::YUV;
};
// Writes `rect` of the three or four planes. It reads one row and column before the cells and one behind them.
void DemosaicHalfRows(Plane<const int16_t> mosaic, const Plane<uint16_t> (&out)[4], const Rect& rect,
                      const HalfDemosaic& how);

}  // namespace zel
