// What a host's choice of a Lookset, or of one of its settings, does to the preset blocks of a RAW photo.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// For a photo whose file was read. The settings in the Lookset's block become those in use. False, and nothing done,
// for a Lookset that the photo cannot have.
bool TakeLooksetSettings(PhotoState& photo, uint32_t lookset);

// A setting of the Lookset in use goes into its preset block, and into those of all others unless they are kept apart.
// Before the file was read it waits for the first refresh.
ZelError WritePresetParameter(PhotoState& photo, ZelPropertyID id, uint32_t size, const void* data);

}  // namespace zel
