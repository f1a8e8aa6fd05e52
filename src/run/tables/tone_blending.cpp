#include "run/tables/tone_blending.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "base/numbers.h"

namespace zel {
namespace {

struct WeightPoint {
  int32_t input, percent;
};
constexpr WeightPoint kWeights[] = {
    {0, 100},    {128, 100},  {384, 100},  {640, 100},  {896, 100},  {1152, 100}, {1408, 100}, {1664, 100}, {1920, 100},
    {2176, 100}, {2432, 100}, {2688, 100}, {2944, 100}, {3200, 100}, {3456, 95},  {3712, 90},  {3968, 85},  {4224, 80},
    {4736, 70},  {5248, 60},  {5760, 50},  {6272, 40},  {6784, 30},  {7296, 20},  {7808, 10},  {8320, 0},
};
static_assert(std::size(kWeights) == 26);

uint32_t Blended(uint32_t first, uint32_t second, double percent) {
  if (percent == 0 || percent == 100) return percent == 0 ? second : first;
  return ToInt<uint32_t>((second * (100 - percent) + first * percent) / 100 + 0.5);
}

}  // namespace

uint32_t StretchedWhite(uint32_t white) {
  const double stops = std::log2(white / 4095.0);
  if (!(stops > 0)) return white;
  return std::max(ToInt<uint32_t>(4095.0 * std::exp2(stops + std::min(stops, 0.58))), white);
}

uint32_t LimitedWhite(const ToneLevels& levels, int32_t exposureBase, uint32_t modelIndex) {
  if (levels.white <= 4095) return levels.white;
  const uint32_t quarter = static_cast<uint32_t>(std::max(exposureBase / 4, 1));
  uint32_t limited = 4095;
  if (modelIndex == 90) {
    // Whole ratios, as the levels of this camera were laid out.
    const double above = std::log2(levels.middle / quarter);
    if (std::log2(4095 / quarter) - above < 0.5) limited = ToInt<uint32_t>(std::exp2(above + 0.5) * levels.middle);
  } else {
    const double base = quarter;
    const double shift = std::log2(levels.middle / base);
    const double scale = std::log2(4095 / base) + std::max(shift, 0.0);
    limited = ToInt<uint32_t>(std::exp2(std::min(scale, std::log2(levels.white / base))) * base);
  }
  return std::min(limited, levels.white);
}

double BlendWeight(double input) {
  const auto above = std::find_if(std::begin(kWeights) + 1, std::end(kWeights) - 1,
                                  [&](const WeightPoint& p) { return p.input > input; });
  const WeightPoint from = above[-1], to = *above;
  const double x = std::clamp<double>(input, kWeights[0].input, std::rbegin(kWeights)->input);
  return from.percent + static_cast<double>(to.percent - from.percent) / (to.input - from.input) * (x - from.input);
}

void BlendToneTables(std::span<uint32_t> first, std::span<const uint32_t> second) {
  double percent = 100;
  for (size_t i = 4 * kWeights[13].input; i < first.size(); ++i) {
    if (i % 4 == 0 && percent > 0) percent = BlendWeight(static_cast<double>(i / 4));  // it only falls
    first[i] = Blended(first[i], second[i], percent);
  }
}

void BlendDepthTables(std::span<uint32_t> first, std::span<const uint32_t> second, const ToneLevels& levels) {
  const double high = 8.0 * levels.white, low = 8.0 * levels.middle;
  const double start = (high - low) * 0.15 + low;
  const double step = high > low ? 100 / ((1 - 0.15) * (high - low)) : 0;
  double percent = 0;
  for (size_t i = 0; i < first.size(); ++i) {
    const auto input = static_cast<double>(i);
    if (input >= high) {
      percent = 100;
    } else if (input >= start) {
      percent = std::min(percent + step, 100.0);
    }
    first[i] = Blended(first[i], second[i], percent);
    if (i > 0) first[i] = std::max(first[i], first[i - 1]);
  }
}

}  // namespace zel
