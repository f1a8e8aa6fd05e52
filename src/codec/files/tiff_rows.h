// Conversions of single rows between the sample order of TIFF files and that of the engine (B, G, R, little-endian).
#pragma once

#include <cstdint>

#include "base/bytes.h"

namespace zel::codec {

// Exchanges the first and third of three samples; the same step there and back. `to` may be `from`.
void SwapRow8(const uint8_t* from, uint8_t* to, uint32_t pixels);
void SwapRow16(const uint8_t* from, uint8_t* to, uint32_t pixels);
// Three big-endian samples: reversing all six bytes does both.
void ReverseRow16(const uint8_t* from, uint8_t* to, uint32_t pixels);
void SwapBytes16(const uint8_t* from, uint8_t* to, uint64_t samples);

// Adds up horizontal differences in place.
void UndoDifferences(uint8_t* row, uint64_t pixels, uint32_t samples, uint32_t bits, ByteOrder order);

// One pixel of luma and colour differences as B, G, R.
void YccToBgr(int32_t y, int32_t u, int32_t v, uint8_t* to);

}  // namespace zel::codec
