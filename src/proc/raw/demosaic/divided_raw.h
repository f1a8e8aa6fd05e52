// Runs an operation on a whole picture, large ones in parts from top to bottom.
#pragma once

#include <vector>

#include "proc/operations.h"

namespace zel {

struct RawPart {
  int32_t top, height;
  double begin, end;  // its share of the progress, in percent
};
// More than one for pictures of at least twice `limit` pixels: at most eight, all but the last of a multiple of 16
// rows.
std::vector<RawPart> DivideRaw(uint32_t width, uint32_t height, uint32_t limit);

// Every part reads the rows that it needs from the whole source, so that nothing shows where they meet. `region` is
// what the run develops; while a part is made, kZelPropertyRunRegionRect tells its share.
ZelError RunDividedRawOperation(Operation operation, const OperationCall& call, const tagZelRect& region);

}  // namespace zel
