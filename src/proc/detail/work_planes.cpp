#include "proc/detail/work_planes.h"

namespace zel {

Plane<uint16_t> LuminancePlane(const CZelImage& picture) {
  if (!IsPlanar16(picture) || picture.colorModel == kZelColorModel_RGB || picture.colorModel == kZelColorModel_BGR)
    return {};
  return picture.Samples<uint16_t>(picture.colorModel == kZelColorModel_RGBPlus ? 3 : 0);
}

CZelImage::Ref MakeWorkPlane(const CZelImage& like) {
  auto plane = CZelImage::CreateLike(like, kZelColorModel_Work, kZelPixelOrder_Planar, true, 16);
  plane->workingCopy = 1;
  return plane;
}

}  // namespace zel
