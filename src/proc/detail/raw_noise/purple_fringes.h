// Removes the purple seams that lenses draw along edges against very bright light: there red and blue may exceed green
// only as far as they do on one of the edge's two sides. After S.-W. Chung, B.-K. Kim, W.-J. Song, "Detecting and
// eliminating chromatic aberration in digital images" (2009).
#pragma once

#include "proc/operations.h"

namespace zel {

bool WantsFringeCorrection(CZelPropertyServer& run);

// Changes red and blue of the output, which holds linear light on 14 bits, in place. Sources are not read.
ZelError PurpleFringeOperation(const OperationCall& call);

}  // namespace zel
