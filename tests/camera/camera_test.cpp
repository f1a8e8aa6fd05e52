/*
 * Pins down the tables that sort cameras by model, and the levels, detail settings and names that
 * depend on them. Models have an id and a small index; GetModelIdFromIndex and GetModelIndex lead
 * from one to the other, with 0 for no model. Some functions take the id and others the index, so
 * the tests convert with Id where an id is needed. Members turns a group into a short text, so
 * that a changed group shows as a readable difference.
 */
#include <gtest/gtest.h>

#include <set>
#include <string>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "camera/request_names.h"

using namespace zel;

namespace {

// Two ids that the table does not hold, equal but for the high bit. The groups still have to
// answer for them, and that bit decides which way.
constexpr uint32_t kUnknown = 0x00999999, kUnknownHighBit = 0x80999999;

// The indices up to 104 for which the group holds, written as "1-5 7": what somebody who adds a camera has to look at.
template <class Group>
std::string Members(Group group) {
  std::string text;
  uint32_t first = 0;
  // Index 105 has no model and is there only to close a run that reaches 104. With a new model at
  // 105 this limit has to grow, or its run would be lost.
  for (uint32_t index = 1; index <= 105; ++index) {
    const uint32_t id = GetModelIdFromIndex(index);
    const bool in = id != 0 && group(id);
    if (in && first == 0) first = index;
    // Only the first index behind a run gets past this line. For a group of 1 to 5 that is index
    // 6, which writes "1" and then, as 5 > 1, "-5".
    if (in || first == 0) continue;
    text += (text.empty() ? "" : " ") + std::to_string(first);
    if (index - 1 > first) text += "-" + std::to_string(index - 1);
    first = 0;
  }
  return text;
}

uint32_t Id(uint32_t index) { return GetModelIdFromIndex(index); }

}  // namespace

TEST(ModelTable, LeadsBackAndForth) {
  int known = 0;
  for (uint32_t index = 0; index < 200; ++index) {
    if (Id(index) == 0) continue;
    ++known;
    EXPECT_EQ(GetModelIndex(Id(index)), index);
  }
  // Indices 1 to 104 without 6. A new camera changes this number as well as the lists below.
  EXPECT_EQ(known, 103);
  for (const uint32_t id : {0u, kUnknown, kUnknownHighBit, 0xFFFFFFFFu}) EXPECT_EQ(GetModelIndex(id), 0u);
}

