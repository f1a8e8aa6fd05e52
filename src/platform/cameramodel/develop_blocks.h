// The parameters with which a camera's RAW data are developed. The plug-in knows none of a real camera: these are
// neutral ones, which leave colours and brightness as the sensor saw them.
#pragma once

#include <cstdint>

namespace zel {

// 0 for a property that is none of them.
uint32_t DevelopBlockSize(uint32_t id);
void WriteDevelopBlock(uint32_t id, uint32_t model, uint8_t* out);

}  // namespace zel
