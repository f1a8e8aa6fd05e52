// Brings the host's edits into a consistent state against the file: resolves settings that were set back, drops what
// the file or camera cannot have, converts older layouts, carries the trimming rectangle over to the new geometry. All
// functions want the lock of the photo to be held.
#pragma once

#include "imageserver/image_server.h"

namespace zel {

// 0 and nothing done for a memory recipe without changes; 12 without an at-capture recipe. After a failure the recipe
// stays marked as modified, so that the next call tries again.
ZelError NormalizeMemoryRecipe(CZelImageServer& server);

// Makes the photo's process data when there are none; 3 without memory.
ZelError EnsureProcessData(CZelImageServer& server);

// The lens has correction data of its own in the file.
bool HasValidLensEntry(CZelPropertyContainer* parse);

// Carries recipes over to another RAW size (1 full, 2 or 3 reduced). Either recipe may be null. `settings` answers what
// holds while `code` is applied; `initial` is true right after the file was read.
ZelError ApplyRawSizeChange(CZelImageServer& server, CZelRecipe* memory, CZelRecipe* file,
                            ICZelPropertyContainer& settings, uint32_t code, bool initial);

}  // namespace zel
