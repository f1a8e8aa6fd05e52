// Small conversions of values that cameras record in their own scales.
#pragma once

#include <cstdint>

#include "base/bytes.h"

namespace zel {

// The f-number of an aperture code as a fraction; 0/1 for codes from 1000 on.
void LookupFNumber(uint32_t* num, uint32_t* den, int32_t code);

// A focus position as the packets for the host tell it.
uint32_t FocusDistance(int32_t recorded);

// How far the white level of a shot is raised, in 1/10000 EV. `levels` and `limit` come from the white-balance record.
int32_t GainToExposureStops(uint32_t highlightRange, int16_t contrast, uint32_t autoBrightness, uint16_t mode,
                            const int16_t levels[4], uint16_t limit);

// Where the colour data of cameras without a layout of their own keep white-balance rows, in words; kNoValue:
// nowhere. `firstWord` is that of the colour data.
void ColourDataWordPositions(uint32_t modelId, int16_t firstWord, uint32_t* groupStart, uint32_t* second);

}  // namespace zel
