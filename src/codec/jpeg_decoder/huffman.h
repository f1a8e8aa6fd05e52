// Huffman tables of JPEG streams as lookups: most symbols, with their magnitude bits, cost one look at the next 11
// bits.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>

#include "codec/status.h"

namespace zel::codec {

struct HuffmanTable {
  static constexpr int kBits = 11;      // index width of `first` and `values`
  static constexpr int kSkipBits = 12;  // index width of `skips`

  // By the next 11 bits: code length | symbol << 8; 0 for a longer code, or for none.
  uint16_t first[1 << kBits];

  // For AC symbols whose magnitude bits lie within the 11 bits too: bits to drop, advance << 8, value << 16. Advances
  // from kEndOfBlock on end the block, those from kSlow on drop nothing and ask for the long way.
  uint32_t values[1 << kBits];
  static constexpr int kEndOfBlock = 96, kSlow = 192;

  // For AC symbols that are stepped over: as many as start within 12 bits. Bits to drop, advance << 8, and kEnds when
  // the last one is an end of block. An advance of 127 means that not even one is known. Made by PrepareSkips, since
  // small pictures would spend more time on this table than on their pixels.
  mutable uint16_t skips[1 << kSkipBits];
  static constexpr uint16_t kEnds = 0x8000;

  // Code length | symbol << 8 of any code, by the next 16 bits; 0 when the table does not hold it.
  uint32_t Find(uint32_t next16) const {
    if (const uint32_t entry = first[next16 >> (16 - kBits)]) return entry;
    return FindLong(next16);
  }
  uint32_t FindLong(uint32_t next16) const;

  // `counts` has 16 entries. Null when the codes exceed the code space.
  static std::shared_ptr<const HuffmanTable> Build(const uint8_t* counts, const uint8_t* symbols, bool ac);

  // To be called before `skips` is used; by any thread, any number of times.
  void PrepareSkips() const;

 private:
  void FillValues();
  void FillSkips() const;

  mutable std::once_flag skipsMade_;
  uint32_t codeEnd_[17];    // 16-bit value of the first code longer than this length
  int32_t codeOffset_[17];  // from a code of this length to its place in symbols_
  uint8_t symbols_[256];
};

// The value of `size` magnitude bits.
constexpr int32_t ExtendMagnitude(uint32_t bits, uint32_t size) {
  return size == 0 || bits >> (size - 1) ? static_cast<int32_t>(bits) : static_cast<int32_t>(bits) - (1 << size) + 1;
}

}  // namespace zel::codec
