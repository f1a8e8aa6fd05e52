/*
 * Checks that brightness and contrast can be laid on a tone curve and read back from it. The Apply
 * functions change a curve directly, the Calc functions work out slider values from its limits,
 * and ZelCurveOnSliders makes single slider moves while remembering what the curve alone can't
 * tell. Assigning a fresh one stands for a save, after which the curve and the slider position are
 * all that is left. Levels are whole numbers, so values read back are compared with some room.
 */
#include "colour/curves/curve_sliders.h"

#include <gtest/gtest.h>

using namespace zel;

TEST(CurveSliders, ACurveStandsForTheValueItWasMovedTo) {
  ZelToneCurve neutral;
  InitToneCurve(&neutral);
  EXPECT_EQ(ZelCalcBrightnessFromLevels(neutral), 0);
  EXPECT_EQ(ZelCalcContrastFromLevels(neutral), 0);
  for (const double value : {-60.0, -20.0, 0.0, 20.0, 60.0}) {
    ZelToneCurve bright = neutral, hard = neutral;
    EXPECT_FALSE(ZelApplyBrightnessToToneCurve(value, bright));
    EXPECT_NEAR(ZelCalcBrightnessFromLevels(bright), value, 2);
    EXPECT_FALSE(ZelApplyContrastToToneCurve(value, 0, hard));
    EXPECT_NEAR(ZelCalcContrastFromLevels(hard), value, 3);
    EXPECT_NEAR(ZelCalcBrightnessFromLevels(hard), 0, 2);
  }
}

TEST(CurveSliders, ContrastTurnsAroundTheMiddle) {
  ZelToneCurve curve;
  InitToneCurve(&curve);
  ZelApplyContrastToToneCurve(60, 0, curve);
  // A sum of 255 means that both limits stand equally far from the middle, as 40 and 215 would.
  EXPECT_EQ(curve.inputMin + curve.inputMax, 255u);
  EXPECT_EQ(curve.outputMin, 0u);
  EXPECT_EQ(curve.outputMax, 255u);
}

TEST(CurveSliders, KeepTheBlackPointThatAHostHasDrawn) {
  ZelToneCurve curve;
  InitToneCurve(&curve);
  curve.points[0] = {30, 0}, curve.points[1] = {255, 230};
  ZelToneCurve bright = curve, hard = curve;
  ZelApplyBrightnessToToneCurve(0.5, bright);
  ZelApplyContrastToToneCurve(0.5, 0, hard);
  for (const ZelToneCurve& moved : {bright, hard}) {
    // Half a unit moves a point by one level at most, so an end point put back to 0 or 255 would
    // show here.
    EXPECT_NEAR(moved.points[0].x, 30, 1);
    EXPECT_NEAR(moved.points[1].y, 230, 1);
  }
}

// Hosts may set limits of their own; only those that cut points off give way.
TEST(CurveSliders, LimitsWidenOnlyForPointsBeyondThem) {
  // The first point lies on two limits and still counts as inside; the others pass one limit by a
  // single level.
  const struct {
    ZelToneCurvePoint point;
    bool isBeyond;
  } cases[] = {{{20, 230}, false}, {{19, 100}, true}, {{231, 100}, true}, {{100, 19}, true}, {{100, 231}, true}};
  for (ZelToneCurve ZelToneCurveSet::*channel :
       {&ZelToneCurveSet::master, &ZelToneCurveSet::red, &ZelToneCurveSet::green, &ZelToneCurveSet::blue})
    for (const auto& c : cases) {
      ZelToneCurveSet curves{};
      curves.*channel = {8, 20, 230, 20, 230, 3, {{20, 20}, c.point, {230, 230}}};
      ZelWidenLimitsToPoints(curves);
      const ZelToneCurve& curve = curves.*channel;
      const std::array limits{curve.inputMin, curve.inputMax, curve.outputMin, curve.outputMax};
      // A point beyond one limit opens all four, not just the one it passed.
      EXPECT_EQ(limits, (c.isBeyond ? std::array{0u, 255u, 0u, 255u} : std::array{20u, 230u, 20u, 230u}))
          << c.point.x << ", " << c.point.y;
    }
}

