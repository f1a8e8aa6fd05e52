// Pictures as HEIF files hold them: BT.2020 luma and colour differences with 10 bits, the latter at half width.
#pragma once

#include <optional>

#include "image/image.h"
#include "platform/heif/heif_picture.h"

namespace zel {

// The valid part of a picture. An odd last column is left out; nothing is made of a picture narrower than 2.
std::optional<HeifPicture> ToHeifPicture(const CZelImage& image);
// The way back: a planar picture with 16 bits in HDR process mode. 7 for other depths and layouts than the above, 2 for
// a picture that lacks a plane.
ZelError FromHeifPicture(const HeifPicture& picture, CZelImage::Ref& image);

}  // namespace zel

// 16-bit samples to luma (0 to 65535) and colour differences (-32768 to 32767).
void ZelRgbToBt2020YCbCr(double red, double green, double blue, int32_t* luma, int32_t* blueDifference,
                         int32_t* redDifference);
