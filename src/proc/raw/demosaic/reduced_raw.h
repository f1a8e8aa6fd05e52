// Developing at a reduced RAW size: the mosaic is cut along tiles that shrink to whole pixels, so that every part of a
// picture lies on the grid of the whole one. Steps then only scale the size and the valid rectangle of what they get.
#pragma once

#include "image/image.h"

namespace zel {

// The tiles of a decoded mosaic that hold `area` of the reduced picture and a margin around it, mirrored where the
// mosaic ends. The valid rectangle is that area, which need not begin at a sample.
ZelRef<CZelImage> CutWholeTiles(const CZelImage& mosaic, const tagZelRect& area, uint32_t sizeCode);

// An uncleared picture with the attributes and the valid rectangle of `picture` at this RAW size.
ZelRef<CZelImage> CreateAtRawSize(const CZelImage& picture, uint32_t colorModel, uint32_t sizeCode);
// A picture with planes of signed 16-bit samples, shrunk to this RAW size. The given one is of no use afterwards.
ZelRef<CZelImage> ShrinkToRawSize(CZelImage& picture, uint32_t sizeCode);

}  // namespace zel
