// Presets develop into a range of levels. HDR developing takes that range from the camera model, so changing between
// HDR and ordinary developing renews the levels of all presets.
#pragma once

#include <span>

#include "imageserver/state/photo_state.h"

namespace zel {

// The levels into which presets develop. `settings` answers exposure base and highlight range mode.
ZelLevelRecord BuildPresetLevelRecord(PhotoState& photo, ICZelPropertyContainer& settings, uint32_t hdr);

// The settings as this shot can have them. Levels count from the white as shot, which lies higher where the camera has
// kept more of the highlights: in another shot the same number would burn them out, or leave white grey. Those of the
// other HDR mode are renewed.
ZelRef<CZelRecipe> WithLevelsOfThisShot(PhotoState& photo, CZelRecipe& recipe);

// Preset blocks and the level record for HDR (1) or ordinary (0) developing.
void ApplyHdrModeToAtCaptureRecipe(PhotoState& photo, uint32_t hdr);
void ApplyHdrModeToMemoryRecipe(PhotoState& photo, uint32_t hdr);
// These presets of the memory recipe back to their values as shot.
void RevertPresetsToCaptured(PhotoState& photo, uint32_t hdr, std::span<const uint32_t> presets);
// The older form of stored recipes has the levels of ordinary developing in its presets, also for HDR mode.
void RefreshPresetRecords(PhotoState& photo, CZelRecipe& recipe);

}  // namespace zel
