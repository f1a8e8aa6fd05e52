// The first level of a RAW photo that is to be combined with others is plain light, with white at 16383. Local
// adjustments are made for codes: their curves would take all of that picture for its shadows.
#pragma once

#include <functional>

#include "image/image.h"

namespace zel {

// `change` gets a copy that is coded as sRGB; the light that it adds or takes there goes into `light`, which has planes
// of 16 bits. What lies above white stays on top, and pixels that it leaves alone keep their samples.
void ChangeAsCoded(CZelImage& light, const std::function<void(CZelImage& coded)>& change);

}  // namespace zel
