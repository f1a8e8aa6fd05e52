/*
 * Reads brightness and contrast from the limits of a tone curve and moves curves to wanted values.
 * The limits define a straight line: its height halfway between inputs 0 and 255 is the
 * brightness, its angle the contrast. A change walks the limits towards the target step by step,
 * maps the points from an untouched copy at each step, and finally pushes points apart that came
 * too close. ZelCurveOnSliders sits on top and remembers the starting curve, so that repeated
 * moves do not add up their rounding. The last two functions convert between a position in a
 * narrow window and a fraction of it.
 */
#include "colour/curves/curve_sliders.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "base/numbers.h"

using namespace zel;

namespace {

constexpr double kHalfPi = 1.570796;

// Stored curves can hold anything.
uint32_t Level(uint32_t stored) { return static_cast<uint32_t>(std::clamp(static_cast<int32_t>(stored), 0, 255)); }

// Has to run before a curve is taken as source, as the later arithmetic expects levels of 0 to 255
// and a count that fits the array. A stored level with its highest bit set reads as negative and
// becomes 0.
void LimitLevels(ZelToneCurve& curve) {
  for (uint32_t* level : {&curve.inputMin, &curve.inputMax, &curve.outputMin, &curve.outputMax}) *level = Level(*level);
  curve.pointCount = std::min(curve.pointCount, kZelToneCurveMaxPoints);
  for (ZelToneCurvePoint& point : curve.points) point = {Level(point.x), Level(point.y)};
}

// Signed and wide, because limits on their way to a result may leave 0 to 255; CarryInto brings
// them back.
struct Ranges {
  int64_t inMin, inMax, outMin, outMax;

