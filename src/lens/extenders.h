// Teleconverters, recognised by the lens and the focal length that it reports. Their factor is 14 for 1.4x, 20 for 2x
// and 0 when none is known to be there.
#pragma once

#include <cstdint>

namespace zel {

// Asks the store of lens data first.
uint32_t DetectExtender(uint32_t lensId, uint32_t focalLength, uint32_t shortest, uint32_t longest);
uint32_t DetectExtenderFromLensTable(uint32_t lensId, uint32_t focalLength);

}  // namespace zel
