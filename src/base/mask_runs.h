// The run-length form in which retouching records keep a square brush mask of 0 and 127: a big-endian length of the
// whole block, then run lengths of 0, 127, 0 ... A run of 255 cells and one of none continue the same value.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace zel {

// The cells of a mask of `side` by `side`; cells behind the last run are 0. Nothing when the runs pass its end.
std::optional<std::vector<uint8_t>> DecodeMaskRuns(std::span<const uint8_t> block, uint32_t side);
std::vector<uint8_t> EncodeMaskRuns(std::span<const uint8_t> mask);

}  // namespace zel