  explicit Ranges(const ZelToneCurve& curve)
      : inMin(Level(curve.inputMin)),
        inMax(Level(curve.inputMax)),
        outMin(Level(curve.outputMin)),
        outMax(Level(curve.outputMax)) {}
  Ranges(int64_t inMin, int64_t inMax, int64_t outMin, int64_t outMax)
      : inMin(inMin), inMax(inMax), outMin(outMin), outMax(outMax) {}
};

int64_t Divide(int64_t a, int64_t b) { return b == 0 ? 0 : a / b; }

// The straight line through the ends of a curve, at inputs 0 and 255.
struct Line {
  int64_t low, high;
  int64_t middle() const { return (low + high) / 2; }
};
// Inputs 50 to 200 over outputs 0 to 255 give low = 0 - 50 * 255 / 150 = -85 and high = 205 * 255
// / 150 = 348, so the ends may lie far outside the levels. Without any input width the output
// limits stand in for them.
Line ExtendedLine(const Ranges& r) {
  const int64_t rise = r.outMax - r.outMin, run = r.inMax - r.inMin;
  if (run == 0) return {r.outMin, r.outMax};
  return {r.inMin == 0 ? r.outMin : r.outMin - r.inMin * rise / run,
          r.inMax == 255 ? r.outMax : r.outMin + (255 - r.inMin) * rise / run};
}

// Slider value to level: -100 gives 0, 0 gives 1000 * 2550 / 20000 = 127, 50 gives 191 and 100
// gives 255. The inner clamp keeps huge values from overflowing the product.
int64_t TargetLevel(double value) {
  return std::clamp<int64_t>((1000 - ToInt<int64_t>(std::clamp(value, -1e6, 1e6) * -10)) * 2550 / 20000, 0, 255);
}

// Widens a pair to at least 8 around its middle and keeps it within 0 to 255. High 100 and low 97
// become 102 and 95, then the odd step makes high 103. A crossed pair is uncrossed the same way.
void SpreadPair(int64_t& high, int64_t& low) {
  if (high - low >= 8) return;
  const int64_t half = (8 - (high - low)) / 2;
  high += half;
  low -= half;
  if (high - low < 8) (high < 132 ? high : low) += high < 132 ? 1 : -1;
  if (high > 255) {
    high = 255;
    if (255 - low < 8) {
      low = 247;
      return;
    }
  }
  if (low < 0) {
    low = 0;
    high = std::max<int64_t>(high, 8);
  }
}

// Expects limits that may be out of range and leaves the curve with maxima at least 8 above the
// minima. The points are mapped from `source`, not from the last step, so rounding does not pile
// up over the steps.
void CarryInto(const ZelToneCurve& source, ZelToneCurve& curve, Ranges r) {
  r.inMax = std::min<int64_t>(r.inMax, 255);
  r.outMax = std::min<int64_t>(r.outMax, 255);
  r.inMin = std::max<int64_t>(r.inMin, 0);
  r.outMin = std::max<int64_t>(r.outMin, 0);
  SpreadPair(r.inMax, r.inMin);
  SpreadPair(r.outMax, r.outMin);
  curve.inputMin = static_cast<uint32_t>(r.inMin);
  curve.inputMax = static_cast<uint32_t>(r.inMax);
  curve.outputMin = static_cast<uint32_t>(r.outMin);
  curve.outputMax = static_cast<uint32_t>(r.outMax);
  RescaleToneCurvePoints(&source, &curve, static_cast<double>(r.outMax), static_cast<double>(r.outMin),
                         static_cast<double>(r.inMax), static_cast<double>(r.inMin));
}

// Shifts the source's line up or down until its middle is at `level`, then puts the limits where
// it leaves the square. For the identity and level 191 the shift is 64 and the line runs from 64
// to 319; it reaches 255 at input 191, which gives inputs 0 to 191 and outputs 64 to 255.
void ShiftToMidpoint(int64_t level, const ZelToneCurve& source, ZelToneCurve& curve) {
  const Ranges s(source), c(curve);
  const Line line = ExtendedLine(s);
  const int64_t shift = level - line.middle(), a = line.low + shift, b = line.high + shift;
  Ranges r(s.inMin, s.inMax, a, b);
  // A level line meets neither end.
  const auto inputAtTop = [&] { return a == b ? r.inMax : (255 - a) * 255 / (b - a); };
  const auto inputAtBottom = [&] { return a == b ? r.inMin : 255 * a / (a - b); };
  if (b >= 255) {
    r.outMax = 255;
    r.inMax = inputAtTop();
  }
  if (a < 1) {
    r.inMin = inputAtBottom();
    r.outMin = 0;
  }
  // An end found beyond the input scale is cut back to its edge, and the output follows the line
  // to that place.
  if (r.inMax > 255) {
    r.outMax = Divide((255 - r.inMin) * (r.outMax - r.outMin), r.inMax - r.inMin) + r.outMin;
    r.inMax = 255;
  }
  if (r.inMin < 0) {
    r.outMin -= Divide((r.outMax - r.outMin) * r.inMin, r.inMax - r.inMin);
    r.inMin = 0;
  }
  // `c` holds the limits of the previous step. An end that stood on the source's input limit but
  // off the edge of the output stays on that limit, and only its output moves.
  if (c.outMin != 0 && c.inMin == s.inMin) {
    r.inMin = s.inMin;
    r.outMin = std::max<int64_t>(s.outMin + shift, 0);
  }
  if (c.outMax != 255 && c.inMax == s.inMax) {
    r.inMax = s.inMax;
    r.outMax = std::min<int64_t>(s.outMax + shift, 255);
  }
  // Here the end has returned to the source's input limit although the previous step was clearly
  // elsewhere, so its input is taken from the line again.
  if (r.inMax == s.inMax && r.outMax != 255 && std::abs(r.inMax - c.inMax) > 2) r.inMax = inputAtTop();
  if (r.inMin == s.inMin && r.outMin != 0 && std::abs(r.inMin - c.inMin) > 2) r.inMin = inputAtBottom();
  CarryInto(source, curve, r);
}

// Turns the line around its height at input 127.5, so the brightness stays. Level 191 is an angle
// of about 67 degrees and a slope of about 2.4: from the identity, the full output then takes
// about 106 input levels.
void SlopeToContrast(int64_t level, const ZelToneCurve& source, ZelToneCurve& curve) {
  const Ranges c(curve);
  // Keeps the slope away from 0, by which the code divides, and from the pole of the tangent.
  const int64_t s = std::clamp<int64_t>(level, 5, 250);
  const double slope = std::tan(static_cast<double>(s) * kHalfPi / 255);
  const Line line = ExtendedLine(Ranges(source));
  const double b = static_cast<double>(line.low + line.high) / 2 - 127.5 * slope;
  Ranges r(0, 255, 0, 255);
  const bool plainEnds = (c.outMax == 255 && c.outMin == 0) || (c.inMax == 255 && c.inMin == 0);
  // Level 127 has a slope just below 1; with plain ends on either axis it is taken as neutral and
  // gives exactly 0 to 255.
  if (!(s == 127 && plainEnds)) {
    r.inMax = ToInt<int64_t>((static_cast<double>(c.outMax) - b) / slope + 0.5);
    r.outMax = c.outMax;
    // The top end keeps its previous output where the line reaches that inside the input scale.
    // Otherwise it sits at input 255 and takes its output from the line; the bottom end below
    // mirrors this.
    if (!(r.inMax < 255 && (c.inMax != 255 || c.outMax >= 255))) {
      r.inMax = 255;
      r.outMax = ToInt<int64_t>(255 * slope + b + 0.5);
    }
    r.inMin = ToInt<int64_t>((static_cast<double>(c.outMin) - b) / slope + 0.5);
    r.outMin = c.outMin;
    if (!(r.inMin > 0 && (c.inMin != 0 || c.outMin < 1))) {
      r.inMin = 0;
      r.outMin = ToInt<int64_t>(b + 0.5);
    }
  }
  CarryInto(source, curve, r);
}

// Brings the curve to the level in single steps, as a host's slider would.
template <class Step>
void Approach(int64_t from, int64_t to, const ZelToneCurve& source, ZelToneCurve& curve, Step step) {
  // The steps matter because each one reads the limits that the one before left in `curve`. A
  // steep line can have its middle thousands of levels away, so at most 1024 are walked before the
  // jump to the target.
  const int64_t distance = std::min<int64_t>(std::abs(from - to), 1024), direction = from >= to ? -1 : 1;
  if (distance > 1)
    for (int64_t i = 0; i < distance; ++i) step(from + direction * i, source, curve);
  step(to, source, curve);
}

// Pushes points to the right until neighbours are 4 apart: 250, 252, 255 become 250, 254, 258. As
// that passes 255, the last is set to 255 and the others are pulled back, to 247, 251, 255. The
// input limits widen with the points.
bool KeepPointsApart(ZelToneCurve& curve) {
  const uint32_t count = curve.pointCount;
  bool moved = false;
  for (uint32_t i = 1; i < count; ++i) {
    const int64_t least = int64_t{curve.points[i - 1].x} + 4;
    if (curve.points[i].x >= least) continue;
    curve.points[i].x = static_cast<uint32_t>(least);
    moved = true;
  }
  if (!moved) return false;
  const uint32_t last = curve.points[count - 1].x;
  if (last > curve.inputMax) {
    curve.inputMax = std::min(last, 255u);
    if (last > 255) {
      curve.points[count - 1].x = 255;
      for (uint32_t i = count - 1; i-- > 0;)
        if (int64_t{curve.points[i + 1].x} - curve.points[i].x < 4) curve.points[i].x = curve.points[i + 1].x - 4;
      curve.inputMin = std::min(curve.inputMin, curve.points[0].x);
    }
  }
  return true;
}

ZelCurveSliders SlidersOf(const ZelToneCurve& curve) {
  return {static_cast<double>(ZelCalcBrightnessFromLevels(curve)),
          static_cast<double>(ZelCalcContrastFromLevels(curve))};
}

}  // namespace

