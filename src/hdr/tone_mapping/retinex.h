// The detail layer of a tone mapping: how much each pixel stands out from its closest neighbours, around mid grey.
#pragma once

#include "hdr/colour_picture.h"
#include "hdr/tone_mapping/tone_progress.h"

namespace zel::hdr {

// Grey, of the size of `base`. It is measured at half that size, where the grain of the sensor counts less. Reports 16
// to 30.
OwnedPlane<uint16_t> ComputeDetailLayer(const ColourPicture& base, const ToneProgress& progress);

}  // namespace zel::hdr
