// The settings that are stored with a photo: inside its file, or in the temporary folder of the host.
// All functions want the lock of the photo to be held.
#pragma once

#include "imageserver/image_server.h"

namespace zel {

// Only files keep settings (else 7). `beforeParsing`: although it is not known yet whether the photo can be developed.
ZelError ReadStoredRecipe(CZelImageServer& server, CZelRecipe& recipe, bool beforeParsing);
// Stores them with the file of `stream`, which may be a copy of the photo's own. A failure leaves what was stored.
ZelError WriteStoredRecipe(CZelImageServer& server, CZelRecipe& recipe, CZelStream& stream);

// The length of the block that a package file ends with; 0 without one.
uint32_t PackageBlockLength(CZelStream& stream);

// Recipes stored in the older HDR form have levels that belong to no preset: works them out anew.
void RefreshPresetRecords(CZelImageServer& server, CZelRecipe& recipe);

}  // namespace zel
