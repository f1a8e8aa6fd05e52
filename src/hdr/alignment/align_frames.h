// Brings hand-held shots onto the darkest one. How far each has moved is estimated twice, on the luminance and on
// bitmaps of "brighter than the median", which look alike at any exposure; the estimate that fits better counts.
#pragma once

#include <optional>

#include "hdr/alignment/align_model.h"
#include "hdr/colour_picture.h"

namespace zel::hdr {

struct ZelHdrAlignFrame {
  OwnedPlane<uint8_t> luminance;  // lying: that of a standing picture is turned clockwise
  bool turned;
  AlignRole role;
  std::optional<double> factor;  // of the exposure, where the brightness of the frames is not equal already
};
ZelHdrAlignFrame CreateHdrAlignFrame(const ColourPicture& picture, AlignRole role, std::optional<double> factor);

// The reference comes first. Replaces the pictures of the frames that have moved, and tells whether there were any.
// Frames with too little structure, and brackets that stand and lie, stay as they are.
bool ZelAlignHdrImages(std::vector<ZelHdrAlignFrame> frames, std::span<ColourPicture* const> pictures);

}  // namespace zel::hdr
