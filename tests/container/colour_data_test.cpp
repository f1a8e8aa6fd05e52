// White balance and colour of a maker note: the layouts of the colour data, levels, and what the oldest cameras have
// instead.
#include "colour/white_balance/white_balance_record.h"
#include "container/maker_note/oldest_white_balance.h"
#include "container/maker_note/steps.h"
#include "tests/container/maker_note.h"

using namespace zel;
using namespace zel::test;

namespace {

// Every word is its own number, so that each value of the result tells where it came from.
std::vector<uint8_t> CountedWords(size_t words) {
  // A word read from byte offset n therefore has the value n / 2, which is what the expectations
  // below are written in.
  std::vector<uint8_t> bytes(2 * words);
  for (size_t i = 0; i < words; ++i) StoreAs<uint16_t>(bytes.data() + 2 * i, static_cast<uint16_t>(i));
  return bytes;
}

struct Source {
  size_t at;      // in the record
  uint32_t from;  // in the colour data
};

}  // namespace

TEST(ColourData, EveryLayoutReadsItsOwnPlaces) {
  struct Layout {
    uint32_t model;
    ZelFileKind kind;
    // The smallest number of words with which the layout is accepted. The test also tries one word
    // less.
    size_t words;
    std::vector<Source> words16, words32;
    uint32_t blackLevels;
  };
  // The same model appears twice with different kinds of file: a RAW movie has a shorter layout,
  // and the value at 0x388 comes from 0xA1C instead of 0xEB0, while the levels at the start stay
  // in the same place. So model and kind have to be looked at together.
  const Layout layouts[] = {
      {0x80000169,
       kZelFileKind_OR2,
       674,
       {{0x000, 0x07E},
        {0x018, 0x0BA},
        {0x040, 0x002},
        {0x068, 0x02A},
        {0x088, 0x530},
        {0x0AC, 0x510},
        {0x338, 0x09C},
        {0x34A, 0x1C8},
        {0x350, 0x522},
        {0x364, 0x4EC}},
       {{0x094, 0x4E0}, {0x0A8, 0x4EA}, {0x0B0, 0x516}, {0x1F8, 0x150}, {0x200, 0x152}, {0x20C, 0x158}},
       0x1CE},
      {0x80000424,
       kZelFileKind_OR3,
       1622,
       {{0x008, 0x098}, {0x038, 0x14C}, {0x342, 0x0CA}, {0x354, 0x1BA}, {0x35C, 0x1C4}},
       {{0x388, 0xC1A}, {0x394, 0xC20}, {0x39C, 0xC18}},
       0x292},
      {0x80000437,
       kZelFileKind_OR3,
       1690,
       {{0x008, 0x0AC}, {0x342, 0x0A2}, {0x354, 0x1CE}, {0x3CC, 0xD32}, {0x3CE, 0x55C}, {0x3D0, 0x566}},
       {{0x388, 0xC0A}},
       0x292},
      {0x80000421, kZelFileKind_OR3, 2461, {{0x000, 0x0AA}, {0x35C, 0x1E0}}, {{0x388, 0xEB0}}, 0x2AE},
      {0x80000421, kZelFileKind_RAWMovie, 1612, {{0x000, 0x0AA}, {0x35C, 0x1E0}}, {{0x388, 0xA1C}}, 0x2AE},
  };
  for (const Layout& layout : layouts) {
    SCOPED_TRACE(testing::Message() << std::hex << layout.model << " kind " << layout.kind);
    ConvertedNote note;
    note.modelID = layout.model;
    note.kind = layout.kind;
    note.Convert({{0x4001, CountedWords(layout.words)}});
    const auto bytes = note.Bytes(kZelPropertyWhiteBalanceRecord);
    // The record has one size whatever layout it was read from.
    ASSERT_EQ(bytes.size(), 980u);
    for (const Source& s : layout.words16) EXPECT_EQ(LoadAs<uint16_t>(bytes.data() + s.at), s.from / 2) << s.at;
    // A single word fills a 32-bit field here. Copying four bytes would bring in the next word as
    // the upper half, and the comparison would fail.
    for (const Source& s : layout.words32) EXPECT_EQ(LoadAs<uint32_t>(bytes.data() + s.at), s.from / 2) << s.at;
    EXPECT_EQ(note.At<uint32_t>(kZelPropertyRawBlackLevels, 0), layout.blackLevels / 2);
    // The levels as shot are the first set of the record, widened to 32 bits with their sign.
    EXPECT_EQ(note.At<int32_t>(kZelPropertyAsShotWhiteBalanceLevels, 0), LoadAs<int16_t>(bytes.data()));

    // One word less, and the record is no record.
    ConvertedNote shorter;
    shorter.modelID = layout.model;
    shorter.kind = layout.kind;
    shorter.Convert({{0x4001, CountedWords(layout.words - 1)}});
    EXPECT_TRUE(shorter.Bytes(kZelPropertyWhiteBalanceRecord).empty());
    // The levels as shot are still there without a record, at the neutral 1024.
    EXPECT_EQ(shorter.At<uint32_t>(kZelPropertyAsShotWhiteBalanceLevels, 0), 1024u);
  }
}

