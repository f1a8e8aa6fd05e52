// The noise reduction of pictures that are in colour already: JPEG, TIFF and HEIF files and embedded ones.
#pragma once

#include "step/step.h"

// Hands its input on as it is while neither strength is above 0, and for pictures less than 100 pixels wide or high;
// else the output is a picture of its own, or the input when an earlier step of the run made that. 96 for pictures
// without colours.
class CZelJpegNRProc final : public CZelBaseProc {
 public:
  explicit CZelJpegNRProc(zel::ZelRef<CZelPropertyServer> server);

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;

 private:
  ZelError Reduce(CZelImage& picture, zel::Band& band) const;

  bool active_ = false;
  double luminance_ = 0, chrominance_ = 0;
};
