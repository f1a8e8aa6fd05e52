// Where a picture on its way through the steps lies in the whole photo. Steps whose work depends on the place come
// here, so that a part of a photo gets what the whole gets there.
#pragma once

#include "image/image.h"
#include "run/property_server.h"

namespace zel {

// The size at which a run develops, against the full one.
double WorkingScale(const RunValues& values);

// The full view as it lies on the sensor, at its RAW size. Throws the code of a failure.
tagZelSize PhotoSize(CZelPropertyServer& run);

struct PictureWindow {
  struct Axis {
    double start, whole;  // of the picture's first pixel in the photo, and of the photo; in pixels of the picture

    // Where the middle of a pixel lies in the photo: 0 to 1, unless it lies in a margin beside it.
    double PlaceOf(int32_t pixel) const { return (start + pixel + 0.5) / whole; }
  };
  Axis x, y;

  // Throws 96 where the run leaves the photo without a size.
  static PictureWindow Of(CZelPropertyServer& run, const CZelImage& picture);
};

}  // namespace zel
