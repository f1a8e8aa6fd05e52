/*
 * Picks the luminance plane by colour model, index 3 for RGBPlus and otherwise 0, and leaves the
 * making of work planes to NewWorkingPicture.
 */
#include "proc/detail/work_planes.h"

#include "proc/step_pictures.h"

namespace zel {

Plane<uint16_t> LuminancePlane(const CZelImage& picture) {
  if (!IsPlanar16(picture) || picture.colorModel == kZelColorModel_RGB || picture.colorModel == kZelColorModel_BGR)
    return {};
  return picture.Samples<uint16_t>(picture.colorModel == kZelColorModel_RGBPlus ? 3 : 0);
}

CZelImage::Ref MakeWorkPlane(const CZelImage& like) { return NewWorkingPicture(like, kZelColorModel_Work); }

}  // namespace zel
