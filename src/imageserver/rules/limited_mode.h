// Limited mode: only some settings of a RAW photo exist (see kZelPropertySystemLimitedMode).
#pragma once

#include <utility>

#include "imageserver/state/photo_state.h"

namespace zel {

// kZelPropertySystemLimitedMode, as it counts for this photo.
uint32_t LimitedModeOfLibrary(const PhotoModes& modes);
// While one lives, that stays as it is, whatever other threads switch; in the copy of a request, for good.
class LimitedModeScope {
 public:
  explicit LimitedModeScope(PhotoModes& modes)
      : modes_(modes), before_(std::exchange(modes.limitedOfLibrary, LimitedModeOfLibrary(modes))) {}
  ~LimitedModeScope() { modes_.limitedOfLibrary = before_; }
  LimitedModeScope(const LimitedModeScope&) = delete;
  LimitedModeScope& operator=(const LimitedModeScope&) = delete;

 private:
  PhotoModes& modes_;
  const std::optional<uint32_t> before_;
};

bool IsInLimitedMode(const PhotoState& photo);
// The library or the photo asks for that mode, whatever the kind of its file.
bool IsLimitedModeSet(const PhotoModes& modes);

struct ZelLimitedModeState {
  bool useGamutTable = false;
  bool shotForGamutTable = false;
  bool hdr = false;
  uint32_t modelIndex = 0;
};
ZelLimitedModeState LimitedModeStateOf(const PhotoState& photo);
bool ZelIsPropertyAllowedInLimitedMode(ZelPropertyID id, const ZelLimitedModeState& state);
// Whether the lens in the settings has data for this correction.
bool ZelIsLensPropertyAvailable(ICZelPropertyContainer& settings, ZelPropertyID id);

// Takes what limited mode does not have out of the settings of one layer; with the camera's own colour tables in use
// (kZelPropertyUseGamutTable) also curves and colours.
void ResetEditsForDevelopMode(CZelPropertyContainer& layer, bool usesGamutTable, uint32_t modelIndex);
// The same for a recipe that is handed out: what it does not hold stays out of it.
void ResetHeldEdits(CZelRecipe& recipe, bool usesGamutTable, uint32_t modelIndex);
// A recipe for a photo in limited mode, without what that mode hides: the photo's own counts again when the mode ends.
ZelRef<CZelRecipe> WithoutHiddenEdits(CZelRecipe& recipe, uint32_t modelIndex);
void ResetGamutTableSettings(CZelPropertyContainer& layer);
void ResetPresetSettings(CZelPropertyContainer& layer);

}  // namespace zel
