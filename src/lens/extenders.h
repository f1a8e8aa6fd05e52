// Teleconverters, recognised by the lens and the focal length that it reports.
#pragma once

#include <cstdint>

// The factor is 14 for 1.4x and 20 for 2x. False when none is known to be there.
bool DetectExtender(uint32_t lensId, uint32_t focalLength, uint32_t shortest, uint32_t longest, uint32_t* factor);
