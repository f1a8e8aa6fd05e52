/*
 * Converts numbers between scales: PQ signal and light, levels of different bit depths, gains in
 * fixed point, a lens profile as a table over a picture, and the start of a colour pattern. The
 * functions share no state and can be called in any order.
 */
#include "base/levels.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"

namespace zel {
namespace {

// c1 + c2 equals 1 + c3, so full light gives a signal of 1.
constexpr double m1 = 0.1593017578125, m2 = 78.84375, c1 = 0.8359375, c2 = 18.8515625, c3 = 18.6875;

uint32_t ScaleLevel(uint32_t target, uint32_t bits, uint32_t level) {
  const auto value = static_cast<int32_t>(level);
  // Levels above INT32_MAX turn negative in the cast and end as 0 too.
  if (value <= 0) return 0;
  const uint32_t distance = bits <= target ? target - bits : bits - target;
  if (distance >= 32) return 0;
  // Going up fills the new low bits with ones: from 8 to 12 bits, 255 gives 256 * 16 - 1 = 4095
  // and 1 gives 31. Going down drops the low bits.
  const int64_t scaled = bits <= target ? ((int64_t{value} + 1) << distance) - 1 : value >> distance;
  // Catches a level too large for its own `bits`: 300 as 8 bits would give 4815 and becomes 4095.
  return static_cast<uint32_t>(std::min<int64_t>(scaled, (int64_t{1} << target) - 1));
}

}  // namespace

double PqToLinear(int32_t code) {
  const double signal = std::clamp(code, 0, 65535) / 65535.0;
  if (signal == 0) return 0;
  const double root = std::pow(signal, 1 / m2);
  return std::min(std::pow(std::max(root - c1, 0.0) / (c2 - c3 * root), 1 / m1) * 10000, 10000.0);
}

double LinearToPq(int32_t eighths) {
  const double light = std::pow(std::clamp(eighths, 0, 80000) / 80000.0, m1);
  return std::pow((c1 + c2 * light) / (1 + c3 * light), m2);
}

uint32_t ScaleLevelTo12Bit(uint32_t bits, uint32_t level) { return ScaleLevel(12, bits, level); }
uint32_t ScaleLevelTo14Bit(uint32_t bits, uint32_t level) { return ScaleLevel(14, bits, level); }
uint32_t ScaleLevelTo16Bit(uint32_t bits, uint32_t level) { return ScaleLevel(16, bits, level); }

void ConvertGainsToFixed12(const double (&gains)[6], uint32_t* first, uint32_t* second, uint32_t* third,
                           uint32_t* fourth, uint32_t* fifth) {
  if (!first || !second || !third) return;
  // With e = 1 the scale is 2048, so a gain of 1.5 becomes 3072.
  const double scale = 4096 / std::exp2(gains[0]);
  const auto fixed = [scale](double gain) { return ToInt<uint32_t>(scale * gain); };
  *first = fixed(gains[1]);
  *second = fixed(gains[3]);
  *third = fixed(gains[2]);
  if (fourth) *fourth = fixed(gains[4]);
  if (fifth) *fifth = fixed(gains[5]);
}

ZelError BuildRadialGainTable33(const double (&profile)[10], double radius, uint32_t width, uint32_t height,
                                double centreX, double centreY, int32_t pitch, double (&table)[33]) {
  if (!std::isfinite(radius) || radius <= 0) return kZelError_NullPointer;
  // On each axis the farther edge counts, so an off-centre middle still reaches the farthest
  // corner.
  const double dx = std::max(std::abs(centreX), std::abs(centreX - width));
  const double dy = std::max(std::abs(centreY), std::abs(centreY - height));
  const double farthest = std::sqrt(dx * dx + dy * dy) * pitch / 1000 / 1000;
  for (int i = 0; i <= 32; ++i) {
    // The root makes the areas equal: entry 8 lies halfway to the corner. The ten profile points
    // are radius / 9 apart, hence the 9.
    const double wanted = std::sqrt(i * farthest * farthest / 32) / radius * 9;
    // Beyond `radius` the last profile value holds.
    const double x = wanted > 0 ? std::min(wanted, 9.0) : 0;
    const int below = static_cast<int>(x), above = std::min(below + 1, 9);
    const double gain = profile[below] + (profile[above] - profile[below]) * (x - below);
    table[i] = std::max(gain * 1024, 1024.0);
  }
  return kZelError_None;
}

CfaPhase GetCfaPhase(uint32_t patternCode) {
  // Codes 5 to 8 repeat 1 to 4: 6 gives column 0, row 0, as 2 does.
  constexpr CfaPhase kPhases[] = {{1, 0}, {0, 0}, {1, 1}, {0, 1}};
  return patternCode >= 1 && patternCode <= 8 ? kPhases[(patternCode - 1) % 4] : CfaPhase{0, 0};
}

}  // namespace zel
