// The automatic brightness (BVX) of RAW files: black, white and middle level from the histogram of the linear picture
// and from its faces, and settings for shadows and highlights from how these levels spread it.
#pragma once

#include <span>

#include "image/image.h"
#include "property/property_container.h"

namespace zel {

// The picture has 16 bits, with white at 16383. `settings` answers the blocks of the camera model and
// kZelPropertyModelLevelRecord, and takes kZelPropertyShadow, kZelPropertyHighlight and kZelPropertyLevelRecord.
// Without writing anything: the code of a block that cannot be read, 96 for another picture or for levels that are
// none, 2 for faces without a pixel.
ZelError AnalyzeBVX(const CZelImage& image, std::span<const ZelFaceInfo> faces, ICZelPropertyContainer& settings);

}  // namespace zel
