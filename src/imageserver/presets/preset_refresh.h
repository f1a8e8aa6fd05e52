// Changes of presets that had to wait until the photo was read: settings that were set back, presets pasted from
// another photo, and settings written before. Part of bringing the memory recipe into order.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// `stored` answers what holds without the host's changes, `view` what holds with them.
void RefreshPresets(PhotoState& photo, ICZelPropertyContainer& stored, ICZelPropertyContainer& view);

}  // namespace zel
