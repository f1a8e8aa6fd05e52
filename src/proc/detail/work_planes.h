// The planes that the steps for detail and lighting read and make: 16 bits, one channel each.
#pragma once

#include "image/image.h"

namespace zel {

// Of a gain map: leaves a pixel as it is.
inline constexpr int32_t kNeutralGain = 16384;

// The fourth plane of a picture in colour, the first of one without red, green and blue. Empty for other pictures, and
// for those that are not planar with 16 bits.
Plane<uint16_t> LuminancePlane(const CZelImage& picture);

// A picture of one plane with the size and attributes of another, for a step that writes all of it.
CZelImage::Ref MakeWorkPlane(const CZelImage& like);

inline bool IsPlanar16(const CZelImage& picture) {
  return picture.bitsPerSample == 16 && (picture.IsPlanar() || picture.channels == 1) && picture.planeCount > 0;
}
// Red, green, blue and luminance.
inline bool HasFourPlanes(const CZelImage& picture) {
  return IsPlanar16(picture) && picture.planeCount == 4 && picture.planes[3];
}
inline bool HaveSameSize(const CZelImage& a, const CZelImage& b) { return a.width == b.width && a.height == b.height; }

}  // namespace zel
