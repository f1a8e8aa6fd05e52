// What a host has changed: whether settings differ from those as shot, and whether there is something to save.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// What a host asks. These take the lock of the photo.
ZelError IsPropertyDefaultValue(PhotoState& photo, ZelPropertyID id, uint32_t* isDefault);
ZelError IsRecipeModified(PhotoState& photo, uint32_t* flag);
// Mode 1 asks the same, any other whether the photo develops unlike it was shot.
ZelError IsRecipeModifiedEx(PhotoState& photo, uint32_t mode, uint32_t* flag);
ZelError CanUseEmbeddedJpegForPreview(PhotoState& photo, uint32_t* flag);

// Under the lock: the recipe holds changes. Those that follow from others do not count.
bool HasEdits(PhotoState& photo, CZelRecipe* recipe);

}  // namespace zel
