// The first step for thumbnails of OR2 files and of TIFF files with RAW data. They lie in the file as a block of pixels
// in colour, linear and without white balance.
#pragma once

#include "step/step.h"

// Such thumbnails, and those made of coded data, come out of their decoding at the size ratio of the run. Not with the
// four oldest cameras of their family.
bool ZelDecodesThumbnailReduced(uint32_t modelId);

class CZelTwainDecodeProc final : public CZelBaseProc {
 public:
  explicit CZelTwainDecodeProc(zel::ZelRef<CZelPropertyServer> server)
      : CZelBaseProc(std::move(server), zel::kStepTwainDecode) {}

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;

 private:
  zel::Plane<const uint16_t> pixels_;  // the part that shows the picture; red, green and blue side by side
  zel::ZelRef<CZelImage> block_;
  int32_t step_ = 1;  // pixels of the block from one of the output to the next
};
