// Changing between HDR (1) and ordinary (0) developing.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// With all settings that depend on it: what was worked out for the other mode goes back to how it was shot.
void ApplyHDRMode(PhotoState& photo, uint32_t hdr);
// After the host's changes went: the photo takes the mode of the layers that remain, and no setting changes.
void FollowStoredHDRMode(PhotoState& photo);
// What the parse data say differently in HDR mode: the levels of the sensor, and the Lookset as shot.
void DescribeFileInHDRMode(CZelParseData& parse, uint32_t mode);

}  // namespace zel
