// A frame as the camera would have seen it from where the reference was taken.
#pragma once

#include "hdr/alignment/align_model.h"
#include "hdr/colour_picture.h"

namespace zel::hdr {

// `size` is that of the reference; the frame has at least 2 x 2 pixels. Pixels are interpolated between four; those
// that the frame does not hold are black.
ColourPicture WarpHdrFrame(const ColourPicture& frame, const ZelAlignModel& model, Size size);

}  // namespace zel::hdr
