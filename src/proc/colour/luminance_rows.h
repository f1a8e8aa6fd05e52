// The fourth plane of the RAW steps, row by row.
#pragma once

#include <cstdint>

namespace zel {

// Rounded down.
void FillLuminance(const uint16_t* red, const uint16_t* green, const uint16_t* blue, uint16_t* luminance,
                   int32_t width);

}  // namespace zel
