// Which lens a maker note tells, dust data, and what the pictures of a camera offer.
#include <filesystem>

#include "container/maker_note/dust_data.h"
#include "container/maker_note/lens_dumps.h"
#include "container/maker_note/lens_ids.h"
#include "platform/lensresources/lens_resources.h"
#include "property/process_wide.h"
#include "tests/container/maker_note.h"
#include "tests/support/diagnostics_turn.h"
#include "tests/support/temporary_folder.h"

using namespace zel;
using namespace zel::test;

namespace {

// The model decides how a lens ID is read: with the same note, ID 241 becomes 497 for kOldest and
// stays 241 for kRecent.
constexpr uint32_t kRecent = 0x80000424, kOldest = 0x80000001;

// The longest focal length comes before the shortest, as in the record, so a lens from 24 to 70 is
// written as 70, 24.
NoteValues Lens(int64_t id, int64_t longest = 400, int64_t shortest = 200, int64_t aperture = 0) {
  return {{0x0001, Words(53, {{22, id}, {23, longest}, {24, shortest}, {25, 1}, {26, aperture}})}};
}
// Meant for records with different tags; none of the calls here gives the same tag twice.
NoteValues With(NoteValues values, NoteValues more) {
  values.merge(more);
  return values;
}

}  // namespace

TEST(LensIdentification, FromWhereTheCameraTellsIt) {
  std::vector<uint8_t> early(20);
  // The two bytes make 0x012C, which is 300, with the high byte first.
  early[12] = 1;
  early[13] = 0x2C;
  const auto id = kZelPropertyLensID, focal = kZelPropertyFocalLength, type = kZelPropertyLensTypeCode;
  const auto settings = [](std::map<size_t, int64_t> words) { return NoteValues{{0x0093, Words(70, words, 0)}}; };
  // Word 61 of record 0x0093 is the upper half of the ID: 2 and 5 give 0x20005. A shared ID is
  // resolved by the focal lengths and stays as it is when they fit no known lens. An engaged
  // teleconverter changes the ID from 497 to 500 and the longest focal length from 560 to 784, 1.4
  // times as much. Some compacts get an ID made from their model with 0xFFFF in the lower half. A
  // zoom position of 32 on a ring of 31 is not used, and the focal length comes from record
  // 0x0002.
  const Case cases[] = {
      {"early place", kRecent, {{0x000D, early}}, id, 300},
      {"early place beside a lens", kRecent, With(Lens(0xFFFF), {{0x000D, early}}), id, 0xFFFF},
      {"upper half", kRecent, With(Lens(5), settings({{61, 2}})), id, 0x20005},
      {"shared id", kOldest, Lens(241, 280, 280), id, 497},
      {"shared id, unknown lens", kOldest, Lens(241, 100, 100), id, 241},
      {"shared id of a zoom", kOldest, Lens(239, 70, 24), id, 495},
      {"own ids", kRecent, Lens(241, 280, 280), id, 241},
      {"teleconverter engaged", kRecent, Lens(497, 560, 280, 192), id, 500},
      {"teleconverter engaged", kRecent, Lens(497, 560, 280, 192), kZelPropertyLongestFocalLength, 784},
      {"not engaged", kRecent, Lens(496, 400, 200, 128), id, 496},
      {"old compact", 0x2460000, Lens(7), id, 0xFFFFFFFF},
      {"compact", 0x3640000, Lens(7), id, 0x364FFFF},
      {"newest compact", 0x804, Lens(7), id, 0x0804FFFF},
      {"first models", 0x1140000, Lens(7), id, 7},
      {"focal length", kRecent, With(Lens(7), {{0x0002, Words(4, {{1, 250}})}}), focal, 250},
      {"zoom ring", kRecent, With(Lens(490), settings({{29, 31}, {28, 0}})), focal, 15.34027165f},
      {"position beyond the ring", kRecent,
       With(With(Lens(490), settings({{29, 31}, {28, 32}})), {{0x0002, Words(4, {{1, 9}})}}), focal, 9},
      {"teleconverter kind", kRecent, With(Lens(7), settings({{26, 2}})), type, 3},
      {"kind not recorded", kRecent, With(Lens(137), settings({{26, 0xFFFF}})), type, 1},
      {"lens without type", kRecent, Lens(0x1001), type, kAbsent},
  };
  ExpectCases(cases);
}

// Frames of RAW movies are read into the same values.
TEST(LensIdentification, LaterFramesKeepTheLens) {
  ConvertedNote note;
  const auto values = With(Lens(497, 560, 280, 192), {{0x0093, Words(70, {}, 0)}});
  // All three reads go into one object. If the step from 497 to 500 started from the stored
  // result, the ID would move again with each frame.
  for (int read = 0; read < 3; ++read) EXPECT_EQ(note.Convert(values).Value(kZelPropertyLensID), 500);
  // A later note with only the upper half still sets it: 3 times 0x10000, with nothing in the
  // lower half.
  EXPECT_EQ(ConvertedNote().Convert({}).Convert({{0x0093, Words(70, {{61, 3}}, 0)}}).Value(kZelPropertyLensID),
            0x30000);
}

