// The lens records of maker notes: switches, correction points, manufacturing data and the geometry of tilted lenses.
#include <random>

#include "container/maker_note/lens_manufacturing.h"
#include "container/maker_note/tilt_shift.h"
#include "container/maker_note/vignetting_weight.h"
#include "lens/lens_records.h"
#include "lens/radius_tables.h"
#include "tests/container/maker_note.h"

using namespace zel;
using namespace zel::test;

namespace {

// Model ID used for the records whose elements are 32 bits wide. The constant of the same name in
// maker_note_test.cpp holds a different model, so the two are not interchangeable.
constexpr uint32_t kCompact = 0x3970000;
// LensInfo shapes its record by these versions: up to 0x3030 word 1 is no length, from 0x3040 it
// holds one in bytes, and 0x3060 is the version whose record can carry both extensions.
constexpr uint16_t kLastLengthless = 0x3030, kWithLength = 0x3040, kWithExtensions = 0x3060;

// A record with as many points as it may have, each word telling where it stands.
std::vector<uint8_t> LensInfo(uint16_t version, std::map<size_t, int64_t> set = {}) {
  // The size in words follows the version. The longest, 690 words, is 1380 bytes, which is the
  // length the tests write into word 1 when both extensions shall count.
  const size_t count = version < 0x3000 ? 231 : version < 0x3030 ? 309 : version < kWithLength ? 512 : 690;
  // The three point counts stand here in a row, and the point values follow directly behind them.
  const size_t points = version < 0x3000 ? 58 : 64;
  std::map<size_t, int64_t> words = {{0, version}, {2, 1}, {3, 1}, {4, 1}, {5, 0}, {6, 1}};
  // With its own index as content, a word can be recognised wherever it ends up: a property that
  // reads 411 was taken from word 411.
  for (size_t i = 8; i < count; ++i) words[i] = static_cast<int64_t>(i);
  // 1258 bytes are 629 words, so by default the told length ends just where the first extension
  // begins and no extension counts, although the record has words there.
  if (version >= kWithLength) words[1] = 1258;
  words[points] = version < kLastLengthless ? 23 : 115;
  words[points + 1] = words[points + 2] = 23;
  words[version < 0x3000 ? 225 : version < kLastLengthless ? 301 : 485] = 0x10;
  // Overrides come last and so win over the defaults, the counts and the length included. Words()
  // asks for indices below `count` alone, so an override behind the end of a short version has no
  // effect.
  for (const auto& [index, value] : set) words[index] = value;
  return Words(count, words, 0);
}

// Reads a property as one whole structure. A failed read is reported with the property's ID, and
// the zeroed record is returned so that the caller's checks still run on defined values.
template <class T>
T RecordOf(const ConvertedNote& note, ZelPropertyID id) {
  T record = {};
  EXPECT_EQ(note.data->GetPropertyData(id, 0, sizeof record, &record), 0) << std::hex << id;
  return record;
}

// Puts the record next to shooting settings that name the lens: word 22 of 0x0001 is the ID that
// comes back as lensID. Settings words not given here are 0xFFFF, which stands for left out.
NoteValues WithLens(int64_t lens, std::vector<uint8_t> record) {
  return {{0x0001, Words(53, {{22, lens}, {23, 400}, {24, 400}, {25, 1}})}, {0x4015, std::move(record)}};
}

}  // namespace

