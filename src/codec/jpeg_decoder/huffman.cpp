/*
 * Turns the code counts and symbols of a JPEG Huffman table into lookups by the coming bits of the
 * stream. Build assigns the codes and fills `first`, from which FillValues and FillSkips derive
 * their tables; codes longer than kBits go through FindLong. The contents of `skips` are
 * indeterminate until PrepareSkips has run.
 */
#include "codec/jpeg_decoder/huffman.h"

#include <algorithm>
#include <cstring>

namespace zel::codec {

uint32_t HuffmanTable::FindLong(uint32_t next16) const {
  for (uint32_t length = kBits + 1; length <= 16; ++length) {
    // Limits are left-aligned to 16 bits and do not fall with length, so the first one above
    // `next16` gives the code's length.
    if (next16 < codeEnd_[length]) {
      const int32_t place = static_cast<int32_t>(next16 >> (16 - length)) + codeOffset_[length];
      return length | static_cast<uint32_t>(symbols_[place & 255]) << 8;
    }
  }
  return 0;
}

std::shared_ptr<const HuffmanTable> HuffmanTable::Build(const uint8_t* counts, const uint8_t* symbols, bool ac) {
  auto table = std::make_shared_for_overwrite<HuffmanTable>();
  std::memset(table->first, 0, sizeof table->first);
  std::memset(table->symbols_, 0, sizeof table->symbols_);
  uint32_t code = 0;  // as a 16-bit value
  int32_t place = 0;
  table->codeEnd_[0] = 0;
  table->codeOffset_[0] = 0;
  for (uint32_t length = 1; length <= 16; ++length) {
    const uint32_t width = 1u << (16 - length);
    if (code + counts[length - 1] * width > 0x10000) return nullptr;
    // With counts 0, 2, 3, length 3 starts at code 0x8000 and place 2, so the offset is 2 - 4 =
    // -2, and code 100 finds symbol 2.
    table->codeOffset_[length] = place - static_cast<int32_t>(code >> (16 - length));
    for (int i = 0; i < counts[length - 1]; ++i, code += width) {
      const uint8_t symbol = symbols[place];
      table->symbols_[place++] = symbol;
      if (length <= kBits) {
        // A code of 9 bits fills 4 entries, one for each value of the two bits behind it.
        std::fill_n(table->first + (code >> (16 - kBits)), 1u << (kBits - length),
                    static_cast<uint16_t>(length | symbol << 8));
      }
    }
    table->codeEnd_[length] = code;
  }
  if (ac) table->FillValues();
  return table;
}

void HuffmanTable::FillValues() {
  for (uint32_t index = 0; index < 1u << kBits; ++index) {
    const uint32_t length = first[index] & 255, symbol = first[index] >> 8;
    const uint32_t size = symbol & 15, total = length + size;
    if (length == 0 || total > kBits) {
      values[index] = kSlow << 8;
      continue;
    }
    const uint32_t magnitude = index >> (kBits - total) & ((1u << size) - 1);
    const uint32_t advance = symbol == 0 ? kEndOfBlock : (symbol >> 4) + 1;
    values[index] = total | advance << 8 | static_cast<uint32_t>(ExtendMagnitude(magnitude, size)) << 16;
  }
}

void HuffmanTable::PrepareSkips() const {
  std::call_once(skipsMade_, [this] { FillSkips(); });
}

void HuffmanTable::FillSkips() const {
  for (uint32_t index = 0; index < 1u << kSkipBits; ++index) {
    uint32_t total = 0, advance = 0, ends = 0;
    while (total < kSkipBits) {
      const uint32_t left = index << total & ((1u << kSkipBits) - 1);  // what follows reads as zeros
      const uint32_t entry = first[left >> (kSkipBits - kBits)];
      const uint32_t length = entry & 255, symbol = entry >> 8;
      if (length == 0 || total + length > kSkipBits) break;
      if (symbol == 0) {
        total += length;
        ends = kEnds;
        break;
      }
      if (advance + (symbol >> 4) + 1 > 62) break;
      // Only the code must lie within the 12 bits. Magnitude bits may reach beyond them, so
      // `total` can grow to 12 + 15 = 27, which ends the loop.
      total += length + (symbol & 15);
      advance += (symbol >> 4) + 1;
    }
    skips[index] = static_cast<uint16_t>(total == 0 ? 127 << 8 : total | advance << 8 | ends);
  }
}

}  // namespace zel::codec
