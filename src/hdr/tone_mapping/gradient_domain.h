// The compressed layer of a tone mapping: large steps of the luminance are made smaller and fine ones are kept, so that
// bright and dark parts both show. The new luminance is found on a reduced copy.
#pragma once

#include "hdr/hdr_image.h"
#include "hdr/tone_mapping/tone_progress.h"

namespace zel::hdr {

// The colours of `base` at the new luminance of `reduced`. Throws 96 for a picture of one luminance.
ColourPicture ApplyGradientDomainOperator(const ZelHdrImage& reduced, const ZelHdrImage& base, int32_t iterations,
                                          const ToneProgress& progress);

}  // namespace zel::hdr
