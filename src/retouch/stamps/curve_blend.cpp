#include "retouch/stamps/curve_blend.h"

#include <algorithm>

#include "retouch/weight_grid.h"

using namespace zel;

// Where many samples are coded alike, the one in their middle stands for them.
BlendCurve::BlendCurve(const Table& coded) : coded_(coded) {
  int32_t first = 0;
  for (int32_t code = 0; code <= kLast; ++code) {
    while (first < kLast && Coded(first) < code) ++first;
    int32_t last = first;
    while (last < kLast && Coded(last + 1) <= code) ++last;
    samples_[static_cast<size_t>(code)] = static_cast<uint16_t>((first + last) / 2);
    first = last;
  }
}

// Within a fifth of the full weight to either side.
int32_t ZelFindCurveBlendWeight(int32_t source, int32_t destination, int32_t weight, const BlendCurve& curve) {
  constexpr int32_t kReach = kFullWeight / 5;
  const int32_t a = std::clamp(source, 0, BlendCurve::kLast), b = std::clamp(destination, 0, BlendCurve::kLast);
  if (weight == 0 || weight == kFullWeight || a == b) return weight;
  const int32_t wanted = curve.SampleFor(BlendByWeight(curve.Coded(a), curve.Coded(b), weight));
  const int32_t found = (wanted - b) * kFullWeight / (a - b);
  return std::clamp(found, std::max(weight - kReach, 0), std::min(weight + kReach, kFullWeight));
}
