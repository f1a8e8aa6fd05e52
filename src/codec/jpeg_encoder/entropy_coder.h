// Huffman coding of quantised blocks into bit strings. A bit string carries no stuffing and no alignment, so strings
// of different workers can be joined by shifting; the stuffing happens when they enter the stream.
#pragma once

#include <array>
#include <cstdint>

#include "base/plane_memory.h"
#include "codec/jpeg_encoder/forward_dct.h"

namespace zel::codec {

// Counts of codes by length and the symbols in code order, as they stand in a file.
struct HuffmanSpecification {
  std::array<uint8_t, 16> counts;
  const uint8_t* symbols;
  uint32_t SymbolCount() const {
    uint32_t sum = 0;
    for (const uint8_t count : counts) sum += count;
    return sum;
  }
};

struct HuffmanCode {
  uint16_t code = 0;
  uint8_t length = 0;  // 0: the symbol has no code
};

// The codes of all symbols, indexed by symbol. False where the counts are more than the code space holds.
[[nodiscard]] bool BuildHuffmanCodes(const HuffmanSpecification& specification, std::array<HuffmanCode, 256>& codes);

// What the coder looks up for one pair of tables. An entry is the whole code with its amplitude bits, shifted left by
// 5, and its length; 0 where the value needs the long way.
struct HuffmanEncoder {
  std::array<HuffmanCode, 256> dc;
  std::array<HuffmanCode, 256> ac;
  std::array<uint32_t, 16 * 256> entries;  // [run * 256 + value as a byte]
  uint32_t zeros16 = 0;                    // sixteen zeros
  uint32_t end_of_block = 0;

  void Prepare(const std::array<HuffmanCode, 256>& dc_codes, const std::array<HuffmanCode, 256>& ac_codes);
};

// Where bits go. The low `bits` bits of `pending` wait to be stored; between calls there are at most 7 of them.
struct BitSink {
  uint8_t* at = nullptr;
  uint64_t pending = 0;
  uint32_t bits = 0;
};

class BitString {
 public:
  // Room for `bytes` more, at least; the sink continues where the string ends.
  BitSink& Reserve(uint64_t bytes);
  void Clear();
  const uint8_t* data() const { return memory_.get(); }
  uint64_t whole_bytes() const { return static_cast<uint64_t>(sink_.at - memory_.get()); }
  uint32_t last_bits() const { return sink_.bits; }  // 0..7 further bits
  uint8_t last_value() const { return static_cast<uint8_t>(sink_.pending & ((1U << sink_.bits) - 1)); }

 private:
  PlaneBuffer<uint8_t> memory_;
  uint64_t capacity_ = 0;
  BitSink sink_;
};

// No block needs more bytes than this, whatever is in it.
inline constexpr uint64_t kMaxCodedBlockBytes = 256;

struct McuCoding {
  uint32_t blocks = 0;  // of one MCU
  std::array<uint8_t, 10> component = {};
  std::array<const HuffmanEncoder*, 4> tables = {};
};

// Codes the blocks of `count` MCUs. `blocks` holds the values in row-major order.
void CodeMcus(const McuCoding& coding, const CodedBlock* coded, const int16_t* blocks, uint32_t count,
              std::array<int32_t, 4>& predictors, BitSink& sink);

}  // namespace zel::codec
