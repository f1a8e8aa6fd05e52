// Work buffers of kernels: one for each worker and use, not cleared, kept from part to part.
#pragma once

#include <cstdint>

#include "base/plane_memory.h"

namespace zel {

// Scratch<float> line;  ...  float* row = line.Get(width);   Declare it inside the part of a parallel loop, before
// the loop over its rows; the memory comes from the plane cache, so making one is cheap.
template <class T>
class Scratch {
 public:
  T* Get(uint64_t count) {
    if (count > capacity_) {
      buffer_.reset();
      capacity_ = 0;
      buffer_ = MakePlaneBuffer<T>(count);
      capacity_ = count;
    }
    return buffer_.get();
  }

 private:
  PlaneBuffer<T> buffer_;
  uint64_t capacity_ = 0;
};

}  // namespace zel