TEST(ColourData, CompanionsOfTheNewestLayout) {
  ConvertedNote note;
  note.modelID = 0x80000421;
  note.Convert({{0x4001, CountedWords(2461)}});
  EXPECT_EQ(note.At<uint16_t>(kZelPropertyColorDataTable, 1170), 0xAEE / 2);
  EXPECT_EQ(note.At<uint16_t>(kZelPropertyLiraReferenceRecord, 272), 0x1338 / 2);
  EXPECT_EQ(note.At<uint16_t>(kZelPropertyColorDataWords, 0x1A), 0x060 / 2);
  // This value is stored with the opposite sign: word 0x793 becomes -1939.
  EXPECT_EQ(note.At<int16_t>(kZelPropertyColorCalibration, 0x02), -(0xF26 / 2));
  for (const Source& s : {Source{0x000, 0x104C},
                          {0x018, 0x105E},
                          {0x094, 0x10AE},
                          {0x0DE, 0x10EA},
                          {0x11E, 0x10B4},
                          {0x122, 0x1086},
                          {0x13A, 0x110E}})
    EXPECT_EQ(note.At<uint16_t>(kZelPropertyLiraRecord, s.at), s.from / 2) << s.at;
  // This one is scaled by 16 on the way: 2192 becomes 35072, which fits only without a sign, hence
  // the cast.
  EXPECT_EQ(note.At<uint16_t>(kZelPropertyLiraRecord, 0x12E), static_cast<uint16_t>(0x1120 / 2 * 16));

  ConvertedNote movie;
  movie.modelID = 0x80000421;
  movie.kind = kZelFileKind_RAWMovie;
  movie.Convert({{0x4001, CountedWords(1612)}});
  // The movie layout is too short for the table, which is then left out, but the calibration is
  // still found, at a place of its own.
  EXPECT_TRUE(movie.Bytes(kZelPropertyColorDataTable).empty());
  EXPECT_EQ(movie.At<int16_t>(kZelPropertyColorCalibration, 0x00), 0xA92 / 2);
}

TEST(ColourData, GainsAndBrightness) {
  // Everything but the four levels is zero, so the two gains in the record can only come from
  // them.
  const auto gainsOf = [](std::array<int16_t, 4> levels) {
    std::vector<uint8_t> data(2 * 674);
    std::memcpy(data.data() + 2, levels.data(), 8);
    ConvertedNote note;
    note.modelID = 0x80000169;
    note.Convert({{0x4001, data}});
    return std::pair{note.At<int16_t>(kZelPropertyWhiteBalanceRecord, 0x070),
                     note.At<int16_t>(kZelPropertyWhiteBalanceRecord, 0x072)};
  };
  // With green at 1024 the gains are the red and blue levels themselves.
  EXPECT_EQ(gainsOf({2000, 1024, 1024, 1500}), (std::pair<int16_t, int16_t>{2000, 1500}));
  // Green of 0 cannot be divided by; both gains come out as 2048.
  EXPECT_EQ(gainsOf({1, 0, 0, 1}), (std::pair<int16_t, int16_t>{2048, 2048}));
  // A negative level gives a gain of 0, as a level of 0 does.
  EXPECT_EQ(gainsOf({-1, 1024, 1024, 0}), (std::pair<int16_t, int16_t>{0, 0}));

  // The second layout stores its levels without the brightness factor.
  for (const auto& [factor, level] : {std::pair{0, 7}, {512, 3}, {2048, 14}}) {
    // A factor of 1024 leaves the level alone and 0 counts as 1024, so 7 stays 7. With 512 it is 7
    // * 512 / 1024 = 3.5, cut to 3.
    std::vector<uint8_t> data(2 * 1404);
    StoreAs<int16_t>(data.data() + 0x08E, 7);
    StoreAs<int16_t>(data.data() + 0x0BE, -7);
    StoreAs<int16_t>(data.data() + 0x5DC, static_cast<int16_t>(factor));
    ConvertedNote note;
    note.modelID = 0x3940000;
    note.Convert({{0x4001, data}});
    EXPECT_EQ(note.At<int16_t>(kZelPropertyWhiteBalanceRecord, 0), level);
    // The negative level is cut towards zero as well: -3.5 becomes -3, where a shift to the right
    // would give -4.
    EXPECT_EQ(note.At<int16_t>(kZelPropertyWhiteBalanceRecord, 0x338), -level);
  }
}

