// Double exposures: a second picture is laid over a rectangle of the first.
#pragma once

#include "imageserver/image_server_interface.h"

namespace zel::hdr {

// Whether the linear pictures of two RAW photos can be added and developed as one. Throws the code of a value that
// cannot be read.
bool ZelCheckExpCompositeImages(ICZelImageServer& first, ICZelImageServer& second);

// The arguments of ZelExpComposite, as the host gave them.
struct DoubleExposure {
  tagZelRect rect;
  tagZelPoint offset;
  uint32_t linearOnly;
  uint32_t mode;
  double weight;
  ProgressTarget progress;
};

// Throws 96 for arguments out of range and 5 when the host stops it.
CZelImage::Ref ZelExpCompositeImages(const CZelImage& first, const CZelImage& second, const DoubleExposure& request);

}  // namespace zel::hdr
