// Reads bits from data without byte stuffing, through a 64-bit register that is filled by one load without a branch.
// It never looks for the end: whoever provides the data keeps enough bytes readable behind the place where it checks.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>

#include "codec/jpeg_decoder/huffman.h"

#define ZEL_INLINE [[gnu::always_inline]] inline

namespace zel::codec {

struct BitReader {
  const uint8_t* next = nullptr;  // the first byte that is not wholly counted in `held`
  uint64_t bits = 0;              // the next bits, the nearest one highest
  uint32_t held = 0;              // how many of them count

  static BitReader At(const uint8_t* data, uint64_t bit) {
    BitReader reader;
    reader.next = data + bit / 8;
    if (bit % 8) {  // at a whole byte nothing is read: it may not be loaded yet
      reader.Refill();
      reader.Drop(static_cast<uint32_t>(bit % 8));
    }
    return reader;
  }
  uint64_t Position(const uint8_t* data) const { return static_cast<uint64_t>(next - data) * 8 - held; }

  // At least 56 bits are held afterwards.
  ZEL_INLINE void Refill() {
    uint64_t word;
    std::memcpy(&word, next, 8);
    bits |= __builtin_bswap64(word) >> held;
    next += (63 - held) >> 3;
    held |= 56;
  }
  ZEL_INLINE void Drop(uint32_t count) {  // count below 64
    bits <<= count;
    held -= count;
  }
  ZEL_INLINE uint32_t Peek(uint32_t count) const { return static_cast<uint32_t>(bits >> 1 >> (63 - count)); }
  ZEL_INLINE uint32_t Take(uint32_t count) {
    const uint32_t value = Peek(count);
    Drop(count);
    return value;
  }
  // `size` magnitude bits (0 to 16) as a signed value, without a branch.
  ZEL_INLINE int32_t TakeMagnitude(uint32_t size) {
    const auto negative = ~static_cast<int32_t>(static_cast<int64_t>(bits) >> 63);  // a leading 0 bit
    const auto raw = static_cast<int32_t>(Take(size));
    return raw + (negative & (1 - (1 << size)));
  }
  // A symbol with its code dropped; the entry is length | symbol << 8, or 0 for no valid code. 16 bits must be held.
  ZEL_INLINE uint32_t TakeCode(const HuffmanTable& table) {
    uint32_t entry = table.first[bits >> (64 - HuffmanTable::kBits)];
    if (entry == 0) [[unlikely]]
      entry = table.FindLong(static_cast<uint32_t>(bits >> 48));
    Drop(entry & 31);
    return entry;
  }
};

}  // namespace zel::codec