TEST(LensRecords, PointsLieAtTheSamePlacesWhetherOrNotTheLengthIsTold) {
  // Word 67 of 0x0093 switches the base correction. Both values go through the same comparison,
  // since the base changes the distortion values but must not make the two versions differ.
  for (const int64_t base : {0, 1}) {
    ConvertedNote notes[2];
    ZelLensEntry entries[2];
    for (int i = 0; i < 2; ++i) {
      // Both records get the same overrides, at indices that even the shorter one of 512 words
      // still has.
      NoteValues values = WithLens(137, LensInfo(i == 0 ? kLastLengthless : kWithLength, {{366, 20000}, {511, 300}}));
      values[0x0093] = Words(70, {{67, base}}, 0);
      notes[i].Convert(values);
      entries[i] = RecordOf<ZelLensEntry>(notes[i], kZelPropertyLensEntry);
      EXPECT_EQ(entries[i].version, i == 0 ? kLastLengthless : kWithLength);
      // The version is the one field that must differ, so it is cleared before memcmp compares the
      // structures byte for byte.
      entries[i].version = 0;
    }
    EXPECT_EQ(std::memcmp(&entries[0], &entries[1], sizeof entries[0]), 0);
    EXPECT_EQ(notes[0].Bytes(kZelPropertyAsShotLensCorrections), notes[1].Bytes(kZelPropertyAsShotLensCorrections));
    const ZelLensEntry& entry = entries[0];
    EXPECT_EQ(entry.lensID, 137u);
    // The counts fill words 64 to 66, so 115 vignetting values run from 67 to 181 and their base
    // starts at 182.
    EXPECT_TRUE(entry.Vignetting[0] == 67 && entry.Vignetting[114] == 181 && entry.VignettingBase[0] == 182);
    // The base ends at 296. Three runs of 23 follow, 297 to 365, and then two more for the
    // distortion and its base, 366 to 388 and 389 to 411.
    EXPECT_TRUE(entry.ChromaticAberrationR[0] == 297 && entry.ChromaticAberrationBase[22] == 365);
    // With a base correction the values count from there, and none may then grow the picture.
    EXPECT_EQ(entry.Distortion[0], base ? 16384 : 20000);
    // Word 511 holds 300 and is taken off: 388 - 300 = 88. Word 366 would give 20000 - 300 =
    // 19700, which is held at 16384.
    EXPECT_EQ(entry.Distortion[22], base ? 388 - 300 : 388);
    EXPECT_EQ(entry.DistortionBase[22], 411);
    // Without a base the 9 is word 9 telling its own number; with a base the amount is 100
    // whatever that word says.
    EXPECT_EQ(notes[0].Value(kZelPropertyAsShotDistortionAmount), base ? 100 : 9);
  }
}

TEST(LensRecords, WhatEachVersionTells) {
  const auto on = kZelPropertyAsShotDistortionOn, tilts = kZelPropertyIsTiltShiftLens;
  const auto weight = kZelPropertyVignettingWeight, pitch = kZelPropertyRecordedPixelPitch;
  const auto words = kZelPropertyLensExtensionWords, flag = kZelPropertyLensExtensionFlag;
  const auto area = kZelPropertyLensCorrectionOffsets, entry = kZelPropertyLensEntry;
  // One record with the properties that must have a value after the conversion and those that must
  // have none.
  struct VersionCase {
    const char* what;
    std::vector<uint8_t> record;
    std::vector<ZelPropertyID> told, untold;
  };
  // The cases sit on the borders. 0x1F00 tells less than 0x1000, so versions do not simply add to
  // each other. 0x3020 and 0x3010 carry the same flag words and differ in the entry. Among the
  // lengths, 1257 is one byte short of the 1258 needed, 1259 is enough for the first extension,
  // and the flag needs version 0x3051 besides its length.
  const VersionCase cases[] = {
      {"before all", LensInfo(0x1F00), {weight}, {on, entry, tilts}},
      {"switches only", LensInfo(0x1000), {weight, on}, {entry, tilts}},
      {"too old for a tilt", LensInfo(0x2100), {on, entry}, {tilts}},
      {"tilt", LensInfo(0x2130), {on, entry, tilts}, {}},
      {"second points flag", LensInfo(0x3020, {{301, 2}, {308, 4}}), {entry, tilts}, {}},
      {"no points flag", LensInfo(0x3010, {{301, 2}, {308, 4}}), {tilts}, {entry}},
      {"no distortion points", LensInfo(0x3030, {{66, 0}}), {on}, {entry}},
      {"any switch but 0 is on", LensInfo(0x3030, {{3, 2}}), {on}, {}},
      {"only switch 1 is on", LensInfo(0x3040, {{3, 2}}), {entry, tilts}, {on}},
      {"too short a length", LensInfo(0x3060, {{1, 1257}}), {weight}, {on, entry, kZelPropertyAsShotLensCorrections}},
      {"no extension", LensInfo(0x3050), {on, entry}, {words, flag}},
      {"first extension", LensInfo(0x3050, {{1, 1259}}), {words, kZelPropertyLensExtensionMode}, {flag, area}},
      {"with flag", LensInfo(0x3051, {{1, 1278}}), {words, flag}, {area}},
      {"second extension", LensInfo(0x3060, {{1, 1380}}), {words, flag, area}, {}},
  };
  for (const VersionCase& c : cases) {
    ConvertedNote note;
    note.Convert(WithLens(137, c.record));
    for (const ZelPropertyID id : c.told) EXPECT_FALSE(note.Bytes(id).empty()) << c.what << std::hex << id;
    for (const ZelPropertyID id : c.untold) EXPECT_TRUE(note.Bytes(id).empty()) << c.what << std::hex << id;
    // The pitch is present in each case: 0 where no diffraction switch is told, otherwise the
    // number of the word it came from, 10 before 0x3000 and 16 from there on. An absent pitch
    // would read as -999 and not pass for 0.
    EXPECT_EQ(note.Value(pitch), note.Bytes(kZelPropertyAsShotDiffractionOn).empty() ? 0
                                 : ByteView(c.record).Get<uint16_t>(0) < 0x3000      ? 10
                                                                                     : 16)
        << c.what;
    // 9 is neither of the expected states, so a call that left the variable alone would show.
    uint32_t state = 9;
    EXPECT_EQ(note.data->GetPropertyState(area, &state), 0);
    EXPECT_EQ(state, note.Bytes(area).empty() ? 0u : 1u) << c.what;
  }
}

