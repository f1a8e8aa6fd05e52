// The settings that are stored with a photo: inside its file, or in the temporary folder of the host.

#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// kZelError_NotSupported for a photo from memory, and for one that cannot be developed; `beforeParsing` reads although
// the latter is still unknown.
ZelError ReadStoredRecipe(PhotoState& photo, CZelRecipe& recipe, bool beforeParsing);
// Whether settings are kept in a temporary folder that somebody has cleaned away.
bool IsFolderOfRecipesGone();
// Stores them with the photo. `stream` is the photo's own, or that of somebody who makes a package of its file: then
// they always go into the file, and where the host has chosen the folder also there. A failure leaves what was stored.
ZelError WriteStoredRecipe(PhotoState& photo, CZelRecipe& recipe, CZelStream& stream);

// The length of the block that a package file ends with; 0 without one.
uint32_t PackageBlockLength(CZelStream& stream);

}  // namespace zel
