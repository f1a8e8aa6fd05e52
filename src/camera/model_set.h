// A set of model indices that is made when the code is compiled and asked with one test of a bit.
#pragma once

#include <cstdint>
#include <initializer_list>

namespace zel {

class ModelSet {
 public:
  constexpr ModelSet(std::initializer_list<uint32_t> indices) {
    for (const uint32_t index : indices) bits_[index / 64] |= uint64_t{1} << index % 64;
  }
  constexpr bool Has(uint32_t index) const { return index < 128 && (bits_[index / 64] >> index % 64 & 1) != 0; }
  constexpr bool operator==(const ModelSet&) const = default;

 private:
  uint64_t bits_[2] = {};
};

}  // namespace zel
