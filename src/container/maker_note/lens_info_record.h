// The lens-info record of tag 0x4015: what the camera corrected, the geometry of its sensor, and the correction points
// of lenses that send them. Cameras with interchangeable lenses and recent compact cameras write it.
#pragma once

#include "base/bytes.h"
#include "property/property_container.h"

// What every kind of lens record tells about the sensor.
struct ZelLensGeometry {
  uint32_t pixelPitch = 0;  // nm
  uint32_t referenceWidth = 0;
  uint32_t third = 0;
};

namespace zel {

// Stores everything but the geometry. A record may end anywhere: what it lacks counts as 0.
ZelLensGeometry DecodeLensInfoRecord(CZelPropertyContainer& data, ByteView record, bool isOldCompact);

}  // namespace zel
