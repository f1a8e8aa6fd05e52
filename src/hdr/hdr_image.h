// The merged picture, whose samples have no upper limit: the merge makes it once, tone mapping reads it any number of
// times.
#pragma once

#include "hdr/colour_picture.h"

namespace zel::hdr {

// Radiance: codes of 16 bits divided by the exposure factor of their shot.
struct ZelHdrImage {
  ZelHdrImage() = default;
  explicit ZelHdrImage(Size size);  // samples hold anything

  int32_t width() const { return planes[0].width(); }
  Size size() const { return SizeOf(planes[0]); }
  Rows3<double> operator[](int32_t y) const { return {planes[0][y], planes[1][y], planes[2][y]}; }

  std::array<OwnedPlane<double>, 3> planes;  // red, green, blue
};

struct ZelHdrMergeResult {
  ZelHdrImage image;
  Range<double> luminance{};
  uint32_t frameCount = 0;
  bool aligned = false;  // at least one shot was moved onto the darkest
};

// The means of blocks of 2 x 2; an odd last row or column is dropped.
ZelHdrImage HalveZelHdrImage(const ZelHdrImage& image);
// About a quarter each way, with sides that can be halved many times. A small picture keeps its size and is smoothed.
ZelHdrImage ReduceZelHdrImage(const ZelHdrImage& image);

}  // namespace zel::hdr
