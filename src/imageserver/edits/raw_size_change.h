// Everything of a photo that is measured in pixels follows the RAW size that it develops at.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// The photo changes its size, with the settings as shot and all edits.
ZelError ApplyRawSizeChange(PhotoState& photo, uint32_t code);
// As ApplyRawSizeChange, where the size only follows another change, which must not fail for it.
void TryRawSizeChange(PhotoState& photo, uint32_t code);

// The settings as shot and the saved retouching change their size. The host's edits stay: they are meant for it
// already.
void ShowFileAtRawSize(PhotoState& photo, uint32_t code);
// The same at the size that the settings choose.
void FollowRawSize(PhotoState& photo, const ZelLayers& settings);
// Fits the saved retouching to the size of the photo. It was made at the size that was saved with it.
void FitSavedRetouching(PhotoState& photo);
// Does so with retouching that came with settings from elsewhere, if it was made at a size that this photo can have.
void FitOwnRetouching(const PhotoState& photo, CZelRecipe& recipe);
// Brings a trimming rectangle into a picture of this size.
void ClampTrimRect(tagZelRect& rect, tagZelSize size);
// Whether the photo has this size at one of its RAW sizes.
bool IsSizeOfPhoto(const PhotoState& photo, const tagZelSize& size);

// The captured picture at a RAW size that the photo may get.
tagZelSize SizeAtRawSize(const PhotoState& photo, uint32_t code);

// For settings that exist at the full size only.
void ChooseFullRawSize(PhotoState& photo);

}  // namespace zel
