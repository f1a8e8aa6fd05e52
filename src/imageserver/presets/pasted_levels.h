// The levels of a look that was pasted from another photo, as this photo can have them.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// For a RAW photo whose file was read. Does nothing unless a paste is pending.
void FitPastedLevels(PhotoState& photo);

// The middle level stays half a stop away from black and white.
struct ZelLevelRange {
  double lower, upper;
};
ZelLevelRange ZelHalfStopLevelRange(uint32_t exposureBase, double black, double white);

}  // namespace zel
