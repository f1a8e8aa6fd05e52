// Single blocks of sequential scans out of the bit stream. Everything is inlined into the loops over MCUs.
#pragma once

#include "codec/jpeg_decoder/bit_reader.h"
#include "codec/jpeg_decoder/dct.h"
#include "codec/zigzag.h"

namespace zel::codec {

// False for an invalid code. The predictor may wrap.
ZEL_INLINE bool DecodeDc(BitReader& reader, const HuffmanTable& table, int32_t& predictor) {
  reader.Refill();
  const uint32_t code = reader.TakeCode(table), size = code >> 8;
  if (code == 0 || size > 15) [[unlikely]]
    return false;
  predictor =
      static_cast<int32_t>(static_cast<uint32_t>(predictor) + static_cast<uint32_t>(reader.TakeMagnitude(size)));
  return true;
}

// Steps over the AC coefficients behind zigzag position `k`.
ZEL_INLINE bool SkipAc(BitReader& reader, const HuffmanTable& table, int k) {
  while (k < 63) {
    reader.Refill();
    for (int i = 0; i < 2; ++i) {  // one entry drops at most 27 bits
      const uint32_t entry = table.skips[reader.bits >> (64 - HuffmanTable::kSkipBits)];
      const int advance = entry >> 8 & 127;
      if (k + advance >= 63) [[unlikely]] {  // the entry may pass the end of the block, or hold no symbol
        if (i) reader.Refill();
        const uint32_t code = reader.TakeCode(table), symbol = code >> 8;
        if (code == 0) return false;
        if (symbol == 0) return true;
        reader.Drop(symbol & 15);
        k += static_cast<int>(symbol >> 4) + 1;
        break;
      }
      reader.Drop(entry & 63);
      if (entry & HuffmanTable::kEnds) return true;
      k += advance;
    }
  }
  return true;
}

// Stores the AC coefficients up to zigzag position Keep and steps over the others. Answers the position of the last
// one that may not be 0, or -1 for an invalid code.
template <int Keep>
ZEL_INLINE int DecodeAc(BitReader& reader, const HuffmanTable& table, int16_t* block) {
  constexpr int kMost = Keep;
  int k = 0;
  for (;;) {
    reader.Refill();
    for (int i = 0; i < 5; ++i) {  // 5 times 11 bits
      const uint32_t entry = table.values[reader.bits >> (64 - HuffmanTable::kBits)];
      reader.Drop(entry & 63);
      const int before = k;
      k += static_cast<int>(entry >> 8 & 255);
      if (k < kMost) [[likely]] {
        block[kZigzag[k]] = static_cast<int16_t>(entry >> 16);
        continue;
      }
      if (k < HuffmanTable::kEndOfBlock) {
        if (k == kMost) block[kZigzag[k]] = static_cast<int16_t>(entry >> 16);
        if (kMost < 63 && !SkipAc(reader, table, k)) return -1;
        return kMost;
      }
      if (k < HuffmanTable::kSlow) return before;
      // A long code or a large value; its bits are all still there.
      reader.Refill();
      const uint32_t code = reader.TakeCode(table), symbol = code >> 8;
      if (code == 0) return -1;
      if (symbol == 0) return before;
      k = before + static_cast<int>(symbol >> 4) + 1;
      const auto value = static_cast<int16_t>(reader.TakeMagnitude(symbol & 15));
      if (k <= kMost) block[kZigzag[k]] = value;
      if (k >= kMost) {
        if (kMost < 63 && !SkipAc(reader, table, k)) return -1;
        return kMost;
      }
      break;
    }
  }
}

}  // namespace zel::codec
