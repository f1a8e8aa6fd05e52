// What the pixels under a speck of dust are made from: the nearest clean ones in eight directions.
#pragma once

#include <array>

#include "retouch/dust/dust_maps.h"

namespace zel::dust {

// The first clean pixel in each direction; entries 2 n and 2 n + 1 are the ends of one axis through the cell.
struct BoundaryPoint {
  Point at;
  int32_t distance;
  bool usable;  // the picture shows it, and it is not the cell itself
};
using Boundary = std::array<BoundaryPoint, 8>;

// Cells stay part of the spot while they are repaired, so all ways out are known from the start.
class Boundaries {
 public:
  Boundaries(const Site& site, const SpotMap& map);
  Boundary FindEightWayBoundary(Point cell) const;

 private:
  const Site& site_;
  const SpotMap& map_;
  Patch<std::array<uint16_t, 8>> steps_;
};

// Each makes the cell from its boundary; false leaves it as it was.
// The nearer a point, the more it counts.
bool FillWithEightWayMean(Site& site, Point cell, const Boundary& boundary);
// Between the ends of the short axis on which they are most alike, so that edges run on through the spot.
bool InterpolateBestAxis(Site& site, Point cell, const Boundary& boundary);
// A real pixel from further out on an axis along which the picture stays alike, so that its grain comes along.
bool RepairAlongAxes(Site& site, Point cell, const Boundary& boundary);

}  // namespace zel::dust
