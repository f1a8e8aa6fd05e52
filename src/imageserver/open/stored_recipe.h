// The settings that are stored with a photo: inside its file, or in the temporary folder of the host.

#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// kZelError_NotSupported for a photo from memory, and for one that cannot be developed; `beforeParsing` reads although
// the latter is still unknown.
ZelError ReadStoredRecipe(PhotoState& photo, CZelRecipe& recipe, bool beforeParsing);
// Whether settings are kept in a temporary folder that somebody has cleaned away.
bool IsFolderOfRecipesGone();
// Stores them with the file of `stream`: the photo's own, or a package made for others, which they always go into. A
// failure leaves what was stored.
ZelError WriteStoredRecipe(PhotoState& photo, CZelRecipe& recipe, CZelStream& stream);

// The length of the block that a package file ends with; 0 without one.
uint32_t PackageBlockLength(CZelStream& stream);

}  // namespace zel
