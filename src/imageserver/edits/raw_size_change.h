// Trimming and retouching are measured in pixels, and follow the RAW size that their photo develops at.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// For a photo that goes to another size with the edits that it has: all of them are scaled.
ZelError ApplyRawSizeChange(PhotoState& photo, uint32_t code);
// The same where the size only follows another change, which must not fail for it.
void TryRawSizeChange(PhotoState& photo, uint32_t code);
// The same for settings that exist at the full size only.
void ChooseFullRawSize(PhotoState& photo);

// For a photo whose host has no edits left, or has made them for this size: before the file was read, or in a recipe
// that replaced all others. Only the saved retouching is scaled.
void ShowFileAtRawSize(PhotoState& photo, uint32_t code);
// The same at the size that the settings choose.
void FollowRawSize(PhotoState& photo, const ZelLayers& settings);

// Fits the saved retouching to the size of the photo. It was made at the size that was saved with it.
void FitSavedRetouching(PhotoState& photo);
// Does so with retouching that came with settings from elsewhere, if it was made at a size that this photo can have.
void FitOwnRetouching(const PhotoState& photo, CZelRecipe& recipe);
// Brings a trimming rectangle into a picture of this size.
void ClampTrimRect(tagZelRect& rect, tagZelSize size);

}  // namespace zel
