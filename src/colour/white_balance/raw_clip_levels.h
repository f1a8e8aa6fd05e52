// Where the channels of a RAW image clip, and how many pixels full-quality demosaicing takes in one piece.
#pragma once

#include <cstdint>

#include "core/object.h"

// Levels on the 14-bit scale. 1, or 0 for a missing argument.
uint32_t ZelGetRawClipLevels(int64_t* red, int64_t* green, int64_t* blue, CZelObject* source,
                             const uint32_t coefficients[4]);
// A little below what a sample of the sensor can hold, black level included.
int32_t ZelGetFullRawLevel(CZelObject& source, int32_t black);
uint32_t ZelGetDividedRawPixelLimit(uint32_t modelId);
