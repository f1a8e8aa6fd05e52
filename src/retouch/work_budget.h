// Stored histories come from outside: a few bytes can ask for a brush of gigabytes or for years of stamping. So all
// work is paid for before it begins. Whoever paints pays the same prices, before an edit is recorded: what is refused
// is refused under the brush, and what was painted develops.
#pragma once

#include <atomic>
#include <cmath>
#include <cstdint>

#include "base/error.h"
#include "base/geometry.h"

namespace zel {

// What things take on one thread, in nanoseconds: measured by bench/retouch_prices.cpp, with room for slower machines.
namespace price {
// Brushes: a weight that is worked out.
inline constexpr double kBrushWeight = 3;
// Stamps: a blended pixel; what a dab and a row of it take besides; a pixel around a hard line. Where a tone curve is
// blended through, as in double exposures only, a pixel takes longer but costs the same: what was painted has to show
// there too.
inline constexpr double kStampedPixel = 1.5, kCurvedPixel = 15, kStamp = 200, kStampedRow = 30, kLinePixel = 5;
// Local light: a weight that is drawn into the mask; what a dab and a row of it take besides.
inline constexpr double kLightWeight = 0.15, kLight = 100, kLightRow = 5;
// Dust: what a spot takes besides; a cell of a stored mask, one that is looked through, and one that is filled again.
inline constexpr double kSpot = 10000, kSpotCell = 100, kSearchedCell = 800, kRepairedCell = 1000;
// Conversions: a point, and a cell of a mask.
inline constexpr double kPoint = 500, kMaskCell = 16;
// Two rectangles compared; a pixel followed through the lens.
inline constexpr double kComparison = 2, kLensPixel = 16;
}  // namespace price

// Each Spend throws 3 when too little is left. Workers may share one.
class WorkBudget {
 public:
  // Ten minutes of painting at 60 moves a second, with a brush that covers a quarter of the picture. A later develop
  // may show it straightened or through another lens, and gets half as much again.
  enum class Use { Painting, Playing };
  // `picture` is the whole picture at the scale of the work, also where only a part of it is made.
  explicit WorkBudget(Size picture, Use use = Use::Playing)
      : left_((20e9 + 15e3 * static_cast<double>(AreaOf(picture))) * (use == Use::Playing ? 1.5 : 1)) {}

  void Spend(double count, double price) {
    const double amount = count * price;
    double before = left_;
    do {
      if (!(amount <= before)) throw CZelException(kZelError_OutOfMemory);
    } while (!left_.compare_exchange_weak(before, before - amount));
  }

  static uint64_t AreaOf(Size size) {
    return size.empty() ? 0 : SaturatingProduct(static_cast<uint64_t>(size.width), static_cast<uint64_t>(size.height));
  }

 private:
  std::atomic<double> left_;
};

// For the weights of a brush.
inline void PayForBrush(WorkBudget& budget, int64_t radius) {
  const int64_t side = 2 * radius + 1;
  budget.Spend(static_cast<double>(WorkBudget::AreaOf({side, side})), price::kBrushWeight);
}

// The radius of the largest brush that can be painted with; it covers the picture twice.
inline int64_t LargestBrushRadius(Size picture) {
  return 1024 + ToInt<int64_t>(std::sqrt(static_cast<double>(WorkBudget::AreaOf(picture)) / 2));
}
// The same for playing edits again. A picture is smaller once it is no longer straightened, its brushes are not.
inline int64_t LargestReplayedRadius(Size picture) { return LargestBrushRadius(picture) * 3 / 2; }

}  // namespace zel
