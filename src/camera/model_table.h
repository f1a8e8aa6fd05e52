// The cameras that the engine knows: the id that a file carries, and the index, which grows with the age of the model.
// Ask once for a picture, never for a row or pixel.
#pragma once

#include <cstdint>

namespace zel {

// 0 for a camera that is not in the table.
uint32_t GetModelIndex(uint32_t modelId);
// 0 for an index that no camera has.
uint32_t GetModelIdFromIndex(uint32_t index);

// The model that stands for all others at start-up.
inline constexpr uint32_t kStartUpModelIndex = 95;

}  // namespace zel
