// Carries the trimming rectangle in the memory recipe over to a geometry that was set before the photo was read.
#pragma once

#include "imageserver/state/photo_state.h"
#include "property/geometry_record.h"

namespace zel {

// The record for a picture of another size; 96 for a size without pixels.
ZelError RescaleGeometryParam(tagZelSize size, ZelGeometryParam* record);
// Brings a rectangle into a picture of this size.
void ClampTrimRect(tagZelRect& rect, tagZelSize size);

// `stored` answers what holds without the host's changes. Leaves the photo's mark set while there is nothing to carry
// over yet. A failure changes nothing.
ZelError ConvertTrimming(PhotoState& photo, ICZelPropertyContainer& stored);

}  // namespace zel