TEST(LensRecords, ExtensionsAreCopiedToTheirProperties) {
  // Word indices at which the extensions start. 629 is the 1258 bytes of the plain record divided
  // by two.
  constexpr size_t kFirst = 629, kSecond = 640;
  ConvertedNote note;
  // The length of 1380 takes in both extensions. Words 633 and 636 get 4 and 1 in place of their
  // own numbers.
  note.Convert(WithLens(137, LensInfo(kWithExtensions, {{1, 1380}, {kFirst + 4, 4}, {kFirst + 7, 1}})));
  EXPECT_EQ(note.At<uint16_t>(kZelPropertyLensExtensionWords, 6), kFirst + 3);
  // No word of this record holds 5, so the mode has to be worked out and cannot be a plain copy.
  EXPECT_EQ(note.At<uint32_t>(kZelPropertyLensExtensionMode, 0), 5u);
  EXPECT_EQ(note.At<uint16_t>(kZelPropertyLensExtensionMode, 6), kFirst + 6);
  EXPECT_EQ(note.At<uint16_t>(kZelPropertyLensExtensionFlag, 2), kFirst + 8);
  // These two change places: word 689, the last of the record, comes out in front of word 688.
  EXPECT_EQ(note.At<uint16_t>(kZelPropertyLensExtensionFlag, 6), kSecond + 49);
  EXPECT_EQ(note.At<uint16_t>(kZelPropertyLensExtensionFlag, 8), kSecond + 48);
  EXPECT_EQ(note.At<uint16_t>(kZelPropertyLensCorrectionOffsets, 28), kSecond + 42);
  // The centre shift comes from word 507, well before the extensions, and must not move when they
  // are present.
  EXPECT_EQ(note.At<uint16_t>(kZelPropertyVignettingCenterShift, 0), 507);
}

// A flag without gains would turn the picture black.
TEST(LensRecords, AVignettingCurveCountsOnlyWithItsPoints) {
  // The flag goes into word 512, the count of vignetting points into word 64.
  struct CurveCase {
    int64_t flag, points;
    bool has;
  };
  for (const auto& [flag, points, has] : {CurveCase{1, 115, true}, {1, 0, false}, {1, -1, false}, {2, 9, false}}) {
    ConvertedNote note;
    note.Convert(WithLens(137, LensInfo(kWithLength, {{512, flag}, {64, points}})));
    // The property is set in either case and reads 0 without a curve; had it been left out,
    // Value() would give -999 and the comparison would fail.
    EXPECT_EQ(note.Value(kZelPropertyHasVignettingCurve), has);
    EXPECT_EQ(note.Bytes(kZelPropertyVignettingGains).size(), has ? 32768u : 0u);
  }
}

