// How bright the faces of a picture are, for the automatic brightness.
#pragma once

#include <optional>
#include <span>

#include "image/image.h"

namespace zel {

// The mean luminance of the brighter half of the middles of all faces, on the scale of the picture's samples. Only
// faces in the picture with a score of 500 count; nothing without any. Throws 2 when those that count hold no pixel
// (only turns by multiples of 45 degrees up to 90 are known), and 96 for a picture without colours.
std::optional<int32_t> CollectFaceHistograms(const CZelImage& image, std::span<const ZelFaceInfo> faces);

}  // namespace zel
