// Stored histories come from outside: a few bytes can ask for a brush of gigabytes or for years of stamping. Whatever
// plays one pays for its work here first. The limits grow with the picture and lie far beyond what a hand paints.
#pragma once

#include <atomic>
#include <cmath>
#include <cstdint>

#include "base/error.h"
#include "base/geometry.h"

namespace zel {

// Each Spend throws 3 when too little is left. Workers may share one.
class WorkBudget {
 public:
  // `picture` is the whole picture at the scale of the work, also where only a part of it is made.
  explicit WorkBudget(Size picture)
      : work_((uint64_t{1} << 28) + 400 * AreaOf(picture)), memory_((uint64_t{1} << 27) + 48 * AreaOf(picture)) {}

  // In the time that blending one pixel takes.
  void SpendWork(uint64_t count, uint64_t each = 1) { Spend(work_, SaturatingProduct(count, each)); }
  // In bytes that stay until the work ends.
  void SpendMemory(uint64_t count, uint64_t each = 1) { Spend(memory_, SaturatingProduct(count, each)); }

  static uint64_t AreaOf(Size size) {
    return size.empty() ? 0 : SaturatingProduct(static_cast<uint64_t>(size.width), static_cast<uint64_t>(size.height));
  }

 private:
  static void Spend(std::atomic<uint64_t>& left, uint64_t amount) {
    uint64_t before = left;
    do {
      if (amount > before) throw CZelException(kZelError_OutOfMemory);
    } while (!left.compare_exchange_weak(before, before - amount));
  }

  std::atomic<uint64_t> work_, memory_;
};

// The radius of the largest brush that can be painted with; it covers the picture twice.
inline int64_t LargestBrushRadius(Size picture) {
  return 1024 + ToInt<int64_t>(std::sqrt(static_cast<double>(WorkBudget::AreaOf(picture)) / 2));
}
// The same for playing edits again. A picture is smaller once it is no longer straightened, its brushes are not.
inline int64_t LargestReplayedRadius(Size picture) { return LargestBrushRadius(picture) * 3 / 2; }

}  // namespace zel