TEST(LensRecords, LensesWithoutPointsHaveAWeight) {
  // The lens and the flags in word 301 go in; the vignetting amount and the weight are expected to
  // come out.
  struct WeightCase {
    int64_t lens, flags;
    double amount, weight;
  };
  for (const auto& c : {WeightCase{508, 0, 60, 0.6}, {508, 1, 100, 1}, {137, 0, 100, 1}, {4154, 1, 100, 1}}) {
    ConvertedNote note;
    // Version 0x3010 has no points for the lens entry, so a weight has to stand in for them. Word
    // 8 asks for 100, which lens 508 without the flag turns into 60 and 0.6, while the other rows
    // keep 100 and 1.
    note.Convert(WithLens(c.lens, LensInfo(0x3010, {{8, 100}, {301, c.flags}})));
    EXPECT_EQ(RecordOf<ZelLensParam>(note, kZelPropertyAsShotLensCorrections).vignettingValue, c.amount) << c.lens;
    EXPECT_EQ(note.Value(kZelPropertyVignettingWeight), c.weight) << c.lens;
  }
  // The results end at 10 below and 120 above. The negative amount comes out at the upper end, not
  // at the lower one.
  int32_t amounts[] = {50, 100, -1};
  ScaleVignettingAmount(&amounts[0], 10);
  ScaleVignettingAmount(&amounts[1], 150);
  ScaleVignettingAmount(&amounts[2], 100);
  EXPECT_TRUE(amounts[0] == 10 && amounts[1] == 120 && amounts[2] == 120);
}

TEST(LensRecords, CountsStayWithinTheirRoom) {
  for (const uint16_t version : {0x2100, 0x3030, 0x3060}) {
    const size_t points = version < 0x3000 ? 58 : 64;
    ConvertedNote note;
    // The counts are tried as the largest positive and the most negative 16-bit number. Too large
    // a count is cut to what the structure holds, 115 or 23 by version, and a negative one becomes
    // 0.
    note.Convert(
        WithLens(137, LensInfo(version, {{points, 0x7FFF}, {points + 1, 0x8000}, {points + 2, 0x7FFF}, {1, 1380}})));
    const auto entry = RecordOf<ZelLensEntry>(note, kZelPropertyLensEntry);
    EXPECT_EQ(entry.VignettingNum, version < 0x3000 ? 23 : 115);
    EXPECT_EQ(entry.ChromaticAberrationNum, 0);
    EXPECT_EQ(entry.DistortionNum, 23);
  }
}

// Both halves of the record family, cut anywhere, read once and again.
TEST(LensRecords, MayEndAnywhereAndTellTheSameTwice) {
  // The fixed seed gives the same bytes on each run, so a length that once failed can be repeated.
  std::mt19937 random(7);
  for (const uint16_t version : {0x1000, 0x2130, 0x3020, 0x3030, 0x3060, 0x8001, 0x8002, 0x8003, 0x8004, 0x8005}) {
    std::vector<uint8_t> whole = version < 0x8000 ? LensInfo(version, {{1, 1380}, {512, 1}}) : Words(900, {}, 0);
    if (version >= 0x8000)
      for (uint8_t& byte : whole) byte = random() % 3;
    // Versions from 0x8000 are written over the random start as a full 32-bit number; for the
    // others this stores back what LensInfo has already put there.
    StoreAs<uint32_t>(whole.data(), version < 0x8000 ? LoadAs<uint32_t>(whole.data()) : version);
    // Steps of 7 shift the cut through the four positions within a 32-bit element, so records also
    // end in the middle of a number.
    for (size_t length = 1; length <= whole.size(); length += 7) {
      const auto values = WithLens(504, {whole.begin(), whole.begin() + static_cast<ptrdiff_t>(length)});
      ConvertedNote note;
      note.modelID = version < 0x8000 ? 0x80000424 : version < 0x8003 ? 0x3640000 : kCompact;
      std::vector<std::vector<uint8_t>> reads[2];
      for (auto& read : reads) {
        // Both passes convert into the same note, so the second one meets the properties of the
        // first.
        note.Convert(values);
        for (const CZelProperty& property : note.data->properties()) read.push_back(note.Bytes(property.id));
      }
      // Equal lists mean the same number of properties, in the same order, with the same bytes; a
      // value left over or added twice would show.
      EXPECT_TRUE(reads[0] == reads[1]) << std::hex << version << " " << length;
    }
  }
}

