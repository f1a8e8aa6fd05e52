/*
 * Builds the square weight grids of round brushes from one eighth of their cells, and gives the
 * soft edge its logistic curve.
 */
#include "retouch/weight_grid.h"

#include <cmath>

namespace zel {

// An eighth of the square holds every distance that there is.
WeightGrid WeightGrid::Round(int64_t radius, const std::function<uint16_t(double)>& weightAt) {
  WeightGrid grid;
  grid.size_ = {2 * radius + 1, 2 * radius + 1};
  grid.storedRows_ = radius + 1;
  grid.cells_.resize(grid.CellCount());
  for (int64_t far = 0; far <= radius; ++far) {
    uint16_t* outer = grid.Row(radius - far) + radius;
    for (int64_t near = 0; near <= far; ++near) {
      uint16_t* inner = grid.Row(radius - near) + radius;
      // Mirrored cells share one distance, and Row folds the lower half onto the stored rows. With
      // radius 2, 6 calls fill all 15 stored cells.
      outer[near] = outer[-near] = inner[far] = inner[-far] =
          weightAt(std::sqrt(static_cast<double>(far * far + near * near)));
    }
  }
  return grid;
}

// Gives about 16274 at 0, 8192 at 0.5 and 110 at 1.
uint16_t SoftEdgeWeight(double across) { return ToInt<uint16_t>(kFullWeight / (1 + std::exp(-10 * (0.5 - across)))); }

}  // namespace zel
