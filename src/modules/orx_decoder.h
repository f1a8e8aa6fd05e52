// The coded pictures of OR3 files and RAW movies. A module beside the library decodes them.
#pragma once

#include <string_view>

#include "base/bytes.h"
#include "container/or3_parse_record.h"

// Start-up loads the module orxdec.so from this folder (ending in "/"); shutdown lets it go. 2 when there is none or
// it does not start; everything else works without it, and each picture that needs it tries again. A second load
// answers 0 at once.
ZelError ZelLoadOrxDecoder(std::u16string_view folder);
void ZelUnloadOrxDecoder();

// Writes the samples of a picture, 16 bits each and row by row without gaps, to `output`. 44 for data that do not
// decode, also where there is no decoder; 96 when the output is too small for the picture that the header tells.
ZelError ZelDecodeOrxData(const ZelOR3PictureHeader& header, zel::ByteView data, void* output, uint64_t outputBytes);
