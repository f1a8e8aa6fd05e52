/*
 * Builds the Huffman lookup tables, manages the memory behind a bit string, and picks the form of
 * the block coder that runs. BuildHuffmanCodes turns a specification into codes, and Prepare
 * merges them with amplitude bits so that the coder needs one lookup for a common value. Reserve
 * must come before CodeMcus, which writes through the sink without checking for space.
 */
#include "codec/jpeg_encoder/entropy_coder.h"

#include <algorithm>
#include <cstring>

#include "codec/jpeg_encoder/encoder_kernels.h"
#include "codec/jpeg_encoder/entropy_coder_body.h"

namespace zel::codec {

bool BuildHuffmanCodes(const HuffmanSpecification& specification, std::array<HuffmanCode, 256>& codes) {
  codes.fill({});
  uint32_t code = 0, at = 0;
  // Codes count up within a length and gain a zero bit at the next. Two codes of length 2 and one
  // of length 3 become 00, 01 and 100.
  for (uint32_t length = 1; length <= 16; ++length, code <<= 1) {
    for (uint32_t i = 0; i < specification.counts[length - 1]; ++i, ++code, ++at) {
      if (at >= 256 || code >= (1U << length)) return false;
      codes[specification.symbols[at]] = {static_cast<uint16_t>(code), static_cast<uint8_t>(length)};
    }
  }
  return true;
}

void HuffmanEncoder::Prepare(const std::array<HuffmanCode, 256>& dc_codes,
                             const std::array<HuffmanCode, 256>& ac_codes) {
  dc = dc_codes;
  ac = ac_codes;
  zeros16 = uint32_t{ac[0xF0].code} << 5 | ac[0xF0].length;
  end_of_block = uint32_t{ac[0].code} << 5 | ac[0].length;
  entries.fill(0);
  for (uint32_t run = 0; run < 16; ++run) {
    for (int32_t value = -126; value <= 126; ++value) {  // the ends of the byte stand for larger values too
      const uint32_t category = body::Category(value);
      const HuffmanCode& code = ac[run << 4 | category];
      if (value == 0 || code.length == 0) continue;
      // Negative values are coded as value - 1, cut to the category's bits: 3 gives 11, -3 gives
      // 00.
      const auto amplitude = static_cast<uint32_t>(value + (value >> 31)) & ((1U << category) - 1);
      // At most 16 + 7 = 23 bits of code, so the length fits into the low 5 bits and the entry
      // into 32.
      entries[run << 8 | static_cast<uint8_t>(value)] =
          (uint32_t{code.code} << category | amplitude) << 5 | (code.length + category);
    }
  }
}

BitSink& BitString::Reserve(uint64_t bytes) {
  const uint64_t used = memory_ ? whole_bytes() : 0;
  // The 8 extra bytes are for Store, which writes eight at a time even when it advances by fewer.
  if (capacity_ - used < bytes + 8) {
    const uint64_t capacity = std::max(capacity_ + capacity_ / 2, used + bytes + 8);
    auto larger = MakePlaneBuffer<uint8_t>(capacity);
    if (used > 0) std::memcpy(larger.get(), memory_.get(), used);
    memory_ = std::move(larger);
    capacity_ = capacity;
    // Only the address moves; up to 7 waiting bits stay in the sink and are not part of the copied
    // bytes.
    sink_.at = memory_.get() + used;
  }
  return sink_;
}

// The memory is kept for the next string.
void BitString::Clear() { sink_ = {memory_.get(), 0, 0}; }

void CodeMcus(const McuCoding& coding, const CodedBlock* coded, const int16_t* blocks, uint32_t count,
              std::array<int32_t, 4>& predictors, BitSink& sink) {
  if (CodeMcusFast(coding, coded, blocks, count, predictors, sink)) return;
  body::Code(coding, coded, blocks, count, predictors, sink);
}

}  // namespace zel::codec
