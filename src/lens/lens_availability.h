// Whether there are correction data for a lens.
#pragma once

#include <cstdint>

namespace zel {

// The distortion correction of this lens can go beyond 0 to 100 percent.
bool IsLensCorrectionAvailable(uint32_t modelId, uint32_t lensId);

}  // namespace zel
