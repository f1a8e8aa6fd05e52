// The lossless JPEG frame that holds the RAW data of a camera: its headers, its Huffman codes in a form that gives a
// difference in one look-up, and its data without the stuffed bytes. lossless_mosaic.cpp makes pixels of it.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "base/bytes.h"
#include "base/plane_memory.h"

namespace zel {

// The bits from `position` on, first bit highest; at least 57 of them.
inline uint64_t BitsAt(const uint8_t* data, uint64_t position) {
  uint64_t word;
  __builtin_memcpy(&word, data + position / 8, sizeof word);
  return __builtin_bswap64(word) << (position % 8);
}

struct Difference {
  uint32_t bits;  // of the code and what follows it; 0 for an invalid code
  int32_t value;
};

// The differences of a Huffman table. Codes of up to 11 bits come from a table, the rest from a search.
class DifferenceCodes {
 public:
  // False for counts that make no code.
  bool Build(ByteView counts, ByteView symbols);

  Difference Read(uint64_t bits) const {
    const Entry entry = entries_[bits >> (64 - kBits)];
    if (entry.total == 0) [[unlikely]]
      return ReadLong(bits);
    // The extra bits are the difference, or for a negative one the complement of its size.
    const uint64_t extra = bits << entry.code;
    const auto negative = static_cast<uint64_t>(static_cast<int64_t>(~extra) >> 63);
    const uint64_t size = (extra ^ negative) >> 1 >> (63 - entry.total + entry.code);
    return {entry.total, static_cast<int32_t>((size ^ negative) - negative)};
  }
  // How many bits the next difference takes; 0 for an invalid code.
  uint32_t Length(uint64_t bits) const {
    const uint32_t total = entries_[bits >> (64 - kBits)].total;
    return total != 0 ? total : ReadLong(bits).bits;
  }

  bool operator==(const DifferenceCodes&) const = default;

 private:
  static constexpr int kBits = 11;
  struct Entry {
    uint8_t code = 0, total = 0;  // bits of the code, and with what follows it
    bool operator==(const Entry&) const = default;
  };
  Difference ReadLong(uint64_t bits) const;

  std::array<Entry, 1 << kBits> entries_{};
  std::array<uint32_t, 17> end_{};    // of each length: the code behind the last one
  std::array<uint32_t, 17> first_{};  // and the place of the first one's symbol, less the code itself
  std::array<uint8_t, 256> symbols_{};
};

struct LosslessFrame {
  uint32_t precision = 0;
  uint32_t components = 0;  // that take turns: 2 or 4
  uint32_t rowSamples = 0, rows = 0;
  // With fewer colour samples the mosaic is wider than it says, or lower.
  uint32_t widthFactor = 1, heightDivisor = 1;
  std::array<DifferenceCodes, 2> codes;
  bool sameCodes = false;

  PlaneBuffer<uint8_t> data;  // followed by kPadding zeros
  uint64_t dataBits = 0;

  static constexpr uint32_t kPadding = 8192;
  const DifferenceCodes& CodesOf(uint32_t component) const {
    return codes[components == 4 ? component / 2 : component];
  }
  // Reads a little past the end see zeros; farther than this the data have run out.
  bool IsPastEnd(uint64_t position) const { return position > dataBits + 64; }
};

// Throws 2 for anything that is no such frame.
LosslessFrame ReadLosslessFrame(ByteView stream);

}  // namespace zel
