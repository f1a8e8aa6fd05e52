// The texts that come with lens data or are written by hand, and the tables that tell a lens by its numbers.
#include <gtest/gtest.h>

#include "lens/cvx_lens_params.h"
#include "lens/data/table_files.h"
#include "lens/debug_config.h"
#include "lens/extenders.h"
#include "lens/restoration/file_ids.h"
#include "lens/restoration/lens_blur.h"
#include "platform/lensresources/lens_resources.h"
#include "property/process_wide.h"

using namespace zel;

namespace {

ZelLensDebugSettings SettingsFrom(std::string_view text) {
  return ZelLensDebugSettings::From(IniFile({text.data(), text.size()}));
}

TEST(LensParameters, ALensGetsItsSetOrTheLast) {
  const std::string text =
      R"({"other":3,"version":1.5,"params":[{"Key_LensId":137.9,"Vignetting_Gain":80,"Cvx_LensId":5},
      {"a":1,"b":1,"c":1,"d":1,"e":1,"f":1,"g":1,"h":1,"Key_LensId":7,"Cvx_Gwmin":+1.5,"Cvx_Gwmax":9},
      {"Key_LensId":200,"Cvx_Gwmax":3}]})";
  std::vector<uint8_t> table(kZelLensParameterTableSize);
  ASSERT_EQ(ReadCvxLensParams(text, table), kZelError_None);
  // The version number stands at the very start of the table, before the sets.
  EXPECT_EQ(LoadAs<double>(table.data()), 1.5);
  // The key 137.9 loses its fraction and is stored as 137.
  EXPECT_EQ(FindCvxLensParams(table, 137).vignettingGain, 80);
  EXPECT_EQ(FindCvxLensParams(table, 137).restorationLensId, 5u);
  EXPECT_EQ(FindCvxLensParams(table, 7).Gwmin, 1.5);
  // The second set has eight unknown names before its lens number, so Gwmin is the tenth pair and
  // Gwmax the eleventh, which keeps its default of 2.3.
  EXPECT_EQ(FindCvxLensParams(table, 7).Gwmax, 2.3) << "the eleventh pair is not read";
  // Lens 999 is not listed and gets the last set, that of lens 200; what this set leaves out has
  // its default.
  EXPECT_EQ(FindCvxLensParams(table, 999).Gwmax, 3);
  EXPECT_EQ(FindCvxLensParams(table, 999).vignettingGain, 100);
  for (size_t length = 0; length < text.size(); ++length) {
    // The copy has exactly the cut length, so the reader finds no closing character behind it.
    // Every prefix, even the empty one, must be reported as an error.
    const std::vector<char> cut(text.begin(), text.begin() + static_cast<std::ptrdiff_t>(length));
    EXPECT_EQ(ReadCvxLensParams({cut.data(), cut.size()}, table), kZelError_ReadPastEnd) << length;
  }
  // The table is filled while the text is read and is not rolled back on an error, so the sets
  // read before the cut remain.
  EXPECT_EQ(FindCvxLensParams(table, 137).vignettingGain, 80) << "what stands before a fault counts";
}

TEST(LensParameters, FaultsAndLimits) {
  std::vector<uint8_t> table(kZelLensParameterTableSize);
  // An empty list, a name of 16 characters and a value in quotes each make the reader fail.
  for (const char* text : {R"({"params":[]})", R"({"params":[{"Sixteen_Letters_":1}]})", R"({"params":[{"a":"1"}]})"})
    EXPECT_EQ(ReadCvxLensParams(text, table), kZelError_ReadPastEnd) << text;
  std::string many = R"({"params":[)";
  for (int lens = 1; lens <= 600; ++lens)
    many += R"({"Key_LensId":)" + std::to_string(lens) + R"(,"Cvx_low_n":)" + std::to_string(lens) +
            (lens < 600 ? "}," : "}]}");
  ASSERT_EQ(ReadCvxLensParams(many, table), kZelError_None);
  // Only the first 512 sets are kept and the rest is dropped without an error. Lens 600 is then
  // unknown and gets the last set kept, whose value is 512.
  EXPECT_EQ(FindCvxLensParams(table, 600).lowN, 512);
}

