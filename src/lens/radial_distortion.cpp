/*
 * Scales a point along its own radius: its length becomes millimetres, then table steps, and the
 * factor found there multiplies both coordinates.
 */
#include "lens/radial_distortion.h"

#include <cmath>

tagZelFPoint zel::MapPointThroughDistortion(const tagZelFPoint& point, double amount, double millimetresPerPixel,
                                            const int32_t* table) {
  if (!table) return point;
  const double scale = ForwardScale(table, LensSteps(std::hypot(point.x, point.y) * millimetresPerPixel), amount / 100);
  return {scale * point.x, scale * point.y};
}
