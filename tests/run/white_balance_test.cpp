/*
 * Checks which four levels BuildWhiteBalance picks, computes or falls back to, and where it stores
 * them in the process data. The colour record is filled with words that tell their own position,
 * so a result shows from which place it was read. The run supplies the mode, the shifts and the
 * record, and LevelsIn reads back what was stored. The later tests cover missing or damaged data,
 * fine shifts and a clicked grey.
 */
#include "run/tables/white_balance_levels.h"

#include <gtest/gtest.h>

#include "colour/white_balance/white_balance.h"
#include "tests/support/fake_run.h"

using namespace zel;

using test::FakeRun;
using test::Setting;

namespace {

using Levels = std::array<int32_t, 4>;

constexpr uint32_t kSystemCamera = 0x80000424;

// Every word tells where it stands.
struct ColourWords {
  int16_t words[490];
  ColourWords() {
    // Word 0 is 1000 and word 489 is 1489, so the values stay within 16 bits and none occurs
    // twice.
    for (int i = 0; i < 490; ++i) words[i] = static_cast<int16_t>(i + 1000);
  }
};
// 490 words of 2 bytes make 980 bytes. The sizes must agree, because the words are handed over as
// if they were the record.
static_assert(sizeof(ColourWords) == sizeof(ZelWbRecord));

Levels LevelsIn(CZelProcessData& process, ZelPropertyID id = kZelPropertyRunWhiteBalanceGains) {
  // The levels start at zero, so a failed read shows up in the comparison as well.
  Levels levels{};
  EXPECT_EQ(process.GetPropertyData(id, 0, sizeof levels, levels.data()), kZelError_None);
  return levels;
}
constexpr Levels From(int place) { return {place + 1000, place + 1001, place + 1002, place + 1003}; }

}  // namespace

TEST(WhiteBalance, EachModeTakesItsLevels) {
  const struct {
    uint32_t mode, lookset;
    // Mode 23 also depends on the lookset: 129 reads from word 426 and 135 from 430. Mode 77 has
    // no place of its own and ends up at word 0, just like 255.
    int place;
  } cases[] = {{0, 129, 4},  {1, 129, 8},   {2, 129, 12},   {3, 129, 20},   {4, 129, 24}, {5, 129, 28},
               {8, 129, 16}, {255, 129, 0}, {23, 129, 426}, {23, 135, 430}, {77, 129, 0}};
  for (const auto& [mode, lookset, place] : cases) {
    const FakeRun run{{kZelPropertyModelID, kSystemCamera},
                      {kZelPropertyWhiteBalanceMode, mode},
                      {kZelPropertyLooksetID, lookset},
                      {kZelPropertyWhiteBalanceRecord, ColourWords()}};
    const auto process = MakeZel<CZelProcessData>();
    ASSERT_EQ(BuildWhiteBalance(*process, *run.server()), kZelError_None);
    EXPECT_EQ(LevelsIn(*process), From(place)) << mode;
    // The preview levels do not follow the mode: they come from word 4, the place of mode 0, in
    // each case. The package levels stay at 1024, a factor of one.
    EXPECT_EQ(LevelsIn(*process, kZelPropertyRunPreviewGains), From(4)) << mode;
    EXPECT_EQ(LevelsIn(*process, kZelPropertyRunPackageGains), (Levels{1024, 1024, 1024, 1024}));
  }
}

TEST(WhiteBalance, WithoutColourDataThereIsAStart) {
  FakeRun run{{kZelPropertyModelID, kSystemCamera}};
  const auto process = MakeZel<CZelProcessData>();
  ASSERT_EQ(BuildWhiteBalance(*process, *run.server()), kZelError_None);
  // A missing mode is no error, but no levels are stored either.
  EXPECT_FALSE(process->HasValue(kZelPropertyRunWhiteBalanceGains));  // no mode

  run->settings[kZelPropertyWhiteBalanceMode] = Setting(kZelPropertyWhiteBalanceMode, uint32_t{1}).bytes;
  // 979 is one byte short of a whole record. A short record is ignored entirely and the fixed
  // starting levels are used; bytes of 9 would have shown up as words of 2313.
  for (const size_t size : {0, 10, 979}) {  // what is cut off does not count
    run->settings[kZelPropertyWhiteBalanceRecord] = std::vector<uint8_t>(size, 9);
    ASSERT_EQ(BuildWhiteBalance(*process, *run.server()), kZelError_None);
    EXPECT_EQ(LevelsIn(*process), (Levels{2048, 1024, 1024, 1600})) << size;
  }
}

