// Shadows and highlights of RAW data: one step finds a gain for every pixel, and the RAW stage applies it. Where
// pictures are put together before that stage, the mix does.
#pragma once

#include "step/step.h"

// Its output is the gain map, 16384 neutral; none when the settings ask for nothing, and for pictures less than 8
// pixels wide or high. Takes a balanced mosaic or any form of colours. 12 without the shrink image of the run.
class CZelOhyearProc final : public CZelBaseProc {
 public:
  explicit CZelOhyearProc(zel::ZelRef<CZelPropertyServer> server);

 private:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;
  bool IsFreeOfVignetting() const;
  ZelError FindLuminance(zel::Band& band, CZelImage& luminance, double share) const;

  zel::ZelRef<CZelImage> source_;
};
