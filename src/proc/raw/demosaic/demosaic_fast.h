// Develops a mosaic at full size in little time, by plain interpolation between samples of the same colour.
#pragma once

#include "step/step.h"

struct ZelFastDemosaicOptions {
  bool subtractBlack = false;
  bool reduceToRawSize = true;  // shrinks the result to the RAW size of the file
  bool withLuminance = true;    // as a fourth plane
};

class CZelInterpolateFullLowQualityProc final : public CZelBaseProc {
 public:
  explicit CZelInterpolateFullLowQualityProc(zel::ZelRef<CZelPropertyServer> server,
                                             const ZelFastDemosaicOptions& options = {});

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;
  void Finish(CZelImage* input) override;

 private:
  void ReduceToRawSize();

  const ZelFastDemosaicOptions options_;
};

namespace zel {

// Writes two rows, y (even: green and red) and the next, in the columns from `left` up to `right`, both even. The
// fourth plane may be missing. Reads one row and column before them and one behind. `black` holds R, G, B.
void DemosaicFastRowPair(Plane<const int16_t> mosaic, const Plane<uint16_t> (&out)[4], int32_t y, int32_t left,
                         int32_t right, const int32_t (&black)[3]);

}  // namespace zel
