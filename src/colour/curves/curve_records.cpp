/*
 * Sets tone curves to the identity and tests for it, maps the points of a curve from its own
 * ranges to new ones, and fills the table of hue sectors.
 */
#include "colour/curves/curve_records.h"

#include "base/numbers.h"

using namespace zel;

// The whole struct is assigned, so points after the second become zero as well.
void zel::InitToneCurve(ZelToneCurve* curve) { *curve = {8, 0, 255, 0, 255, 2, {{0, 0}, {255, 255}}}; }

void zel::InitToneCurveSet(ZelToneCurveSet* set) {
  *set = {};
  for (ZelToneCurve* curve : {&set->master, &set->red, &set->green, &set->blue}) InitToneCurve(curve);
}

bool zel::ZelIsToneCurveDefault(const ZelToneCurve& curve) {
  // A zeroed curve counts as default, whatever its other fields hold.
  if (curve.bitDepth == 0 || curve.pointCount == 0) return true;
  const ZelToneCurvePoint &first = curve.points[0], &last = curve.points[1];
  // The test wants exactly two points: a third one on the diagonal makes the curve count as
  // changed.
  return curve.bitDepth == 8 && curve.pointCount == 2 && curve.inputMin == 0 && curve.inputMax == 255 &&
         curve.outputMin == 0 && curve.outputMax == 255 && first.x == 0 && first.y == 0 && last.x == 255 &&
         last.y == 255;
}

bool zel::ZelIsToneCurveSetDefault(const ZelToneCurveSet& set) {
  return ZelIsToneCurveDefault(set.master) && ZelIsToneCurveDefault(set.red) && ZelIsToneCurveDefault(set.green) &&
         ZelIsToneCurveDefault(set.blue);
}

void zel::RescaleToneCurvePoints(const ZelToneCurve* source, ZelToneCurve* target, double newOutputMax,
                                 double newOutputMin, double newInputMax, double newInputMin) {
  const auto word = [](double value) { return static_cast<uint32_t>(ToInt<uint16_t>(value)); };
  const auto map = [](uint32_t value, uint32_t oldMin, uint32_t oldMax, double newMin, double newMax) {
    // A range without width divides by 1 instead of 0.
    const double range = oldMax == oldMin ? 1.0 : static_cast<double>(oldMax) - oldMin;
    return ToInt<uint32_t>((static_cast<double>(value) - oldMin) * (newMax - newMin) / range + newMin + 0.5);
  };

  const uint32_t count = source->pointCount;
  // With other counts no point is copied, yet the new ranges are still written below.
  if (count >= 2 && count <= kZelToneCurveMaxPoints) {
    for (uint32_t i = 0; i < count; ++i) {  // ends that a host has drawn inside the range stay inside
      const ZelToneCurvePoint point = source->points[i];
      target->points[i] = {map(point.x, source->inputMin, source->inputMax, newInputMin, newInputMax),
                           map(point.y, source->outputMin, source->outputMax, newOutputMin, newOutputMax)};
    }
  }
  // The ranges are written after the loop, so a call with the same curve as source and target
  // still maps from the old ones.
  target->inputMin = word(newInputMin);
  target->inputMax = word(newInputMax);
  target->outputMin = word(newOutputMin);
  target->outputMax = word(newOutputMax);
}

void zel::InitEightAxisHueTable(ZelHueAxisRecord table[kHueAxisCount]) {
  // Neighbours share a bound, and widths differ: the first sector spans 30 degrees, the fourth 90,
  // from 75 to 165.
  constexpr double kBounds[kHueAxisCount + 1] = {345, 15, 45, 75, 165, 210, 255, 300, 345};
  for (uint32_t axis = 0; axis < kHueAxisCount; ++axis) {
    // This relies on the eight property ids being consecutive, in the order of the bounds.
    table[axis] = {kBounds[axis], 0, kBounds[axis + 1], kZelPropertyColorAdjustRed + axis, 0};
  }
}
