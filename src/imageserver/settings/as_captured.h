// What hosts ask about the difference between a photo and its shot. The functions take the lock of the photo.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// One setting is as the photo started with it; a correction of the lens is off.
ZelError IsPropertyDefaultValue(PhotoState& photo, ZelPropertyID id, uint32_t* isDefault);
// The photo develops unlike it was shot. Mode 1 asks IsRecipeModified instead.
ZelError IsRecipeModifiedEx(PhotoState& photo, uint32_t mode, uint32_t* flag);
// The camera's own JPEG is large enough to show the photo, and nothing was changed.
ZelError CanUseEmbeddedJpegForPreview(PhotoState& photo, uint32_t* flag);

}  // namespace zel
