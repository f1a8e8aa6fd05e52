// A host may switch the developing of a photo off. It then has no settings, and shows its embedded thumbnail.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

void SwitchDevelopingOff(PhotoState& photo);
// Answers how reading the file again went.
ZelError SwitchDevelopingOn(PhotoState& photo);

}  // namespace zel
