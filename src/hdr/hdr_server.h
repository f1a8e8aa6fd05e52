// CZelHDRServer, the object behind a host's HDR series: it gathers up to three photos, merges them once, and maps the
// tones of the result any number of times. It has no lock: one thread at a time uses it.
#pragma once

#include <optional>
#include <vector>

#include "hdr/tone_mapping/tone_mapper.h"
#include "imageserver/image_server_interface.h"

class CZelHDRServer final : public CZelObject {
 public:
  CZelHDRServer() : CZelObject(kZelObjectType_HDRServer) {}

  // A photo that cannot be read stays added, and the answer is the code of the read. `sameSize` may be null.
  ZelError SetImageServer(ICZelImageServer& photo, uint32_t* sameSize);
  // `callback` and `aligned` may be null.
  ZelError CreateHDRImage(bool align, ZelHDRProgressCallback callback, void* context, uint32_t* aligned);
  // `rect` counts in pixels of the merged picture, in a preview too.
  ZelError ApplyToneMapping(const ZelHDRToneParameter& parameter, uint32_t preview, tagZelRect rect, tagZelSize size,
                            CZelImage::Ref& image);

  // The size of the merged picture, as kZelPropertyTrimmedSize.
  ZelError GetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* data) override;

 private:
  std::vector<zel::ZelRef<ICZelImageServer>> photos_;
  uint32_t colorSpace_ = 1;                     // that of the first photo
  std::optional<zel::hdr::ToneMapper> mapper_;  // holds the merged picture
};
