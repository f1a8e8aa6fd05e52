// The photo's retouching as a develop run plays it: in the coordinates of its output, among its process data.
#pragma once

#include "imageserver/parameters/develop_parameters.h"

// Gives the run the histories that hold edits, are switched on and belong into the picture of this request. `scale` is
// the one at which the run develops. Throws 3 for histories that would take too long.
void ZelConvertHistoriesForRun(CZelPropertyServer& run, const ZelDevelopRequest& request, double scale);
