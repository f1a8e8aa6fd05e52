/*
 * Changes colours depending on their hue. The constructor spreads the change of each range over a
 * table in steps of half a degree, weighted by a Flank for either side, and adds up what overlaps.
 * Read collects stored ranges and hands them to that constructor. For a colour, the call operator
 * finds the hue, gets the change there from ChangeAt, turns the hue and then applies saturation
 * and luminance.
 */
#include "platform/profiledata/hue_table.h"

#include <algorithm>
#include <cmath>

namespace zel {
namespace {

constexpr int32_t kStepsPerDegree = 2, kSteps = 360 * kStepsPerDegree;

// From 0 up to 360.
double Around(double degrees) { return degrees - 360 * std::floor(degrees / 360); }

// A range from 330 to 30 has a difference of -300 and so a width of 60. The full circle is a case
// of its own, because Around would make 0 of 360.
double WidthOf(const HueRange& range) {
  return range.upper - range.lower >= 360 ? 360 : Around(range.upper - range.lower);
}

// How much a range counts on one side of its middle.
struct Flank {
  double full, none;  // distances from the middle

  // Towards a neighbour the weight falls from this middle to the other one. Two adjoining ranges
  // of 60 degrees each count 0.5 at their common end, and everywhere between the middles their
  // weights add up to 1. Without a neighbour, such a range counts fully up to 30 degrees from its
  // middle and ends at 45.
  Flank(const HueRange& range, const HueRange* neighbour) {
    constexpr double kFade = 15;
    const double half = WidthOf(range) / 2;
    full = neighbour ? 0 : half;
    none = half + (neighbour ? WidthOf(*neighbour) / 2 : kFade);
  }
  double WeightAt(double distance) const {
    // The division is reached only when `none` is greater than `full`, so it never divides by 0.
    return distance <= full ? 1 : distance >= none ? 0 : (none - distance) / (none - full);
  }
};

// The other range whose `end` lies at this hue.
const HueRange* Adjoining(std::span<const HueRange> ranges, const HueRange& range, double HueRange::*end, double hue) {
  // Hues are compared on the circle, so an end at 360 meets one at 0. They must match exactly, and
  // the first match wins.
  for (const HueRange& other : ranges)
    if (&other != &range && Around(other.*end) == Around(hue)) return &other;
  return nullptr;
}

ZelHueAxisChange Limited(const ZelHueAxisChange& change) {
  // The test for NaN is needed because clamp would let it through.
  const auto within = [](double value, double most) { return std::isnan(value) ? 0 : std::clamp(value, -most, most); };
  return {within(change.hue, 180), within(change.saturation, 100), within(change.luminance, 100)};
}

// Needs a chroma above 0, and `most` must equal one of the channels. For (1, 0, 0.5) the sixth is
// -0.5, which gives 330 degrees.
double HueOf(const RgbColour& c, double most, double chroma) {
  const double sixth = most == c.red     ? (c.green - c.blue) / chroma
                       : most == c.green ? (c.blue - c.red) / chroma + 2
                                         : (c.red - c.green) / chroma + 4;
  return sixth < 0 ? sixth * 60 + 360 : sixth * 60;
}

// The reverse of HueOf: builds the colour with this hue, greatest channel and chroma. At 120
// degrees k is 1 for red, 5 for green and 3 for blue, so green gets `most` and the others `most -
// chroma`.
RgbColour OfHue(double degrees, double most, double chroma) {
  const double sixth = Around(degrees) / 60;
  const auto channel = [&](double offset) {
    const double k = offset + sixth >= 6 ? offset + sixth - 6 : offset + sixth;
    return most - chroma * std::clamp(std::min(k, 4 - k), 0.0, 1.0);
  };
  return {channel(5), channel(3), channel(1)};
}

struct Quadruple {
  enum Kind : int32_t { kLowerHue = 1, kUpperHue = 2, kChange = 3 };
  static constexpr size_t kBytes = 16;
  using KindField = Field<int32_t, 0>;
  using Hue = Field<int32_t, 4>;
  using SaturationPercent = Field<int32_t, 8>;
  using LuminancePercent = Field<int32_t, 12>;
};

// The length must be a multiple of 16 bytes. Other kinds are skipped, a repeated kind overwrites
// the earlier one, and what is missing stays 0.
HueRange ReadRange(ByteView quadruples) {
  HueRange range{};
  for (; !quadruples.empty(); quadruples = quadruples.Part(Quadruple::kBytes)) {
    const int32_t kind = Quadruple::KindField::Read(quadruples);
    const double hue = Quadruple::Hue::Read(quadruples);
    if (kind == Quadruple::kLowerHue) range.lower = hue;
    if (kind == Quadruple::kUpperHue) range.upper = hue;
    if (kind == Quadruple::kChange)
      range.change = {hue, Quadruple::SaturationPercent::Read(quadruples) / 10.0,
                      Quadruple::LuminancePercent::Read(quadruples) / 10.0};
  }
  return range;
}

}  // namespace

HueTable::HueTable(std::span<const HueRange> ranges) {
  for (const HueRange& range : ranges) {
    const ZelHueAxisChange change = Limited(range.change);
    // Skipped before the table gets its size, so that it stays empty when no range changes
    // anything.
    if (change.hue == 0 && change.saturation == 0 && change.luminance == 0) continue;
    // The additional entry lets ChangeAt read the one after the last step. For later ranges the
    // size is already right and the sums stay.
    changes_.resize(kSteps + 1);
    const Flank below(range, Adjoining(ranges, range, &HueRange::upper, range.lower));
    const Flank above(range, Adjoining(ranges, range, &HueRange::lower, range.upper));
    const double middle = range.lower + WidthOf(range) / 2;
    for (size_t step = 0; step < changes_.size(); ++step) {
      const double behind = Around(static_cast<double>(step) / kStepsPerDegree - middle);
      // `behind` is the way up from the middle, 360 - `behind` the way down. With the middle at
      // 30, hue 10 has 340 up and 20 down. The larger weight counts, so a wide range is not added
      // twice.
      const double weight = std::max(above.WeightAt(behind), below.WeightAt(360 - behind));
      changes_[step].hue += weight * change.hue;
      changes_[step].saturation += weight * change.saturation;
      changes_[step].luminance += weight * change.luminance;
    }
  }
}

// After a failure `bytes` may already stand inside the table, so a caller cannot read on from
// there.
std::optional<HueTable> HueTable::Read(ByteView& bytes, Layout layout) {
  constexpr uint32_t kMostRanges = 32;
  constexpr size_t kWord = sizeof(uint32_t);
  const auto count = bytes.TryGet<uint32_t>(kWord);  // behind a word that means nothing here
  if (!count || *count > kMostRanges) return {};
  bytes = bytes.Part(2 * kWord);
  std::vector<HueRange> ranges;
  for (uint32_t i = 0; i < *count; ++i) {
    const auto used = bytes.TryGet<uint32_t>(0);
    if (!used || *used > layout.mostQuadruples || !bytes.Holds(kWord, *used * Quadruple::kBytes)) return {};
    ranges.push_back(ReadRange(bytes.Part(kWord, *used * Quadruple::kBytes)));
    // With room for 3 quadruples and 2 in use, the next range starts 52 bytes on, or 36 when
    // packed.
    bytes = bytes.Part(kWord + (layout.packed ? *used : layout.mostQuadruples) * Quadruple::kBytes);
  }
  return HueTable(ranges);
}

// Needs a table that is not empty and degrees from 0 to 360. At 10.25 degrees the place is 20.5,
// halfway between entries 20 and 21.
ZelHueAxisChange HueTable::ChangeAt(double degrees) const {
  const double place = degrees * kStepsPerDegree;
  // 360 degrees belongs to the last step with a fraction of 1, so that step + 1 still exists.
  const int32_t step = std::min(static_cast<int32_t>(place), kSteps - 1);
  const ZelHueAxisChange &from = changes_[static_cast<size_t>(step)], &to = changes_[static_cast<size_t>(step) + 1];
  const auto between = [&](double a, double b) { return a + (place - step) * (b - a); };
  return {between(from.hue, to.hue), between(from.saturation, to.saturation), between(from.luminance, to.luminance)};
}

RgbColour HueTable::operator()(RgbColour colour) const {
  const double most = std::max({colour.red, colour.green, colour.blue});
  const double chroma = most - std::min({colour.red, colour.green, colour.blue});
  // Greys stop here, before anything divides by the chroma or the greatest channel. Written as a
  // negation, the test also returns colours whose chroma is no number.
  if (changes_.empty() || !(chroma > 0 && most > 0)) return colour;
  const double degrees = HueOf(colour, most, chroma);
  const ZelHueAxisChange change = ChangeAt(degrees);
  const RgbColour turned = OfHue(degrees + change.hue, most, chroma);
  // Hue and saturation keep the luma; pale colours follow a change of luminance less than strong ones.
  const double luma = colour.Luma(), from = turned.Luma(), saturation = std::max(1 + change.saturation / 10, 0.0);
  // A luminance of 10 makes a fully saturated colour 1.5 times as light, and one with half that
  // saturation 1.25 times. The ratio is capped because a negative channel makes the chroma larger
  // than `most`.
  const double light = std::max(1 + change.luminance / 10 * std::min(chroma / most, 1.0) / 2, 0.0);
  // Distances from the turned colour's luma are scaled and set on the old luma. A saturation of
  // -10 gives the factor 0 and so a grey of that luma.
  return turned.Each([&](double value) { return (luma + (value - from) * saturation) * light; });
}

}  // namespace zel
