// Changing between HDR (1) and ordinary (0) developing.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// Changes the mode with all settings that depend on it: these go back to how the photo was shot.
void ApplyHDRMode(PhotoState& photo, uint32_t mode);
// For a photo that was just read, or whose host has dropped its changes: takes the mode that is stored with the photo,
// else that of the shot. No setting changes.
void FollowStoredHDRMode(PhotoState& photo);
// Has the parse data tell what depends on the mode: the levels of the sensor, and the Lookset as shot. Photos that
// cannot have HDR mode keep theirs.
void DescribeFileForMode(PhotoState& photo, uint32_t mode);

}  // namespace zel
