#include "imageserver/presets/pasted_levels.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "imageserver/presets/preset_blocks.h"
#include "imageserver/rules/file_rules.h"

namespace zel {
namespace {

// The lowest black, in stops from the exposure base: -5 to -11.
double LowestStop(double base) {
  double stop = -5;
  for (double limit = 128; base > limit && stop > -11; limit *= 2) --stop;
  return stop;
}

}  // namespace

ZelLevelRange ZelHalfStopLevelRange(uint32_t exposureBase, double black, double white) {
  const double base = exposureBase;
  const double floor = LowestStop(base);
  const double lowest = black > 0 ? std::max(std::log2(black / base), floor) : floor;
  return {std::exp2(lowest + 0.5) * base, white * std::exp2(-0.5)};
}

namespace {

// A middle level counts from the exposure base of its photo.
void RebaseMiddle(ZelPresetLevels& levels, uint32_t base, uint32_t pastedBase) {
  const auto [lower, upper] = ZelHalfStopLevelRange(base, levels.black, levels.white);
  const double middle = levels.middle * (static_cast<double>(base) / pastedBase);
  // Not std::clamp: where black and white are less than a stop apart, `lower` lies above `upper`.
  levels.middle = middle <= lower ? lower : std::min(middle, upper);
}

// The legacy engine has no middle level of its own. It takes the one that lies a fixed share of the way from black to
// white:
//   middle = black + share * (white - black)
// This must be half a stop away from both. Where it is too near to one of them, it is moved to that distance, and the
// other one follows to where the equation holds again.
void FitLevelsToLegacyEngine(ZelPresetLevels& levels, uint32_t exposureBase) {
  constexpr double kHalfStop = std::numbers::sqrt2;
  constexpr double kFull = 16383;  // levels always count on 14 bits; the bit depth beside them is that of the base
  const double base = kFull * exposureBase / (std::exp2(levels.bitDepth) - 1);
  const double lowest = std::exp2(LowestStop(base)) * base;
  const double share = base / (kFull - lowest);  // between the widest levels the middle lies `base` above black

  double black = std::clamp(levels.black, 0.0, kFull), white = std::clamp(levels.white, 0.0, kFull);
  const auto darkest = [&] { return black != 0 ? black : lowest; };  // a black of 0 stands for the lowest
  double middle = darkest() + share * (white - darkest());
  if (white < kHalfStop * middle || white < kHalfStop * darkest()) {  // too near to white; black only if damaged
    middle = white / kHalfStop;
    black = middle - (white - middle) * share / (1 - share);  // moves down
  }
  if (middle < kHalfStop * darkest()) {  // too near to black
    middle = kHalfStop * darkest();
    white = middle + (middle - darkest()) * (1 - share) / share;  // moves up
  }
  // Damaged levels, such as those of 0 bits, have no solution and stay.
  if (!std::isfinite(black) || !std::isfinite(middle) || !std::isfinite(white)) return;
  // The equation can put white above the scale, where all three get darker, and black below it.
  const double shrink = std::min(kFull / white, 1.0);
  levels.black = std::max(black * shrink, 0.0);
  levels.middle = middle * shrink;
  levels.white = std::min(white, kFull);
}

}  // namespace

void FitPastedLevels(PhotoState& photo) {
  const uint32_t pastedBase = photo.pending.pastedExposureBase;
  if (pastedBase == 0) return;
  const uint32_t base = photo.parse->GetOr(prop::ExposureBase, 1200);
  const bool isLegacy = HasLegacyEngineModel(*photo.parse);
  ChangeLevels(*photo.memory, [&](ZelPresetLevels& levels) {
    if (ZelHasBitDepthFlag(levels.bitDepth, kZelLevelsOfOtherPhoto)) RebaseMiddle(levels, base, pastedBase);
    levels.bitDepth = ZelClearBitDepthFlag(levels.bitDepth, kZelLevelsOfOtherPhoto);
    if (isLegacy) FitLevelsToLegacyEngine(levels, base);
  });
  photo.pending.pastedExposureBase = 0;
}

}  // namespace zel
