// The base picture of a tone mapping: one curve from radiance to codes, the same for every pixel.
#pragma once

#include "hdr/hdr_image.h"

namespace zel::hdr {

// For a single shot: `range` becomes 0 to 65535.
ColourPicture MapLinearRange(const ZelHdrImage& image, Range<double> range);

// For a bracket: the logarithm of the luminance, to a base that depends on the luminance itself, coded as sRGB. The
// brightest pixel of `whole` becomes white: `image` is that picture, or it in small, where small lights are fainter.
ColourPicture ApplyAdaptiveLogOperator(const ZelHdrImage& image, const ZelHdrImage& whole, double bias);

}  // namespace zel::hdr
