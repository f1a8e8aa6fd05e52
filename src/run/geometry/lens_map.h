// Where the lens has drawn each point of the corrected picture: the one description of that for a develop, whichever
// data the file brings. The distortion step samples by it, and the area that is developed for it follows from it.
#pragma once

#include "lens/radial_table.h"
#include "run/property_server.h"

namespace zel {

// Points count from the middle of their picture, in pixels of the full view. A point p of the corrected picture lies
// in the captured one at m q + centre, where q = p / zoom - centre and m = scales at the length of q.
struct LensMap {
  RadialTable scales;  // empty: the lens moves nothing
  double zoom = 1;
  tagZelFPoint centre{};
  bool fromCameraCurves = false;  // of a compact camera, which count by pixels and not by millimetres

  // Throws 7 when the correction is on and the file does not tell the size of its pixels.
  static LensMap Of(CZelPropertyServer& run);
};

// The full view after the correction of its lens. Points count from the middle of their picture.
struct LensFrame {
  explicit LensFrame(CZelPropertyServer& run);

  tagZelFPoint ToCaptured(const tagZelFPoint& p) const;
  tagZelFPoint FromCaptured(const tagZelFPoint& p) const;
  // Whether the lens brings something of the captured picture to this point.
  bool Shows(const tagZelFPoint& p) const;

  const LensMap map;
  const tagZelSize size, captured;

 private:
  double ScaleAt(double radius) const;
};

}  // namespace zel
