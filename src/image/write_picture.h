// Writing a developed picture as a JPEG or TIFF file. The file at the path is replaced in one step when the new one is
// complete; when anything fails it stays as it was.
#pragma once

#include <cstdint>
#include <string>

#include "image/image.h"
#include "image/open_picture.h"

struct ZelComplibEncodeCallbacks {
  ZelComplibProgress progress = nullptr;  // never null once initialised; writing reports nothing
  uint64_t context = 0;
};
void ZelComplibInitEncodeCallback(ZelComplibEncodeCallbacks& holder, ZelComplibProgress progress, uint64_t context);

// colorSpace as the picture carries it: 1 sRGB, 2 Adobe RGB. outputFormat 1 is JPEG, anything else TIFF. qualityLevel
// goes from 0 to 10; JPEG has no level 0. The thumbnail is not written. 2 when the file could not be written.
ZelError ZelComplibEncodeImage(const ZelComplibEncodeCallbacks& holder, const CZelImage* image,
                               const CZelImage* thumbnail, uint32_t colorSpace, uint32_t outputFormat,
                               uint32_t qualityLevel, const std::u16string& path);
