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

// The library or the photo asks for the mode. Stored settings do not count then, nor do hidden edits in pictures and
// recipes, whatever kind of file the photo is.
bool IsLimitedModeSet(const PhotoModes& modes);
// The mode also decides which settings hosts can read and write: for RAW files only.
bool IsInLimitedMode(const PhotoState& photo);

struct ZelLimitedModeState {
  bool useGamutTable = false;      // the camera's own colour tables: kZelPropertyUseGamutTable
  bool shotForGamutTable = false;  // kZelPropertyAsShotUseGamutTable
  bool hdr = false;
  uint32_t modelIndex = 0;
};
ZelLimitedModeState LimitedModeStateOf(const PhotoState& photo);
// Whether hosts can read and write a setting. What counts for pictures and in recipes is for ResetHiddenEdits and
// ResetLooksOrGamutTable to say.
bool ZelIsPropertyAllowedInLimitedMode(ZelPropertyID id, const ZelLimitedModeState& state);
// Whether limited mode has this correction for the lens in the settings; true for all that is no correction of a lens.
bool ZelIsLensPropertyAvailable(ICZelPropertyContainer& settings, ZelPropertyID id);

// Takes what limited mode hides out of one layer of settings. While the colour tables are in use, that includes curves
// and colours.
void ResetHiddenEdits(CZelPropertyContainer& layer, bool usesGamutTable, uint32_t modelIndex);
// The same for a recipe that is handed out: what was never set there does not become 0 or off.
void ResetHiddenEditsThatWereSet(CZelRecipe& recipe, bool usesGamutTable, uint32_t modelIndex);
// The second step for edits: the settings of the colour tables go unless the photo was shot for these, and looks go
// while the tables are in use. The layer as shot keeps both.
void ResetLooksOrGamutTable(CZelPropertyContainer& edits, bool shotForGamutTable, bool usesGamutTable);
// A copy of a recipe that a photo in limited mode is to take over, without what is hidden: there the photo keeps its
// own.
ZelRef<CZelRecipe> WithoutHiddenEdits(CZelRecipe& recipe, uint32_t modelIndex);

}  // namespace zel
