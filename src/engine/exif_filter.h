// The part of a host's Exif block that goes into files for everybody: what photographers and viewers use, without maker
// notes and whatever else a block may hold.
#pragma once

#include "base/bytes.h"

namespace zel {

// A block of its own with the chosen entries; empty when the given one is not little-endian or damaged.
std::vector<uint8_t> FilterExif(ByteView exif);

}  // namespace zel
