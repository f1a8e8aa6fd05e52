/*
 * Checks which parameter table SelectRawParamTable picks for a query and how the entries follow
 * camera, ISO and shot settings. Table runs the selection in its constructor, so one expression
 * can ask for a table and compare a single entry. The last group covers preset IDs and the classes
 * that ISO speeds fall into.
 */
#include "colour/looks/raw_parameter_tables.h"

#include <gtest/gtest.h>

using namespace zel;

namespace {

constexpr uint32_t kRecent = 0x80000424, kEarly = 0x80000236, kCompact = 0x00000805;

struct Table {
  uint16_t entries[1024];
  uint32_t percent;
  Table(ZelRawParamKind kind, const ZelRawParamQuery& query) { percent = SelectRawParamTable(kind, query, entries); }
  uint16_t operator[](size_t i) const { return entries[i]; }
};

}  // namespace

TEST(RawParameterTables, FollowCameraAndShot) {
  const Table usual(kZelRawParam_GreenRed, {.modelId = kRecent});
  EXPECT_EQ(usual.percent, 100u);
  EXPECT_EQ(usual[256], 912);
  EXPECT_EQ(usual[1023], 368);
  EXPECT_EQ(Table(kZelRawParam_GreenRed, {.modelId = kRecent, .highlightRange = true})[256], 608);
  EXPECT_EQ(Table(kZelRawParam_GreenRed, {.modelId = kEarly})[256], 760);
  EXPECT_EQ(Table(kZelRawParam_GreenRed, {.modelId = kEarly}).percent, 95u);
  EXPECT_EQ(Table(kZelRawParam_Luminance, {.modelId = kRecent})[512], 984);
  // The compact model has lower entries of its own, 696 against 984 at this place, unless the
  // query asks to treat it as a system camera.
  EXPECT_EQ(Table(kZelRawParam_Luminance, {.modelId = kCompact})[512], 696);
  EXPECT_EQ(Table(kZelRawParam_Luminance, {.modelId = kCompact, .asSystemCamera = true})[512], 984);
  for (const auto kind : {kZelRawParam_GreenRed, kZelRawParam_GreenBlue, kZelRawParam_Luminance})
    EXPECT_EQ(Table(kind, {.modelId = kCompact, .hdr = true})[1000], 1024);
  // The table of RAW movies goes before everything else.
  EXPECT_EQ(Table(kZelRawParam_GreenRed, {.modelId = kCompact, .hdr = true, .limitedMode = true})[128], 836);
}

TEST(RawParameterTables, StretchForDataOfReducedSize) {
  const ZelRawParamQuery whole{.modelId = kRecent}, small{.modelId = kRecent, .smallRaw = true};
  const Table a(kZelRawParam_GreenRed, whole), b(kZelRawParam_GreenRed, small);
  EXPECT_EQ(b[66], a[66]);
  // The stretch moves the upper entries: the last one shows what the whole table has at 818, while
  // entry 66 keeps its value.
  EXPECT_EQ(b[1023], a[818]);
  EXPECT_EQ(Table(kZelRawParam_GreenBlue, small)[1000], Table(kZelRawParam_GreenBlue, whole)[1000]);
  // The expected entries fit a straight rise from 256 to 1016 in 22 steps: 760 / 22 is about 34.5,
  // so entry 1 is 290.
  const Table pushed(kZelRawParam_Luminance, {.modelId = kRecent, .iso = 102400, .smallRaw = true});
  EXPECT_EQ(pushed[0], 256);
  EXPECT_EQ(pushed[1], 290);
  EXPECT_EQ(pushed[22], 1016);
}

TEST(RawParameterTables, PresetsAndSteps) {
  EXPECT_EQ(ZelLooksetIdToIndex(133), 4u);
  EXPECT_EQ(ZelLooksetIdToIndex(136), 6u);
  EXPECT_EQ(ZelLooksetIdToIndex(240), 32768u);
  // In these cases the two classes differ just below 12800 and 25600, where the short form gives 4
  // instead of 5.
  const struct {
    int32_t iso;
    uint32_t all, few;
  } cases[] = {{99, 0, 0},   {159, 2, 2},  {160, 3, 3},  {200, 1, 1},   {399, 3, 3},   {1600, 4, 4},
               {2500, 5, 5}, {3200, 4, 4}, {6399, 5, 5}, {12799, 5, 4}, {12800, 4, 4}, {25599, 5, 4}};
  for (const auto& [iso, all, few] : cases) {
    EXPECT_EQ(GetIsoStepClass(iso), all) << iso;
    EXPECT_EQ(GetIsoStepClassShort(iso), few) << iso;
  }
  EXPECT_TRUE(IsUpperHalfStopIso(6399));
  EXPECT_FALSE(IsUpperHalfStopIso(6400));
}