// Some lists depend on each other and have to change together: "system" is "high bit" and "other
// id" taken together, "dust data" is "system" from 17 on, and "tones on 12 bits" joins "old
// compact" and "middle compact". Groups may overlap: 64 and 72 are both "system" and "old
// compact", which is why "early compact" leaves them out.
TEST(ModelGroups, HoldTheirModelsAndNoOthers) {
  const struct {
    const char* name;
    bool (*group)(uint32_t);
    std::string members;
    bool unknown, unknownHighBit;
  } cases[] = {
      {"high bit", ZelIsHighBitSystemCameraModel,
       "1-5 7-24 26 28-30 33-34 38-42 45-46 50-54 57-58 60 63 66-69 73-75 77 81-85 88-89 91 93 95 97 100-104", false,
       true},
      {"other id", ZelIsOtherIdSystemCameraModel, "64 72 78 80 86 90 98-99", false, false},
      {"system", ZelIsSystemCameraModel,
       "1-5 7-24 26 28-30 33-34 38-42 45-46 50-54 57-58 60 63-64 66-69 72-75 77-78 80-86 88-91 93 95 97-104", false,
       true},
      {"gen 100", ZelIsGen100GroupModel, "100 102-103", false, false},
      {"old compact", ZelIsOldCompactModel, "25 27 31-32 35-37 43-44 47-49 55-56 59 61-62 64-65 70-72", true, false},
      {"middle compact", IsMiddleCompactModel, "76 78-80 86-87", false, false},
      {"recent compact", ZelIsRecentCompactModel, "92 94 96", false, false},
      {"early compact", IsEarlyCompactModel, "25 27 31-32 35-37 43-44 47-49 55-56 59 61-62 65 70-71", true, false},
      {"oldest", IsOldestModel, "1-2", false, false},
      {"recent", IsRecentModel, "90-104", false, false},
      {"early", ZelIsEarlyGenerationModel, "1-5 7-13", false, false},
      {"latest", IsLatestModel, "102-104", false, false},
      {"looks for each space", HasLooksForEachSpace, "77 83 85 87 91-104", false, false},
      {"older electronics", HasOlderElectronics, "1-5 7-40 60 74 88-89", true, true},
      {"tones on 12 bits", HasToneCurvesOn12Bits,
       "25 27 31-32 35-37 43-44 47-49 55-56 59 61-62 64-65 70-72 76 78-80 86-87", true, false},
      {"dust data", WritesDustData,
       "17-24 26 28-30 33-34 38-42 45-46 50-54 57-58 60 63-64 66-69 72-75 77-78 80-86 88-91 93 95 97-104", false, true},
      {"stackable RAW", HasStackableRaw, "77 91 93-94 96-98 102-103", false, false},
      {"HDR mode", HasHDRMode, "77 91 100 102-103", false, false},
      {"plain small RAW", HasPlainSmallRaw, "41-42 50-51", false, false},
      {"plain highlights", HasPlainHighlights, "41-42 50-51 63", false, false},
      {"monochrome tables", HasOwnMonochromeTables, "45-46 52-53 57 64 72", false, false},
      {"one automatic white balance", HasOneAutoWhiteBalance, "24 29-30 41-42 50-54 63-64 66-67", false, false},
      {"channels clip alike", ClipsChannelsAlike, "24 29-30 34 38-39 41-42 45-46 50-54 57 59-67 70-72", false, false},
      {"small parts", DemosaicsInSmallParts, "24 29-30 34 38-39 41-42 45-46 50-54 57 59-67 70-74", false, false},
      {"row above", SharpensByRowAbove, "7 11-24 26 29-30 33-34 38-39 41-47 49-57 59-67 70-79", false, false},
      {"highlight range or brightness", HighlightRangeReplacesAutoBrightness, "29 31-104", false, false},
  };
  for (const auto& one : cases) {
    EXPECT_EQ(Members(one.group), one.members) << one.name;
    // An unknown id without the high bit counts as an old compact, one with it as a system camera.
    // Code for cameras that are not in the table yet relies on these two answers.
    EXPECT_EQ(one.group(kUnknown), one.unknown) << one.name;
    EXPECT_EQ(one.group(kUnknownHighBit), one.unknownHighBit) << one.name;
  }
}

TEST(ModelGroups, TellEdgeMarginsAndSpecialShots) {
  // The margin differs even between models of the same group, and an unknown model gets 4, the
  // largest of the margins listed here.
  for (const auto& [index, margin] : {std::pair{14u, 2u}, {45u, 1u}, {81u, 0u}, {95u, 4u}}) {
    EXPECT_EQ(GetModelRawEdgeMargin(Id(index)), margin);
  }
  EXPECT_EQ(GetModelRawEdgeMargin(kUnknown), 4u);
  // This function takes the index itself, not the id.
  EXPECT_EQ(ToneTableVariant(25), 3u);
  EXPECT_EQ(ToneTableVariant(72), 255u);
  EXPECT_EQ(ToneTableVariant(95), 0u);
  EXPECT_TRUE(HasShotSetting(Id(102), 100, 7, 0));
  // Each call changes just one argument of the call that holds, so every one of the four
  // conditions is shown to count.
  EXPECT_FALSE(HasShotSetting(Id(102), 819200, 7, 0) || HasShotSetting(Id(102), 100, 6, 0) ||
               HasShotSetting(Id(102), 100, 7, 1) || HasShotSetting(Id(101), 100, 7, 0));
}