TEST(LensDebugConfig, KeysHaveTheirDefaultsAndTheirRules) {
  // The rules are packed into one text: names ignore case, the first of two equal keys wins, a
  // unit behind a number is passed over, quotes are stripped, and a semicolon turns a line off.
  const std::string text =
      "; lens bench\r\n[common]\r\nreplacelensid = 174 mm\r\nReplaceLensId=9\r\nLensListPath=\"/a b\"\r\n"
      "ModelID_Replace=[0x80000355=>0x00000412]\n[CVX]\nModeRecovery=2\nNrLinkOffMode=2\nGwmax=2.5\nACGain=x\n"
      "[TS]\n;ShiftValue_X=1\nShiftValue_Y=-0.25";
  // The same text as UTF-16 with its byte order mark. Adding a zero byte to each character
  // suffices because the text is pure ASCII.
  std::string wide = "\xFF\xFE";
  for (const char c : text) wide += {c, '\0'};
  for (const std::string& bytes : {text, wide}) {
    const ZelLensDebugSettings settings = SettingsFrom(bytes);
    EXPECT_EQ(settings.replaceLensId, 174);
    EXPECT_EQ(settings.lensListPath, "/a b");
    EXPECT_EQ(settings.ReplacedModelId(0x80000355), 0x412u);
    // Only the listed model is replaced; its neighbour comes back unchanged.
    EXPECT_EQ(settings.ReplacedModelId(0x80000354), 0x80000354u);
    EXPECT_FALSE(settings.cvx.modeRecovery);
    EXPECT_TRUE(settings.cvx.nrLinkOff && settings.cvx.restLimit);
    EXPECT_EQ(settings.shiftX, 0);
    EXPECT_EQ(settings.shiftY, -0.25);
    const std::string described = settings.Describe();
    EXPECT_TRUE(described.starts_with("\n[Common]\nLensListPath: /a b\n"));
    for (const char* line : {"0\n\n\n[LensCorrection]\n", "\nRestLimitParam: 75\n", "\nGwmax: 2.500000\n"})
      EXPECT_NE(described.find(line), described.npos) << line;
  }
  std::string accents;
  for (int i = 0; i < 600; ++i) accents += "\xC3\xA9";
  // 600 letters of two bytes exceed the limit. What stays is 1022 bytes, or 511 whole letters, so
  // the cut does not split a letter.
  EXPECT_EQ(SettingsFrom("[Common]\nRecFolderPath=" + accents).recFolderPath, accents.substr(0, 1022));
}

TEST(LensDebugConfig, TablesAreReadInMillionths) {
  // Prefilled with 7 to show that the fifth entry, which has no line, is left alone. -1.5
  // millionths is cut towards zero to -1, a word counts as 0, and a value too large stops at
  // INT32_MAX.
  std::vector<int32_t> table(5, 7);
  ReadScaledTable("0.25\r\n-0.0000015\nnone\n1e30\n", table);
  EXPECT_EQ(table, (std::vector<int32_t>{250000, -1, 0, INT32_MAX, 7}));
}

TEST(RestorationFiles, AreFoundByLensAndConverter) {
  const struct {
    uint32_t lens, focalLength, factor, file;
  } kCases[] = {{174, 135, 0, 2090},  {174, 188, 14, 2291}, {174, 270, 20, 2492}, {174, 200, 0, 2090},
                {173, 253, 14, 2304}, {151, 200, 0, 2100},  {166, 98, 14, 4286},  {167, 140, 20, 4487},
                {499, 70, 0, 4047},   {36912, 18, 0, 5153}, {758, 840, 14, 0},    {4, 50, 0, 0}};
  for (const auto& [lens, focalLength, factor, file] : kCases) {
    EXPECT_EQ(DetectExtender(lens, focalLength, 0, focalLength), factor) << lens;
    EXPECT_EQ(LookupRestorationLensFileId(lens, focalLength, 0, focalLength).value_or(0), file) << lens;
  }
}

