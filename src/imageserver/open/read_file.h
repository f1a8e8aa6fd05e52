// Reading a photo: what its file says about itself, its camera, the settings as shot and those stored with it.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// Everything that is done once for a file, and again for another of its frames. `frame` selects that (see
// frame_selection.h); null the first time. A photo whose kind is known but not served answers 0 and stays unread. It
// stays so after a failure too, and the next call tries again.
ZelError ReadFile(PhotoState& photo, const ZelRef<CZelRecipe>& frame);
// The stored settings alone. Where there are none, or they cannot be had now, the photo is left without.
void ReadFileRecipe(PhotoState& photo);
// Settings of another file can choose a frame that this one lacks, count other frames, or delete dust without a list.
void FitToFile(const PhotoLayers& photo, CZelRecipe& recipe);

}  // namespace zel
