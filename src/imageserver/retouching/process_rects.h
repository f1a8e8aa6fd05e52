// Which parts of a photo a host or a develop needs for showing one part of it: stamps copy from elsewhere, and dust
// repairs look at what lies around a spot.
#pragma once

#include "core/arrays.h"
#include "imageserver/state/photo_state.h"

namespace zel {

// Adds the parts of the captured picture that a host needs for redrawing a part of its display. Adds none where nothing
// is retouched: the part itself is enough.
ZelError GetProcessRectArrayForDisplayRect(PhotoState& photo, tagZelFRect displayRect, CZelFRectArray& rects);
// A rectangle of the full view that is to be restored, grown around the places from which the stamps in it copy. Under
// the lock of the photo.
tagZelRect GrownBySourcesOfStamps(PhotoState& photo, const tagZelRect& rect);

}  // namespace zel