TEST(RestorationFiles, AStoreOfLensDataComesFirst) {
  struct OneLens : LensResources {
    bool GetSize(Kind, const Lens&, uint32_t*) override { return false; }
    bool Get(Kind kind, const Lens& lens, uint32_t, void* data) override {
      // The answer is written even for lenses that are not held, so the caller has to go by the
      // return value and not by the data.
      StoreAs<uint32_t>(data, kind == kFlags ? 1u << 25 : 77);
      return lens.id == 174 && lens.focalMin == 189 && lens.focalMax == 189;
    }
    bool Reload() override { return true; }
  };
  InstallLensResources(std::make_unique<OneLens>());
  EXPECT_EQ(LookupRestorationLensFileId(174, 189, 0, 135), 77u);
  EXPECT_EQ(DetectExtender(174, 189, 135, 135), 20u);
  // The store does not hold lens 1, so the built-in table answers.
  EXPECT_EQ(LookupRestorationLensFileId(1, 50, 0, 50), 1074u);
  // The store is shared by the whole process and has to be taken out again, or later tests would
  // get its answers.
  InstallLensResources(nullptr);
}

TEST(RestorationFiles, ListsPassOverWhatIsNoEntry) {
  const auto list =
      ParseLensList("L1:LensID_10174:FileID_77:Ext_1\r\nL2:LensID_5\n\nL3:LensID_61182:FileID_78:Ext_0:LensIDEx_5");
  // The second line names no file and the third is empty, so neither makes an entry.
  ASSERT_EQ(list.size(), 2u);
  EXPECT_EQ(std::pair(list[0].key, list[0].fileId), std::pair(10174u, 77u));
  // The extra number forms the upper half of the key: 5 * 65536 + 61182 = 388862.
  EXPECT_EQ(std::pair(list[1].key, list[1].fileId), std::pair(388862u, 78u));
}

TEST(RestorationData, TheNearestSettingCountsAndSurvivesAsFilterData) {
  const auto line = [](const std::string& setting, int first) {
    std::string text = setting;
    for (int k = 0; k < 10; ++k) text += " " + std::to_string(first + k);
    return text + "\r\n";
  };
  const std::string data = "ZELBLUR 1\n" + line("24 2.8", 10) + line("70 2.8", 20) + "\n" + line("70 11", 30);
  // Nearness goes by ratio, not by difference: 42 mm is 18 away from 24 and 28 from 70, yet 70 /
  // 42 is less than 42 / 24, so the setting of 70 mm wins. At 40 mm it is the other way round.
  for (const auto& [focalLength, fNumber, sigma] :
       {std::tuple{40.0, 2.8, 10}, {42.0, 4.0, 20}, {42.0, 8.0, 30}, {70.0, 0.0, 20}})
    EXPECT_EQ(LensBlur::FromRestorationData(data, focalLength, fNumber)->SigmaAt(0), sigma);

  const auto filter = LensBlur::FromRestorationData(data, 24, 2.8)->ToFilterData();
  const LensBlur blur = LensBlur::FromFilterData(filter->view()).value();
  // The ten values 10 to 19 are spread evenly from the centre to 21.635. The middle lies between
  // the fifth and the sixth, 14 and 15; beyond the end the last value holds.
  EXPECT_DOUBLE_EQ(blur.SigmaAt(21.635 / 2), 14.5);
  EXPECT_EQ(blur.SigmaAt(40), 19);
  EXPECT_FALSE(LensBlur::FromFilterData(filter->view().Part(0, 87)));

  // One bad line spoils the whole text, even though the good lines before it would answer this
  // query. Among the faults are too few or too many numbers, a focal length of zero, a negative
  // value and a version that merely begins with 1.
  for (const std::string& other :
       {std::string("ZELBLUR 1\n"), "ZELBLUR 12\n" + line("24 2.8", 10), data + "50 4 1 2 3", data + line("0 4", 1),
        data + line("50 4", -1), data + line("50 4 1", 1), data + line("nan 4", 1), std::string(100, '\0')})
    EXPECT_FALSE(LensBlur::FromRestorationData(other, 24, 2.8)) << other;
}

}  // namespace
