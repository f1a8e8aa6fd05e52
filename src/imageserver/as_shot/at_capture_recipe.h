// The settings as shot: what the camera recorded, completed by the defaults of the engine and of the library. They are
// made when a file was read, and anew when a way of developing changes what they depend on.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// Fills the photo's at-capture recipe and makes its default recipe. Throws 12 without an at-capture recipe.
void SetupAtCaptureRecipe(PhotoState& photo);
// Works out the settings as shot anew where kZelPropertyShotSetting has changed: `value` is what the recipes hold now.
void FollowShotSetting(PhotoState& photo, uint32_t value);

// The lens settings of a photo that nobody edited.
void WriteDefaultLensSettings(const PhotoLayers& photo, CZelRecipe& recipe);

}  // namespace zel