TEST(LensRecords, OfCompactCameras) {
  // Three points, then sections of 1, 1 and 1 points, and the tables behind them.
  std::map<size_t, int64_t> longs = {{0, 0x8004}, {3, 2},    {7, 1},     {8, 250},    {10, 4000}, {11, 5000},
                                     {12, 9},     {16, 100}, {19, 3},    {20, 77},    {21, 2},    {22, 4096},
                                     {23, 0},     {24, 0},   {25, 1000}, {26, 40960}, {27, 2000}, {28, 81920}};
  const int64_t sections[] = {1,  11, 12, 13, 14, 15, 1,  21, 22,       23,      24, 31,
                              32, 33, 34, 1,  41, 42, 43, 2,  0x3F00FF, 0x10002, 0,  0x1230456};
  // The sections follow directly behind the three pairs of radius and shift in elements 23 to 28.
  for (size_t i = 0; i < std::size(sections); ++i) longs[29 + i] = sections[i];
  ConvertedNote note;
  note.modelID = kCompact;
  note.Convert({{0x4015, Longs(80, longs, 0)}});
  EXPECT_EQ(note.Value(kZelPropertyRecordedPixelPitch), 4000);
  EXPECT_EQ(RecordOf<ZelLensParam>(note, kZelPropertyAsShotLensCorrections).chromaticAberrationValue, 2);
  // Radii start at offset 24 and their shifts at 104, which is room for 20 numbers each. In the
  // sections some neighbours swap places: 12 comes before 13 in the record, but 13 lies at 192 and
  // 12 at 196.
  const std::pair<size_t, int32_t> places[] = {
      {0, kCompact}, {4, 0x8004}, {8, 3},    {12, 77},  {16, 4096}, {20, 2},  {28, 1000}, {108, 40960}, {184, 1},
      {188, 11},     {196, 12},   {192, 13}, {200, 14}, {280, 15},  {360, 1}, {368, 21},  {364, 22},    {372, 23},
      {452, 24},     {536, 31},   {532, 32}, {540, 33}, {620, 34},  {700, 1}, {704, 41},  {708, 42},    {788, 43}};
  for (const auto& [offset, value] : places)
    EXPECT_EQ(note.At<int32_t>(kZelPropertyCompactLensEntry, offset), value) << offset;
  EXPECT_EQ(note.At<uint16_t>(kZelPropertyCompactRadialSharpening, 0), 2);
  // An element packs two numbers. The high half of 0x3F00FF goes to the first array and the low
  // half to the second, 80 bytes further on.
  EXPECT_EQ(note.At<uint16_t>(kZelPropertyCompactRadialSharpening, 2), 0x3F);
  EXPECT_EQ(note.At<uint16_t>(kZelPropertyCompactRadialSharpening, 82), 0xFF);
  // Here the low half comes first: 0x1230456 gives 0x456 and then 0x123.
  EXPECT_EQ(note.At<uint16_t>(kZelPropertyCompactLensTable, 8), 0x456);
  EXPECT_EQ(note.At<uint16_t>(kZelPropertyCompactLensTable, 10), 0x123);
  // Radius 500 moves by 10 of them; whole is 2 * 4096.
  const int32_t curve[] = {3, 8192, 2, 0, 8192, 1000, 8028, 2000, 8028};
  // 40960 / 4096 is a move of 10, and 490 / 500 * 8192 = 8028.16 is cut to 8028. At 2000 the move
  // is 20 of 1000, the same ratio. The array holds the count, the whole, the scale and then the
  // pairs.
  for (size_t i = 0; i < std::size(curve); ++i)
    EXPECT_EQ(note.At<int32_t>(kZelPropertyCompactDistortionCurve, 4 * i), curve[i]) << i;
  EXPECT_GT(BuildDistortionTable(RecordOf<ZelDistortionCurveData>(note, kZelPropertyCompactDistortionCurve)).size(),
            9000u);

  // Sections that claim more points than there is room for, or than anybody could write.
  for (const int64_t count : {21, 1000, -1}) {
    longs[19] = count;
    // 4000 elements leave room for 1000 points, so the limit of 20 comes from the structure and
    // not from the end of the record. The note still had a curve of three points, which must go
    // back to 0.
    note.Convert({{0x4015, Longs(4000, longs, 1)}});
    EXPECT_EQ(note.At<int32_t>(kZelPropertyCompactLensEntry, 8), 20);
    EXPECT_EQ(note.At<int32_t>(kZelPropertyCompactDistortionCurve, 0), 0);
  }
}

