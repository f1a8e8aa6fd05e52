// The veil that haze and stray light lay over a photo, found by its dark channel (He, Sun and Tang 2009): nearly every
// small area of a clear scene has some pixel that is almost black in one colour, so what is left there is veil.
#pragma once

#include "proc/operations.h"

namespace zel {

// From linear red, green and blue, and the same after the RAW stage as the second source, to what that stage has to
// take off each of the three, doubled. The output has four planes; the last one becomes 0.
ZelError FlareOperation(const OperationCall& call);

// Some cameras remove flare with their automatic brightness, and say so in a record.
bool CameraRemovesFlare(CZelPropertyServer& run);

}  // namespace zel
