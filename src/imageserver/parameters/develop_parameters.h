// What a request is developed with: a property server, the run, that holds copies of the photo's layers, adjusted to
// the request. Nothing that steps do with it changes the photo.
#pragma once

#include "imageserver/parameters/develop_request.h"
#include "run/property_server.h"

namespace zel {

// Throws kZelError_PartMissing when the photo was not read, and the code of a preparation that fails. Takes the lock of
// the photo for the whole build.
ZelRef<CZelPropertyServer> BuildDevelopParameters(PhotoState& photo, const ZelDevelopRequest& request = {});

// Whether the host has changed tone curves or colours, also of parts of the picture alone.
bool HasCurveOrColourEdits(CZelPropertyServer& run);

}  // namespace zel
