// A colour at another luminance, by way of XYZ with the primaries of sRGB: what both kinds of compression end with.
#pragma once

#include "hdr/hsv.h"

namespace zel::hdr {

inline double LuminanceY(double red, double green, double blue) {
  return 0.212656f * red + 0.715158f * green + 0.072186f * blue;
}

inline Rgb ScaleColour(double red, double green, double blue, double gain) {
  const double x = (0.412424 * red + 0.357579 * green + 0.180464 * blue) * gain;
  const double y = LuminanceY(red, green, blue) * gain;
  const double z = (0.019332 * red + 0.119193 * green + 0.950444 * blue) * gain;
  return {3.240708 * x - 1.537259 * y - 0.49857 * z, -0.969257 * x + 1.875995 * y + 0.041555 * z,
          0.055636 * x - 0.203996 * y + 1.057069 * z};
}

}  // namespace zel::hdr
