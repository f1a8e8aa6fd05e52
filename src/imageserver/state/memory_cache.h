// How much of its work a photo keeps between requests: 0 nothing, 1 most of it, 2 everything. Hosts know higher levels
// too: these keep all but the restoration filter.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

ZelError SetMemoryCacheLevel(PhotoState& photo, uint32_t level);
// Releases what `level` would not keep, once; at level 1 also the decoded picture, which takes most of the memory, and
// at level 0 the free memory of the process. For a level above 2 the chosen one is taken. That one does not change.
ZelError ReleaseCache(PhotoState& photo, uint32_t level);
// After a piece of work, under the lock: releases what the chosen level does not keep.
void ApplyMemoryCacheLevel(PhotoState& photo);

}  // namespace zel
