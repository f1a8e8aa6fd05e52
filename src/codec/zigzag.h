// The order in which the 64 coefficients of a block are stored in a JPEG stream, and the default tables of that
// standard. Both directions of the codec use them.
#pragma once

#include <array>
#include <cstdint>

namespace zel::codec {

// kZigzag[k] is the row-major index of the k-th stored coefficient.
inline constexpr std::array<uint8_t, 64> kZigzag = {0,  1,  8,  16, 9,  2,  3,  10, 17, 24, 32, 25, 18, 11, 4,  5,
                                                    12, 19, 26, 33, 40, 48, 41, 34, 27, 20, 13, 6,  7,  14, 21, 28,
                                                    35, 42, 49, 56, 57, 50, 43, 36, 29, 22, 15, 23, 30, 37, 44, 51,
                                                    58, 59, 52, 45, 38, 31, 39, 46, 53, 60, 61, 54, 47, 55, 62, 63};

}  // namespace zel::codec
