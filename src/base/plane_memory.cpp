#include "base/plane_memory.h"

#include <algorithm>
#include <bit>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <tuple>
#include <vector>

#include "os/memory.h"

namespace zel {
namespace {

constexpr uint64_t kLargestPlane = 1ull << 30;
constexpr uint64_t kIdleLimit = 1ull << 30;  // of what is kept between calls
// The part that was used last is not offered to the system: offering the planes of a preview and taking them back costs
// a tenth of its time.
constexpr uint64_t kReadyLimit = 128u << 20;
// How often planes are offered on a busy server, where some call is always under way.
constexpr std::chrono::milliseconds kOfferPause(200);
using os::kHugePage;
// From this size on the C library would give a block back to the system and fetch new pages for the next one. That
// costs a preview, with its many small planes, a fifth of its time.
constexpr uint64_t kSmallestKept = 128u << 10;
constexpr ptrdiff_t kSmallBlocksKept = 64;  // of each size below a huge page: a loop has up to so many parts

// With a sanitizer every plane is an allocation of exactly its own size, so that reading behind it is found.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
constexpr bool kWholePages = false;
#elif defined(__has_feature)
#if __has_feature(address_sanitizer) || __has_feature(thread_sanitizer)
constexpr bool kWholePages = false;
#else
constexpr bool kWholePages = true;
#endif
#else
constexpr bool kWholePages = true;
#endif

struct Block {
  void* start;
  uint64_t size;
  bool offered = false;  // the system may take its pages
};

// Blocks below a huge page come in few sizes; pages that are never touched cost nothing.
uint64_t BlockSize(uint64_t bytes) {
  return bytes < kHugePage ? std::bit_ceil(bytes) : (bytes + kHugePage - 1) / kHugePage * kHugePage;
}

void Offer(Block& block) {
  if (!block.offered && block.size >= kHugePage) os::OfferPages(block.start, block.size);
  block.offered = true;
}

// Sizes stand here and not in front of the blocks, where they would cost a huge page each. The lists are short: a
// develop run holds some dozens of planes.
class Cache {
 public:
  // Tells whether the block is new: fresh pages are clear.
  void* Allocate(uint64_t bytes, bool& isNew) {
    const uint64_t size = BlockSize(bytes);
    std::unique_lock guard(lock_);
    used_.reserve(used_.size() + 1);
    kept_.reserve(used_.size() + kept_.size() + 1);  // so that freeing never needs memory
    isNew = false;
    if (const auto found = FindKept(size); found != kept_.end()) {
      used_.push_back(*found);
      keptBytes_ -= found->size;
      kept_.erase(found);
      return used_.back().start;
    }
    isNew = true;
    void* start = os::MapPages(size);
    if (!start && !kept_.empty()) {  // kept planes may use up the memory
      ReturnAll(guard);
      start = os::MapPages(size);
    }
    if (start) used_.push_back({start, size});
    return start;
  }

  // False for a block that did not come from here.
  bool Free(void* start) {
    std::unique_lock guard(lock_);
    const auto found = std::find_if(used_.begin(), used_.end(), [&](const Block& b) { return b.start == start; });
    if (found == used_.end()) return false;
    Block block{found->start, found->size};
    *found = used_.back();
    used_.pop_back();
    if (HasRoomFor(block)) {
      if (scopes_ == 0) Offer(block);
      kept_.push_back(block);
      keptBytes_ += block.size;
      return true;
    }
    guard.unlock();
    os::UnmapPages(block.start, block.size);
    return true;
  }

  void Enter() {
    std::lock_guard guard(lock_);
    ++scopes_;
  }
  void Leave() {
    std::unique_lock guard(lock_);
    if (--scopes_ > 0) {
      const auto now = std::chrono::steady_clock::now();
      if (now - lastOffer_ < kOfferPause) return;
      lastOffer_ = now;
    }
    Idle(guard);
  }
  void Clear() {
    std::unique_lock guard(lock_);
    ReturnAll(guard);
  }

