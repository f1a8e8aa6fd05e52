// Finds the plane whose Laplacian is given, from coarse grids to fine ones. It is not meant to converge: how far it
// gets shapes the look of the compressed layer, and hosts choose that.
#pragma once

#include "hdr/planes.h"
#include "hdr/tone_mapping/tone_progress.h"

namespace zel::hdr {

// Each smoothing takes at most `iterations` + 1 steps; `iterations` is at least 1.
OwnedPlane<float> SolvePoissonMultigrid(Plane<const float> laplacian, int32_t iterations, const ToneProgress& progress);

}  // namespace zel::hdr