TEST(ColourData, WhiteLevels) {
  struct Level {
    uint32_t model;
    size_t words;
    std::map<size_t, int64_t> at;  // bytes
    ZelPropertyID id;
    double expected;
  };
  // Each case has this setting, so the level for small RAW data can be asked for without a note of
  // its own.
  const NoteValues smallRaw = {{0x0001, Words(53, {{46, 1}})}};
  // An expected -999 means that the property is not there. The levels 2001 and 3001 are a quarter
  // of the stored word plus one: 8000 / 4 + 1 and 12000 / 4 + 1. For small RAW data 512 is taken
  // off first, so 12512 gives 3001 as well, and a word of 0 would fall below zero.
  const Level cases[] = {
      {0x80000424, 1622, {{0x63A, 0x7FFF}}, kZelPropertyWhiteLevel, 4095},
      {0x80000424, 1622, {{0x63A, 0}}, kZelPropertyWhiteLevel, -999},  // the picture would be black
      {0x80000435, 1690, {{0x63A, 0}}, kZelPropertyWhiteLevel, 4095},
      {0x80000435, 1690, {{0x638, 8000}}, kZelPropertyClipLevel, 2001},
      {0x3850000, 1306, {}, kZelPropertyWhiteLevel, 3225},
      // The level lies behind the words that the layout must have.
      {0x80000218, 674, {}, kZelPropertyWhiteLevel, -999},
      {0x80000218, 1000, {{0x59E, 12000}}, kZelPropertyWhiteLevel, 3001},
      {0x80000218, 1000, {{0x5A0, 12512}}, kZelPropertySmallRawWhiteLevel, 3001},
      {0x80000218, 1000, {{0x5A0, 0}}, kZelPropertySmallRawWhiteLevel, -999},  // it would be negative
  };
  for (const Level& c : cases) {
    std::vector<uint8_t> data(2 * c.words);
    for (const auto& [at, word] : c.at) StoreAs<uint16_t>(data.data() + at, static_cast<uint16_t>(word));
    NoteValues values = smallRaw;
    values[0x4001] = data;
    ConvertedNote note;
    note.modelID = c.model;
    note.Convert(values);
    EXPECT_EQ(note.Value(c.id), c.expected) << std::hex << c.model << " " << c.id;
  }

  ConvertedNote fixed;
  fixed.modelID = 0x3970000;
  // This camera gets no colour data at all, so its levels depend on model, ISO speed and settings.
  // The speed has to be set before the conversion starts.
  fixed.Set(kZelPropertyISOSpeed, 300);
  fixed.Convert({{0x4018, Longs(6, {{3, 1}})}});
  EXPECT_EQ(fixed.Value(kZelPropertyWhiteLevel), 3158);
  EXPECT_EQ(fixed.Value(kZelPropertyClipLevel), 3038);
}

TEST(ColourData, CamerasWithoutALayoutTellRows) {
  const auto data = MakeZel<CZelParseData>();
  // The rows are stored directly, without the conversion of a whole note around them.
  StoreWhiteBalanceRows(CountedWords(100), 0x80000175, *data);
  const auto first = [&](ZelPropertyID id) {
    // The -1 stays in place if the property does not exist, because the status of the read is
    // ignored.
    int32_t levels[4] = {-1};
    (void)data->GetPropertyData(id, 0, sizeof levels, levels);
    return levels[0];
  };
  EXPECT_EQ(first(kZelPropertyAsShotWhiteBalanceLevels), 63);
  EXPECT_EQ(first(kZelPropertyWhiteBalanceRow4), 83);
  EXPECT_EQ(first(kZelPropertyWhiteBalanceRow6), 93);
  // The rows found are five words apart: 63 + 4 * 5 is 83 and 63 + 6 * 5 is 93. Row 7 would start
  // at word 98 and its four levels would run past the last word, 99.
  EXPECT_EQ(first(kZelPropertyWhiteBalanceRow7), -1);
}

