// The lens record of tag 0x4015 as older compact cameras write it: switches, the geometry of the sensor and the points
// of five correction curves.
#pragma once

#include <array>

#include "container/maker_note/lens_info_record.h"

namespace zel {

// `sensor` holds the words of the sensor information. A record may end anywhere: points that it lacks are left out.
ZelLensGeometry DecodeCompactLensRecord(CZelPropertyContainer& data, ByteView record, bool isOldCompact,
                                        const std::array<uint16_t, 17>& sensor);

}  // namespace zel
