// Finds the centre of each cell of the reference in another frame: first at a quarter of the size, then to the pixel.
#pragma once

#include "hdr/alignment/byte_planes.h"
#include "hdr/alignment/cells.h"

namespace zel::hdr {

// One match for each cell. The frames may differ in size.
std::vector<ZelAlignMatch> MatchCells(const PlaneLevels& reference, const PlaneLevels& frame,
                                      std::span<const ZelAlignCell> cells);

}  // namespace zel::hdr
