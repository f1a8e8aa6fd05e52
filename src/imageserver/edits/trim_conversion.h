// Converts a trimming that was set before the photo was read, or came from one of another size, into one of this photo.
#pragma once

#include "imageserver/state/photo_state.h"
#include "property/geometry_record.h"

namespace zel {

// Brings a rectangle into a picture of this size.
void ClampTrimRect(tagZelRect& rect, tagZelSize size);

// `stored` answers what holds without the host's changes. The mark in `pending` goes once there was a rectangle to
// convert. A failure changes nothing.
ZelError ConvertTrimming(PhotoLayers& photo, PendingWork& pending, ICZelPropertyContainer& stored);

}  // namespace zel