TEST(LensIdentification, LensResourcesKnowBetter) {
  // Answers for ID 241 only and builds the result from both focal lengths, so the test also sees
  // that they arrive in the right order: 70 * 1000 + 200 = 70200.
  struct Store : LensResources {
    bool GetSize(Kind, const Lens&, uint32_t*) override { return false; }
    bool Get(Kind kind, const Lens& lens, uint32_t, void* data) override {
      if (kind != kRemappedLensId || lens.id != 241) return false;
      StoreAs(data, lens.focalMin * 1000 + lens.focalMax);
      return true;
    }
    bool Reload() override { return true; }
  };
  InstallLensResources(std::make_unique<Store>());
  EXPECT_EQ(RemapLensId(241, 70, 200, kOldest), 70200u);
  // The store declines this ID, so the built-in rule applies: 46 + 0x9000 = 36910.
  EXPECT_EQ(RemapLensId(46, 70, 200, kOldest), 36910u);
  // For this model the ID is its own and stays the same, although the store would have an answer.
  EXPECT_EQ(RemapLensId(241, 70, 200, kRecent), 241u);
  // The store is installed for the whole process, so it must go before other tests look up lenses.
  InstallLensResources(nullptr);
}

TEST(Capabilities, FollowTheModel) {
  const auto kto = kZelPropertyUsesKTOStep, standard = kZelPropertyOffersLookset135;
  const auto white = kZelPropertyOffersWhiteBalance23;
  // Most answers follow from the model alone, but a record can withdraw one. The recent model
  // offers the standard set until record 0x4021 arrives, and model 0x804 loses its white balance
  // offer when word 17 of record 0x00A0 is 1.
  const Case cases[] = {
      {"early", 0x80000287, {}, standard, 0},
      {"early, with an id of the other family", 0x1140000, {}, standard, 0},
      {"recent", kRecent, {}, standard, 1},
      {"neutral colour", kRecent, {{0x4021, Longs(20, {{0, 80}, {1, 1}}, 1)}}, kZelPropertyOffersLookset135, 0},
      {"compact", 0x3970000, {}, standard, 1},
      {"one compact", 0x805, {}, standard, 0},
      {"recent compact", 0x804, {}, white, 1},
      {"edited colours", 0x804, {{0x00A0, Words(20, {{17, 1}})}}, white, 0},
      {"newest", 0x80000428, {}, kto, 1},
      {"generation before", 0x80000408, {}, kto, 0},
      {"row of curves", 0x80000428, {}, kZelPropertyOffersToneCurveRow, 1},
      {"row of curves", kRecent, {{0x0001, Words(53, {{51, 2}})}}, kZelPropertyAsShotToneCurveRow, kAbsent},
  };
  ExpectCases(cases);
}

TEST(DustData, TravelsInBigEndianOrder) {
  // A head of 38 bytes and two points of three 16-bit words each.
  std::vector<uint8_t> record(38 + 2 * 6);
  record[0] = 2;
  record[1] = 5;
  record[2] = 24;  // one step of 16 above 8: nearly f/2
  StoreAs<uint16_t>(record.data() + 4, 100);
  StoreAs<uint16_t>(record.data() + 6, 2);
  StoreAs<uint16_t>(record.data() + 10, 0xEEFE);
  StoreAs<uint16_t>(record.data() + 12, 0x1234);
  record[30] = 126;
  record[32] = 12;
  record[35] = 10;
  // Each word of the list holds its own offset, so a word that lands in the wrong place is
  // recognised by its value.
  for (size_t i = 38; i < record.size(); i += 2) StoreAs<uint16_t>(record.data() + i, static_cast<uint16_t>(i));

  const auto bytes = BuildTag0097Packet(record, 7);
  // The packet is 12 bytes longer than the record, and its list starts at 50 instead of 38.
  ASSERT_EQ(bytes.size(), 62u);
  const ByteView packet(bytes, ByteOrder::Big);
  EXPECT_EQ(packet.Get<uint32_t>(2), 10100u);  // 10000 / 99.5 + 0.5, in hundredths
  EXPECT_EQ(packet.Get<uint32_t>(6), 7u);
  EXPECT_NEAR(packet.Get<uint32_t>(10), 200, 1);
  // The 126 at byte 30 of the record comes out as the year 2026, that is 1900 more. The list words
  // 38 and 48 are found at 50 and 60.
  for (const auto& [offset, value] :
       {std::pair{20, 0x1234}, {38, 12}, {40, 2026}, {42, 12}, {48, 2}, {50, 38}, {60, 48}})
    EXPECT_EQ(packet.Get<uint16_t>(static_cast<size_t>(offset)), value) << offset;

  // A record may end within its list, but not before it.
  for (size_t length = 0; length < record.size(); ++length) {
    const std::vector<uint8_t> part(record.begin(), record.begin() + static_cast<ptrdiff_t>(length));
    const auto cut = BuildTag0097Packet(part, 7);
    // Once the head is complete the packet has its full size, however much of the list is there.
    EXPECT_EQ(cut.size(), length < 38 ? 0u : 62u);
    // Three bytes of the list are left: the first word is whole and is copied, while the second
    // has only one of its bytes and stays 0.
    if (length == 41) {
      EXPECT_TRUE(cut[51] == 38 && cut[53] == 0);
    }
  }
  // A record without points gives no packet at all.
  record[6] = 0;
  EXPECT_EQ(GetTag0097PacketSize(record), 0u);
  record[0] = 4;
  EXPECT_EQ(GetTag0097PacketSize(record), 0u);
}

