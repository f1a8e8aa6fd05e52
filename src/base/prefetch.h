// For kernels that wait for memory. The processor foresees a row only once it has missed its first samples, and anew
// with every page; told in time, it delivers twice as much.
#pragma once

#include <cstdint>

namespace zel {

// Has samples brought into the cache that will be needed after the piece of work at hand.
template <class T>
inline void Prefetch(const T* samples, int32_t count) {
  constexpr int32_t kPerLine = 64 / sizeof(T);
  for (int32_t i = 0; i < count; i += kPerLine) __builtin_prefetch(samples + i, 0, 2);
}

}  // namespace zel
