// The rules that turn the settings of a photo, as a host sees them, into those that steps read: the preset in use hands
// its values over, exposure becomes levels, and what the file, the camera or the kind of work excludes is switched off.
#pragma once

#include "imageserver/parameters/develop_request.h"
#include "run/property_server.h"

namespace zel {

// Changes the run's own copies of the layers. Of the photo only the process data hear of it: which colour space and
// tone their tables are for.
void ApplyRunRules(PhotoState& photo, const ZelDevelopRequest& request, CZelPropertyServer& run);

}  // namespace zel