TEST(LensDumps, StandBesideRawFilesWhenWanted) {
  // Only the capital endings of RAW files count, and they need a dot before them.
  for (const auto& [picture, path] : {std::pair{u"/a/b.OR3", u"/a/b_ILA.txt"},
                                      {u"/a/b.ORW", u"/a/b_ILA.txt"},
                                      {u"/a/b.orw", u""},
                                      {u"/a/b.JPG", u""},
                                      {u"OR3", u""},
                                      {u"", u""}})
    EXPECT_EQ(LensDumpPath(picture, u"_ILA.txt"), path);

  const TemporaryFolder folder;
  const std::filesystem::path parent = os::BytesFromWide(ZelGetCoreParentFolder());
  const auto switches = parent / "prs" / "LensSetting.ini";
  const zel::test::DiagnosticsTurn turn;
  std::filesystem::create_directories(switches.parent_path());
  // The three kinds of marks are found again in the text: 0x12 as the version in the first lines,
  // 3 in the very last line, and the two 0xFF bytes as 255 in one field and -1 in another, since
  // one is unsigned and the other signed.
  std::vector<uint8_t> record(634);
  record[0] = 0x12;
  record[8] = record[530] = 0xFF;
  record[589] = 3;
  // Both switches must be on: the flag of the process and the line in the settings file. Each is
  // tried alone before both together. The path is set before the conversion, because the name of
  // the text file is made from it.
  const auto convert = [&](bool diagnostics, const char* text) {
    // The unnamed stream closes at once, so the setting is on disk before the conversion starts.
    std::ofstream(switches) << text;
    GetProcessWide().lensDiagnostics = diagnostics;
    ConvertedNote note;
    const std::u16string path = folder.wide("photo.OR3");
    // The size is in bytes, two for each character and two for the closing zero.
    EXPECT_EQ(note.data->SetPropertyData(kZelPropertyImageFilePath, 0, static_cast<uint32_t>(2 * path.size() + 2),
                                         path.c_str()),
              0);
    note.Convert({{0x4033, record}});
    // Put back at once, as the flag is shared by the whole process.
    GetProcessWide().lensDiagnostics = 0;
    return folder.Read("photo_ILA.txt");
  };
  EXPECT_EQ(convert(false, "LoggingLensParams=1\n"), "");
  EXPECT_EQ(convert(true, "LoggingLensParams=0\n"), "");
  const std::string text = convert(true, "LoggingLensParams=1\n");
  std::filesystem::remove(switches);
  std::error_code notEmpty;
  // The folder goes only if nothing else is in it. With the error code, a folder that is still in
  // use does not throw.
  std::filesystem::remove(switches.parent_path(), notEmpty);

  EXPECT_TRUE(text.starts_with("\n\n[LensManufactData]\nlensManufactData.version: 0x12\n"));
  EXPECT_TRUE(text.ends_with("lensManuParam.GosaLightCenterTele.Y0: 3\n"));
  for (const char* line : {"lensManuParam.GosaAberCenter.RX: 255\n", "\n\n[GOSA_ABER__SYUHEN_DATA]\n",
                           "lensManuParam.GosaFreqPinzureDesign.S_FP0 : 0\n", "lensManuParam.GosaFreqPinzure.FP0 : 0\n",
                           "lensManuParam.GosaBitShift.RX   : -1\n"})
    EXPECT_NE(text.find(line), text.npos) << line;
}

TEST(LensDumps, TellThePoints) {
  ConvertedNote note;
  ZelLensEntry entry = {};
  entry.version = 0x3040;
  // Two points are printed, 0 and 1. The expected text shows the next list starting right behind
  // point 1.
  entry.DistortionNum = 2;
  entry.Distortion[1] = -5;
  entry.VignettingNum = 30000;  // more than there can be
  EXPECT_EQ(note.data->SetPropertyData(kZelPropertyLensEntry, 0, sizeof entry, &entry), 0);
  ZelLensParam param = {};
  param.vignettingOffsetFromCenter[1] = -4;
  const std::string text = DescribeLensPacket(*note.data, param);
  for (const char* line : {"lensParam.vignettingOffsetFromCenter: (0, -4)\n", "lensEntry.version: 0x3040\n",
                           "lensEntry.Distortion[1]: -5\nlensEntry.DistortionBase[0]: 0\n", "PixelSize: 0.000000 mm\n"})
    EXPECT_NE(text.find(line), text.npos) << line;
  // The claimed 30000 points must be held to what the entry has room for, or the text would be
  // made from memory behind it.
  EXPECT_EQ(text.find("Vignetting[115]"), text.npos);
}
