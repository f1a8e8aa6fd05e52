// Converts a trimming that was set before the photo was read, or came from one of another size, into one of this photo.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// Does so if an edit asked for it (PendingWork::convertGeometry). Without a rectangle the mark stays, for one that
// comes later. `stored` answers what holds without the host's changes. A failure changes nothing.
ZelError ConvertTrimming(PhotoState& photo, ICZelPropertyContainer& stored);

}  // namespace zel
