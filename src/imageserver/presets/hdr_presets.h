// Presets develop into a range of levels. HDR developing takes that range from the camera model, so changing between
// HDR and ordinary developing renews the levels of all presets.
#pragma once

#include <span>

#include "imageserver/state/photo_state.h"

namespace zel {

// The levels into which presets develop without edits. `settings` answers exposure base and highlight range mode.
ZelLevelRecord BuildPresetLevelRecord(PhotoState& photo, ICZelPropertyContainer& settings, uint32_t hdr);
// The levels for ordinary developing: those as shot, which can be the library's. A shot in HDR mode has none as shot,
// and gets those of BuildPresetLevelRecord.
ZelPresetLevels OrdinaryLevels(PhotoState& photo, ICZelPropertyContainer& settings);

// The recipe of another shot, with its levels as this shot can have them. White lies higher where the camera has kept
// more of the highlights: in another shot the same number would burn them out, or leave white grey, so it moves by as
// much as the white without edits does. Levels from the other mode, HDR or ordinary, become those without edits.
ZelRef<CZelRecipe> WithLevelsOfThisShot(PhotoState& photo, CZelRecipe& recipe);

// Gives the presets as shot the levels of HDR mode, for a photo that was shot in it.
void UseHdrLevelsAsShot(PhotoState& photo);
// Gives all presets of a photo that changes to HDR (1) or ordinary (0) developing the levels of that mode.
void RenewPresetLevels(PhotoState& photo, uint32_t hdr);
// For a photo that is not in the mode of its shot: these presets of the memory recipe become those as shot, with the
// levels of the mode `hdr`, and the Lookset as shot is used again.
void RevertPresetsToCaptured(PhotoState& photo, uint32_t hdr, std::span<const uint32_t> presets);
// Recipes of HDR mode that were stored in the older form hold the levels of ordinary developing.
void ConvertOlderHdrRecipe(PhotoState& photo, CZelRecipe& recipe);

}  // namespace zel
