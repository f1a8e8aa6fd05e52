// The two halves of sharpening RAW data: detail is found in the linear luminance, and added behind the tone curve.
#pragma once

#include "proc/operations.h"

namespace zel {

// From the luminance of the first source, and the gain map for shadows and highlights if the second is one, to a signed
// plane of corrections in quarters of the developed luminance. 96 for pictures of different sizes.
ZelError FindDetailOperation(const OperationCall& call);

// From the luma and differences that the RAW stage of the newest cameras leaves, and such a plane if the second source
// is one, to red, green and blue.
ZelError AddDetailOperation(const OperationCall& call);

}  // namespace zel
