// The photo's retouching as a develop run plays it: in the coordinates of its output, among its process data.
#pragma once

#include "imageserver/parameters/develop_parameters.h"

// Those that the kind of request shows, and that hold edits and are switched on. `scale` is the one at which the run
// develops. Throws 3 for histories that would take too long.
void ZelConvertHistoriesForRun(CZelPropertyServer& run, const ZelDevelopRequest& request, double scale);