int32_t ZelCalcBrightnessFromLevels(const ZelToneCurve& curve) {
  const Ranges r(curve);
  const int64_t high = ExtendedLine(r).high;
  // With the lower input limit at 255 the divisor is 0, and Divide then leaves the output minimum
  // as it is.
  const int64_t low = r.inMin == 0 ? r.outMin : r.outMin - Divide(r.inMin * (high - r.outMin), 255 - r.inMin);
  const int64_t middle = (low + high) / 2;
  // The two divisors let both ends reach the full value: middle 0 gives -127 * 100 / 127 = -100,
  // and 255 gives 128 * 100 / 128 = 100.
  return static_cast<int32_t>(std::clamp<int64_t>((middle - 127) * 100 / (middle < 127 ? 127 : 128), -100, 100));
}

int32_t ZelCalcContrastFromLevels(const ZelToneCurve& curve) {
  const Ranges r(curve);
  // A vertical line is full contrast, while a range that is a single point tells nothing and
  // counts as 0.
  if (r.inMax == r.inMin) return r.outMax == r.outMin ? 0 : 100;
  const double angle = std::atan(static_cast<double>(r.outMax - r.outMin) / static_cast<double>(r.inMax - r.inMin));
  // 45 degrees gives 0, a level line -100.
  return std::clamp(-100 - ToInt(angle / -kHalfPi * 200), -100, 100);
}

