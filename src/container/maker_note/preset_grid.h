// Colour grids of user Looksets: packed luma and chroma for every point of a cube, turned into planes of R, G and B.
#pragma once

#include <cstdint>
#include <vector>

#include "base/bytes.h"

namespace zel {

struct GridConversion {
  bool second;      // which of the two sets of coefficients
  bool halved;      // luma and chroma count half
  int32_t maximum;  // of R, G and B
};
inline constexpr GridConversion kP1023{false, false, 1023}, kQ1023{true, false, 1023}, kP320{false, true, 320},
    kQ320{true, true, 320}, kP288{false, true, 288};

// `MakerNoteLooksetGrid`: a header of five numbers {1, kind, 3, points, bytes of the planes}, then three planes in
// which the first coordinate runs fastest. `packed` holds a 32-bit number for every point of an axis of 9, 10 or 17.
using MakerNoteLooksetGrid = std::vector<uint32_t>;
MakerNoteLooksetGrid UnpackPresetGrid(ByteView packed, uint32_t kind, uint32_t points, GridConversion conversion);

}  // namespace zel
