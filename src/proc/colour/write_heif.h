// A developed picture as a HEIF file.
#pragma once

#include <string_view>

#include "base/bytes.h"
#include "image/image.h"

namespace zel {

// With the camera model and the rating of `photo`, if any, and small versions for viewers. 7 for light that is not
// coded as a file holds it.
ZelError WriteHeif(std::u16string_view path, CZelObject* photo, const CZelImage& image, const CZelImage* thumbnail,
                   ByteView exif);

}  // namespace zel
