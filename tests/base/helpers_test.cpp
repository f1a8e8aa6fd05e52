/*
 * Tests small helpers that do not depend on each other, mostly with input that breaks a simple
 * formula: zero, NaN, negative values and the ends of the integer range. The rotation tests check
 * one function against another, since a crop is placed within the box that GetRotatedBoundingSize
 * measures. The worker override and the debug sink outlive a call, so their tests reset them at
 * the end.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numeric>
#include <string>

#include "base/call_scope.h"
#include "base/debug_print.h"
#include "base/levels.h"
#include "base/numbers.h"
#include "base/rotation.h"

using namespace zel;

TEST(Numbers, DivisorsAndMultiplesNeverDivideByZero) {
  EXPECT_EQ(GreatestCommonDivisor(12, 18), 6);
  EXPECT_EQ(GreatestCommonDivisor(7, 7), 7);
  // INT32_MIN % -1 is undefined in C++ because the quotient 2^31 does not fit, so this pair must
  // not reach a plain remainder.
  EXPECT_EQ(GreatestCommonDivisor(INT32_MIN, -1), -1);
  EXPECT_EQ(LeastCommonMultiple(6, 4), 12u);
  EXPECT_EQ(LeastCommonMultiple(0, 4), 0u);
  EXPECT_EQ(LeastCommonMultiple(0, 0), 0u);
}

// The two directions use different units: PqToLinear gives up to 10000, LinearToPq takes eight
// times that. Code 33297 is the signal 33297 / 65535 = 0.50808 and gives 100, and 800 leads back
// to the same signal.
TEST(Pq, IsThePublishedCurve) {
  const struct {
    int32_t code;
    double light;
  } cases[] = {{0, 0}, {33297, 100}, {32768, 92.25}, {65535, 10000}, {70000, 10000}};
  for (const auto& one : cases) EXPECT_NEAR(PqToLinear(one.code), one.light, 0.01);
  EXPECT_NEAR(LinearToPq(800), 0.508078, 1e-6);
  EXPECT_NEAR(LinearToPq(8000), 0.751827, 1e-6);
  // The curve itself gives a tiny signal for no light, not 0.
  EXPECT_NEAR(LinearToPq(0), 7.3096e-7, 1e-10);
  EXPECT_DOUBLE_EQ(LinearToPq(80000), 1);
  for (int32_t code = 1; code < 65536; ++code) ASSERT_GT(PqToLinear(code), PqToLinear(code - 1));
}

TEST(Levels, ChangeTheirScale) {
  const struct {
    uint32_t bits, level, scaled;
  } cases[] = {{14, 16383, 4095}, {8, 255, 4095}, {8, 0, 0}, {12, 5000, 4095}, {60, 5, 0}, {16, 0x80000000, 0}};
  for (const auto& one : cases) EXPECT_EQ(ScaleLevelTo12Bit(one.bits, one.level), one.scaled);
  // The ratio of the full scales counts, not a shift: 16383 << 2 would only be 65532.
  EXPECT_EQ(ScaleLevelTo16Bit(14, 16383), 65535u);

  uint32_t a, b, c;
  ConvertGainsToFixed12({1, 1, 2, 3, 4, 5}, &a, &b, &c);
  // 4096 stands for 1, so these gains are 0.5, 1.5 and 1.
  EXPECT_EQ(std::tuple(a, b, c), std::tuple(2048u, 6144u, 4096u));
  const CfaPhase phase = GetCfaPhase(7);
  EXPECT_EQ(std::pair(phase.column, phase.row), std::pair(1u, 1u));
}

TEST(RadialGain, RunsFromTheCentreToTheFarthestCorner) {
  // The ten entries are spread evenly from the centre to the given radius. Half the radius falls
  // on position 4.5, between 1.3 and 1.4, hence the 1.35 below.
  const double profile[] = {0.5, 1, 1.1, 1.2, 1.3, 1.4, 1.5, 1.6, 1.7, 1.8};
  double table[33];
  // 4000 x 3000 pixels of 4 um: 10 mm from the centre to a corner.
  EXPECT_EQ(BuildRadialGainTable33(profile, 10, 4000, 3000, 2000, 1500, 4000, table), kZelError_None);
  // The profile starts at 0.5, yet the table starts at 1024, which is a gain of 1.
  EXPECT_EQ(table[0], 1024);
  EXPECT_NEAR(table[32], 1.8 * 1024, 1e-6);
  EXPECT_NEAR(table[8], 1.35 * 1024, 1e-6);  // half the radius, a quarter of the area
  // NaN fails every ordered comparison, so a check for radius <= 0 alone would let it through.
  for (const double radius : {0.0, -1.0, std::nan(""), HUGE_VAL}) {
    EXPECT_EQ(BuildRadialGainTable33(profile, radius, 4000, 3000, 2000, 1500, 4000, table), kZelError_NullPointer);
  }
}

TEST(Rotation, TurnedPicturesNeedTheirBox) {
  double width, height;
  GetRotatedBoundingSize(&width, &height, 100, 50, 90);
  EXPECT_NEAR(width, 50, 1e-6);
  EXPECT_NEAR(height, 100, 1e-6);
  const tagZelFPoint corners[] = {{0, 0}, {100, 0}, {100, 50}, {0, 50}};
  tagZelFPoint turned[4];
  tagZelFRect box;
  RotateQuadBoundingBox(corners, {50, 25}, 30, turned, &box);
  GetRotatedBoundingSize(&width, &height, 100, 50, 30);
  EXPECT_NEAR(box.width, width, 1e-6);
  EXPECT_NEAR(box.height, height, 1e-6);
}

// Turned back, the four corners of the crop lie inside the picture, and one of them at its edge.
TEST(Rotation, CropsFillTheTurnedPictureAndStayInside) {
  for (const auto& [w, h] : {std::pair{6000, 4000}, {3000, 5000}}) {
    for (const double angle : {0.0, 1.0, -7.5, 30.0, -45.0}) {
      for (const tagZelFPoint aspect :
           {tagZelFPoint{3, 2}, {1, 1}, {9, 16}, {static_cast<double>(w), static_cast<double>(h)}}) {
        tagZelRect crop;
        FitAspectRectInRotatedImage(&crop, w, h, angle, aspect);
        EXPECT_NEAR(static_cast<double>(crop.width) / crop.height, aspect.x / aspect.y, 0.003);
        double boxWidth, boxHeight, nearest = 1e9;
        GetRotatedBoundingSize(&boxWidth, &boxHeight, w, h, angle);
        for (const int corner : {0, 1, 2, 3}) {
          // The crop counts from the corner of the turned picture's box, so half the box is taken
          // off to turn about the centre. Bit 0 of corner picks the right side, bit 1 the bottom.
          const tagZelFPoint at = {crop.x + (corner & 1) * crop.width - boxWidth / 2,
                                   crop.y + (corner >> 1) * crop.height - boxHeight / 2};
          tagZelFPoint back;
          RotateFPoint(&back, at, {0, 0}, -angle);
          // The distance to the closest edge over all four corners; it turns negative once a
          // corner lies outside.
          nearest = std::min({nearest, w / 2.0 - std::abs(back.x), h / 2.0 - std::abs(back.y)});
        }
        EXPECT_NEAR(nearest, 0, 2.5) << w << " " << angle << " " << aspect.x << ":" << aspect.y;
      }
    }
  }
  tagZelRect crop;
  FitAspectRectInRotatedImage(&crop, 6000, 4000, 0, {0, 0});  // no aspect: that of the picture
  EXPECT_EQ(std::tuple(crop.x, crop.y, crop.width, crop.height), std::tuple(0, 0, 6000, 4000));
  // The sides stay at 8 although the picture is only 4 high.
  FitAspectRectInRotatedImage(&crop, 6000, 4, 0, {1, 1});
  EXPECT_EQ(std::pair(crop.width, crop.height), std::pair(8, 8));
}

TEST(Bands, AreWorthTheirOverlap) {
  EXPECT_EQ(ZelClampBandCount(8, 2, 1000), 8);
  EXPECT_EQ(ZelClampBandCount(8, 100, 150), 1);
  EXPECT_EQ(ZelClampBandCount(8, -5, 3), 3);
  // Adding to this overlap in 32 bits would overflow.
  EXPECT_EQ(ZelClampBandCount(8, INT32_MAX, 3), 1);
}

TEST(Workers, FollowTheHostsWishWithinLimits) {
  for (const auto& [wanted, count] : {std::pair{-5, 1}, {200, 64}, {3, 3}}) {
    SetWorkerCountOverride(wanted);
    EXPECT_EQ(WorkerCount(), count);
  }
  // 0 takes the override away again, for the tests that follow.
  SetWorkerCountOverride(0);
  EXPECT_GE(WorkerCount(), 1);
}

TEST(DebugPrint, CutsLongLines) {
  // Only a lambda without captures converts to a plain function pointer, so heard has to be
  // static.
  static std::string heard;
  const auto before = SetDebugSink([](const char* text) { heard = text; });
  ZelDebugPrint("%s", std::string(2000, 'x').c_str());
  SetDebugSink(before);
  EXPECT_EQ(heard, std::string(1023, 'x'));
}
