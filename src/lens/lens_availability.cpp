/*
 * Decides by ids whether distortion correction may leave the usual range: system cameras are
 * judged by their lens, all others by their model alone.
 */
#include "lens/lens_availability.h"

#include <algorithm>

#include "camera/model_groups.h"
#include "lens/lens_description.h"

namespace zel {

bool HasWideDistortionRange(uint32_t modelId, uint32_t lensId) {
  if (ZelIsSystemCameraModel(modelId)) return !IsLens13Or490(lensId);
  // Models that are not listed here get the wide range.
  constexpr uint32_t kWithout[] = {0x3540000, 0x3080000, 0x1370000, 0x2700000, 0x2720000, 0x2920000,
                                   0x2950000, 0x3110000, 0x3320000, 0x3330000, 0x3340000, 0x3360000,
                                   0x3930000, 0x3550000, 0x3640000, 0x3750000, 0x3780000, 0x3850000,
                                   0x3950000, 0x3970000, 0x4100000, 0x4180000};
  return std::ranges::find(kWithout, modelId) == std::end(kWithout);
}

}  // namespace zel