TEST(LensRecords, TheFirstCompactCamerasLeaveOutTheCorner) {
  std::map<size_t, int64_t> words = {{0, 0x8002}, {3, 2}, {7, 1}, {17, 1}, {18, 5}, {19, 100}, {20, 7}};
  const int64_t sections[] = {0, 9, 2, 8, 100, 10, 0, 200, 20, 2048, 6, 100, 30, 0, 200, 40, -2048, 0, 3, 0, 33};
  for (size_t i = 0; i < std::size(sections); ++i) words[21 + i] = sections[i];
  ConvertedNote note;
  note.modelID = 0x3640000;
  // The steps of Convert() are done by hand here because the sensor borders have to be in the
  // setter before SetMetadataProperties runs.
  CMetaDataSetter setter;
  MemorySource source{ByteView()};
  setter.Setup(kZelFileKind_OR2, ByteOrder::Little, 0, source, *note.data);
  setter.sensor = {17, 0, 0, 0, 0, 1, 1, 800, 600};  // a corner 500 away
  setter.KeepMakerNoteValue(0x4015, Words(90, words, 0));
  note.Set(kZelPropertyModelID, note.modelID);
  SetMetadataProperties(setter);
  // The points end at 200, so a third one is made at the corner from the last slope, counted in
  // 2048ths: 20 + 300 * 1 = 320 and 40 - 300 * 1 = -260.
  const std::pair<size_t, int32_t> places[] = {{8, 1},     {16, 5},    {20, 1},    {24, 100},  {104, 7},   {360, 3},
                                               {372, 100}, {380, 500}, {460, 320}, {548, 500}, {628, -260}};
  for (const auto& [offset, value] : places)
    EXPECT_EQ(note.At<int32_t>(kZelPropertyCompactLensEntry, offset), value) << offset;
  EXPECT_EQ(note.At<int32_t>(kZelPropertyCompactDistortionCurve, 12), 100);
}

TEST(LensRecords, ManufacturingData) {
  std::vector<uint8_t> record(634);
  const auto put = [&record](size_t at, int16_t value) { StoreAs(record.data() + at, value); };
  put(8, 100);
  put(32, -3);
  put(12, 1);
  put(38, 5);
  // Signed bytes that give the power of two for the numbers above: -3 with -10 is -3 / 1024, and
  // 100 with -14 is 100 / 16384.
  for (size_t i = 530; i < 540; ++i) record[i] = static_cast<uint8_t>(i == 530 ? -14 : -10);
  record[582] = 0xC0;
  // Holds the record by reference and converts it into a fresh note, so the changes made further
  // down count at the next call and nothing remains from the one before.
  const auto read = [&record](uint32_t model = 0x80000424) {
    ConvertedNote note;
    note.modelID = model;
    note.Convert({{0x4033, record}});
    return RecordOf<ZelLensManuCorrection>(note, kZelPropertyLensManufacturingCorrection);
  };
  ZelLensManuCorrection lens = read();
  EXPECT_EQ(lens.valid, 1);
  EXPECT_EQ(lens.R_H, 0.005);  // 100 / 2^14 is farther out than any centre lies
  EXPECT_EQ(lens.R_c1, -3.0 / 1024);
  EXPECT_EQ(lens.B_c1, 5.0 / 1024);
  EXPECT_EQ(lens.G_H, -1.0);
  // The same bytes are not used for this model.
  EXPECT_EQ(read(0x80000406).valid, 0);

  record[534] = 1;  // no fraction: nothing of this colour counts
  lens = read();
  // One unusable power drops both red values, though the byte at 530 that belongs to R_H is
  // unchanged. Blue stays.
  EXPECT_TRUE(lens.R_H == 0 && lens.R_c1 == 0 && lens.B_c1 != 0);
  ZelLensDebugSettings settings;
  // An override is taken as it is: 2 lies far beyond the 0.005 that limits the record's own value.
  // Fields left at their default keep what was read.
  settings.manufacturingCorrection.R_H = 2;
  ApplyManufacturingOverrides(settings, &lens);
  EXPECT_TRUE(lens.R_H == 2 && lens.B_c1 == 5.0 / 1024);

  // With 633 bytes the record is one short and nothing of it may be used, not even the values that
  // are still complete.
  record.pop_back();
  lens = read();
  EXPECT_TRUE(lens.valid == 0 && lens.B_c1 == 0 && lens.G_H == 0);
}

