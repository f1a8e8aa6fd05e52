// Lossless frames as cameras write them for their RAW data: any precision, two or four components, codes of up to 16
// bits that differ between the components.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <span>
#include <vector>

#include "base/bytes.h"

namespace zel::test {

struct MosaicFrameOptions {
  int precision = 14;
  uint32_t components = 2;
  bool sameCodes = false;
};

class MosaicCodes {
 public:
  explicit MosaicCodes(bool second) {
    // Common differences get short codes.
    static constexpr uint8_t kCounts[2][16] = {{0, 2, 2, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1},
                                               {0, 1, 3, 3, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 0, 0}};
    // The difference categories from the shortest code to the longest; both rows of counts add up
    // to these 17.
    static constexpr uint8_t kSymbols[17] = {6, 5, 7, 4, 8, 3, 9, 2, 10, 1, 0, 11, 12, 13, 14, 15, 16};
    counts.assign(kCounts[second], kCounts[second] + 16);
    symbols.assign(kSymbols, kSymbols + 17);
    uint32_t code = 0;
    size_t index = 0;
    // Assigns codes as JPEG derives them from the counts: one more within a length, doubled when
    // the length grows. In the first table the categories 6 and 5 get 00 and 01, then 7 and 4 get
    // 100 and 101, and 8 gets 1100.
    for (uint32_t length = 1; length <= 16; ++length, code <<= 1) {
      for (int i = 0; i < counts[length - 1]; ++i, ++code, ++index) {
        codes[symbols[index]] = code;
        lengths[symbols[index]] = length;
      }
    }
  }
  std::vector<uint8_t> counts, symbols;
  uint32_t codes[17]{}, lengths[17]{};
};

// `samples` in the order in which they are decoded, in rows of `rowSamples`.
inline std::vector<uint8_t> MosaicFrame(std::span<const uint16_t> samples, uint32_t rowSamples,
                                        const MosaicFrameOptions& options = {}) {
  // rowSamples counts the samples of all components, so it must be a multiple of their number and
  // not 0.
  const uint32_t components = options.components, rows = static_cast<uint32_t>(samples.size()) / rowSamples;
  const MosaicCodes tables[2] = {MosaicCodes(false), MosaicCodes(!options.sameCodes)};
  ByteWriter out(ByteOrder::Big);
  // Both tables share one segment, each with 1 byte for its number, 16 counts and 17 symbols, 34
  // in all.
  out.Put<uint16_t>(0xFFD8).Put<uint16_t>(0xFFC4).Put<uint16_t>(2 + 2 * 34);
  for (uint8_t id = 0; id < 2; ++id) out.Put(id).PutBytes(tables[id].counts).PutBytes(tables[id].symbols);
  out.Put<uint16_t>(0xFFC3).Put(static_cast<uint16_t>(8 + 3 * components)).Put(static_cast<uint8_t>(options.precision));
  out.Put(static_cast<uint16_t>(rows)).Put(static_cast<uint16_t>(rowSamples / components));
  out.Put(static_cast<uint8_t>(components));
  for (uint32_t c = 0; c < components; ++c) out.Put(static_cast<uint8_t>(c + 1)).Put<uint16_t>(0x1100);
  out.Put<uint16_t>(0xFFDA).Put(static_cast<uint16_t>(6 + 2 * components)).Put(static_cast<uint8_t>(components));
  // The second half of the components uses table 1. The choice of `table` in the loop over the
  // samples has to follow the same rule, or the data would not match their header.
  for (uint32_t c = 0; c < components; ++c)
    out.Put(static_cast<uint8_t>(c + 1)).Put(static_cast<uint8_t>(c * 2 >= components ? 0x10 : 0));
  out.Put<uint8_t>(1).Put<uint16_t>(0);

  std::vector<uint8_t> data;
  uint64_t held = 0;
  uint32_t count = 0;
  // Fewer than 8 bits are left over from one call to the next. Bits already written stay in held
  // above them and drop out through the cast to a byte.
  const auto put = [&](uint32_t value, uint32_t bits) {
    held = held << bits | value;
    for (count += bits; count >= 8; count -= 8) {
      data.push_back(static_cast<uint8_t>(held >> (count - 8)));
      if (data.back() == 0xFF) data.push_back(0);
    }
  };
  for (size_t i = 0; i < samples.size(); ++i) {
    const size_t x = i % rowSamples;
    const int expected = x >= components   ? samples[i - components]
                         : i >= rowSamples ? samples[i - rowSamples]
                                           : 1 << (options.precision - 1);
    // Taken modulo 65536, so that the difference fits a category even with samples of 16 bits:
    // 65535 becomes -1.
    const int difference = static_cast<int16_t>(samples[i] - expected);
    const MosaicCodes& table = tables[x % components * 2 >= components];
    uint32_t size = 0;
    while (std::abs(difference) >> size) ++size;
    put(table.codes[size], table.lengths[size]);
    // -100 has size 7 and is sent as -100 + 127 = 27. Size 16 stands for -32768 alone and needs no
    // further bits.
    if (size < 16) put(static_cast<uint32_t>(difference < 0 ? difference + (1 << size) - 1 : difference), size);
  }
  // Seven ones complete a byte that was begun. On a byte boundary they are too few for a byte and
  // are dropped.
  put((1u << 7) - 1, 7);
  return out.PutBytes(data).Put<uint16_t>(0xFFD9).Take();
}

}  // namespace zel::test
