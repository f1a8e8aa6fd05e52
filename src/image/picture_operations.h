// What hosts do with pictures, below their functions: make them from rows of pixels, merge them, ask for their data.
// The engine's own steps use the same operations.
#pragma once

#include "image/image.h"

class CZelStream;

namespace zel {

// A planar picture whose rows stand in the stream, `rowLength` bytes each; black without a stream. A failed or short
// read ends the reading: the picture then holds the rows before, and the answer is the read's code.
ZelError CreateImage(uint32_t imageType, CZelStream* stream, tagZelSize size, uint32_t rowLength,
                     CZelImage::Ref& image);

// An empty picture of another size with the layout and attributes of `image`.
CZelImage::Ref CreateEmptyImage(const CZelImage& image, tagZelSize size);

// The same depth, or 16 bits brought down to 8; throws 3 for anything else.
CZelImage::Ref CopyImage(const CZelImage& image, uint32_t bits);

// As CZelImage::CreateResizedImage, with the process ratio and scale kept up. A picture of that size is copied.
CZelImage::Ref ResizeImage(const CZelImage& image, tagZelSize size, uint32_t method);
CZelImage::Ref ResizeHalfImage(const CZelImage& image, uint32_t method);
CZelImage::Ref PartialImageWithResize(const CZelImage& image, tagZelRect rect, tagZelSize size, uint32_t mode);

// Copies a rectangle to a point of another picture, as far as both reach; rectangle and point count from the corners of
// the valid rectangles. 96 when nothing can be copied or the colour models do not match, 7 for depths that do not.
ZelError MergeImage(const CZelImage& source, const tagZelRect& rect, CZelImage& destination, tagZelPoint point);

ZelImageInfo ImageInfoOf(const CZelImage& image);
ZelImageDetail ImageDetailOf(const CZelImage& image);

}  // namespace zel
