// What a file says of its picture at each RAW size that the photo can develop at.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// The captured picture at a RAW size that the photo may get.
tagZelSize SizeAtRawSize(const PhotoState& photo, uint32_t code);
// Whether the photo has this size at one of its RAW sizes.
bool IsSizeOfPhoto(const PhotoState& photo, const tagZelSize& size);

// Has the parse data tell of the picture at this size. No setting changes: see raw_size_change.h.
ZelError DescribeFileAtRawSize(PhotoState& photo, uint32_t code);

}  // namespace zel
