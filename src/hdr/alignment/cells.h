// The grid of places at which frames are compared, and the choice of those that show something to go by.
#pragma once

#include "hdr/alignment/align_model.h"
#include "hdr/planes.h"

namespace zel::hdr {

struct ZelAlignCell {
  Regions regions;  // none: the cell is not used
  Rect area;
  Rect exposureArea;  // must not be burnt out
  Rect pattern;       // its centre is looked for in the other frames, within this square
};

// 13 cells along the longer side and 9 along the shorter, row by row.
std::vector<ZelAlignCell> BuildHdrAlignGrid(Size size);

// Takes cells without edges out of their regions, and regions with fewer than three cells out of all. `sixteenth` is
// the reference at that size. False when too few are left for the whole picture.
bool SelectTexturedCells(Plane<const uint8_t> sixteenth, std::span<ZelAlignCell> cells);

// Takes the cells out that are burnt out in a frame, or lie outside it.
void FilterCellsByExposure(Plane<const uint8_t> frame, std::span<ZelAlignCell> cells);

}  // namespace zel::hdr
