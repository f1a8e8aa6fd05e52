// The amount of a lens correction as recent compact cameras count it: from a base that their lens record brings along.
#pragma once

#include <cstdint>

namespace zel {

// Percent in, percent out; other models keep the value.
void RemapLevelForModel(uint32_t modelId, double value, uint32_t base, double* out, double focalLength);

// Only for recent compact cameras: the value (0 when the setting was off) is remapped and the setting is on.
void UpdateLevelForModel(uint32_t modelId, const uint32_t lensRecord[4], uint32_t* isSet, double* value,
                         double focalLength);

}  // namespace zel
