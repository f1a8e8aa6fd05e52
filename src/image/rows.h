// Loops over the rows of a picture: on all workers when it is worth waking them.
#pragma once

#include "base/parallel.h"
#include "image/image.h"

namespace zel {

constexpr RowsOptions RowsFor(uint64_t bytes, int32_t step = 1) {
  return {.step = step, .workers = bytes < (128u << 10) ? 1 : 0};
}

// part(begin, end), as ParallelRows calls it.
template <class Part>
ZelError ForRows(const CZelImage& image, Part&& part) {
  return ParallelRows(static_cast<int32_t>(image.height), std::forward<Part>(part),
                      RowsFor(uint64_t{image.planeCount} * image.rowBytes * image.height));
}

}  // namespace zel
