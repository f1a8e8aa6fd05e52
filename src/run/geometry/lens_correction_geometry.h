// Where the optical centre of a develop lies, and how much of the lens's vignetting is to be corrected. The steps that
// work by the distance from the centre come here.
#pragma once

#include <optional>
#include <vector>

#include "lens/optical_centre.h"
#include "run/geometry/output_geometry.h"
#include "run/property_server.h"

struct ZelLensCorrectionGeometry {
  double pitch = 0;  // millimetres per pixel of the sensor
  double scale = 1.0;
  double amount = 0;                    // percent; 0: nothing to correct, and what follows is not set
  tagZelFPoint centre{};                // offset of the optical centre
  tagZelFPoint origin{};                // of the picture, against its tile
  zel::ZelRef<CZelData> lensTable;      // gains by radius
  std::vector<double> vignettingTable;  // the same for cameras whose files bring it along; one that is there stays
};

// `wholeArea`: the picture is the whole area of the sensor. `scale` takes the place of that of the run. 2 when there is
// no table to correct with.
ZelError ZelCalcLensCorrectionGeometry(CZelPropertyServer& run, tagZelFPoint tileOrigin, bool wholeArea,
                                       std::optional<double> scale, ZelLensCorrectionGeometry* geometry);

namespace zel {

// Pixels of the picture under development for each of the full view; a thumbnail has fewer than its ratio says.
double ScaleAgainstFullView(CZelPropertyServer& run);

// Where the camera or a shift of the lens has moved the centre of the vignetting or of the distortion: in pixels of the
// full view, to the right and downwards.
tagZelFPoint MovedOpticalCentre(CZelPropertyServer& run, const LensGeometry& lens, ZelLensCentre correction);

}  // namespace zel
