/*
 * Turns a mask into alternating runs of 0 and 127 and back. Both directions start with 0, so a
 * mask that begins with 127 gets an empty first run.
 */
#include "base/mask_runs.h"

#include <algorithm>

#include "base/bytes.h"

namespace zel {

std::optional<std::vector<uint8_t>> DecodeMaskRuns(std::span<const uint8_t> block, uint32_t side) {
  const ByteView bytes(block, ByteOrder::Big);
  const auto length = bytes.TryGet<uint32_t>(0);
  if (!length) return std::nullopt;
  std::vector<uint8_t> mask(uint64_t{side} * side);
  size_t at = 0;
  uint8_t value = 0;
  for (uint8_t run : bytes.Part(4, *length > 4 ? *length - 4 : 0).span()) {
    // Compared with the room left, so a run can't pass the end of the mask.
    if (run > mask.size() - at) return std::nullopt;
    std::fill_n(mask.begin() + static_cast<ptrdiff_t>(at), run, value);
    at += run;
    value ^= 127;
  }
  return mask;
}

std::vector<uint8_t> EncodeMaskRuns(std::span<const uint8_t> mask) {
  ByteWriter block(ByteOrder::Big);
  block.Put<uint32_t>(0);
  uint8_t value = 0, run = 0;
  for (uint8_t cell : mask) {
    if (cell != value) {
      block.Put(run);
      value = cell;
      run = 1;
    } else if (++run == 255) {
      // The empty run switches the value back: 300 cells of 0 become 255, 0, 45.
      block.Put<uint8_t>(255).Put<uint8_t>(0);
      run = 0;
    }
  }
  block.Put(run);
  // The length counts its own four bytes and is known only now.
  block.Patch<uint32_t>(0, static_cast<uint32_t>(block.size()));
  return block.Take();
}

}  // namespace zel
