// Planes as raw files, to look at while hunting a fault. The file names tell the sizes. Nothing is reported: what
// cannot be written is skipped.
#pragma once

#include <string_view>

class CZelImage;

namespace zel {

// A picture with one channel of 16 bits: its rows as "..._plus.raw". Signed ones in two files, their positive values
// and the magnitudes of their negative ones ("..._minus.raw").
void DumpSignedRawImage(const CZelImage& image, std::u16string_view folder, std::u16string_view name, bool isSigned);

// Any picture: grey with 8 bits as it is, others as samples of 16 bits, three side by side for three channels.
void DumpRawImage(const CZelImage& image, std::u16string_view pathPrefix);

}  // namespace zel
