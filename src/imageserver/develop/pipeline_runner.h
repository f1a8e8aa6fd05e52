// Runs one request for a picture: builds what it is developed with, has a develop server develop it, and keeps what the
// run learnt.
#pragma once

#include "imageserver/develop/photo_moment.h"
#include "imageserver/parameters/develop_request.h"

namespace zel {

// `request.info` is required. Null for kinds of work that only prepare values.
ZelRef<CZelImage> RunDevelopPipeline(PhotoMoment& photo, const ZelDevelopRequest& request);

}  // namespace zel
