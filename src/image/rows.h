// Loops over the rows of a picture: on all workers when it is worth waking them.
#pragma once

#include <algorithm>

#include "base/geometry.h"
#include "base/parallel.h"
#include "image/image.h"

namespace zel {

constexpr RowsOptions RowsFor(uint64_t bytes, int32_t step = 1) {
  return {.step = step, .workers = bytes < (128u << 10) ? 1 : 0};
}

// How many workers a picture of this size is worth. They start anew for each call into the engine, and a start takes as
// long as developing some ten thousand pixels.
inline int32_t WorkersForSize(Size size) {
  constexpr int64_t kPixelsForEach = 1 << 16;
  return static_cast<int32_t>(std::clamp<int64_t>(size.width * size.height / kPixelsForEach, 1, WorkerCount()));
}
// The same for a call that only copies so many bytes.
inline int32_t WorkersForCopy(uint64_t bytes) { return bytes < (3u << 20) ? 1 : WorkerCount(); }

// part(begin, end), as ParallelRows calls it.
template <class Part>
ZelError ForRows(const CZelImage& image, Part&& part) {
  return ParallelRows(static_cast<int32_t>(image.height), std::forward<Part>(part),
                      RowsFor(uint64_t{image.planeCount} * image.rowBytes * image.height));
}

}  // namespace zel