// As a host drags them: many small moves, with a save between them, when the curve alone tells where they stand.
TEST(CurveSliders, LeaveTheDrawnCurveAsItWas) {
  ZelToneCurve plain, bent, withBlackPoint;
  for (ZelToneCurve* curve : {&plain, &bent, &withBlackPoint}) InitToneCurve(curve);
  bent.pointCount = 4;
  bent.points[1] = {64, 50}, bent.points[2] = {190, 215}, bent.points[3] = {255, 255};
  withBlackPoint.points[0] = {30, 0};
  constexpr auto kBrightness = &ZelCurveSliders::brightness, kContrast = &ZelCurveSliders::contrast;
  const auto distance = [](const ZelToneCurve& a, const ZelToneCurve& b) {
    int most = 0;
    // The coordinates are unsigned: 30 - 40 wraps round, and the cast to int turns it back into
    // -10.
    for (uint32_t i = 0; i < a.pointCount; ++i)
      most = std::max({most, std::abs(static_cast<int>(a.points[i].x - b.points[i].x)),
                       std::abs(static_cast<int>(a.points[i].y - b.points[i].y))});
    return most;
  };
  for (const ZelToneCurve& drawn : {plain, bent, withBlackPoint})
    for (const ZelCurveSliders far : {ZelCurveSliders{20, 20}, {-13, -8}, {67, -58}, {-40, 60}, {30, 100}}) {
      SCOPED_TRACE(testing::Message() << drawn.points[1].x << ' ' << far.brightness << ' ' << far.contrast);
      ZelCurveOnSliders moves;
      ZelToneCurve curve = drawn, bright = drawn;
      ZelCurveSliders at;
      // Each share is taken of the way still left, from the position the last move returned. If
      // that is the one asked for, going from 0 to 20 passes 6 and 14.4.
      const auto drag = [&](double ZelCurveSliders::*slider, double to) {
        for (const double share : {0.3, 0.6, 1.0})
          at = moves.Move(at, slider, at.*slider + (to - at.*slider) * share, curve);
      };
      ZelApplyBrightnessToToneCurve(far.brightness, bright);
      // With contrast back at 0 the curve must equal the one that brightness alone gives in a
      // single step, so rounding must not pile up over the moves.
      drag(kBrightness, far.brightness), drag(kContrast, far.contrast), drag(kContrast, 0);
      EXPECT_EQ(distance(curve, bright), 0);
      drag(kBrightness, 0);
      EXPECT_EQ(distance(curve, drawn), 0);

      // This leaves out withBlackPoint and the position {30, 100}, because the checks below throw
      // the moves away.
      if (far.contrast == 100 || drawn.points[0].x != 0) continue;  // only the moves know what was there
      drag(kBrightness, far.brightness), drag(kContrast, far.contrast);
      moves = {};
      const ZelToneCurve found = curve;
      const ZelCurveSliders there = at;
      // The moves are forgotten but the position is kept; going away and back must still end on
      // the same points.
      drag(kContrast, 5), drag(kContrast, there.contrast);
      EXPECT_EQ(distance(curve, found), 0);
      moves = {};
      drag(kBrightness, 0), drag(kContrast, 0);
      // The way back now starts from rounded coordinates, so two levels of difference are allowed.
      EXPECT_LE(distance(curve, drawn), 2);
    }
}

TEST(CurveSliders, KeepTheEndsOfACurveApart) {
  for (int brightness = -100; brightness <= 100; brightness += 4)
    for (int contrast = -100; contrast <= 100; contrast += 4) {
      ZelToneCurve curve;
      InitToneCurve(&curve);
      ZelApplyBrightnessToToneCurve(brightness, curve);
      ZelApplyContrastToToneCurve(contrast, brightness, curve);
      // The 8 is added to the lower limit because an unsigned difference would wrap to a huge
      // number if the limits had crossed.
      EXPECT_GE(curve.inputMax, curve.inputMin + 8) << brightness << ", " << contrast;
      EXPECT_GE(curve.outputMax, curve.outputMin + 8) << brightness << ", " << contrast;
    }
}

TEST(CurveSliders, DamagedCurvesAreHarmless) {
  for (const uint32_t number : {0u, 1u, 0x7FFFFFFFu, 0xFFFFFFFFu}) {
    ZelToneCurve curve{};
    curve.inputMin = curve.outputMax = number;
    // For 0 the input range is 0 to 0xFFFFFFFF and the output range is upside down. The curve
    // isn't reset between values, so later calls also meet what earlier ones left in it.
    curve.inputMax = curve.outputMin = ~number;
    curve.pointCount = number;
    for (auto& point : curve.points) point = {number, number};
    for (const double value : {-1e300, 50.0, 1e300}) {
      (void)ZelApplyBrightnessToToneCurve(value, curve);
      (void)ZelApplyContrastToToneCurve(value, value, curve);
      (void)ZelCurveOnSliders().Move({value, 7}, &ZelCurveSliders::contrast, value, curve);
      EXPECT_LE(ZelCalcBrightnessFromLevels(curve), 100);
      EXPECT_LE(ZelCalcContrastFromLevels(curve), 100);
    }
  }
  ZelToneCurve upright, point;
  InitToneCurve(&upright);
  // An upright line has no input width to divide by and counts as full contrast. Without output
  // height as well, the curve is a single point and counts as 0.
  upright.inputMin = upright.inputMax = 100;
  point = upright;
  point.outputMax = 0;
  EXPECT_EQ(ZelCalcContrastFromLevels(upright), 100);
  EXPECT_EQ(ZelCalcContrastFromLevels(point), 0);
}

TEST(CurveSliders, AFocalLengthMovesWithinTwoMillimetres) {
  // The slider spans two millimetres to each side of the third argument, within the first two: 48
  // to 52 here, so 51 is (51 - 48) / 4 = 0.75. Around 24 it starts at 24 rather than 22, and a
  // span without width gives 0.
  EXPECT_EQ(ZelRangeValueToFraction(24, 70, 50, 51), 0.75);
  EXPECT_EQ(ZelFractionToRangeValue(8, 15, 10, 0.5), 10);
  EXPECT_EQ(ZelFractionToRangeValue(24, 70, 24, 0), 24);
  EXPECT_EQ(ZelRangeValueToFraction(50, 50, 50, 50), 0);
}
