// How much light a lens lets through from its centre outwards, from the lens data that some files bring along.
#pragma once

#include <vector>

#include "base/bytes.h"

namespace zel {

// One entry for each pixel of radius at this scale; empty when the record has no such data.
std::vector<double> BuildVignettingTable(ByteView compactLensEntry, double scale);

}  // namespace zel
