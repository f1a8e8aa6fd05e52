// Samples a picture at the places that a turn and a lens give the pixels of a new one: the kernels of the distortion
// step.
#pragma once

#include "ZelCore.h"
#include "base/plane.h"
#include "lens/radial_table.h"

namespace zel {

// Where the pixels of a new picture lie in the old one.
struct PictureMapping {
  // Column x of row y is the point q = start + x * column + y * row, seen from the optical centre.
  tagZelFPoint start, column, row;
  tagZelFRect frame;    // new pixels whose q lies outside are black
  RadialLookup scales;  // none: 1
  // q lies in the old picture at centre + pixels * q * (the scale at the length of q).
  tagZelFPoint centre, pixels;
  tagZelFRect seen;  // new pixels that land outside are black; others beside the old picture repeat its edge

  tagZelFPoint PointOf(double x, double y) const {
    return {start.x + y * row.x + x * column.x, start.y + y * row.y + x * column.y};
  }
  static float LengthOf(const tagZelFPoint& q) { return std::sqrt(static_cast<float>(q.x * q.x + q.y * q.y)); }
  tagZelFPoint PlaceOf(const tagZelFPoint& q, double scale) const {
    return {centre.x + pixels.x * q.x * scale, centre.y + pixels.y * q.y * scale};
  }
};

enum class Interpolation {
  Bilinear,
  SixTaps,  // exact for smooth pictures, without the softness of a linear mix; linear in the outermost pixels
  // The same results without wide vectors.
  BilinearPlain,
  SixTapsPlain
};

template <class T>
struct MappedPlanes {
  Plane<const T> from[4];
  Plane<T> to[4];
  int32_t count = 0;
};

// Writes the rows from `top` up to `bottom` of all new planes.
template <class T>
void SampleMappedRows(const MappedPlanes<T>& planes, const PictureMapping& mapping, Interpolation interpolation,
                      int32_t top, int32_t bottom);

}  // namespace zel
