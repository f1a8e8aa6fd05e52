// Requests that take an array of pictures and answer one: the stages of the second photodiodes, and part adjustments,
// whose last group is painted from a second picture without moire.
#pragma once

#include "imageserver/parameters/develop_request.h"

namespace zel {

// `request.info` is required. Null for a request that makes nothing.
ZelRef<CZelImageArray> RunProcessImageArray(PhotoState& photo, const ZelDevelopRequest& request,
                                            CZelImageArray& inputs);

}  // namespace zel
