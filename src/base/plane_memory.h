// The memory of picture planes. Everything that holds a plane or a large work buffer takes it from here, because page
// faults cost more than most kernels: large blocks are aligned to huge pages and kept for the next step. Between
// calls into the engine up to 1 GiB stays; the system may take its pages back at any time, but for the 128 MiB that
// were used last.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

namespace zel {

// 64-byte aligned, not cleared. Null above 1 GiB or when there is no memory.
void* AllocatePlane(uint64_t bytes) noexcept;
// The same, all zeros.
void* AllocateClearedPlane(uint64_t bytes) noexcept;
void FreePlane(void* block) noexcept;

// Gives everything that is kept back to the system.
void ReturnKeptPlanes() noexcept;

// While one of these lives, freed planes are kept for reuse.
class PlaneCacheScope {
 public:
  PlaneCacheScope() noexcept;
  ~PlaneCacheScope();
  PlaneCacheScope(const PlaneCacheScope&) = delete;
  PlaneCacheScope& operator=(const PlaneCacheScope&) = delete;
};

struct PlaneDeleter {
  void operator()(void* block) const noexcept { FreePlane(block); }
};
template <class T>
using PlaneBuffer = std::unique_ptr<T[], PlaneDeleter>;

// A buffer of `count` elements that is not cleared; throws 3 when there is no memory.
template <class T>
PlaneBuffer<T> MakePlaneBuffer(uint64_t count);

}  // namespace zel

#include "base/error.h"
#include "base/numbers.h"

template <class T>
zel::PlaneBuffer<T> zel::MakePlaneBuffer(uint64_t count) {
  void* block = AllocatePlane(SaturatingProduct(count, sizeof(T)));
  if (!block) throw CZelException(kZelError_OutOfMemory);
  return PlaneBuffer<T>(static_cast<T*>(block));
}
