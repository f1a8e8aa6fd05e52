// A plane that owns its samples.
#pragma once

#include <algorithm>
#include <span>

#include "base/numbers.h"
#include "base/plane.h"
#include "base/plane_memory.h"

namespace zel {

// Rows follow each other without padding. Samples hold anything at first; without memory it throws 3.
template <class T>
class OwnedPlane : public Plane<T> {
 public:
  OwnedPlane() = default;
  OwnedPlane(int32_t width, int32_t height)
      : buffer_(MakePlaneBuffer<T>(std::max<uint64_t>(SaturatingProduct(width, height), 1))) {
    Plane<T>::operator=({buffer_.get(), static_cast<ptrdiff_t>(width * sizeof(T)), width, height});
  }
  static OwnedPlane Filled(int32_t width, int32_t height, T value) {
    OwnedPlane plane(width, height);
    std::ranges::fill(plane.samples(), value);
    return plane;
  }
  std::span<T> samples() const { return {buffer_.get(), static_cast<size_t>(this->width()) * this->height()}; }

 private:
  PlaneBuffer<T> buffer_;
};

}  // namespace zel
