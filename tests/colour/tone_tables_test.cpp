/*
 * Builds tone tables from small sets of settings and checks their shape: values at chosen entries,
 * a rising order and a flat end. Each case names only the settings it changes in a Request; Build
 * turns that into a ZelToneRequest and returns the filled table. The 12-bit form and the base tone
 * curves are called directly.
 */
#include "colour/curves/tone_tables.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

using namespace zel;

namespace {

constexpr ZelToneHeader kNeutral{0, 100, 1, 1, 2, 0};

// A straight line from 0 to 16383. The limits are on a smaller scale that ends at 4095, and the
// low limits stay 0 from the initialisation.
ZelCurvePoints Identity() {
  ZelCurvePoints points{};
  points.storedCount = points.count = 2;
  points.x[1] = points.y[1] = 16383;
  points.outputHigh = points.inputHigh = 4095;
  return points;
}

// Cases fill this with designated initialisers, which C++ accepts only in the order of
// declaration, so moving a field breaks the calls below.
struct Request {
  ZelToneHeader header = kNeutral;
  ZelCurvePoints points = Identity();
  uint32_t mid = 300, high = 4095, low = 0;
  uint32_t outputMax = 32767, lookupMax = 65535;
  double highlight = 0, shadow = 0;
  int32_t pivot = 1200;
  uint32_t topFlag = 0;
  int32_t entries = 131072;
};

std::vector<uint32_t> Build(const Request& r, std::vector<uint32_t>* inverse = nullptr) {
  // The filler 77 shows up in the comparisons if the builder leaves entries unwritten.
  std::vector<uint32_t> table(static_cast<size_t>(r.entries), 77);
  if (inverse) inverse->assign(table.size(), 77);
  ZelToneRequest request{r.header,    r.points, r.low, r.mid,       r.high,     r.pivot,
                         r.highlight, r.shadow, false, r.outputMax, r.lookupMax};
  // The flag itself is not passed on. It sets a style, and the table then runs over the whole
  // 16-bit range instead of ending near 32767.
  if (r.topFlag) request.style = {129, false, 0};
  ZelBuildToneTable(request, table, inverse ? inverse->data() : nullptr);
  return table;
}

TEST(ToneTable, WithoutChangesItDoublesThePosition) {
  std::vector<uint32_t> inverse;
  const auto table = Build({}, &inverse);
  for (uint32_t e = 0; e <= 32766; ++e) {
    ASSERT_NEAR(table[e], 2.0 * e, 1) << e;
    // The inverse is counted in positions, so it holds e here and not half of it.
    ASSERT_NEAR(inverse[e], e, 1) << e;
  }
  EXPECT_EQ(table[131071], table[32766]);
}

TEST(ToneTable, AHigherMidPointDarkensAroundThePivot) {
  const auto table = Build({.mid = 450});
  // Below the pivot the line is flatter by 300 / 450: 2 * 1000 * 2 / 3 is 1333. Further up the
  // curve turns back towards white, so 16000 is well above two thirds of 32000.
  EXPECT_NEAR(table[1000], 1333, 2);
  EXPECT_NEAR(table[5000], 6701, 2);
  EXPECT_NEAR(table[16000], 24618, 2);
  EXPECT_TRUE(std::is_sorted(table.begin(), table.end()));
}

TEST(ToneTable, SmallTablesHoldEverySixtyFourthPosition) {
  const auto small = Build({.outputMax = 511, .lookupMax = 1023, .entries = 2048});
  for (uint32_t e = 0; e <= 510; ++e) ASSERT_NEAR(small[e], 2.0 * e, 1) << e;
  EXPECT_EQ(small[2047], small[510]);
}

TEST(ToneTable, InputBelowTheLowPointIsBlack) {
  const auto table = Build({.low = 200, .highlight = 0});
  // The low point is on the scale to 4095 and the table on the one to 32767, so 200 lands on entry
  // 1600 and 260 on entry 2080.
  EXPECT_EQ(table[32767 * 200 / 4095], 0u);
  EXPECT_GT(table[32767 * 260 / 4095], 0u);
  // With mid and high point both at 1, even entry 0 is white.
  const auto allHigh = Build({.mid = 1, .high = 1});
  EXPECT_EQ(std::count(allHigh.begin(), allHigh.end(), 65535u), 131072);
}

TEST(ToneTable, AnOutputLimitBeyondWhiteIsWhite) {
  Request request;
  request.points.outputHigh = 65535;
  EXPECT_EQ(Build(request).back(), 65535u);
}

TEST(ToneTable, SixteenBitTablesTakeTheShapeOfTheStyle) {
  const auto plain = Build({.topFlag = 1});
  for (uint32_t e = 0; e < 65000; e += 13) ASSERT_NEAR(plain[e], e, 2) << e;
  const auto lifted = Build({.shadow = 5, .topFlag = 1}), dark = Build({.highlight = -5, .topFlag = 1});
  EXPECT_GT(lifted[8000], plain[8000] + 5000);
  EXPECT_NEAR(lifted[60000], plain[60000], 2);
  EXPECT_LT(dark[57000], plain[57000] - 5000);
}

TEST(ToneTable, DamagedSettingsStillGiveARisingTable) {
  const double odd = std::nan("");
  for (const ZelToneHeader& header :
       {ZelToneHeader{}, ZelToneHeader{0, 0, 1e300, -1, -1, 500}, {odd, odd, odd, odd, odd, odd}}) {
    for (int32_t pivot : {0, -5, 1200, 70000}) {
      for (uint32_t mid : {0u, 300u, 4095u, 0xFFFFFFFFu}) {
        for (uint32_t topFlag : {0u, 1u}) {
          // The high point stays 4095, so the largest mid point lies far above it, and so does the
          // low point at half of that. 33000 entries reach just past the last position and keep
          // the 96 builds short.
          const auto table = Build(
              {.header = header, .mid = mid, .low = mid / 2, .pivot = pivot, .topFlag = topFlag, .entries = 33000});
          ASSERT_TRUE(std::is_sorted(table.begin(), table.end())) << pivot << " " << mid << " " << header.exposure;
          // The table is known to rise at this point, so checking the last entry bounds all of
          // them.
          ASSERT_LE(table.back(), 65535u);
        }
      }
    }
  }
  // Nothing is compared here; the calls only have to return when the count does not match the
  // points.
  for (uint16_t count : {0, 1, 65, 65535}) {
    Request request;
    request.points.count = count;
    Build(request);
  }
}

TEST(ToneTable, TwelveBitFormEndsWhereTheCurveDoes) {
  std::vector<uint32_t> table(131072);
  ZelBuildToneTable12To14({kNeutral, Identity()}, table, 0, 4095);
  for (uint32_t e = 0; e <= 32766; ++e) ASSERT_NEAR(table[e], e, 1) << e;
  EXPECT_EQ(table.back(), table[32766]);
}

TEST(BaseTone, KnownEntriesAreExact) {
  std::vector<uint32_t> tone(40000), gain(40000);
  ZelFillBaseToneCurve(tone.data(), 40000, 0);
  ZelFillBaseToneGain(gain.data(), 40000, 0);
  EXPECT_EQ(tone[5], 92u);
  EXPECT_EQ(tone[1024], 9896u);
  EXPECT_EQ(tone[39999], 30568u);
  EXPECT_EQ(gain[8192], 47360u);
  EXPECT_EQ(gain[39999], 65216u);
  // The rising order is asked for from entry 6 on; the first six entries are left out.
  EXPECT_TRUE(std::is_sorted(tone.begin() + 6, tone.end()));
}

}  // namespace
