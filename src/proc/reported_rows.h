// The row loop of a picture operation: spread over the workers, with reports on the way, ended by the first stop.
#pragma once

#include <algorithm>
#include <atomic>

#include "base/parallel.h"
#include "proc/operations.h"

namespace zel {

// Calls strip(begin, end) for strips of `height` rows, which are the same for every number of workers. The loop makes
// the progress of the call from `from` to `to` percent.
template <class Strip>
ZelError ReportedRows(const OperationCall& call, int32_t rows, int32_t height, Strip&& strip, double from = 0,
                      double to = 100) {
  std::atomic<int32_t> done{0};
  std::atomic<ZelError> stop{kZelError_None};
  const auto part = [&](int32_t begin, int32_t end) -> ZelError {
    for (int32_t y = begin; y < end && stop == kZelError_None; y += height) {
      const int32_t count = std::min(height, end - y);
      strip(y, y + count);
      const ZelError answer = call.Report(from + (to - from) * (done += count) / rows);
      if (answer != kZelError_None) stop.store(answer);
    }
    return stop;
  };
  return ParallelRows(rows, part, {.step = height});
}

}  // namespace zel
