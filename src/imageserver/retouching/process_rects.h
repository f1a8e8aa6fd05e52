// Retouching reads beside the part of the picture that it shows in: which parts have to be processed for it.
#pragma once

#include "core/arrays.h"
#include "imageserver/state/photo_state.h"

namespace zel {

// Those of the captured picture that a host needs to redraw a part of its display.
ZelError GetProcessRectArrayForDisplayRect(PhotoState& photo, tagZelFRect displayRect, CZelFRectArray& rects);
// A rectangle of the full view, grown around the places from which the stamps in it copy. Under the lock of the photo.
tagZelRect GrownBySourcesOfStamps(PhotoState& photo, const tagZelRect& rect);

}  // namespace zel
