// HDR series and double exposures. Null is answered with 96 before a handle of another kind is with 7.
#include "engine/core.h"
#include "engine/handles.h"
#include "hdr/composite/exposure_composite.h"
#include "hdr/hdr_server.h"
#include "hdr/tone_mapping/tone_presets.h"

using namespace zel;

ZelError CZelCore::CanRAWExpComposite(ZelHandle imageServer, ZelHandle other, uint32_t* flag) {
  if (!flag) return kZelError_NullPointer;
  *flag = 0;
  if (!imageServer || !other) return kZelError_NullPointer;
  const Given<ICZelImageServer> first(imageServer), second(other);
  if (first.wrong || second.wrong) return kZelError_NotSupported;
  *flag = hdr::ZelCheckExpCompositeImages(*first.object, *second.object);
  return kZelError_None;
}

ZelError CZelCore::ExpComposite(ZelHandle image, ZelHandle other, tagZelRect rect, tagZelPoint offset, uint32_t flag,
                                uint32_t mode, double weight, ZelProgressCallback callback, void* context,
                                ZelHandle* composite) {
  if (!composite || !image || !other) return kZelError_NullPointer;
  const Given<CZelImage> first(image), second(other);
  if (first.wrong || second.wrong) return kZelError_NotSupported;
  const hdr::DoubleExposure request{rect, offset, flag, mode, weight, {.function = callback, .context = context}};
  HandOut(hdr::ZelExpCompositeImages(*first.object, *second.object, request), composite);
  return kZelError_None;
}

ZelError CZelCore::CreateHDRServer(ZelHandle* hdrServer) {
  if (!hdrServer) return kZelError_NullPointer;
  HandOut(MakeZel<CZelHDRServer>(), hdrServer);
  return kZelError_None;
}

ZelError CZelCore::SetHDRImageServer(ZelHandle hdrServer, ZelHandle imageServer, uint32_t* sameSize) {
  if (!hdrServer || !imageServer) return kZelError_NullPointer;
  return On<CZelHDRServer>(hdrServer, [&](CZelHDRServer& series) {
    return OnServer(imageServer, [&](ICZelImageServer& photo) { return series.SetImageServer(photo, sameSize); });
  });
}

ZelError CZelCore::CreateHDRImage(ZelHandle hdrServer, uint32_t align, ZelHDRProgressCallback callback, void* context,
                                  uint32_t* aligned) {
  if (!hdrServer) return kZelError_NullPointer;
  return On<CZelHDRServer>(
      hdrServer, [&](CZelHDRServer& series) { return series.CreateHDRImage(align != 0, callback, context, aligned); });
}

ZelError CZelCore::HDRApplyToneMapping(ZelHandle hdrServer, const ZelHDRToneParameter* parameter, uint32_t preview,
                                       tagZelRect rect, tagZelSize size, ZelHandle* image) {
  if (!image || !hdrServer || !parameter) return kZelError_NullPointer;
  return On<CZelHDRServer>(hdrServer, [&](CZelHDRServer& series) {
    CZelImage::Ref mapped;
    const ZelError error = series.ApplyToneMapping(*parameter, preview, rect, size, mapped);
    HandOut(std::move(mapped), image);
    return error;
  });
}

ZelError CZelCore::HDRInitializePresetParameter(uint32_t preset, ZelHDRToneParameter* parameter) {
  return parameter ? ZelHDRLoadPresetParameter(preset, parameter) : kZelError_NullPointer;
}
