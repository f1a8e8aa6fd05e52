// The forward transform and the quantisation of 8 x 8 blocks. Two transforms exist, which round differently; which one
// runs is part of what a file's bytes depend on.
#pragma once

#include <array>
#include <cstdint>

namespace zel::codec {

// Both leave 8 times the orthonormal transform in place of the samples.
void ForwardDct(int16_t* block);
void ForwardDctVector(int16_t* block);

// One quantisation table in row-major order, prepared so that no coefficient needs a division.
struct alignas(32) QuantSteps {
  std::array<uint16_t, 64> half;        // half of 8 times the step
  std::array<uint16_t, 64> reciprocal;  // see Quotient
  std::array<uint16_t, 64> scale;

  static QuantSteps From(const std::array<uint8_t, 64>& natural);
  // (magnitude + half) / (8 * step), exact for every step and every coefficient the transforms can give.
  uint32_t Quotient(uint32_t magnitude, uint32_t at) const {
    const uint32_t m = ((magnitude + half[at]) >> 3) << 4;
    return (((m * reciprocal[at]) >> 16) * scale[at]) >> 16;
  }
};

// A quantised block as the entropy coder wants it, beside the 64 values in row-major order.
struct alignas(32) CodedBlock {
  std::array<int8_t, 64> values;  // in stored order, limited to -128..127
  uint64_t non_zero;              // bit k: value k is not zero
};

// Transforms and quantises blocks in place, `count` of them one after another, all with the same table.
void TransformBlocks(int16_t* blocks, uint32_t count, const QuantSteps& steps, bool vector, CodedBlock* coded);
void TransformBlocksPlain(int16_t* blocks, uint32_t count, const QuantSteps& steps, bool vector, CodedBlock* coded);

}  // namespace zel::codec
