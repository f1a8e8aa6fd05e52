// The middle of the way from an HDR picture to an ordinary one: its range is pressed into that of a display. Pictures
// here have three planes, luma on 14 bits that is coded for display and two signed differences, and name their peak.
#pragma once

#include "proc/operations.h"

namespace zel {

// The PQ code of the brightest light in a picture, on 16 bits. One that does not tell it counts as shot up to 1000
// cd/m2, as cameras do.
uint32_t HdrPeakCodeOf(const CZelImage& picture);
// The same in cd/m2, within what the curves are made for.
double HdrPeakOf(const CZelImage& picture);

// One curve for all pixels, for pictures that are too small to tell bright regions from dark ones.
void ApplyFixedCurve(CZelImage& differences);

// Compresses each pixel by its surroundings, so that texture keeps its contrast. In place; the second source is a small
// copy, of which only the luma is read.
ZelError HdrCompressionOperation(const OperationCall& call);

}  // namespace zel
