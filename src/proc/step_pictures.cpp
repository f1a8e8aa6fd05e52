/*
 * Hands develop steps pictures that they may write to. OwnPicture goes by workingCopy: a picture
 * marked 1 is returned itself, an unmarked one is duplicated and the copy marked, so that a later
 * step can reuse it. InPlaceOrCopy builds on this and on PlanarPicture, while FindColourChannels
 * and DevelopsRaw only read.
 */
#include "proc/step_pictures.h"

#include "base/error.h"
#include "camera/raw_levels.h"
#include "run/develop_predicates.h"

namespace zel {

ZelRef<CZelImage> OwnPicture(CZelImage& picture) {
  if (picture.workingCopy == 1) return ZelRef<CZelImage>::Retain(&picture);
  auto copy = picture.Duplicate();
  copy->workingCopy = 1;
  return copy;
}

ZelRef<CZelImage> PlanarPicture(CZelImage& picture) {
  if (picture.IsPlanar()) return ZelRef<CZelImage>::Retain(&picture);
  auto own = OwnPicture(picture);
  // A marked picture is converted itself, not a copy of it, so its other holders see the new order
  // too.
  Check(own->ConvertPixelOrder(kZelPixelOrder_Planar, 0));
  return own;
}

ZelRef<CZelImage> NewWorkingPicture(const CZelImage& like, uint32_t colorModel) {
  auto picture = CZelImage::CreateLike(like, colorModel, kZelPixelOrder_Planar, true, 16);
  picture->workingCopy = 1;
  return picture;
}

StepOutput InPlaceOrCopy(CZelImage& source, bool writesEverySample) {
  const auto planar = PlanarPicture(source);
  if (planar->workingCopy == 1 || !writesEverySample) return {OwnPicture(*planar), true};
  // Only an unmarked picture that was planar from the start gets here, since a conversion would
  // have yielded a working copy; so the pixel order taken from the source is planar.
  auto fresh = CZelImage::CreateLike(source, source.colorModel, source.pixelOrder, true, source.bitsPerSample);
  fresh->workingCopy = 1;
  return {std::move(fresh), false};
}

bool FindColourChannels(const CZelImage& picture, std::array<int, 3>& channels) {
  switch (picture.colorModel) {
    case kZelColorModel_RGB:
    case kZelColorModel_RGBPlus:
      channels = {0, 1, 2};
      break;
    case kZelColorModel_BGR:
      channels = {2, 1, 0};
      break;
    case kZelColorModel_None:
    case kZelColorModel_Three:
      return false;
    default:
      channels = {0, 0, 0};
  }
  // The array is already filled when a missing plane makes the answer false.
  for (const int channel : channels)
    if (!picture.GetPlanePointer(static_cast<uint32_t>(channel))) return false;
  return true;
}

bool DevelopsRaw(CZelPropertyServer& run) {
  return ZelIsRawFileKind(run.GetOr(prop::FileKind, 0)) && !ZelIsEmbeddedImageSource(run.values.imageSource);
}

}  // namespace zel
