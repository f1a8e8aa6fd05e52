// Toolkit pictures from and to CZelImage, bitmaps in memory and bitmap files.
#pragma once

#include <string_view>
#include <vector>

#include "image/image.h"
#include "image/toolkit/toolkit_image.h"

namespace zel {

// The valid rectangle as RGB with 16 bits. Throws the code of what failed.
ToolkitImage CreateToolkitImageFromZelImage(const CZelImage& image);
// A planar picture of formats 0, 2, 8 and 10.
CZelImage::Ref CreateZelImageFromToolkitImage(const ToolkitImage& image);
// Back into the valid rectangle of a planar RGB or BGR picture. False, with nothing written, unless sizes match and
// both have 16 bits.
bool CopyToolkitImageIntoZelImage(const ToolkitImage& toolkit, CZelImage& image);

// The ZelImageType of a format, 0 for those without one, and back, 65535 for types without a format.
uint32_t ToolkitFormatToZelImageType(uint16_t format);
uint16_t ZelImageTypeToToolkitFormat(uint32_t type);

// A bitmap with 24 bits in one block: a header of 40 bytes, then rows of B, G, R from the last to the first.
using ZelDib = std::vector<uint8_t>;
ZelDib CreateDib24(uint32_t width, uint32_t height);
// Of formats 0 and 2; others give a black bitmap.
ZelDib ExportToolkitImageToDib(const ToolkitImage& image);
ZelDib ExportToolkitImageToDibTopDown(const ToolkitImage& image);  // readers show it upside down
// Throw 3 for a block that is no such bitmap or does not hold all its rows.
ToolkitImage ImportDibAsToolkitImageBGR8(const ZelDib& dib);
ToolkitImage ImportDibAsToolkitImageBGR16(const ZelDib& dib);

// The valid rectangle as a bitmap file, to look at while hunting a fault.
ZelError WriteZelImageBmpFile(const CZelImage& image, std::u16string_view path);

}  // namespace zel