TEST(ColourData, TablesThatAreKept) {
  // The first word of these tables is the number of entries, so it replaces the counted 0.
  const auto counted = [](size_t words, uint16_t count) {
    auto bytes = CountedWords(words);
    StoreAs(bytes.data(), count);
    return bytes;
  };
  struct Table {
    const char* what;
    uint16_t tag;
    std::vector<uint8_t> value;
    ZelPropertyID id;
    size_t size;
    uint16_t first;
  };
  // An entry of the first table has 24 words, so two need 1 + 48 = 49. Its result has room for 13:
  // 2 * (1 + 13 * 24) is 626 bytes, and a larger count is cut to that. The sensor table has four
  // words an entry and 45 at most, 2 * (1 + 45 * 4) = 362 bytes, but a larger count drops the
  // table. The block of 0x402E comes out at 44 bytes for both inputs, that of 0x4031 in whole
  // words.
  const Table cases[] = {
      {"two entries", 0x00A1, counted(49, 2), kZelPropertyMakerNote00A1Table, 626, 2},
      {"an entry too few", 0x00A1, counted(48, 2), kZelPropertyMakerNote00A1Table, 0, 0},
      {"more than there is room for", 0x00A1, counted(400, 15), kZelPropertyMakerNote00A1Table, 626, 13},
      {"sensor table", 0x00A7, counted(200, 45), kZelPropertyMakerNote00A7Table, 362, 45},
      {"too large a sensor table", 0x00A7, counted(200, 46), kZelPropertyMakerNote00A7Table, 0, 0},
      {"short block", 0x402E, counted(20, 9), kZelPropertyMakerNote402EBlock, 44, 0},
      {"odd block", 0x402E, std::vector<uint8_t>(41, 1), kZelPropertyMakerNote402EBlock, 44, 0},
      {"rounded down", 0x4031, std::vector<uint8_t>(41, 1), kZelPropertyMakerNote4031Block, 40, 0x0101},
  };
  for (const Table& c : cases) {
    ConvertedNote note;
    note.Convert({{c.tag, c.value}});
    const auto bytes = note.Bytes(c.id);
    ASSERT_EQ(bytes.size(), c.size) << c.what;
    // An empty result gives the fallback 0, which is what the dropped tables expect.
    EXPECT_EQ(ByteView(bytes).GetOr<uint16_t>(0, 0), c.first) << c.what;
  }
}

TEST(ColourData, NeutralColourTakesTheWhiteBalanceAway) {
  ConvertedNote note;
  const NoteValues values = {{0x4001, CountedWords(1622)}, {0x4018, Longs(6, {{2, 1}})}, {0x4021, Longs(2, {{1, 1}})}};
  note.Convert(values);
  EXPECT_EQ(note.Value(kZelPropertyIsNeutralColor), 1);
  EXPECT_EQ(note.Value(kZelPropertyAutoBrightness), -999);
  // These places belong to different groups of levels in the record, and each is now neutral.
  for (const size_t at : {0x000, 0x03E, 0x338, 0x342})
    EXPECT_EQ(note.At<uint16_t>(kZelPropertyWhiteBalanceRecord, at), 1024) << at;
  // The counted word 1 is still here: only the white balance is replaced, and the rest of the
  // record comes from the colour data.
  EXPECT_EQ(note.At<uint16_t>(kZelPropertyWhiteBalanceRecord, 0x040), 1);
}

namespace {

// Blue falls as the temperature rises, so the nodes can be searched in one direction.
constexpr uint16_t kBlueNodes[] = {2000, 1700, 1500, 1350, 1250, 1170, 1110, 1060, 1020, 990};

// The value tells preset and word, 500 + 20 * preset + word. That is unique only among the first
// 20 words, since word 20 of one preset equals word 0 of the next.
OldestWhiteBalance OldestCamera(uint16_t mode, uint16_t temperature) {
  OldestWhiteBalance from;
  for (uint16_t i = 0; i < 24; ++i)
    for (uint16_t word = 0; word < 24; ++word) from.presets[i][word] = static_cast<uint16_t>(500 + 20 * i + word);
  // Presets 13 to 22 hold the nodes for the temperatures, with blue in word 2, and replace the
  // counted values there.
  for (size_t i = 0; i < 10; ++i) from.presets[13 + i][2] = kBlueNodes[i];
  from.mode = mode;
  from.temperature = temperature;
  return from;
}

}  // namespace

