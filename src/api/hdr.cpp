// HDR, double exposures and merging pictures.
#include "api/guard.h"

using namespace zel;

ZelError ZelMergeImage(ZelHandle source, tagZelRect rect, ZelHandle destination, tagZelPoint point) {
  return Forward(Row("ZelMergeImage"), &CZelCore::MergeImage, source, rect, destination, point);
}

ZelError ZelCanRAWExpComposite(ZelHandle imageServer, ZelHandle other, uint32_t* flag) {
  return Forward(Row("ZelCanRAWExpComposite"), &CZelCore::CanRAWExpComposite, imageServer, other, flag);
}

ZelError ZelExpComposite(ZelHandle image, ZelHandle other, tagZelRect rect, tagZelPoint offset, uint32_t flag,
                         uint32_t mode, double weight, ZelProgressCallback callback, void* context,
                         ZelHandle* composite) {
  return Forward(Row("ZelExpComposite"), &CZelCore::ExpComposite, image, other, rect, offset, flag, mode, weight,
                 callback, context, composite);
}

ZelError ZelCreateHDRServer(ZelHandle* hdrServer) {
  return Forward(Row("ZelCreateHDRServer"), &CZelCore::CreateHDRServer, hdrServer);
}

ZelError ZelSetHDRImageServer(ZelHandle hdrServer, ZelHandle imageServer, uint32_t* sameSize) {
  return Forward(Row("ZelSetHDRImageServer"), &CZelCore::SetHDRImageServer, hdrServer, imageServer, sameSize);
}

ZelError ZelCreateHDRImage(ZelHandle hdrServer, uint32_t align, ZelHDRProgressCallback callback, void* context,
                           uint32_t* aligned) {
  return Forward(Row("ZelCreateHDRImage"), &CZelCore::CreateHDRImage, hdrServer, align, callback, context, aligned);
}

ZelError ZelHDRApplyToneMapping(ZelHandle hdrServer, const ZelHDRToneParameter* parameter, uint32_t preview,
                                tagZelRect rect, tagZelSize size, ZelHandle* image) {
  return Forward(Row("ZelHDRApplyToneMapping"), &CZelCore::HDRApplyToneMapping, hdrServer, parameter, preview, rect,
                 size, image);
}

ZelError ZelHDRInitializePresetParameter(uint32_t preset, ZelHDRToneParameter* parameter) {
  return Forward(Row("ZelHDRInitializePresetParameter"), &CZelCore::HDRInitializePresetParameter, preset, parameter);
}
