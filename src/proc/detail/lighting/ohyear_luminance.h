// The luminance by which shadows and highlights are judged: doubled, with the exposure of the run, and with the
// channels that the sensor cut off guessed from the others.
#pragma once

#include "proc/operations.h"

namespace zel {

// Red, green, blue and luminance of a balanced mosaic, by the plain mean of the nearest samples.
ZelRef<CZelImage> DemosaicBilinear(const CZelImage& mosaic);

// Of a balanced mosaic, or of red, green, blue and luminance: the first source of `call`, into its output.
ZelError FindOhyearLuminance(const OperationCall& call);

// The highest doubled value of a channel that the levels of the run leave, at most `most`.
int32_t DoubledWhiteLevel(CZelPropertyServer& run, int32_t most);
// The exposure that the steps have to apply themselves, in 1/512.
int32_t ExposureFactor(CZelPropertyServer& run);

}  // namespace zel