TEST(WhiteBalance, DamagedLevelsStayUsable) {
  ColourWords words;
  // The levels of mode 1 start at word 8 and become -1, 0, 1 and 2 here, so two of them cannot
  // serve as factors.
  for (int i = 0; i < 4; ++i) words.words[8 + i] = static_cast<int16_t>(i - 1);
  for (int i = 0; i < 4; ++i) words.words[412 + i] = static_cast<int16_t>(1 << i);  // corrections of 1, 2, 4, 8
  // Shifts of 1e300 lie far outside the range of an integer. Together with the bad levels and the
  // corrections they must still give at least 1 everywhere.
  const FakeRun run{{kZelPropertyModelID, kSystemCamera},   {kZelPropertyWhiteBalanceMode, uint32_t{1}},
                    {kZelPropertyIsSmallRaw, uint32_t{1}},  {kZelPropertyTintShift, 1e300},
                    {kZelPropertyTemperatureShift, -1e300}, {kZelPropertyWhiteBalanceRecord, words}};
  const auto process = MakeZel<CZelProcessData>();
  ASSERT_EQ(BuildWhiteBalance(*process, *run.server()), kZelError_None);
  for (const int32_t level : LevelsIn(*process)) EXPECT_GE(level, 1);
}

TEST(WhiteBalance, TheFineShiftCountsFromThatOfTheCameraOnlyAsShot) {
  const ColourWords words;
  ZelWbRecord record;
  std::memcpy(&record, &words, sizeof record);
  // The rows change steadily in one direction, the first column of levels rising and the other two
  // falling, so a shift along them changes the result.
  for (int32_t i = 0; i < kZelWbTempRows; ++i)
    record.temperatures[i] = {i, 0, 400 + 40 * i, 900 - 30 * i, 10000 - 500 * i};
  const struct {
    uint32_t mode;
    int place;
    // The camera's own shift is taken off only for mode 255: 5 - 2 = 3 and -3 - 1 = -4. Mode 1
    // uses 5 and -3 as they were set.
    double tint, temperature;
  } cases[] = {{1, 8, 5, -3}, {255, 0, 3, -4}};
  for (const auto& [mode, place, tint, temperature] : cases) {
    const FakeRun run{{kZelPropertyModelID, kSystemCamera},
                      {kZelPropertyWhiteBalanceMode, mode},
                      {kZelPropertyTintShift, 5.0},
                      {kZelPropertyTemperatureShift, -3.0},
                      {kZelPropertyAsShotTintShift, 2},
                      {kZelPropertyAsShotTemperatureShift, 1},
                      {kZelPropertyWhiteBalanceRecord, record}};
    const auto process = MakeZel<CZelProcessData>();
    ASSERT_EQ(BuildWhiteBalance(*process, *run.server()), kZelError_None);
    Levels expected{};
    ASSERT_TRUE(ZelShiftWbLevels(expected.data(), From(place).data(), &record, tint, temperature));
    // Without this check the test would also pass if neither side shifted anything.
    EXPECT_NE(expected, From(place));
    EXPECT_EQ(LevelsIn(*process), expected) << mode;
  }
}

TEST(WhiteBalance, AClickedGreyMakesEvenLevels) {
  // Without colour data the sample itself decides: grey after multiplication.
  const FakeRun run{{kZelPropertyModelID, kSystemCamera},
                    {kZelPropertyModelKey, 0xFFFF0000u},
                    {kZelPropertyWhiteBalanceMode, 0xFFFFFFFFu},
                    {kZelPropertyClickWhiteBalanceSample, ZelClickSample{14, {500, 1000, 1000, 2000}}}};
  const auto process = MakeZel<CZelProcessData>();
  ASSERT_EQ(BuildWhiteBalance(*process, *run.server()), kZelError_None);
  // Multiplied by its level, each sample gives the same product: 500 * 2048 = 1000 * 1024 = 2000 *
  // 512. The level of the middle samples stays at 1024.
  EXPECT_EQ(LevelsIn(*process), (Levels{2048, 1024, 1024, 512}));
}
