// Bytes of a large block come faster when all workers fetch a part of them.
#pragma once

#include <algorithm>
#include <cstdint>

#include "base/error.h"
#include "base/parallel.h"

namespace zel {

// Calls `read(at, count)` for the parts of a large block; it tells whether it got all of a part. False when one did
// not, and for small blocks: whoever reads then reads everything in one go.
template <class Read>
bool ReadInParts(uint64_t count, Read&& read) {
  constexpr uint64_t kPart = uint64_t{1} << 20;
  if (count < 8 * kPart || count / kPart >= INT32_MAX) return false;
  const auto parts = static_cast<int32_t>((count + kPart - 1) / kPart);
  const auto part = [&](int32_t begin, int32_t end) {
    const uint64_t from = kPart * static_cast<uint64_t>(begin);
    const uint64_t to = std::min(count, kPart * static_cast<uint64_t>(end));
    return read(from, to - from) ? kZelError_None : kZelError_ShortRead;
  };
  return Guarded([&] { return ParallelRows(parts, part); }) == kZelError_None;
}

}  // namespace zel
