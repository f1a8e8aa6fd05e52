// Where the optical centre of a tilt-shift lens lies, and the corrections that follow the picture when its RAW size
// changes. The maker-note conversion and the image server work them out on the parse data.
#pragma once

#include "property/property_container.h"

// Optical centre and aberration amount, from shift and tilt as the camera recorded them.
void ZelCalcTiltShiftGeometry(CZelPropertyContainer& parse);
// Takes the recorded centre offsets of the lens corrections to a picture whose sides are `factor` times as long.
void ZelRescaleAreaProperty(CZelPropertyContainer& parse, double factor);
