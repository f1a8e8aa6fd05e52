// Limited mode: only some settings of a RAW photo exist (see kZelPropertySystemLimitedMode). Whether a photo is in it,
// what hosts can read and write there, and which edits do not count.
#pragma once

#include <utility>

#include "imageserver/state/photo_state.h"

namespace zel {

// kZelPropertySystemLimitedMode, as it counts for this photo.
uint32_t LimitedModeOfLibrary(const PhotoModes& modes);
// Holds that answer for one operation, whatever other threads switch. A copy of the photo that is made meanwhile, as
// for each picture, keeps the answer.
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

// The library or the photo asks for the mode. Then stored settings and hidden edits do not count, in any kind of file.
bool IsLimitedModeSet(const PhotoModes& modes);
// The mode also decides which settings hosts can read and write: for RAW files only.
bool IsInLimitedMode(const PhotoState& photo);

// What decides which settings exist.
struct ZelLimitedModeState {
  bool offersGamutTable = false;  // the photo was shot for the camera's own colour tables
  bool usesGamutTable = false;    // and is developed with them
  uint32_t modelIndex = 0;
};

// For hosts: whether they can read and write a setting.
ZelLimitedModeState LimitedModeStateOf(const PhotoState& photo);
bool ZelIsPropertyAllowedInLimitedMode(ZelPropertyID id, const ZelLimitedModeState& mode);
// Whether the mode has this correction for the lens in the settings; true for all that is no correction of a lens.
bool ZelIsLensPropertyAvailable(ICZelPropertyContainer& settings, ZelPropertyID id);

// For pictures: takes hidden edits out of the layers of a run.
void HideEditsInRun(const ZelLayers& run, const ZelLimitedModeState& mode);
// For a recipe that tells the settings of a photo in this mode.
void HideEditsInRecipe(CZelRecipe& recipe, const ZelLimitedModeState& mode);
// For a recipe that such a photo takes over: a copy that leaves the photo's own hidden edits as they are.
ZelRef<CZelRecipe> WithoutHiddenEdits(CZelRecipe& recipe, uint32_t modelIndex);

}  // namespace zel
