// The one body of the block coder, compiled for the plain processor and for one with fast bit operations.
#pragma once

#include <bit>
#include <cstdlib>

#include "base/bytes.h"
#include "codec/jpeg_encoder/entropy_coder.h"
#include "codec/zigzag.h"

namespace zel::codec::body {

#define ZEL_CODER_INLINE inline __attribute__((always_inline))

// `code` must have no bits above `length`, or they would damage bits already waiting. Old bits
// further up are left in place, and `bits` tells how many count.
ZEL_CODER_INLINE void Put(BitSink& sink, uint64_t code, uint32_t length) {
  sink.pending = (sink.pending << length) | code;
  sink.bits += length;
}

// Stores whole bytes; up to 57 bits fit behind what stays.
ZEL_CODER_INLINE void Store(BitSink& sink) {
  // Moves the oldest waiting bit to the top. With 13 bits the shift is 51, one byte is finished
  // and 5 bits stay. The & 63 keeps the shift defined when nothing waits.
  StoreAs<uint64_t>(sink.at, sink.pending << ((64 - sink.bits) & 63), ByteOrder::Big);
  sink.at += sink.bits >> 3;
  sink.bits &= 7;
}

ZEL_CODER_INLINE void PutValue(BitSink& sink, const HuffmanCode& code, int32_t value, uint32_t category) {
  const auto amplitude = static_cast<uint32_t>(value + (value >> 31)) & ((1U << category) - 1);
  Put(sink, (uint64_t{code.code} << category) | amplitude, code.length + category);
}

// The number of bits in the magnitude: 0 for 0, 2 for -3, 10 for 1023.
ZEL_CODER_INLINE uint32_t Category(int32_t value) {
  return 32 - static_cast<uint32_t>(std::countl_zero(static_cast<uint32_t>(value < 0 ? -value : value)));
}

// Takes the value from the 16-bit block, because the stored byte is saturated.
__attribute__((noinline)) inline void PutLongValue(BitSink& sink, const HuffmanEncoder& tables, uint32_t run,
                                                   int32_t value) {
  value = value > 1023 ? 1023 : value < -1023 ? -1023 : value;  // the tables end there
  const uint32_t category = Category(value);
  PutValue(sink, tables.ac[run << 4 | category], value, category);
}

ZEL_CODER_INLINE void PutCoefficient(BitSink& sink, const HuffmanEncoder& tables, const CodedBlock& coded,
                                     const int16_t* block, uint32_t at, uint32_t& last) {
  // With the last coefficient at 2 and this one at 20, the run is 17: one code for sixteen zeros,
  // then a run of 1.
  uint32_t run = at - last - 1;
  last = at;
  while (__builtin_expect(run > 15, 0)) {
    Put(sink, tables.zeros16 >> 5, tables.zeros16 & 31);
    Store(sink);
    run -= 16;
  }
  const uint32_t entry = tables.entries[run << 8 | static_cast<uint8_t>(coded.values[at])];
  if (__builtin_expect(entry == 0, 0)) {
    PutLongValue(sink, tables, run, block[kZigzag[at]]);
  } else {
    Put(sink, entry >> 5, entry & 31);
  }
}

ZEL_CODER_INLINE void CodeBlock(const CodedBlock& coded, const int16_t* block, const HuffmanEncoder& tables,
                                int32_t& predictor, BitSink& sink) {
  const int32_t difference = block[0] - predictor;
  predictor = block[0];
  const uint32_t category = Category(difference);
  PutValue(sink, tables.dc[category], difference, category);
  Store(sink);
  // The DC value is already coded, so its bit is taken out. `last` starts at 0, its place.
  uint64_t mask = coded.non_zero & ~uint64_t{1};
  uint32_t last = 0;
  while (mask != 0) {
    PutCoefficient(sink, tables, coded, block, static_cast<uint32_t>(std::countr_zero(mask)), last);
    mask &= mask - 1;
    // Two coefficients share one Store: at most 7 bits wait and each adds up to 16 + 10, together
    // 59 of 64.
    if (mask != 0) {
      PutCoefficient(sink, tables, coded, block, static_cast<uint32_t>(std::countr_zero(mask)), last);
      mask &= mask - 1;
    }
    Store(sink);
  }
  // A block whose value 63 is non-zero is complete and gets no end-of-block code.
  if (last != 63) {
    Put(sink, tables.end_of_block >> 5, tables.end_of_block & 31);
    Store(sink);
  }
}

ZEL_CODER_INLINE void Code(const McuCoding& coding, const CodedBlock* coded, const int16_t* blocks, uint32_t count,
                           std::array<int32_t, 4>& predictors, BitSink& sink) {
  // A local copy can stay in registers; bytes stored through `at` might otherwise alias the
  // caller's sink.
  BitSink local = sink;
  for (uint32_t mcu = 0; mcu < count; ++mcu) {
    for (uint32_t b = 0; b < coding.blocks; ++b, ++coded, blocks += 64) {
      const uint32_t component = coding.component[b];
      CodeBlock(*coded, blocks, *coding.tables[component], predictors[component], local);
    }
  }
  sink = local;
}

}  // namespace zel::codec::body
