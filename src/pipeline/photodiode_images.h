// Decodes the second picture of a shot with dual photodiodes and has operation 41 measure it against the main one.
#pragma once

#include "image/image_array.h"
#include "run/property_server.h"

namespace zel {

// `inputs` holds the decoded main picture, and may hold maps from an earlier time. Answers both halves of the light and
// both maps (proc/photodiode_operation.h). Throws 13 without a main or a second picture, and the code of the decoder.
ZelRef<CZelImageArray> MeasureSecondPicture(const ZelRef<CZelPropertyServer>& run, const CZelImageArray& inputs);

}  // namespace zel