TEST(OldestWhiteBalance, LevelsMoveAlongTheTemperature) {
  const OldestWhiteBalance from = OldestCamera(0, 0);
  // 1400 lies between the nodes 1500 and 1350. A positive step goes towards the lower blue, a
  // negative one towards the higher, by about 19 a step here.
  EXPECT_EQ(ShiftLegacyBLevel(from.presets, 1400, 500, 1), 1381);
  EXPECT_EQ(ShiftLegacyBLevel(from.presets, 1400, 500, -2), 1437);
  EXPECT_EQ(ShiftLegacyBLevel(from.presets, 1700, 500, 0), 1700);
}

TEST(OldestWhiteBalance, TheRecordFollowsTheMode) {
  struct Mode {
    uint16_t mode, temperature;
    int blue;  // twice the level; -1: no record
  };
  // Mode 9 goes by temperature, and 2499 and 10601 are just outside its range. The first nodes
  // belong to 2500 and 3500 K, so 3399 K takes 101 parts of 2000 and 899 parts of 1700, which is
  // 1730, doubled to 3460. Mode 25 takes preset 9 as it is: 682, doubled to 1364.
  for (const Mode& c : {Mode{9, 10600, 2 * 990},
                        {9, 10601, -1},
                        {9, 2499, -1},
                        {9, 5200, 2 * 1350},
                        {9, 3399, 2 * ((2000 * 101 + 1700 * 899) / 1000)},
                        {25, 0, 2 * (500 + 20 * 9 + 2)}}) {
    ZelWbRecord record;
    const bool built = BuildLegacyWbRecord(OldestCamera(c.mode, c.temperature), record);
    ASSERT_EQ(built, c.blue >= 0) << c.mode << " " << c.temperature;
    if (!built) continue;
    EXPECT_EQ(record.sets[0][3], c.blue) << c.mode << " " << c.temperature;
  }
}

TEST(OldestWhiteBalance, ComesFromTheNote) {
  const OldestWhiteBalance from = OldestCamera(0, 0);
  std::vector<uint8_t> presets(sizeof from.presets);
  std::memcpy(presets.data(), from.presets, presets.size());
  for (const uint32_t model : {0x80000001, 0x80000167}) {
    ConvertedNote note;
    note.modelID = model;
    note.Convert({{0x00A4, presets}, {0x00A5, Words(12, {}, 1000)}, {0x00A0, Words(20, {{8, 2}})}});
    // The level is word 0 of preset 2, 500 + 20 * 2 = 540, doubled like the others.
    EXPECT_EQ(note.At<int16_t>(kZelPropertyWhiteBalanceRecord, 0), 2 * 540);
    EXPECT_EQ(note.At<int32_t>(kZelPropertyWhiteBalanceRecord, 184 + 16), 10900);
    EXPECT_EQ(note.At<int32_t>(kZelPropertyRawBlackLevels, 0), 0);
  }
}

TEST(ColourData, HDRShotsHaveTheirOwnWhiteLevels) {
  for (const uint32_t model : {0x80000421u, 0x80000428u}) {
    for (const bool hdr : {false, true}) {
      ConvertedNote note;
      note.modelID = model;
      note.Convert({{0x4001, CountedWords(2461)}, {0x0001, Words(53, {{52, hdr}}, 0)}});
      // If both levels were equal, the comparisons below would pass whichever one was taken.
      ASSERT_NE(note.Value(kZelPropertyHDRWhiteLevel), note.Value(kZelPropertyStandardWhiteLevel));
      EXPECT_EQ(note.Value(kZelPropertyWhiteLevel),
                note.Value(hdr ? kZelPropertyHDRWhiteLevel : kZelPropertyStandardWhiteLevel));
      EXPECT_EQ(note.Value(kZelPropertyClipLevel),
                note.Value(hdr ? kZelPropertyHDRClipLevel : kZelPropertyStandardClipLevel));
    }
  }
}

TEST(ColourData, TheSeventhLayoutCorrectsGreenAndHasItsBrightnessSecond) {
  for (const auto& [model, green] : {std::pair{0x80000175u, 2046}, {0x80000189u, 2037}}) {
    std::vector<uint8_t> words = CountedWords(582);
    // The counted word here would be 26; a realistic green level makes the correction visible.
    StoreAs<uint16_t>(words.data() + 0x034, 2030);
    ConvertedNote note;
    note.modelID = model;
    note.Convert({{0x4001, words}});
    // The same stored 2030 comes out 16 higher for one model and 7 higher for the other, so the
    // correction depends on the model and not only on the layout.
    EXPECT_EQ(note.At<uint16_t>(kZelPropertyWhiteBalanceRecord, 0x002), green);
    EXPECT_EQ(note.At<uint16_t>(kZelPropertyWhiteBalanceRecord, 0x0AC), 0x46C / 2);
  }
}
