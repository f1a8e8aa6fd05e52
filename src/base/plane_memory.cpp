#include "base/plane_memory.h"

#include <sys/mman.h>

#include <atomic>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <vector>

namespace zel {
namespace {

constexpr uint64_t kLargestPlane = 1ull << 30;
constexpr uint64_t kHugePage = 2ull << 20;

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
constexpr bool kExactBlocks = true;  // every plane an allocation of its own size, so that the sanitizer sees its end
#elif defined(__has_feature)
#if __has_feature(address_sanitizer) || __has_feature(thread_sanitizer)
constexpr bool kExactBlocks = true;
#else
constexpr bool kExactBlocks = false;
#endif
#else
constexpr bool kExactBlocks = false;
#endif

// Large blocks are mapped on their own; a header page-aligned in front of them would waste a huge page, so their sizes
// stand in this list. It is short: a develop run holds some dozens of planes.
struct Block {
  void* start;
  uint64_t size;
  void* raw;
  uint64_t rawSize;
};

struct Cache {
  std::mutex lock;
  std::vector<Block> used, kept;
  uint64_t keptBytes = 0;
  int scopes = 0;
};
Cache& TheCache() {
  static auto* cache = new Cache;  // outlives static objects that still free planes at exit
  return *cache;
}
constexpr uint64_t kKeptLimit = 3ull << 30;

Block Map(uint64_t bytes) {
  const uint64_t size = (bytes + kHugePage - 1) / kHugePage * kHugePage;
  const uint64_t rawSize = size + kHugePage;
  void* raw = mmap(nullptr, rawSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
  if (raw == MAP_FAILED) return {};
  const auto address = reinterpret_cast<uintptr_t>(raw);
  void* start = reinterpret_cast<void*>((address + kHugePage - 1) / kHugePage * kHugePage);
  madvise(start, size, MADV_HUGEPAGE);
  return {start, size, raw, rawSize};
}

void* AllocateLarge(uint64_t bytes, bool cleared) {
  Cache& cache = TheCache();
  if (!cleared) {
    std::lock_guard guard(cache.lock);
    size_t best = SIZE_MAX;
    for (size_t i = 0; i < cache.kept.size(); ++i) {
      const uint64_t size = cache.kept[i].size;
      if (size >= bytes && size <= bytes + bytes / 4 + kHugePage && (best == SIZE_MAX || size < cache.kept[best].size))
        best = i;
    }
    if (best != SIZE_MAX) {
      const Block block = cache.kept[best];
      cache.used.push_back(block);
      cache.kept.erase(cache.kept.begin() + static_cast<ptrdiff_t>(best));
      cache.keptBytes -= block.size;
      return block.start;
    }
  }
  const Block block = Map(bytes);
  if (!block.start) return nullptr;
  std::lock_guard guard(cache.lock);
  cache.used.push_back(block);
  return block.start;
}

}  // namespace

void* AllocatePlane(uint64_t bytes) noexcept {
  if (bytes > kLargestPlane) return nullptr;
  if (!kExactBlocks && bytes >= kHugePage) {
    try {
      return AllocateLarge(bytes, false);
    } catch (...) {
      return nullptr;
    }
  }
  void* block = nullptr;
  return posix_memalign(&block, 64, bytes ? bytes : 1) == 0 ? block : nullptr;
}

void* AllocateClearedPlane(uint64_t bytes) noexcept {
  if (bytes > kLargestPlane) return nullptr;
  if (!kExactBlocks && bytes >= kHugePage) {
    try {
      return AllocateLarge(bytes, true);  // fresh pages are zero
    } catch (...) {
      return nullptr;
    }
  }
  void* block = AllocatePlane(bytes);
  if (block) std::memset(block, 0, bytes);
  return block;
}

void FreePlane(void* start) noexcept {
  if (!start) return;
  if (!kExactBlocks && reinterpret_cast<uintptr_t>(start) % kHugePage == 0) {
    Cache& cache = TheCache();
    std::unique_lock guard(cache.lock);
    for (size_t i = 0; i < cache.used.size(); ++i) {
      if (cache.used[i].start != start) continue;
      const Block block = cache.used[i];
      cache.used.erase(cache.used.begin() + static_cast<ptrdiff_t>(i));
      if (cache.scopes > 0 && cache.keptBytes + block.size <= kKeptLimit) {
        try {
          cache.kept.push_back(block);
          cache.keptBytes += block.size;
          return;
        } catch (...) {
        }
      }
      guard.unlock();
      munmap(block.raw, block.rawSize);
      return;
    }
  }
  std::free(start);
}

PlaneCacheScope::PlaneCacheScope() noexcept {
  std::lock_guard guard(TheCache().lock);
  ++TheCache().scopes;
}

PlaneCacheScope::~PlaneCacheScope() {
  Cache& cache = TheCache();
  std::vector<Block> gone;
  {
    std::lock_guard guard(cache.lock);
    if (--cache.scopes > 0) return;
    gone.swap(cache.kept);
    cache.keptBytes = 0;
  }
  for (const Block& block : gone) munmap(block.raw, block.rawSize);
}

}  // namespace zel
