// The settings as shot: what the camera recorded, completed by the defaults of the engine and of the library. Refresh
// comes here when a file was read; switching between HDR and ordinary developing rebuilds the presets.
// All functions want the lock of the photo to be held.
#pragma once

#include "imageserver/image_server.h"

namespace zel {

// Fills the photo's at-capture recipe and makes its default recipe. 12 without an at-capture recipe.
ZelError SetupAtCaptureRecipe(CZelImageServer& server);

// The lens settings of a photo that nobody edited.
void WriteDefaultLensSettings(PhotoLayers& server, CZelRecipe& recipe);
// An empty history for one of the six groups of part adjustments (from kZelPropertyPartAdjustmentHistory1 on).
void SetEmptyPartAdjustmentHistory(ZelPropertyID group, CZelParseData* parse, CZelRecipe& recipe);

// Preset blocks and the level record for HDR (1) or ordinary (0) developing.
void ApplyHdrModeToAtCaptureRecipe(CZelImageServer& server, uint32_t hdr);
void ApplyHdrModeToMemoryRecipe(CZelImageServer& server, uint32_t hdr);
// The memory recipe's presets back to their values as shot.
void RevertPresetsToCaptured(CZelImageServer& server, uint32_t hdr);

// The levels into which presets develop. `settings` answers exposure base and highlight range mode.
ZelLevelRecord BuildPresetLevelRecord(CZelImageServer& server, ICZelPropertyContainer& settings, uint32_t hdr);

}  // namespace zel