bool ZelApplyBrightnessToToneCurve(double value, ZelToneCurve& curve) {
  if (curve.pointCount == 0) return false;
  LimitLevels(curve);
  const ZelToneCurve source = curve;
  // The walk starts at the curve's own middle, where the shift is still 0.
  Approach(ExtendedLine(Ranges(source)).middle(), TargetLevel(value), source, curve, ShiftToMidpoint);
  return KeepPointsApart(curve);
}

bool ZelApplyContrastToToneCurve(double value, double brightness, ZelToneCurve& curve) {
  if (curve.pointCount == 0) return false;
  LimitLevels(curve);
  const ZelToneCurve source = curve;
  // Unlike brightness, this walk starts from the neutral level and not from what the curve shows.
  Approach(127, TargetLevel(value), source, curve, SlopeToContrast);
  const bool hasPlainEnds =
      curve.inputMin == 0 && curve.inputMax == 255 && curve.outputMin == 0 && curve.outputMax == 255;
  // Plain ends carry no brightness any more, so it is applied anew from the other slider.
  if (hasPlainEnds && brightness != 0) return ZelApplyBrightnessToToneCurve(brightness, curve);
  const int64_t before = (int64_t{curve.inputMin} + curve.inputMax) / 2;
  if (!KeepPointsApart(curve)) return false;
  // Moving the points apart to one side would change the brightness as well.
  const int64_t shift = before - (int64_t{curve.inputMin} + curve.inputMax) / 2;
  // Points 100, 101, 102, 108 within 100 to 108 become 100, 104, 108, 112, and the middle moves
  // from 104 to 106; moving all by -2 restores it. This is left out where it would push a limit to
  // the edge or past it.
  if (shift < 0 ? curve.inputMin + shift > 0 : shift > 0 && curve.inputMax + shift < 255) {
    const auto move = [shift](uint32_t& x) { x = static_cast<uint32_t>(std::max<int64_t>(x + shift, 0)); };
    move(curve.inputMin);
    move(curve.inputMax);
    for (uint32_t i = 0; i < curve.pointCount; ++i) move(curve.points[i].x);
  }
  return true;
}

