// The luminance by which shadows and highlights are judged: doubled, with the exposure of the run, and with the
// channels that the sensor cut off guessed from the others.
#pragma once

#include "proc/lens/vignetting.h"
#include "proc/operations.h"

namespace zel {

// Of a balanced mosaic, or of red, green, blue and luminance: the first source of `call`, into its output. The
// colours take the gains of `vignetting` first, and what they still lack of the white balance.
ZelError FindOhyearLuminance(const OperationCall& call, const VignettingGains& vignetting = {},
                             const std::array<double, 3>& missingGains = {1, 1, 1});

// The highest doubled value of a channel that the levels of the run leave, at most `most`.
int32_t DoubledWhiteLevel(CZelPropertyServer& run, int32_t most);
// The exposure that the steps have to apply themselves, in 1/512.
int32_t ExposureFactor(CZelPropertyServer& run);

}  // namespace zel
