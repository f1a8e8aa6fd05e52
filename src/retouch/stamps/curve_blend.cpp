#include "retouch/stamps/curve_blend.h"

#include <algorithm>
#include <cstdlib>
#include <numbers>

#include "retouch/weight_grid.h"

using namespace zel;

// A search by the golden section, within a fifth of the full weight to either side.
int32_t ZelFindCurveBlendWeight(int32_t source, int32_t destination, int32_t weight, const BlendCurve& curve) {
  if (weight == 0 || weight == kFullWeight) return weight;
  constexpr int32_t kLast = std::tuple_size_v<BlendCurve> - 1, kMostSteps = 50;
  constexpr double kReach = kFullWeight / 5.0, kGolden = std::numbers::phi - 1;
  const int32_t a = std::clamp(source, 0, kLast), b = std::clamp(destination, 0, kLast);
  const auto coded = [&](int32_t sample) -> int32_t { return curve[static_cast<size_t>(sample)]; };
  const int32_t target = BlendByWeight(coded(a), coded(b), weight);
  const auto errorOf = [&](int32_t w) { return std::abs(target - coded(BlendByWeight(a, b, w))); };

  int32_t low = std::max(ToInt(weight - kReach), 0), high = std::min(ToInt(weight + kReach), kFullWeight);
  int32_t left = ToInt(high - (high - low) * kGolden), right = ToInt(low + (high - low) * kGolden);
  int32_t leftError = errorOf(left), rightError = errorOf(right);
  for (int32_t step = 0; step < kMostSteps; ++step) {
    const bool lower = rightError > leftError;
    if (high - low < 2) {
      const int32_t end = errorOf(high) >= errorOf(low) ? low : high;
      return errorOf(end) < leftError ? end : lower ? left : right;
    }
    if (lower) {
      high = right, right = left, rightError = leftError;
      left = ToInt(low + (high - low) * (1 - kGolden));
      leftError = errorOf(left);
    } else {
      low = left, left = right, leftError = rightError;
      right = ToInt(high - (high - low) * (1 - kGolden));
      rightError = errorOf(right);
    }
  }
  return weight;
}
