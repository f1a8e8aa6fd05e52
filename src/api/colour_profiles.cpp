// Colour profiles and colour spaces of pictures.
#include "api/guard.h"

using namespace zel;

namespace {

bool IsUsableWarning(uint32_t enable, uint32_t bits, const ZelWarningColor* color) {
  const auto known = [](uint32_t depth) { return depth == 8 || depth == 16; };
  return !enable || (color && known(bits) && known(color->bitsPerSample));
}

}  // namespace

ZelError ZelCopyICCProfileDataFromImage(ZelHandle image, ZelHandle* stream) {
  return Forward(Row("ZelCopyICCProfileDataFromImage"), &CZelCore::CopyICCProfileDataFromImage, image, stream);
}

ZelError ZelApplyWarningColorToImage(ZelHandle image, uint32_t enable1, uint32_t bits1, uint32_t threshold1,
                                     const ZelWarningColor* color1, uint32_t enable2, uint32_t bits2,
                                     uint32_t threshold2, const ZelWarningColor* color2) {
  return ForwardIf(IsUsableWarning(enable1, bits1, color1) && IsUsableWarning(enable2, bits2, color2),
                   Row("ZelApplyWarningColorToImage"), &CZelCore::ApplyWarningColorToImage, image, enable1, bits1,
                   threshold1, color1, enable2, bits2, threshold2, color2);
}

ZelError ZelApplySimulationProfile(ZelHandle image, uint32_t intent, const ZelWChar* path) {
  return Forward(Row("ZelApplySimulationProfile"), &CZelCore::ApplySimulationProfile, image, intent, path);
}

ZelError ZelApplyDeviceProfile(ZelHandle image, uint32_t intent, const ZelWChar* path) {
  return Forward(Row("ZelApplyDeviceProfile"), &CZelCore::ApplyDeviceProfile, image, intent, path);
}

ZelError ZelGetImageColorSpace(ZelHandle image, uint32_t* colorSpace) {
  return Forward(Row("ZelGetImageColorSpace"), &CZelCore::GetImageColorSpace, image, colorSpace);
}

ZelError ZelCopyColorSpaceProfilePath(ZelColorSpace colorSpace, uint32_t length, ZelWChar* buffer) {
  return Forward(Row("ZelCopyColorSpaceProfilePath"), &CZelCore::CopyColorSpaceProfilePath, colorSpace, length, buffer);
}

ZelError ZelConvertImageColorSpace(ZelHandle image, ZelColorSpace colorSpace) {
  return Forward(Row("ZelConvertImageColorSpace"), &CZelCore::ConvertImageColorSpace, image, colorSpace);
}

ZelError ZelApplyMonitorProfile(ZelHandle image, uint32_t intent, const ZelWChar* path) {
  return Forward(Row("ZelApplyMonitorProfile"), &CZelCore::ApplyMonitorProfile, image, intent, path);
}

ZelError ZelConvertImageHDRProcessMode(ZelHandle image, uint32_t mode) {
  return Forward(Row("ZelConvertImageHDRProcessMode"), &CZelCore::ConvertImageHDRProcessMode, image, mode);
}
