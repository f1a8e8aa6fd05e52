#include "plugins/cameramodel/neutral_sharpening.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "base/numbers.h"
#include "camera/sharpening_block.h"

namespace zel {
namespace {

// Stored settings can hold anything.
double Within(double value, double most) { return value > 0 ? std::min(value, most) : 0; }

// Detail is found in linear light and added behind the tone curve, so it takes the slope of that curve. Towards black
// that would be mostly noise, and white has no room for it. `level` runs from 0 to 1023.
uint32_t LevelGain(double level) {
  constexpr double kBlack = 8, kFadeFrom = 960, kWhite = 1023, kSteepest = 2.5;
  if (level < kBlack) return static_cast<uint32_t>(128 * kSteepest * level / kBlack);
  const double slope = std::min(0.4545 * std::pow(level / kWhite, -0.5455), kSteepest);
  return static_cast<uint32_t>(128 * slope * std::clamp((kWhite - level) / (kWhite - kFadeFrom), 0.0, 1.0));
}

uint32_t ThresholdForNoise(uint32_t iso) { return iso >= 25600 ? 4 : iso >= 6400 ? 2 : iso >= 1600 ? 1 : 0; }

void Fill(const Shot& shot, ZelSharpeningBlock& block) {
  block.thresholdScale = block.positiveGain = block.negativeGain = 1;
  block.positivePercent = block.negativePercent = 100;
  // Corrections end where halos would begin to show. That limit grows with the strength like all else: a fixed one is
  // reached early, and edges would gain nothing from the upper half of the strengths.
  constexpr double kUsual = 3;
  const double strength = Within(shot.sharpness, 100) / kUsual;
  const auto limit = [strength](int32_t usual) { return static_cast<int32_t>(usual * strength); };
  block.hWeight = block.vWeight = strength > 0 ? 64 * kUsual : 0;

  // The higher the fineness, the more of the detail comes from the wider filter.
  block.hBandWeight = block.vBandWeight = std::trunc(Within(5 * shot.fineness, 32));
  block.hHighWeight = block.vHighWeight = 32 - block.hBandWeight;
  block.horizontalLowPass = block.verticalLowPass = {0, 1, 4, 6, 4, 1, 0};
  block.hHighPass = block.vHighPass = block.horizontalHighPass = block.xHighPass = {0, 0, -1, 2, -1, 0, 0};
  block.hBandPass = block.vBandPass = {0, -1, 0, 2, 0, -1, 0};
  block.meanWeights = {1, 2, 2, 2, 1};

  const uint32_t threshold = ToInt<uint32_t>(Within(shot.threshold, 1000)) + ThresholdForNoise(shot.iso);
  for (ZelSharpTable* table : {&block.vThreshold, &block.hThreshold, &block.xThreshold}) table->fill(threshold);

  block.upperLimit = limit(8000);
  block.lowerLimit = limit(-8000);
  block.highlightStops = 2;
  block.limitTarget = limit(4000);
  for (int32_t i = 0; i < std::ssize(block.amount); ++i)
    block.amount[static_cast<size_t>(i)] = static_cast<uint32_t>(limit(std::min(16 * i, 8000)));

  for (uint32_t i = 0; i < (shot.hdr ? 16384 : 1024); ++i)
    block.positiveLevelGain[i] = shot.hdr ? 16 * LevelGain(i / 16.0) : LevelGain(i);
  block.negativeLevelGain = block.positiveLevelGain;
}

}  // namespace

std::vector<uint8_t> NeutralSharpening(const Shot& shot) {
  const auto block = std::make_unique<ZelSharpeningBlock>();
  Fill(shot, *block);
  const auto* bytes = reinterpret_cast<const uint8_t*>(block.get());
  return {bytes, bytes + sizeof *block};
}

}  // namespace zel
