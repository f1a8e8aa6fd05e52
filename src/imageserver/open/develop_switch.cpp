#include "imageserver/open/develop_switch.h"

#include <utility>

#include "imageserver/open/refresh.h"

namespace zel {

void SwitchDevelopingOff(PhotoState& photo) {
  photo.status.developSwitchedOff = true;
  photo.status.developable = false;
  if (photo.parse) photo.parse->SetIfHeld(prop::DevelopSupported, 0);
  DropAllSettings(photo);
}

// Switching off has taken all settings out of the recipes, which refuse them since. So the recipes are made anew, and
// the file is read again. The parse data go too: they stand at the RAW size and in the HDR mode of the dropped
// settings.
ZelError SwitchDevelopingOn(PhotoState& photo) {
  if (!photo.status.developSwitchedOff) return kZelError_None;
  const ZelRef<CZelRecipe> dropped = std::exchange(photo.memory, CreateMemoryRecipe(photo.facts));
  if (dropped->HasValue(prop::Orientation))  // a host can keep it: see kZelPropertyDevelopOffKeepOrientation
    Check(dropped->CopyPropertyTo(*photo.memory, prop::Orientation));
  photo.status.developSwitchedOff = photo.status.keepOrientation = false;
  photo.pending.setBackToShot = false;
  photo.status.parsed = false;  // so that Refresh reads the file
  photo.modes.hdr = -1;         // unknown
  photo.modes.shotSetting = 0;
  photo.facts.unsupportedIds.clear();
  photo.kept.rescaledEdits = {};
  photo.kept.shrinkImage = nullptr;
  photo.atCapture = photo.defaults = photo.file = nullptr;
  const bool wasRead = std::exchange(photo.parse, nullptr) != nullptr;
  // The ChangeScope around this call refreshes too, but swallows failures.
  return wasRead ? Refresh(photo) : kZelError_None;
}

}  // namespace zel