// The level is lowered in place. Index 25 goes from 16383 to 15871, but to 13414 if one of the
// four channels is 0, and index 47 drops from 12608 to 11712 between 999 and 1000. Indices 65 and
// 76 keep their level even with a channel at 0.
TEST(RawLevels, OldModelsAreLimitedByChannelsAndSensitivity) {
  const struct {
    uint32_t index, iso, lowest, level, limited;
  } cases[] = {
      {65, 100, 0, 16383, 16383},     {76, 100, 0, 16383, 16383},    {25, 100, 1024, 16383, 15871},
      {25, 100, 0, 16383, 13414},     {47, 999, 1024, 16383, 12608}, {47, 1000, 1024, 16383, 11712},
      {49, 8000, 1024, 16383, 11072}, {62, 100, 1024, 16383, 12902},
  };
  for (const auto& one : cases) {
    uint32_t level = one.level;
    ZelLimitOldModelWhiteLevel(level, {2000, one.lowest, 2000, 2000}, one.iso, one.index);
    EXPECT_EQ(level, one.limited) << one.index << " " << one.iso;
  }
  double levels[39] = {};
  ZelInitLevelParams(levels);
  EXPECT_FALSE(ZelIsLevelAbove12Bit(levels));
  // One entry above the 12 bit range is enough to change the answer for the whole array.
  levels[2] = 16384;
  EXPECT_TRUE(ZelIsLevelAbove12Bit(levels));
}

// The same preset differs by camera: 130 gives 3, 2, 4 for index 100 and 2, 4, 4 for index 85. All
// values are small whole numbers, which a double holds exactly, so they can be compared without a
// tolerance.
TEST(RawLevels, PresetsHaveTheirDetailByCamera) {
  const struct {
    uint32_t index, preset, mode;
    double strength, fineness, threshold;
  } cases[] = {{100, 130, 0, 3, 2, 4}, {85, 130, 0, 2, 4, 4}, {95, 131, 0, 5, 2, 4}, {92, 136, 1, 5, 1, 1},
               {92, 129, 0, 5, 2, 4},  {25, 129, 0, 3, 4, 4}, {95, 240, 0, 4, 2, 4}};
  for (const auto& one : cases) {
    double strength, fineness, threshold;
    ZelGetLooksetDefaultDetailParams(Id(one.index), one.preset, one.mode, &strength, &fineness, &threshold);
    EXPECT_EQ(std::tuple(strength, fineness, threshold), std::tuple(one.strength, one.fineness, one.threshold));
  }
  // Callers may pass null for the values that they do not need, here for all three.
  ZelGetLooksetDefaultDetailParams(Id(95), 129, 0, nullptr, nullptr, nullptr);
}

// A code without a name must still give text that can be printed, never a null pointer, as the
// names go straight into messages.
TEST(RequestNames, UnknownCodesSaySo) {
  EXPECT_STREQ(ZelProcessSequenceTypeName(8), "kZelProcessSequenceType_RGBClick");
  for (const uint32_t type : {15u, 17u, 0xFFFFFFFFu})
    EXPECT_STREQ(ZelProcessSequenceTypeName(type), "Unknown ProcessSequence");
  // -1 is a real code with a name of its own, unlike 4, which falls back to the general text.
  EXPECT_STREQ(ZelImageSrcName(-1), "kZelImageSrc_Unknown");
  EXPECT_STREQ(ZelImageSrcName(4), "Unknown ImageSource");
  EXPECT_STREQ(ZelProcessLVName(4), "Unknown ProcessLevel");
  EXPECT_STREQ(ZelProcessRatioName(5), "Unknown ProcessRatio");
  // The second argument is the level: sequence 12 counts as a first level at 1, sequence 10 as a
  // later one at 0. Sequence 10 is still no screen preview, as the next line shows.
  EXPECT_TRUE(ZelIsFastPreviewFirstLevel(12, 1) && ZelIsFastPreviewLaterLevel(10, 0));
  EXPECT_FALSE(ZelIsFastPreviewSequence(4) || ZelIsScreenFastPreviewSequence(10) || ZelIsFastHalfPreviewSequence(3));
}
