// The automatic tone compression of a picture that consists of a luma plane and two colour differences.
#pragma once

#include "image/image.h"

namespace zel {

// `reduced` is the whole picture at one eighth of its size.
ZelError CompressTones(CZelImage& image, const CZelImage& reduced);

}  // namespace zel
