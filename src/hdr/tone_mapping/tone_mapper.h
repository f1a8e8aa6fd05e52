// Turns a merged picture into an ordinary one, as often as a host likes: a base picture, a compressed layer mixed into
// it, a detail layer blended over it, then brightness, saturation and contrast. Previews keep the three layers.
#pragma once

#include <optional>

#include "hdr/hdr_image.h"
#include "hdr/tone_mapping/tone_progress.h"

namespace zel::hdr {

// The six values of ZelHDRToneParameter, each from 0 to 100.
struct ZelHdrToneParams {
  uint16_t brightness, saturation, contrast, compression, smoothness, detail;
};

enum class ToneQuality {
  Full,
  Preview,       // half the size where the merge is large; uses the layers that the last preview left
  FreshPreview,  // makes the compressed layer and the detail layer anew
};

class ToneMapper {
 public:
  explicit ToneMapper(ZelHdrMergeResult merged) : merged_(std::move(merged)) {}

  const ZelHdrMergeResult& merged() const { return merged_; }
  // Throws when it is stopped, without memory, for a saturation above 100, and for compression of a picture of one
  // luminance. What was kept before stays right.
  CZelImage::Ref ApplyHdrToneMapping(const ZelHdrToneParams& params, ToneQuality quality, const ToneProgress& progress);

 private:
  struct Layers {
    std::optional<ZelHdrImage> half;  // of the merged picture, for previews of a large one
    std::optional<ColourPicture> base, compressed;
    int32_t iterations = 0;  // that the compressed layer was made with
    std::optional<OwnedPlane<uint16_t>> detail;
  };

  const ZelHdrImage& PreviewSource(Layers& layers) const;
  void CompleteLayers(Layers& layers, const ZelHdrImage& source, const ZelHdrToneParams& params,
                      const ToneProgress& progress) const;
  CZelImage::Ref Map(Layers& layers, const ZelHdrToneParams& params, bool full, const ToneProgress& progress) const;
  static void Finish(const Layers& layers, const ZelHdrToneParams& params, const ColourPicture& result);

  const ZelHdrMergeResult merged_;
  Layers preview_;
};

}  // namespace zel::hdr
