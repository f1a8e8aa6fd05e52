// Brings the host's edits into a consistent state against the file: drops what the file or camera cannot have, converts
// other forms of settings, carries the trimming rectangle over to the new geometry.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// Settings that were set back get the value that they went back to. Everything else looks at values only.
void ResolveRevertedSettings(PhotoLayers& photo);

// Takes retouching away that was made on a picture of another size.
void DropHistoriesOfOtherSizes(CZelRecipe& recipe, CZelParseData* parse);

// For a photo whose file was read. After a failure the recipe stays marked as modified, so that the next call tries
// again.
ZelError NormalizeMemoryRecipe(PhotoState& photo);

}  // namespace zel
