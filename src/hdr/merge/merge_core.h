// Developed shots become radiance: a mean in which the darkest shot is trusted in the highlights, the brightest in the
// shadows, and one between them in the middle tones.
#pragma once

#include "hdr/hdr_image.h"

namespace zel::hdr {

enum class FrameKind { Dark, Middle, Bright };

struct MergeFrame {
  ColourPicture picture;
  double factor;  // of its exposure
  FrameKind kind;
};

// One to three frames, the darkest first. Each is centred on a picture of `size`; what it does not cover is black.
ZelHdrMergeResult MergeHdrFrames(std::span<const MergeFrame> frames, Size size);

}  // namespace zel::hdr
