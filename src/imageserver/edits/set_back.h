// Taking edits of the host back.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// Drops all edits.
void ResetMemoryRecipe(PhotoState& photo);
// Marks a setting as set back to its value as shot, with all that belongs to it.
ZelError RevertSetting(PhotoState& photo, ZelPropertyID id);
// A quarter turn that waits to be applied counts no more once the orientation itself is set.
void ResetPendingRotation(CZelPropertyContainer& recipe);

}  // namespace zel
