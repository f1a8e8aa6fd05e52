// White balance where it is applied to data that were just decoded: on the mosaic of a RAW file, and on the reduced RGB
// data of thumbnails.
#pragma once

#include "proc/raw/raw_values.h"
#include "step/step.h"

namespace zel {

struct MosaicBalance {
  CellValues gains = CellValues::Same(1024), black = CellValues::Same(0);
  int32_t clipRed = 16383, clipGreen = 16383, clipBlue = 16383;

  // `finished`: what a finished picture gets, also in a preview.
  static MosaicBalance Of(CZelPropertyServer& run, bool finished = false);
};

// The mosaic starts with green and red. What lies below its black level stays below 0. The area starts at even places.
void BalanceMosaic(const MosaicBalance& balance, Plane<const int16_t> in, Plane<int16_t> out, const Rect& area);

}  // namespace zel

class CZelWbProc final : public CZelBaseProc {
 public:
  explicit CZelWbProc(zel::ZelRef<CZelPropertyServer> server);

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;

 private:
  zel::MosaicBalance balance_;
};

class CZelRGBWbProc final : public CZelBaseProc {
 public:
  explicit CZelRGBWbProc(zel::ZelRef<CZelPropertyServer> server);

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;

 private:
  std::array<int32_t, 3> gains_{};  // red, green, blue
  uint32_t clip_ = 0;
};
