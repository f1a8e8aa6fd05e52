// From the grids of a lens record, over focal length, distance and aperture, to the six points of each correction for
// one shot. Between cells the values are linear in the reciprocals of all three.
#pragma once

#include "lens/data/lens_data_block.h"
#include "lens/lens_records.h"

namespace zel {

// Writes the points and the two blot bytes, and leaves the rest of the entry. False without a usable record; the entry
// may be written in part then.
bool EvaluateLensCorrectionData(ZelLensEntry& entry, const ZelLensDataQuery& query, ByteView block);

}  // namespace zel
