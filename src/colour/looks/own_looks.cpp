/*
 * Changes a colour in three steps: the hue axes first, then a tone curve on the luma, then the
 * distance of each channel from that luma. The constructor folds the row of a Lookset and the
 * user's steps into these numbers once, so that a call only calculates. The monochrome look weighs
 * the channels into one grey, sends it through the same tone curve and adds a fixed tint.
 */
#include "colour/looks/own_looks.h"

#include <algorithm>
#include <cmath>

#include "colour/curves/curve_records.h"
#include "colour/looks/monochrome_look.h"
#include "property/looksets.h"

namespace zel {
namespace {

enum Axis { kRed, kOrange };

struct Row {
  uint32_t lookset = kLooksetStandard;
  double contrast = 0, lift = 0, saturation = 1;
  std::array<ZelHueAxisChange, kHueAxisCount> axes{};  // red, orange, yellow, green, aqua, blue ...
};
constexpr Row kRows[] = {
    {kLooksetPortrait, -0.05, 0.015, 1, {{{2, -0.5, 1}, {-2, -0.5, 1.5}}}},
    {kLooksetLandscape, 0.12, 0, 1.08, {{{}, {}, {}, {4, 1.5, 0}, {0, 1.5, -0.5}, {0, 1.5, -1}}}},
    {kLooksetNeutral, -0.10, 0, 0.85},
    {kLooksetFine, -0.06, 0, 1.06},
};
constexpr double kContrastPerStep = 0.04, kDegreesPerStep = 2, kSaturationPerStep = 0.08;

// A clamp lets NaN through, and it would then spread to every colour, so it counts as no step.
double Limited(double step) { return std::isnan(step) ? 0 : std::clamp(step, -4.0, 4.0); }

}  // namespace

OwnLook::OwnLook(uint32_t lookset, LookSteps steps) {
  const auto found = std::ranges::find(kRows, lookset, &Row::lookset);
  Row row = found != std::end(kRows) ? *found : Row{};
  steps = {Limited(steps.contrast), Limited(steps.colourTone), Limited(steps.saturation)};
  for (const Axis axis : {kRed, kOrange}) row.axes[axis].hue += kDegreesPerStep * steps.colourTone;
  contrast_ = row.contrast + kContrastPerStep * steps.contrast;
  lift_ = row.lift;
  // Steps scale the saturation of the row instead of adding to it: 0.85 with step -4 becomes 0.85
  // x 0.68 = 0.578.
  saturation_ = row.saturation * (1 + kSaturationPerStep * steps.saturation);
  hues_ = HueTable(HueAxesWith(row.axes));
  changesNothing_ = found == std::end(kRows) && steps == LookSteps{};
}

RgbColour OwnLook::operator()(RgbColour colour) const {
  colour = hues_(colour);
  const double luma = colour.Luma(), t = std::clamp(luma, 0.0, 1.0);
  // The factor 4t(1 - t) is 0 at black and white and 1 in the middle, which holds both ends in
  // place. Contrast 0.12 moves 0.75 up to 0.7725 and 0.25 down to 0.2275.
  const double toned = luma + 4 * t * (1 - t) * (contrast_ * (t - 0.5) + lift_);
  return colour.Each([&](double value) { return toned + (value - luma) * saturation_; });
}

ColourChange MonochromeLook(uint32_t filter, uint32_t toning, double contrastStep) {
  const MonochromeWeights w = kMonochromeFilters[filter < std::size(kMonochromeFilters) ? filter : 0];
  const MonochromeToning t = kMonochromeTonings[toning < std::size(kMonochromeTonings) ? toning : 0];
  constexpr double kTop = 65535;
  const RgbColour tint{(1.402 * t.v + t.red) / kTop, (t.green - 0.344 * t.u - 0.714 * t.v) / kTop,
                       (1.772 * t.u + t.blue) / kTop};
  return [w, tint, tone = OwnLook(kLooksetMonochrome, {.contrast = contrastStep})](RgbColour c) {
    const double luma = (w.red * c.red + w.green * c.green + w.blue * c.blue) / 16384;
    // Three equal channels stay equal in OwnLook, so one of them is enough.
    const double grey = tone({luma, luma, luma}).green;
    return tint.Each([&](double offset) { return grey + offset; });
  };
}

std::array<HueRange, 8> HueAxesWith(const std::array<ZelHueAxisChange, 8>& changes) {
  ZelHueAxisRecord axes[kHueAxisCount];
  InitEightAxisHueTable(axes);
  std::array<HueRange, kHueAxisCount> ranges;
  for (size_t i = 0; i < ranges.size(); ++i) ranges[i] = {axes[i].lower, axes[i].upper, changes[i]};
  return ranges;
}

}  // namespace zel
