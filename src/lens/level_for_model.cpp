/*
 * Fits a correction amount onto a scale that starts at a base; UpdateLevelForModel takes that base
 * from the last number of the lens record.
 */
#include "lens/level_for_model.h"

#include "camera/model_groups.h"

namespace zel {

void RemapLevelForModel(uint32_t modelId, double value, uint32_t base, double* out, double focalLength) {
  constexpr double kShortest = 6.1;  // below it less is corrected
  // With a base of 20, a value of 50 becomes 50 below kShortest and 60 from there on.
  if (!ZelIsRecentCompactModel(modelId)) {
    *out = value;
  } else if (focalLength < kShortest) {
    *out = base + value * (80.0 - base) / 100;
  } else {
    *out = value > 100 ? value : base + value * (100.0 - base) / 100;
  }
}

void UpdateLevelForModel(uint32_t modelId, const uint32_t lensRecord[4], uint32_t* isSet, double* value,
                         double focalLength) {
  if (!ZelIsRecentCompactModel(modelId)) return;
  if (*isSet == 0) *value = 0;
  RemapLevelForModel(modelId, *value, lensRecord[3], value, focalLength);
  *isSet = 1;
}

}  // namespace zel
