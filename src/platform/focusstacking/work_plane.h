// A plane that owns its memory, and the loop over its rows, for the files of this library.
#pragma once

#include "base/error.h"
#include "base/parallel.h"
#include "base/plane.h"
#include "base/plane_memory.h"

namespace zel::stacking {

// Not cleared.
template <class T>
class WorkPlane : public Plane<T> {
 public:
  WorkPlane(int32_t width, int32_t height)
      : memory_(MakePlaneBuffer<T>(static_cast<uint64_t>(width) * static_cast<uint64_t>(height))) {
    Plane<T>::operator=({memory_.get(), ptrdiff_t{width} * ptrdiff_t{sizeof(T)}, width, height});
  }

 private:
  PlaneBuffer<T> memory_;
};

template <class Row>
void ForEachRow(int32_t rows, Row&& row) {
  Check(ParallelRows(rows, [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) row(y);
  }));
}

constexpr double CentreOf(int64_t side) { return static_cast<double>(side - 1) / 2; }

}  // namespace zel::stacking
