// Everything of a photo that is measured in pixels follows the RAW size that it develops at (1 full, 2 or 3 reduced).
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// Carries the parse data and the recipes over to that size. Either recipe may be null. `settings` answers what holds
// while `code` is applied; `initial` is true right after the file was read.
ZelError ApplyRawSizeChange(PhotoState& photo, CZelRecipe* memory, CZelRecipe* file, ICZelPropertyContainer& settings,
                            uint32_t code, bool initial);
// The same where the size only follows another change, which must not fail for it.
void TryRawSizeChange(PhotoState& photo, CZelRecipe* memory, CZelRecipe* file, ICZelPropertyContainer& settings,
                      uint32_t code, bool initial = false);

// For settings that exist at the full size only.
void ChooseFullRawSize(PhotoState& photo);

}  // namespace zel
