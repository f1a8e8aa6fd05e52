// A host's Exif block as it goes into the file of a developed picture. The part for everybody has what photographers
// and viewers use, without maker notes and whatever else a block may hold.
#pragma once

#include "base/bytes.h"

namespace zel {

// A block of its own with the chosen entries; empty when the given one is not little-endian or damaged.
std::vector<uint8_t> FilterExif(ByteView exif);

// The whole block, telling that the picture stands upright: a developed one is turned already.
std::vector<uint8_t> UprightExif(ByteView exif);

}  // namespace zel
