// The reference picture of the newest cameras' automatic brightness: the shot developed plainly, whatever the host has
// set, and sent through the picture operation for it. `request` gives the progress callback and may be null.
#pragma once

#include "imageserver/parameters/develop_request.h"
#include "run/property_server.h"

namespace zel {

// The pictures of `images` and the reference picture (kind 7) in a new array; null where the photo needs no reference.
ZelRef<CZelImageArray> WithReferencePicture(PhotoState& photo, const CZelImageArray& images,
                                            const CZelProcessImageInfo* request);

// Puts it among the pictures of a run that asks for one and was not given it. Where none can be made the run goes on
// without; its steps say whether they can.
void AddReferencePicture(PhotoState& photo, CZelPropertyServer& run, const CZelProcessImageInfo* request);

}  // namespace zel
