// How far the distortion of a lens can be corrected.
#pragma once

#include <cstdint>

namespace zel {

// The distortion correction of this lens can go beyond 0 to 100 percent.
bool HasWideDistortionRange(uint32_t modelId, uint32_t lensId);

}  // namespace zel
