// A photo goes to another RAW size. Its trimming and retouching are measured in pixels, and have to fit.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// ---- the host's edits were made at the size before: they are scaled ----
ZelError ApplyRawSizeChange(PhotoState& photo, uint32_t code);
void TryRawSizeChange(PhotoState& photo, uint32_t code);  // with another change, which must not fail for it
void ChooseFullRawSize(PhotoState& photo);                // for a setting that exists at that size only

// ---- the host has no edits, or has made them for the new size: only the saved retouching is scaled ----
void ShowFileAtRawSize(PhotoState& photo, uint32_t code);

// ---- edits that were made at another size come to a photo ----
// The saved retouching, once it was read from the file.
void FitSavedRetouching(PhotoState& photo);
// Retouching in a recipe that the host has pasted, where it was made at a size that this photo can have.
void FitPastedRetouching(const PhotoState& photo, CZelRecipe& recipe);
// Brings a trimming rectangle into a picture of this size.
void ClampTrimRect(tagZelRect& rect, tagZelSize size);

}  // namespace zel
