// Limited mode: only some settings of a RAW photo exist (see kZelPropertySystemLimitedMode).
#pragma once

#include <utility>

#include "imageserver/state/photo_state.h"

namespace zel {

// kZelPropertySystemLimitedMode, as it counts for this photo.
uint32_t LimitedModeOfLibrary(const PhotoModes& modes);
// While one lives, that setting stays as it is, whatever other threads switch; in a copy of the photo that is made for
// a request meanwhile it does for good.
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
// The library or the photo asks for the mode, which then counts if the file is a RAW file.
bool IsLimitedModeSet(const PhotoModes& modes);

struct ZelLimitedModeState {
  bool useGamutTable = false;
  bool shotForGamutTable = false;
  bool hdr = false;
  uint32_t modelIndex = 0;
};
ZelLimitedModeState LimitedModeStateOf(const PhotoState& photo);
bool ZelIsPropertyAllowedInLimitedMode(ZelPropertyID id, const ZelLimitedModeState& state);
// Whether limited mode has this correction for the lens in the settings; true for all that is no correction of a lens.
bool ZelIsLensPropertyAvailable(ICZelPropertyContainer& settings, ZelPropertyID id);

// Takes what limited mode hides out of one layer of settings. While the camera's own colour tables are in use
// (kZelPropertyUseGamutTable), curves and colours are hidden too.
void ResetHiddenEdits(CZelPropertyContainer& layer, bool usesGamutTable, uint32_t modelIndex);
// The same for a recipe that is handed out: what it does not hold stays out of it.
void ResetHiddenEditsThatWereSet(CZelRecipe& recipe, bool usesGamutTable, uint32_t modelIndex);
// A copy of a recipe that a photo in limited mode is to take over, without what is hidden: there the photo keeps its
// own.
ZelRef<CZelRecipe> WithoutHiddenEdits(CZelRecipe& recipe, uint32_t modelIndex);
void ResetGamutTableSettings(CZelPropertyContainer& layer);
void ResetPresetSettings(CZelPropertyContainer& layer);

}  // namespace zel
