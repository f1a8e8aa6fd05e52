/*
 * Loops over single rows that reorder samples, swap their bytes, add up differences and turn luma
 * with colour differences into B, G, R.
 */
#include "codec/files/tiff_rows.h"

#include "base/numbers.h"
#include "base/vectorised.h"

namespace zel::codec {

void SwapRow8(const uint8_t* from, uint8_t* to, uint32_t pixels) {
  for (; pixels > 0; --pixels, from += 3, to += 3) {
    // All three samples are loaded before the first store, which is what allows `to` to be `from`.
    const uint8_t a = from[0], b = from[1], c = from[2];
    to[0] = c, to[1] = b, to[2] = a;
  }
}

void SwapRow16(const uint8_t* from, uint8_t* to, uint32_t pixels) {
  for (; pixels > 0; --pixels, from += 6, to += 6) {
    const auto a = LoadAs<uint16_t>(from), b = LoadAs<uint16_t>(from + 2), c = LoadAs<uint16_t>(from + 4);
    StoreAs(to, c), StoreAs(to + 2, b), StoreAs(to + 4, a);
  }
}

void ReverseRow16(const uint8_t* from, uint8_t* to, uint32_t pixels) {
  for (; pixels > 0; --pixels, from += 6, to += 6) {
    const auto a = LoadAs<uint16_t>(from, ByteOrder::Big), b = LoadAs<uint16_t>(from + 2, ByteOrder::Big),
               c = LoadAs<uint16_t>(from + 4, ByteOrder::Big);
    StoreAs(to, c), StoreAs(to + 2, b), StoreAs(to + 4, a);
  }
}

void SwapBytes16(const uint8_t* from, uint8_t* to, uint64_t samples) {
  for (; samples > 0; --samples, from += 2, to += 2) StoreAs(to, LoadAs<uint16_t>(from, ByteOrder::Big));
}

void UndoDifferences(uint8_t* row, uint64_t pixels, uint32_t samples, uint32_t bits, ByteOrder order) {
  if (bits <= 8) {
    // The first pixel is stored whole, and sums wrap modulo 256: with three samples, 10 20 30
    // followed by 1 2 255 gives 11 22 29.
    for (uint64_t i = samples; i < pixels * samples; ++i) row[i] = static_cast<uint8_t>(row[i] + row[i - samples]);
    return;
  }
  for (uint64_t i = samples; i < pixels * samples; ++i) {
    const uint32_t left = LoadAs<uint16_t>(row + 2 * (i - samples), order);
    // The sum goes back in the file's own order, so a big-endian row still needs its bytes swapped
    // afterwards.
    StoreAs(row + 2 * i, static_cast<uint16_t>(LoadAs<uint16_t>(row + 2 * i, order) + left), order);
  }
}

// Fixed point with 12 fractional bits. Each constant joins the offset of 128 with half a unit for
// rounding: 128 * 7258 - 2048 = 926976. With v = 255 the third sample gains 178.
void YccToBgr(int32_t y, int32_t u, int32_t v, uint8_t* to) {
  to[0] = Clamp8(y + ((u * 7258 - 926976) >> 12));
  to[1] = Clamp8(y - ((v * 2925 - 552832 + u * 1410) >> 12));
  to[2] = Clamp8(y + ((v * 5743 - 733056) >> 12));
}

}  // namespace zel::codec
