/*
 * Splits a spot map into connected regions by flood fill, and computes the brightness of the
 * pixels under a spot.
 */
#include "retouch/dust/dust_maps.h"

namespace zel::dust {

std::vector<Region> LabelMapRegions(const SpotMap& map) {
  SpotMap open = map;
  std::vector<Region> regions;
  ForEachPoint(map.rect(), [&](Point seed) {
    if (open[seed] != kSpotCell) return;
    Region& region = regions.emplace_back();
    // Clears the cell as it is queued, so that no neighbour can queue it again.
    const auto take = [&](Point p) {
      open[p] = 0;
      region.cells.push_back(p);
      region.box = Enclosing(region.box, {p.x, p.y, 1, 1});
    };
    take(seed);
    // Walks by index because take appends to the vector meanwhile.
    for (size_t next = 0; next < region.cells.size(); ++next)
      for (const Point way : kFourWays)
        if (const Point p = Step(region.cells[next], way); open.Holds(p) && open[p] == kSpotCell) take(p);
  });
  return regions;
}

Patch<uint16_t> ExtractLuminanceMap(const Site& site) {
  Patch<uint16_t> luminance(site.clipped());
  // The weights add up to 16384, so white gives 65535 and fits.
  ForEachPoint(luminance.rect(), [&](Point p) { luminance[p] = static_cast<uint16_t>(Yuv::Of(site.pixels[p]).y); });
  return luminance;
}

}  // namespace zel::dust
