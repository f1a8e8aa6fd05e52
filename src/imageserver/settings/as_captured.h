// What a host has changed: whether settings differ from those as shot, and whether there is something to save.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// What a host asks. These take the lock of the photo.
// One setting is as the photo started with it; a correction of the lens is off.
ZelError IsPropertyDefaultValue(PhotoState& photo, ZelPropertyID id, uint32_t* isDefault);
// There is something to save.
ZelError IsRecipeModified(PhotoState& photo, uint32_t* flag);
// Mode 1 asks the same, any other whether the photo develops unlike it was shot.
ZelError IsRecipeModifiedEx(PhotoState& photo, uint32_t mode, uint32_t* flag);
// The camera's own JPEG is large enough to show the photo, and nothing was changed.
ZelError CanUseEmbeddedJpegForPreview(PhotoState& photo, uint32_t* flag);

// As IsRecipeModified, under the lock. Values that follow from others do not count.
bool HasUnsavedEdits(PhotoState& photo);

}  // namespace zel
