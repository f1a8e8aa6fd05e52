// Requests for pictures, from the host's call on: completes what the host asks, has it developed, and gives the picture
// the size that was asked for.
#pragma once

#include "imageserver/develop/photo_moment.h"
#include "imageserver/parameters/develop_request.h"

namespace zel {

// Null for kinds of work that only prepare values.
ZelRef<CZelImage> RunProcessImage(PhotoState& photo, const ZelDevelopRequest& request);
// One of several requests that have to see the same photo. `photo` takes over the settings of `request.info`, if any.
ZelRef<CZelImage> RunProcessImage(PhotoMoment& photo, const ZelDevelopRequest& request);

}  // namespace zel
