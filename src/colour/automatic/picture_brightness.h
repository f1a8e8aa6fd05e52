// The automatic brightness (BVX) of JPEG and TIFF files: three curves, weak, normal and strong, from the faces in the
// picture or, without any, from its histogram.
#pragma once

#include <span>

#include "image/image.h"
#include "property/property_container.h"

namespace zel {

// Reads what the camera recorded from `settings` and stores the curves there, kZelPropertyAutoBrightnessCurveWeak
// first. 96 for anything but 8 bits of red, green and blue; 2 for faces without a pixel.
ZelError AnalyzeBVXJpeg(const CZelImage& image, std::span<const ZelFaceInfo> faces, ICZelPropertyContainer& settings);

}  // namespace zel
