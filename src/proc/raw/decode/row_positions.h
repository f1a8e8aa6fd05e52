// Finds where the rows of a lossless frame start, so that all workers can decode at once. Codes fall into step by
// themselves soon after a start at any place: each part of the data is read from a guessed place, and the part before
// it tells from which sample on that reading was right.
#pragma once

#include <vector>

#include "proc/raw/decode/lossless_frame.h"

namespace zel {

// The bit at which each row starts; empty when the parts do not fit together. A hint: whoever decodes a row must end
// where the next one starts.
std::vector<uint64_t> FindRowPositions(const LosslessFrame& frame, uint32_t partBytes);

}  // namespace zel
