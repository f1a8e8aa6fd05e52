// A filled spot is smoother than the picture around it, and shows for that. This gives it some of the grain beside it,
// and evens out what is too coarse.
#pragma once

#include "retouch/dust/dust_maps.h"

namespace zel::dust {

// What has happened to each cell of the square.
enum class Work : uint8_t { None, Filled, Exchanged };

// `contrast`: by how much the spot stood out.
void RestoreTexture(Site& site, Patch<Work>& work, int32_t contrast);

}  // namespace zel::dust