 private:
  bool HasRoomFor(const Block& block) const {
    return keptBytes_ + block.size <= (scopes_ > 0 ? limit_ : kIdleLimit) && kept_.size() < kept_.capacity() &&
           (block.size >= kHugePage || std::ranges::count(kept_, block.size, &Block::size) < kSmallBlocksKept);
  }
  // The smallest block that is large enough, unless it would waste a quarter; of equal ones, one that is ready.
  std::vector<Block>::iterator FindKept(uint64_t size) {
    auto best = kept_.end();
    for (auto i = kept_.begin(); i != kept_.end(); ++i) {
      if (i->size < size || i->size > size + size / 4) continue;
      if (best == kept_.end() || std::tie(i->size, i->offered) < std::tie(best->size, best->offered)) best = i;
    }
    return best;
  }
  // Between calls some blocks stay mapped, but the system may take their pages whenever it needs memory. Getting new
  // pages costs more than most steps.
  void Idle(std::unique_lock<std::mutex>& guard) {
    std::vector<Block> gone;
    while (keptBytes_ > kIdleLimit) {
      gone.push_back(kept_.front());
      keptBytes_ -= kept_.front().size;
      kept_.erase(kept_.begin());
    }
    uint64_t newer = keptBytes_;
    for (Block& block : kept_) {  // most calls change nothing here and must stay cheap
      if (newer > kReadyLimit) Offer(block);
      newer -= block.size;
    }
    guard.unlock();
    for (const Block& block : gone) os::UnmapPages(block.start, block.size);
    guard.lock();
  }
  void ReturnAll(std::unique_lock<std::mutex>& guard) {
    std::vector<Block> gone;
    gone.swap(kept_);
    keptBytes_ = 0;
    guard.unlock();
    for (const Block& block : gone) os::UnmapPages(block.start, block.size);
    guard.lock();
  }

  std::mutex lock_;
  std::vector<Block> used_, kept_;  // kept in the order in which they were freed
  uint64_t keptBytes_ = 0;
  const uint64_t limit_ = std::min<uint64_t>(os::PhysicalMemory() / 8, 2ull << 30);
  int scopes_ = 0;
  std::chrono::steady_clock::time_point lastOffer_;  // while calls overlapped
};

Cache& TheCache() {
  static auto* cache = new Cache;  // outlives static objects that still free planes at exit
  return *cache;
}

void* Allocate(uint64_t bytes, bool cleared) noexcept {
  if (bytes > kLargestPlane) return nullptr;
  if (kWholePages && bytes >= kSmallestKept) {
    try {
      bool isNew = false;
      void* block = TheCache().Allocate(bytes, isNew);
      // Clearing a kept block takes a fraction of the time in which the system finds and clears new pages.
      if (block && cleared && !isNew) std::memset(block, 0, bytes);
      return block;
    } catch (...) {
      return nullptr;
    }
  }
  void* block = nullptr;
  if (posix_memalign(&block, 64, std::max<uint64_t>(bytes, 1)) != 0) return nullptr;
  if (cleared) std::memset(block, 0, bytes);
  return block;
}

}  // namespace

void* AllocatePlane(uint64_t bytes) noexcept { return Allocate(bytes, false); }
void* AllocateClearedPlane(uint64_t bytes) noexcept { return Allocate(bytes, true); }

void FreePlane(void* start) noexcept {
  const bool wholePages = kWholePages && start && reinterpret_cast<uintptr_t>(start) % kHugePage == 0;
  if (!wholePages || !TheCache().Free(start)) std::free(start);
}

void ReturnKeptPlanes() noexcept { TheCache().Clear(); }

PlaneCacheScope::PlaneCacheScope() noexcept { TheCache().Enter(); }
PlaneCacheScope::~PlaneCacheScope() { TheCache().Leave(); }

}  // namespace zel
