// Develops one request in the stages that it takes: the source is decoded, measured for its second photodiodes and
// freed from the blur of its lens where the settings ask for that, and then the pipeline runs on it.
#pragma once

#include "imageserver/develop/photo_moment.h"
#include "imageserver/parameters/develop_request.h"

namespace zel {

// Of a request that leaves nothing open. Null for kinds of work that only prepare values.
ZelRef<CZelImage> DevelopInStages(PhotoMoment& photo, const ZelDevelopRequest& request);

}  // namespace zel
