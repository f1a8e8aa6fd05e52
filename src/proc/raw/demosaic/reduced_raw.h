// Where the mosaic, the picture made of it and the area that was asked for lie to one another when a file is developed
// at a reduced RAW size: positions then fall on whole tiles of the reduced picture.
#pragma once

#include "image/image.h"
#include "run/property_server.h"

namespace zel {

class ReducedRaw {
 public:
  // Throws 13 without the records of both sizes.
  explicit ReducedRaw(CZelPropertyServer& run);

  // The mosaic with as much mirrored around its upper left corner as the first whole tile needs; itself when that is
  // nothing.
  ZelRef<CZelImage> Align(const CZelImage& mosaic) const;
  // The picture to fill from the aligned mosaic.
  ZelRef<CZelImage> MakeOutput(const CZelImage& aligned) const;
  // The requested area alone.
  ZelRef<CZelImage> CutRegion(const CZelImage& developed) const;

  tagZelPoint aligned() const { return aligned_; }  // the corner of the aligned mosaic
  tagZelPoint region() const { return region_; }    // that of the requested area in the reduced picture

 private:
  double scale_;  // of the RAW size
  uint32_t tile_;
  tagZelPoint padded_{}, aligned_{}, valid_{}, region_{}, tileCorner_{};
  tagZelSize validSize_{}, regionSize_{};
};

}  // namespace zel
