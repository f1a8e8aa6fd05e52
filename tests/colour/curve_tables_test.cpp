/*
 * Checks how curve blocks become lookup tables, and the helpers that prepare curves, ramps and
 * gains. A user's curve first goes through BuildToneCurveRecord, which fills a block;
 * ZelBuildCurveTable then turns the block into a table whose length and scale depend on the kind.
 * Identity and Build give the table tests a plain block and a table to start from, and each test
 * changes only the fields it is about. Refused blocks must leave the table as it was, while odd
 * but usable ones must still give a table.
 */
#include "colour/curves/curve_tables.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "colour/curves/tone_levels.h"

using namespace zel;

namespace {

// A straight line from (0, 0) to (top, top); the first point is zero from the braces. The input
// and output ranges of points also stay 0, which matters to the kinds that read them.
ZelCurveBlock Identity(uint16_t top = 16383) {
  ZelCurveBlock block{};
  block.inputHigh = block.outputHigh = 1;
  block.points.storedCount = block.points.count = 2;
  block.points.x[1] = block.points.y[1] = top;
  return block;
}

std::vector<int32_t> Build(uint32_t kind, const ZelCurveBlock& block, size_t entries, uint32_t model = 0) {
  // The -77 marks entries that were not written. The size is passed in bytes, four for each entry.
  std::vector<int32_t> table(entries, -77);
  EXPECT_TRUE(ZelBuildCurveTable(model, kind, &block, table.data(), static_cast<uint32_t>(entries * 4)));
  return table;
}

TEST(CurveTables, TheIdentityStaysTheIdentityInEveryKind) {
  struct Case {
    uint32_t kind;
    size_t entries;
    // How far the output rises per entry: the 32768 entries of the 12BitWide kind rise by 2 and so
    // end near 65534.
    double slope;
  };
  for (const auto& [kind, entries, slope] : {Case{kZelCurveKind_12Bit, 1024, 1},
                                             {kZelCurveKind_ByRange, 1024, 1},
                                             {kZelCurveKind_12BitWide, 32768, 2},
                                             {kZelCurveKind_ByRangeWide, 32768, 1},
                                             {kZelCurveKind_14Bit, 16384, 1}}) {
    const auto table = Build(kind, Identity(), entries);
    for (size_t e = 0; e < entries; ++e) {
      // One output step to either side is allowed, with a little slack for the comparison of
      // doubles.
      ASSERT_NEAR(table[e], static_cast<double>(e) * slope, 1.01 * slope) << std::hex << kind << std::dec << " " << e;
    }
  }
}

TEST(CurveTables, ShadowsDarkenAndHighlightsLift) {
  ZelCurveBlock block = Identity();
  block.shadow = -5;
  // A shadow of -5 pulls entry 128 down by 100, and further on a highlight of 5 lifts entry 892 by
  // the same 100.
  EXPECT_NEAR(Build(kZelCurveKind_12Bit, block, 1024)[128], 28, 1);
  block.shadow = 5;  // only negative shadows count
  EXPECT_NEAR(Build(kZelCurveKind_12Bit, block, 1024)[128], 128, 1);
  block.highlight = 5;
  EXPECT_NEAR(Build(kZelCurveKind_12Bit, block, 1024)[892], 992, 1);
  block.rangeSource = 1;  // the record's own words, and no reshaping
  block.points.inputHigh = block.points.outputHigh = 4095;
  // The highlight is still 5 here, so 892 coming out as 892 shows that it is no longer applied.
  EXPECT_NEAR(Build(kZelCurveKind_12Bit, block, 1024)[892], 892, 1);
}

TEST(CurveTables, SignedCurvesMirror) {
  ZelCurveBlock block = Identity();
  block.points.x[1] = 255;
  block.points.y[1] = 127;
  const auto odd = Build(kZelCurveKind_SignedWide, block, 65536);
  EXPECT_EQ(odd[32768], 0);
  // The middle entry stands for 0. Counting starts at 1 and ends before 32768, because entry 0 has
  // no partner: that would be entry 65536, one past the end.
  for (int k = 1; k < 32768; k += 997) EXPECT_EQ(odd[32768 - k], -odd[32768 + k]);
  EXPECT_NEAR(odd[32768 + 20000], 20000, 1);
  const auto small = Build(kZelCurveKind_Signed, block, 2048);
  EXPECT_NEAR(small[1024 + 500], 500, 1);
  EXPECT_EQ(small[1024 - 500], -small[1024 + 500]);
}

TEST(CurveTables, PointTablesFollowTheUsersCurve) {
  ZelToneCurvePoints curve{8, {0, 255, 0, 255}, 3, {{0, 0}, {128, 64}, {255, 255}}};
  for (uint32_t interpolation : {0u, 1u}) {
    ZelCurveBlock block;
    ASSERT_TRUE(BuildToneCurveRecord(interpolation, &curve, &block));
    const auto wide = Build(kZelCurveKind_PointsWide, block, 65536);
    EXPECT_EQ(wide[0], 0);
    EXPECT_EQ(wide[65535], 65535);
    // 257 is 65535 / 255, so the user's point (128, 64) is expected at entry 32896 with the value
    // 16448.
    EXPECT_NEAR(wide[128 * 257], 64 * 257, 400);
    EXPECT_TRUE(std::is_sorted(wide.begin(), wide.end()));
    const auto narrow = Build(kZelCurveKind_Points, block, 1024);
    // The same point on a 10-bit scale: 128 * 1023 / 255 is about 514, and 64 * 1023 / 255 about
    // 257.
    EXPECT_NEAR(narrow[514], 257, 8);
  }
  ZelCurveBlock line;
  // Interpolation 1 joins the points by straight lines, so half of the way to the middle point
  // gives half of its height.
  ASSERT_TRUE(BuildToneCurveRecord(1, &curve, &line));
  EXPECT_NEAR(Build(kZelCurveKind_PointsWide, line, 65536)[16448], 8224, 70);  // half way to the middle point

  line.points.count = 4;  // with a step in it
  std::ranges::copy(std::array<uint16_t, 4>{0, 1000, 1000, 65535}, line.points.x);
  std::ranges::copy(std::array<uint16_t, 4>{0, 1000, 30000, 65535}, line.points.y);
  // Of the two points at 1000 the later one counts from there on. One entry further the line has
  // risen by 35535 / 64535, about 0.55, and the fraction is dropped.
  EXPECT_EQ(Build(kZelCurveKind_PointsWide, line, 65536)[1001], 30000);
}

// A host that moves the end points leaves the range of the curve as it was. Black and white must follow the others.
TEST(CurveTables, EndPointsCountWithinAWholeRange) {
  for (const auto& [first, last] : {std::pair<ZelToneCurvePoint, ZelToneCurvePoint>{{0, 40}, {255, 200}},
                                    {{30, 20}, {220, 230}},
                                    {{0, 255}, {255, 0}}})
    for (uint32_t interpolation : {0u, 1u}) {
      ZelToneCurvePoints curve{8, {0, 255, 0, 255}, 2, {first, last}};
      ZelCurveBlock block;
      ASSERT_TRUE(BuildToneCurveRecord(interpolation, &curve, &block));
      const auto table = Build(kZelCurveKind_PointsWide, block, 65536);
      // Entries up to the first point hold its height. Multiplying by 256 instead of 257 stays on
      // the near side of the point: 30 gives 7680, while the point lies at 7710.
      for (const size_t dark : {size_t{0}, size_t{first.x} * 256}) EXPECT_NEAR(table[dark] / 257, first.y, 2) << dark;
      // From the last point on its height is kept. Checking 65534 next to 65535 shows that the
      // final entry doesn't jump away from its neighbour.
      for (const size_t light : {size_t{last.x} * 257, size_t{65534}, size_t{65535}})
        EXPECT_NEAR(table[light] / 257, last.y, 2) << light;
    }
}

TEST(CurveTables, DamagedBlocksLeaveTheTableOrARisingOne) {
  std::vector<int32_t> table(65536, -77);
  // A refusal has to return false and write nothing. The table is shared by all these calls, so a
  // single stray write also fails the checks after it.
  const auto refused = [&](uint32_t kind, const ZelCurveBlock* block, uint32_t bytes) {
    const bool built = ZelBuildCurveTable(0, kind, block, table.data(), bytes);
    return !built && std::all_of(table.begin(), table.end(), [](int32_t v) { return v == -77; });
  };
  EXPECT_TRUE(refused(kZelCurveKind_12Bit, nullptr, 4096));
  const ZelCurveBlock sound = Identity();
  EXPECT_TRUE(refused(0x2E0504, &sound, 4096));
  // A curve needs at least two points, and 65 are already too many.
  for (uint16_t count : {0, 1, 65, 65535}) {
    ZelCurveBlock block = Identity();
    block.points.count = count;
    EXPECT_TRUE(refused(kZelCurveKind_12Bit, &block, 4096)) << count;
  }
  // Eleven points are too many for this kind, well below the 65 refused above.
  ZelCurveBlock eleven = Identity();
  eleven.points.count = 11;
  EXPECT_TRUE(refused(kZelCurveKind_Points, &eleven, 4096));
  const ZelCurveBlock good = Identity();
  // 4092 bytes are 1023 entries, one short of what this kind needs; the next size is one entry
  // short as well.
  EXPECT_TRUE(refused(kZelCurveKind_12Bit, &good, 4092));
  EXPECT_TRUE(refused(kZelCurveKind_SignedWide, &good, 65536 * 4 - 4));

  ZelCurveBlock twice = Identity();
  twice.points.count = twice.points.storedCount = 4;
  const uint16_t x[] = {0, 8000, 8000, 16383}, y[] = {0, 1, 8000, 16383};
  std::copy(x, x + 4, twice.points.x);
  std::copy(y, y + 4, twice.points.y);
  const auto rising = Build(kZelCurveKind_12Bit, twice, 1024);
  EXPECT_TRUE(std::is_sorted(rising.begin(), rising.end()));
  // Entry 500 lies near 8007 on the scale of the points, just past the doubled 8000, so the second
  // height of 8000 must count there and not the 1.
  EXPECT_NEAR(rising[500], 500, 2);

  ZelCurveBlock bright = Identity();  // a white level above the scale: the curve ends outside the table
  bright.inputHigh = 1.3;
  // The curve ends at about 1023 / 1.3 = 787, well below 900.
  EXPECT_LT(Build(kZelCurveKind_12Bit, bright, 1024)[1023], 900);
  for (double odd : {double{NAN}, -1.0, 1e300, 0.0}) {
    ZelCurveBlock block = Identity();
    // All four fields get the odd number at once. Build only demands that a table is made; its
    // values are not looked at.
    block.inputHigh = block.outputLow = block.shadow = block.highlight = odd;
    for (const auto& [kind, entries] : {std::pair{kZelCurveKind_12Bit, 1024}, {kZelCurveKind_ByRangeWide, 32768}}) {
      Build(kind, block, static_cast<size_t>(entries));
    }
  }
  ZelCurveBlock empty = Identity();
  empty.interpolation = 1;
  Build(kZelCurveKind_PointsWide, empty, 65536);  // input high 0
}

TEST(CurveRecords, RescalingMapsInnerPointsAndSetsTheEnds) {
  ZelToneCurve source, target{};
  InitToneCurve(&source);
  source.pointCount = 3;
  source.points[1] = {100, 50};
  source.points[2] = {255, 255};
  // The output range becomes 0 to 510 for a source range of 0 to 255, so a height of 50 becomes
  // 100 while x stays. The count of the target is not set, which leaves that to the caller.
  RescaleToneCurvePoints(&source, &target, 510, 0, 255, 0);
  EXPECT_EQ(target.points[1].x, 100u);
  EXPECT_EQ(target.points[1].y, 100u);
  EXPECT_EQ(target.points[2].y, 510u);
  EXPECT_EQ(target.pointCount, 0u);
  // With a count of 0 or above 16 no points are copied, but the limits are still set.
  for (uint32_t count : {0u, 17u, 0xFFFFFFFFu}) {
    source.pointCount = count;
    ZelToneCurve untouched{};
    RescaleToneCurvePoints(&source, &untouched, 510, 0, 255, 0);
    EXPECT_EQ(untouched.outputMax, 510u);
    EXPECT_EQ(untouched.points[1].x, 0u);
  }
}

TEST(ToneLevels, RampsAndHighSensitivities) {
  uint16_t table[100];
  FillRampTable(table, 100, 175, 5, 128, 10);
  // The fall from 175 to 128 over five entries uses the whole step 47 / 5 = 9. The 2 lost in
  // rounding fall into the last step, from 139 to 128.
  const uint16_t expected[] = {175, 175, 175, 175, 175, 175, 166, 157, 148, 139, 128};
  EXPECT_TRUE(std::equal(std::begin(expected), std::end(expected), table));
  BuildHighIsoCurve(table, 100, 1, 12800, 75, 0);
  EXPECT_EQ(table[0], 145);
  EXPECT_EQ(table[99], 128);
  // Each case breaks one condition: not enabled, disabled, or a sensitivity of only 6400. The
  // table is then 128 throughout.
  for (const auto& [enable, iso, disable] : {std::tuple{0, 12800, 0}, {1, 12800, 1}, {1, 6400, 0}}) {
    BuildHighIsoCurve(table, 100, enable, static_cast<uint32_t>(iso), 75, disable);
    EXPECT_EQ(std::count(table, table + 100, 128), 100);
  }
}

TEST(ToneLevels, CurvesStretchToALowerWhiteLevelAndMeetTheEnd) {
  std::vector<uint16_t> curve(1024), out1(1024), out2(1024, 9), out3(1024), out4(1024);
  for (size_t i = 0; i < 1024; ++i) curve[i] = static_cast<uint16_t>(i * 60);
  const ZelChannelCurve channel{curve.data(), 65535, 900};
  ResampleChannelCurves(out1.data(), out2.data(), out3.data(), out4.data(), channel, channel, channel, 4095);
  EXPECT_TRUE(std::equal(curve.begin(), curve.begin() + 900, out1.begin()));
  // out2 was filled with 9, so this 0 must have been written by the call.
  EXPECT_EQ(out2[1023], 0);
  ResampleChannelCurves(out1.data(), out2.data(), out3.data(), out4.data(), channel, channel, channel, 3000);
  // The curve is squeezed towards the start: entry 300 reads from 300 * 4095 / 3000 = 409.5, and
  // 60 is one step of the curve.
  EXPECT_NEAR(out4[300], curve[409], 60);
  EXPECT_EQ(out4[1023], curve[1023]);
  const ZelChannelCurve all{curve.data(), 0, 0};  // every entry reaches the threshold
  ResampleChannelCurves(out1.data(), out2.data(), out3.data(), out4.data(), all, all, all, 4095);
  EXPECT_EQ(out1[1023], curve[1023]);
}

TEST(ToneLevels, CompensatedGain) {
  const struct {
    int32_t level, mode, flag, gain;
  } cases[] = {{50, 1, 0, 2133}, {150, 1, 0, 2090}, {50, 0, 0, 2038}, {150, 0, 0, 1969}, {150, 0, 1, 1988}};
  for (const auto& c : cases) {
    uint32_t value = 500;
    EXPECT_EQ(ComputeCompensatedGain1024(&value, 1.0, c.level, c.mode, c.flag), 1024);
    EXPECT_EQ(value, 500u);
    // Halving the value would need a plain gain of 2048; level, mode and flag shift it to either
    // side of that. At a factor of 1.0 no shift is applied.
    EXPECT_EQ(ComputeCompensatedGain1024(&value, 0.5, c.level, c.mode, c.flag), c.gain);
    EXPECT_EQ(value, 250u);
  }
}

TEST(ToneLevels, CompressedLevelsAndClampedRamps) {
  // A last argument of 1 forces the compression; with 0 these levels pass through unchanged.
  for (const auto& [level, expected] : {std::pair{120.0, 105.0}, {50, 60}, {-20, 15}}) {
    double forced = 0, left = 0;
    CompressLevelAboveBase(0, level, 20, &forced, 1);
    CompressLevelAboveBase(0, level, 20, &left, 0);
    EXPECT_EQ(std::pair(forced, left), std::pair(expected, level));
  }
  uint16_t ramp[256];
  BuildClampedRampTable256(ramp, {.p0 = 0, .start = 10, .floor = 5, .height = 20, .slope = 16, .shift = 1});
  // Entry 20 is 10 past the start: 10 * 16 >> 1 = 80. Entry 50 would reach 320 but stops at (5 +
  // 20) * 16 >> 1 = 200, and the lower end is held at 5 * 16 >> 1 = 40.
  for (const auto& [i, expected] : {std::pair{0, 40}, {10, 40}, {20, 80}, {50, 200}, {255, 200}})
    EXPECT_EQ(ramp[i], expected) << i;
}

}  // namespace
