// The white-balance record of the two oldest cameras. They record no colour data; it is put together from the presets,
// gains and brightness values of smaller tables.
#pragma once

#include <cstdint>

#include "colour/white_balance/white_balance_record.h"

namespace zel {

// As the maker note has them; what is missing is 0.
struct OldestWhiteBalance {
  uint16_t presets[24][24] = {};      // words 0 to 2 of each: R, G, B; entries 13 to 22 rise from 2500 to 10600 K
  uint16_t gains[12] = {};            // six pairs R, B
  uint16_t brightnessCurve[13] = {};  // a count and six pairs value, position
  uint16_t brightnessFactors[3] = {};
  uint16_t mode = 0;
  uint16_t temperature = 0;  // kelvin, for mode 9
  int16_t shift = 0;         // 32 for one step
  uint16_t shiftSelector = 0;
};

// False when the mode asks for a temperature outside 2500 to 10600 K; the shot then has no record.
bool BuildLegacyWbRecord(const OldestWhiteBalance& from, ZelWbRecord& record);
bool BuildLegacyWbRecordCalibrated(const OldestWhiteBalance& from, ZelWbRecord& record);

// Moves a level along the colour temperature, by `steps` of `step` in 10^8 / kelvin.
uint16_t ShiftLegacyRLevel(const uint16_t presets[24][24], uint16_t level, int32_t step, int32_t steps);
uint16_t ShiftLegacyBLevel(const uint16_t presets[24][24], uint16_t level, int32_t step, int32_t steps);

}  // namespace zel