TEST(LensRecords, TiltedLensesMoveTheOpticalCentre) {
  // The record's pitch and the four lens settings go in; the offset of the centre and the
  // chromatic aberration amount come out.
  struct TiltCase {
    int64_t lens, pitch, shift, tilt, rotation;
    double x, y, amount;
  };
  // Untilted, a shift of 100 at pitch 4000 moves the centre by 2500 along y. A rotation of 30
  // degrees splits the move by sine and cosine, so x / y is tan 30 = 0.577. A pitch of 0 leaves
  // the centre at 0 and must not be divided by, yet the amount of lens 95 still changes.
  for (const TiltCase& c : {TiltCase{94, 4000, 110, 65, 30, -1726.776, -2990.864, 26},
                            {95, 0, 110, 65, 30, 0, 0, 73},
                            {137, 4000, 100, 0, 0, 0, -2500, 100}}) {
    NoteValues values = WithLens(c.lens, LensInfo(0x3010, {{16, c.pitch}, {303, 2}, {8, 100}}));
    values[0x0093] = Words(70, {{39, c.shift}, {40, c.tilt}, {41, c.rotation}, {42, 90}}, 0);
    ConvertedNote note;
    note.Convert(values);
    EXPECT_NEAR(note.Value(kZelPropertyOpticalCenterOffsetX), c.x, 0.001) << c.lens;
    EXPECT_NEAR(note.Value(kZelPropertyOpticalCenterOffsetY), c.y, 0.001) << c.lens;
    EXPECT_EQ(RecordOf<ZelLensParam>(note, kZelPropertyAsShotLensCorrections).chromaticAberrationValue, c.amount);
  }
  EXPECT_EQ(TiltShiftAberrationAmount(13.5, 94), 45.5);
  // A negative radius counts like a small one, and a huge one ends at 12 instead of running on.
  for (const auto& [radius, amount] : {std::pair{-1.0, 100}, {12.0, 100}, {15.0, 20}, {1e300, 12}})
    EXPECT_EQ(TiltShiftAberrationAmount(radius, 95), amount);
}

TEST(LensRecords, TheAreaFollowsTheSizeInUse) {
  ConvertedNote note;
  // Words 668 and 669 form one 32-bit number, low half first: 0xFF9C and 0xFFFF make -100.
  note.Convert(WithLens(137, LensInfo(kWithExtensions, {{1, 1380}, {17, 6000}, {668, -100}, {669, -1}})));
  const auto first = [&note] { return note.At<int32_t>(kZelPropertyLensCorrectionOffsets, 0); };
  ASSERT_EQ(first(), -100);
  ZelRescaleLensOffsets(*note.data, 0.5);
  EXPECT_EQ(first(), -100);  // full size
  // The size index decides whether the scale applies: without it -100 stays, with 2 it becomes
  // -50. The property itself is changed, so each further call starts from the last result.
  note.Set(kZelPropertyRawSizeIndex, 2);
  ZelRescaleLensOffsets(*note.data, 0.5);
  EXPECT_EQ(first(), -50);
  note.Set(kZelPropertyPixelPitchReferenceWidth, 0);
  // The product lies far outside 32 bits and has to stop at the smallest number, as converting
  // such a double directly would be undefined.
  ZelRescaleLensOffsets(*note.data, 1e30);
  EXPECT_EQ(first(), INT32_MIN);
}
