// Requests that take an array of pictures and answer one: the stages of the second photodiodes, part adjustments with
// their masks, and the second picture without colour stripes that the last group of adjustments is painted from.
#pragma once

#include "imageserver/parameters/develop_request.h"

namespace zel {

// `request.info` is required. Null for a request that makes nothing.
ZelRef<CZelImageArray> RunProcessImageArray(PhotoState& photo, const ZelDevelopRequest& request,
                                            CZelImageArray& inputs);

}  // namespace zel
