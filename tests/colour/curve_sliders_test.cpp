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
    EXPECT_FALSE(ZelApplyContrastToToneCurve(value, hard));
    EXPECT_NEAR(ZelCalcContrastFromLevels(hard), value, 3);
    EXPECT_NEAR(ZelCalcBrightnessFromLevels(hard), 0, 2);
  }
}

TEST(CurveSliders, ContrastTurnsAroundTheMiddle) {
  ZelToneCurve curve;
  InitToneCurve(&curve);
  ZelApplyContrastToToneCurve(60, curve);
  EXPECT_EQ(curve.inputMin + curve.inputMax, 255u);
  EXPECT_EQ(curve.outputMin, 0u);
  EXPECT_EQ(curve.outputMax, 255u);
}

TEST(CurveSliders, DamagedCurvesAreHarmless) {
  for (const uint32_t number : {0u, 1u, 0x7FFFFFFFu, 0xFFFFFFFFu}) {
    ZelToneCurve curve{};
    curve.inputMin = curve.outputMax = number;
    curve.inputMax = curve.outputMin = ~number;
    curve.pointCount = number;
    for (auto& point : curve.points) point = {number, number};
    for (const double value : {-1e300, 50.0, 1e300}) {
      (void)ZelApplyBrightnessToToneCurve(value, curve);
      (void)ZelApplyContrastToToneCurve(value, curve);
      EXPECT_LE(ZelCalcBrightnessFromLevels(curve), 100);
      EXPECT_LE(ZelCalcContrastFromLevels(curve), 100);
    }
  }
  ZelToneCurve upright, point;
  InitToneCurve(&upright);
  upright.inputMin = upright.inputMax = 100;
  point = upright;
  point.outputMax = 0;
  EXPECT_EQ(ZelCalcContrastFromLevels(upright), 100);
  EXPECT_EQ(ZelCalcContrastFromLevels(point), 0);
}

TEST(CurveSliders, AFocalLengthMovesWithinTwoMillimetres) {
  EXPECT_EQ(ZelRangeValueToFraction(24, 70, 50, 51), 0.75);
  EXPECT_EQ(ZelFractionToRangeValue(8, 15, 10, 0.5), 10);
  EXPECT_EQ(ZelFractionToRangeValue(24, 70, 24, 0), 24);
  EXPECT_EQ(ZelRangeValueToFraction(50, 50, 50, 50), 0);
}
