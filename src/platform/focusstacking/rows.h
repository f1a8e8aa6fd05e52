// The loop over the rows of a plane, and the centre of a side, for the files of this library.
#pragma once

#include "base/error.h"
#include "base/parallel.h"

namespace zel::stacking {

template <class Row>
void ForEachRow(int32_t rows, Row&& row) {
  Check(ParallelRows(rows, [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) row(y);
  }));
}

constexpr double CentreOf(int64_t side) { return static_cast<double>(side - 1) / 2; }

}  // namespace zel::stacking
