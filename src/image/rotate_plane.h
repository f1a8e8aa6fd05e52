// Turns planes by quarters of a circle: pixels move as a whole, so any kind of pixel will do.
#pragma once

#include <cstddef>
#include <cstdint>

#include "ZelCore.h"

// One side of the turn; size and origin in pixels.
struct ZelTurnPlane {
  uint8_t* start;
  size_t rowBytes;
  tagZelSize size;
  tagZelPoint origin;
};

// Turns clockwise by 90, 180 or 270 degrees; any other angle copies. As much is moved as both sides hold. pixelBytes is
// 1, 2, 3, 4, 6, 8 or 10; others answer 7. The planes must not overlap.
ZelError ZelRotatePlaneRightAngle(const ZelTurnPlane& source, const ZelTurnPlane& destination, int32_t angle,
                                  uint32_t pixelBytes);