ZelCurveSliders ZelCurveOnSliders::Move(ZelCurveSliders shown, double ZelCurveSliders::*slider, double value,
                                        ZelToneCurve& curve) {
  // Any difference from the curve this object last wrote means that someone else changed it, so
  // the start is taken afresh.
  if (std::memcmp(&curve, &moved_, sizeof curve) != 0) Begin(shown, curve);
  wanted_.*slider = value;
  // Back at the drawn position, Put finds no slider that differs and hands out the drawn curve
  // untouched.
  const bool isBack = wanted_ == drawn_.at;
  const bool corrected = Put(wanted_, isBack ? drawn_ : base_, curve);
  moved_ = curve;
  return corrected ? SlidersOf(curve) : wanted_;
}

void ZelWidenLimitsToPoints(ZelToneCurveSet& curves) {
  for (ZelToneCurve* curve : {&curves.master, &curves.red, &curves.green, &curves.blue}) {
    const auto isOutside = [curve](const ZelToneCurvePoint& point) {
      return point.x < curve->inputMin || point.x > curve->inputMax || point.y < curve->outputMin ||
             point.y > curve->outputMax;
    };
    const uint32_t count = std::min(curve->pointCount, kZelToneCurveMaxPoints);
    // One point outside on either axis opens both ranges fully; the points themselves stay.
    if (!std::any_of(curve->points, curve->points + count, isOutside)) continue;
    curve->inputMin = curve->outputMin = 0;
    curve->inputMax = curve->outputMax = 255;
  }
}

// Where the sliders alone explain the ends of the curve, as in a saved photo, it starts from plain ends.
void ZelCurveOnSliders::Begin(ZelCurveSliders shown, const ZelToneCurve& curve) {
  wanted_ = shown;
  drawn_ = {curve, shown}, base_ = {curve, {}};
  // The base is the curve stretched to plain ends with both sliders at 0. Putting the sliders on
  // it should bring back the ends of the given curve; where it does not, the curve itself becomes
  // the start, with the values read from it.
  RescaleToneCurvePoints(&curve, &base_.curve, 255, 0, 255, 0);
  ZelToneCurve again;
  Put(shown, base_, again);
  const auto ends = [](const ZelToneCurve& c) {
    // The remainder keeps the index inside the array for a count of 0 too, where the subtraction
    // wraps.
    const ZelToneCurvePoint &first = c.points[0], &last = c.points[(c.pointCount - 1) % std::size(c.points)];
    return std::array{first.x, first.y, last.x, last.y};
  };
  if (ends(again) != ends(curve)) base_ = drawn_ = {curve, SlidersOf(curve)};
}

ZelCurveSliders ZelCurveOnSliders::Of(ZelCurveSliders shown, const ZelToneCurve& curve) {
  ZelCurveOnSliders moved;
  moved.Begin(shown, curve);
  return moved.drawn_.at;
}

// True when its points had to be moved apart.
bool ZelCurveOnSliders::Put(ZelCurveSliders sliders, const Placed& start, ZelToneCurve& curve) {
  curve = start.curve;
  bool corrected = false;
  // Brightness goes first, since the contrast step turns the line around the height it finds.
  if (sliders.brightness != start.at.brightness) corrected |= ZelApplyBrightnessToToneCurve(sliders.brightness, curve);
  if (sliders.contrast != start.at.contrast)
    corrected |= ZelApplyContrastToToneCurve(sliders.contrast, sliders.brightness, curve);
  return corrected;
}

// With limits 24 and 70 and centre 25 the window is 24 to 27, and a fraction of 0.5 gives 25.5.
double ZelFractionToRangeValue(int32_t min, int32_t max, double centre, double fraction) {
  const double low = std::max<double>(centre - 2, min), high = std::min<double>(centre + 2, max);
  return low + (high - low) * std::clamp(fraction, 0.0, 1.0);
}

double ZelRangeValueToFraction(int32_t min, int32_t max, double centre, double value) {
  const double low = std::max<double>(centre - 2, min), high = std::min<double>(centre + 2, max);
  // An empty window answers 0 instead of dividing by its width.
  return high > low ? (std::clamp(value, low, high) - low) / (high - low) : 0.0;
}
