// What the conversion makes of the shooting settings, the aspect and the Looksets of a maker note.
#include "tests/container/maker_note.h"

#include <cmath>

#include "camera/model_table.h"
#include "colour/curves/preset_curve_block.h"
#include "container/maker_note/shot_values.h"
#include "container/maker_note/steps.h"
#include "property/geometry_record.h"

using namespace zel;
using namespace zel::test;

namespace {

// A recent model and an old compact, between them enough for the rules that differ by generation.
constexpr uint32_t kRecent = 0x80000424, kCompact = 0x3640000;

}  // namespace

TEST(MakerNote, ShootingSettings) {
  // Builds the smallest table of custom functions: one group with one function that has one value.
  // 40 is its size in bytes, ten 32-bit numbers.
  const auto custom = [](int64_t function, int64_t value) {
    return Longs(10, {{0, 40}, {1, 1}, {2, 2}, {3, 24}, {4, 1}, {5, function}, {6, 1}, {7, value}}, 0);
  };
  // Rows with several values settle which one wins. Rotation 45 in 0x0016 beats the 0x300 in
  // 0x0004, which alone gives 3 quarter turns. A shift of -3 and the 5 from 0x00A0 add up to 2.
  // Where a shift has several places, zeros in the earlier ones lead on to the next. Function
  // 0x202 reads 0 as 3 on the older model and as 0 on the newer.
  const Case cases[] = {
      {"monochrome variant", kRecent, {{0x0001, Words(53, {{11, 6}, {40, 9}})}}, kZelPropertyAsShotMonochromeMode, 1},
      {"effect over variant", kRecent, {{0x0001, Words(53, {{11, 6}, {40, 4}})}}, kZelPropertyAsShotMonochromeMode, 2},
      {"mode without variant", kRecent, {{0x0001, Words(53, {{20, 5}})}}, kZelPropertyShootingMode, 0x8000},
      {"mode of variant 1", kRecent, {{0x0001, Words(53, {{11, 1}, {20, 5}})}}, kZelPropertyShootingMode, 5},
      {"contrast has a sign", kRecent, {{0x0001, Words(53, {{13, -2}})}}, kZelPropertyLooksetContrast, -2},
      {"contrast left out", kRecent, {{0x0001, Words(53, {{13, 0x7FFF}})}}, kZelPropertyLooksetContrast, kAbsent},
      {"widest f-number", kRecent, {{0x0001, Words(53, {{26, 96}})}}, kZelPropertyOpenFNumberTimesHundred, 280},
      {"reduced size", kRecent, {{0x0001, Words(53, {{3, 7}, {46, 2}})}}, kZelPropertyRecordingFormat, 20},
      {"rotation wins",
       kCompact,
       {{0x0004, Words(25, {{12, 0x300}})}, {0x0016, Longs(1, {{0, 45}})}},
       kZelPropertyAsShotQuarterTurns,
       0},
      {"rotation of old compacts", kCompact, {{0x0004, Words(25, {{12, 0x300}})}}, kZelPropertyAsShotQuarterTurns, 3},
      {"custom function, old", 0x80000170, {{0x0099, custom(0x202, 0)}}, kZelPropertyMakerNote0099Entry202, 3},
      {"custom function, new", 0x80000252, {{0x0099, custom(0x202, 0)}}, kZelPropertyMakerNote0099Entry202, 0},
      {"highlight range", 0x80000252, {{0x0099, custom(0x203, 1)}}, kZelPropertyHighlightRangeMode, 2},
      {"automatic brightness", 0x80000252, {{0x0099, custom(0x204, 2)}}, kZelPropertyAutoBrightness, 2},
      {"its switch", 0x80000252, {{0x0099, custom(0x204, 2)}}, kZelPropertyAsShotAutoBrightnessOn, 1},
      {"shift with its offset",
       kRecent,
       {{0x0093, Words(70, {{9, 1}, {12, -3}, {13, 9}})}, {0x00A0, Words(20, {{12, 5}})}},
       kZelPropertyAsShotTemperatureShift,
       2},
      {"shift, third place",
       kCompact,
       {{0x002E, Words(17, {{1, 0}, {2, 0}, {7, 12}})}},
       kZelPropertyAsShotTemperatureShift,
       12},
      {"shift, last place",
       kCompact,
       {{0x002E, Words(17, {{1, 0}, {2, 0}, {7, 0}, {15, 0}, {16, 4}})}},
       kZelPropertyAsShotTintShift,
       4},
      {"tilt in tenths", kRecent, {{0x0093, Words(70, {{40, -65}})}}, kZelPropertyLensTilt, -6.5},
      {"gamut value left out", kRecent, {{0x4026, Longs(12, {})}}, kZelPropertyAsShotGamutValue1, kAbsent},
      {"gamut matrix", kRecent, {{0x4026, Longs(12, {{9, 1}})}}, kZelPropertyAsShotGamutMatrixCode, 0x51},
      {"frame series", kRecent, {{0x403F, Longs(3, {{1, 4}, {2, 9}})}}, kZelPropertyDefaultFrameIndex, 4},
      {"distance of a fixed lens",
       kCompact,
       {{0x0093, Words(70, {{20, 7}})}, {0x0004, Words(25, {{19, 90}})}},
       kZelPropertyRecordedSubjectDistance,
       90},
      {"coarse distance", kCompact, {{0x0093, Words(70, {{16, 100}})}}, kZelPropertyCoarseSubjectDistance, 100},
      {"strength of the brightness", kRecent, {{0x4018, Longs(8, {{2, 2}})}}, kZelPropertyAutoBrightness, 2},
  };
  ExpectCases(cases);
}

TEST(MakerNote, ValuesOfTheirOwnScales) {
  // The second number is the f-number times ten. Code 1000 lies outside the scale and must give 0.
  for (const auto& [code, number] : {std::pair{0, 10}, {13, 12}, {96, 28}, {999, 910}, {1000, 0}}) {
    // Starting from 7 makes sure that the 0 for code 1000 was written by the call.
    uint32_t num = 7, den = 7;
    LookupFNumber(&num, &den, code);
    EXPECT_EQ(num * 10 / den, static_cast<uint32_t>(number)) << code;
  }
  // 64 codes double the f-number: 96 / 64 = 1.5 and 2^1.5 = 2.83, given as 2.8. The tolerance of
  // an eighth leaves room for such rounded f-numbers.
  for (int32_t code = 0; code <= 410; ++code) {
    uint32_t num = 0, den = 0;
    LookupFNumber(&num, &den, code);
    EXPECT_NEAR(std::log2(static_cast<double>(num) / den), code / 64.0, 0.125) << code;
  }
  struct Gain {
    int16_t contrast, red, blue;
    int32_t stops;
  };
  for (const Gain& c : {Gain{0, 1400, 1500, 5496}, {-1, 1100, 1500, 2162}}) {
    const int16_t levels[] = {c.red, 1024, 1024, c.blue};
    EXPECT_EQ(GainToExposureStops(1, c.contrast, 1, 0, levels, 2048), c.stops);
    // With the third argument at 0 the same levels give no stops at all.
    EXPECT_EQ(GainToExposureStops(1, c.contrast, 0, 0, levels, 2048), 0);
  }
}

TEST(MakerNote, AspectCountsInThePictureAsItIsHeld) {
  // The record as the camera writes it and the orientation, against the ratio, its code and
  // whether a trimming rectangle is stored. An x of kAbsent means that no ratio is expected.
  struct AspectCase {
    const char* what;
    uint32_t model;
    std::map<size_t, int64_t> record;  // kind, width, height, x, y
    uint32_t orientation;
    double x, y, code;
    bool trimmed;
    ZelFileKind kind = kZelFileKind_OR3;
  };
  // Orientation 90 turns the ratio of the whole image, 1 to 16/9, but not that of a crop, which
  // stays 16/9 to 1. Of 0x20C the low byte 0x0C counts. A place of 0x7FFFFFF0 plus a width of 5000
  // would exceed 32 bits, so no rectangle is stored. In a JPEG of 6000 by 4000, records of 7500 by
  // 5000 or 3000 by 2000 do not describe the picture and tell nothing.
  const AspectCase cases[] = {
      {"whole image, upright", kRecent, {{0, 7}, {1, 6000}, {2, 4000}, {3, 0}, {4, 0}}, 90, 1, 16.0 / 9, 10, false},
      {"crop, upright", kRecent, {{0, 7}, {1, 6000}, {2, 3374}, {3, 0}, {4, 313}}, 90, 16.0 / 9, 1, 9, true},
      {"low byte counts", kRecent, {{0, 0x20C}, {1, 3000}, {2, 2000}, {3, 9}, {4, 9}}, 0, 1.5, 1, 3, true},
      {"unknown kind", kRecent, {{0, 99}, {1, 3000}, {2, 2000}, {3, 9}, {4, 9}}, 0, 1, 1, 0, true},
      {"ratio without kind", kRecent, {{1, 3000}, {2, 2000}, {3, 9}, {4, 9}}, 0, 1.5, 1, 0, true},
      {"place that would wrap", kRecent, {{0, 1}, {1, 5000}, {2, 2000}, {3, 0x7FFFFFF0}, {4, 9}}, 0, 1, 1, 2, false},
      {"size of another picture", 0x80000254, {{0, 0}, {1, 3000}, {2, 2000}, {3, 0}, {4, 0}}, 0, 1.5, 1, 3, false},
      {"the same, upright", 0x80000254, {{0, 0}, {1, 3000}, {2, 2000}, {3, 0}, {4, 0}}, 90, 1, 1.5, 4, false},
      {"no width", kRecent, {{0, 1}, {2, 2000}, {3, 0}, {4, 0}}, 0, kAbsent, 0, kAbsent, false},
      {"JPEG", kRecent, {{0, 0}, {1, 6000}, {2, 4000}, {3, 0}, {4, 0}}, 0, 1.5, 1, 3, false, kZelFileKind_JPEG},
      {"crop, JPEG", kRecent, {{0, 1}, {1, 4000}, {2, 4000}, {3, 1000}, {4, 0}}, 0, 1, 1, 2, true, kZelFileKind_JPEG},
      {"cut in the camera, JPEG",
       kRecent,
       {{0, 7}, {1, 6000}, {2, 4000}, {3, 0}, {4, 10}},
       0,
       16.0 / 9,
       1,
       9,
       false,
       kZelFileKind_JPEG},
      {"cut by others", kRecent, {{0, 0}, {1, 7500}, {2, 5000}}, 0, kAbsent, 0, kAbsent, false, kZelFileKind_JPEG},
      {"enlarged", kRecent, {{0, 0}, {1, 3000}, {2, 2000}}, 0, kAbsent, 0, kAbsent, false, kZelFileKind_JPEG},
  };
  for (const AspectCase& c : cases) {
    ConvertedNote note;
    note.modelID = c.model;
    note.kind = c.kind;
    // The orientation has to be in the parse data before Convert() runs, because the ratio depends
    // on it.
    note.Set(kZelPropertyOrientation, c.orientation);
    note.Convert({{0x009A, Longs(5, c.record)}});
    EXPECT_EQ(note.Value(kZelPropertyAspectSetting), c.code) << c.what;
    if (c.x != kAbsent) {
      EXPECT_EQ(note.At<double>(kZelPropertyAspectRatio, 0), c.x) << c.what;
      EXPECT_EQ(note.At<double>(kZelPropertyAspectRatio, 8), c.y) << c.what;
    }
    const auto trimming = note.Bytes(kZelPropertyGeometryRecord);
    // The reads below need the rectangle to exist, so a mismatch here ends the test.
    ASSERT_EQ(!trimming.empty(), c.trimmed) << c.what;
    if (!c.trimmed) continue;
    // The rectangle starts with x, the fourth element of the record, and its height at offset 12
    // is the third.
    EXPECT_EQ(note.At<int32_t>(kZelPropertyGeometryRecord, offsetof(ZelGeometryParam, rect)), c.record.at(3));
    EXPECT_EQ(note.At<int32_t>(kZelPropertyGeometryRecord, offsetof(ZelGeometryParam, rect) + 12), c.record.at(2));
  }
}

TEST(MakerNote, CropMargins) {
  ConvertedNote note;
  note.Convert({{0x0098, Words(4, {{0, 10}, {1, 20}, {2, 30}, {3, 40}})}});
  // The property holds the two pairs the other way round: 30 and 40 come first, then 10 and 20.
  for (const auto& [offset, margin] : {std::pair{0, 30u}, {4, 40u}, {8, 10u}, {12, 20u}})
    EXPECT_EQ(note.At<uint32_t>(kZelPropertyCropMargins, offset), margin);

  // A setter is built by hand because the single steps need a MakerNote of their own, which
  // Convert() does not hand out.
  CMetaDataSetter setter;
  MemorySource source{ByteView()};
  setter.Setup(kZelFileKind_OR3, ByteOrder::Little, 0, source, *note.data);
  setter.images[CMetaDataSetter::Main] = note.image;
  setter.KeepMakerNoteValue(0x0098, Words(4, {{0, 10}, {1, 20}, {2, 30}, {3, 40}}));
  MakerNote shared(setter);
  // Has to come before CroppedRectangle, which works with the margins kept in the shared note.
  TakeCropMargins(shared);
  const tagZelRect rect = CroppedRectangle(shared);
  // The words are left, right, top and bottom: 6000 - 10 - 20 = 5970 wide and 4000 - 30 - 40 =
  // 3930 high.
  EXPECT_TRUE(rect.x == 10 && rect.y == 30 && rect.width == 5970 && rect.height == 3930);
}

TEST(MakerNote, LooksetOfTheShot) {
  const auto processing = [](int64_t lookset) { return Words(20, {{10, lookset}}); };
  // A preset block reduced to its head: a length of 16 bytes, the version, the slot and a zero.
  const auto block = [](int64_t version, int64_t slot) { return Longs(4, {{0, 16}, {1, version}, {2, slot}}, 0); };
  // Without a preset block 0x82 falls back to 0x81, and so does a slot whose grids cannot be read.
  // An unknown ID gives 0xFFFFFFFF instead. User slot 0x22 is the second one and takes the second
  // word of 0x4008, 0x85. A base that is itself a nested slot, 0x42, is refused.
  const Case cases[] = {
      {"built in",
       kRecent,
       {{0x00A0, processing(0x82)}, {0x4005, block(0x20000000, 0)}},
       kZelPropertyAsShotLooksetID,
       0x82},
      {"unknown",
       kRecent,
       {{0x00A0, processing(0x24)}, {0x4005, block(0x1, 0)}},
       kZelPropertyAsShotLooksetID,
       0xFFFFFFFF},
      {"no presets", kRecent, {{0x00A0, processing(0x82)}}, kZelPropertyAsShotLooksetID, 0x81},
      {"stands for the one as shot", kRecent, {{0x00A0, processing(0x82)}}, kZelPropertyLooksetID, 240},
      {"grids that cannot be read",
       kRecent,
       {{0x00A0, processing(0x21)}, {0x4005, block(0x20000000, 0x42)}},
       kZelPropertyAsShotLooksetID,
       0x81},
      {"user slot",
       kRecent,
       {{0x00A0, processing(0x22)}, {0x4008, Words(3, {{0, 0x81}, {1, 0x85}, {2, 0x86}})}},
       kZelPropertyUserLooksetBaseID,
       0x85},
      {"nested slot is no base of nested ones",
       kRecent,
       {{0x00A0, processing(0x22)}, {0x4009, Words(3, {{1, 0x42}})}},
       kZelPropertyNestedLooksetBaseID,
       0xFFFFFFFF},
  };
  ExpectCases(cases);

  // The first version lists the slots.
  ByteWriter list;
  // The first number is the size of the whole: 56 bytes of head and list, then three blocks of
  // 6672.
  list.Put<uint32_t>(56 + 3 * 6672).Put(0x10000000u);
  for (const uint16_t slot : {0x21, 0x22, 0x23})
    list.Put<uint32_t>(12).Put(slot).Put<uint16_t>(0).Put<uint16_t>(slot == 0x22 ? 0x43 : 0x81).Put<uint16_t>(0);
  // Slot 0x22 refers to 0x43, whose name stands at the head of the third block, at 56 + 2 * 6672 =
  // 13400.
  list.PutZeros(56 + 2 * 6672 - list.size()).PutText("My colours").PutZeros(6672);
  ConvertedNote named;
  named.Convert({{0x00A0, processing(0x22)}, {0x4005, list.bytes()}});
  EXPECT_EQ(named.Text(kZelPropertyUserLooksetName), "My colours");
}

TEST(MakerNote, CurvesOfTheLookset) {
  // Version 0x2000000C: six rows of 14 points, the tail, strengths; s[0] = 20, s[1] = 10.
  std::vector<uint8_t> block(0x4400);
  const auto put = [&block](size_t at, uint16_t value) { StoreAs(block.data() + at, value); };
  StoreAs<uint32_t>(block.data() + 4, 0x2000000C);
  // The zero among the x values starts a new run, and the falling y values have to be raised
  // within theirs.
  const uint16_t x[] = {5, 6, 0, 8}, y[] = {50, 40, 30, 20};
  for (size_t i = 0; i < 4; ++i) {
    put(0x4130 + 2 * i, x[i]);
    // A row takes 28 bytes for its 14 x values, and its y values come right after.
    put(0x4130 + 28 + 2 * i, y[i]);
    put(0x428C + 2 * i, static_cast<uint16_t>(90 + i));
  }
  // 42 words with differing contents, so that a value in the tail shows where it was taken from.
  // The first two are set apart.
  for (uint16_t i = 0; i < 42; ++i) put(0x4342 + 2 * i, i == 0 ? 20 : i == 1 ? 10 : 100 + i);
  put(0x4340, 2500);
  const NoteValues values = {{0x4005, block}, {0x0093, Words(70, {{45, 77}})}};

  ConvertedNote note;
  note.Convert(values);
  const auto bytes = note.Bytes(kZelPropertyAsShotLooksetCurves);
  ASSERT_EQ(bytes.size(), 1880u);
  ZelPresetCurveBlock curves;
  std::memcpy(&curves, bytes.data(), sizeof curves);
  EXPECT_EQ(curves.pointCount, 14u);
  // 40 is raised to the 50 before it. At x = 0 the curve starts afresh, so 30 stays, and 20 is
  // then raised to 30.
  const uint16_t raised[] = {50, 50, 30, 30};
  EXPECT_TRUE(std::ranges::equal(raised, std::span(curves.curves[0].y, 4)));
  // This value does not come from the block but from word 45 of 0x0093.
  EXPECT_EQ(curves.tail[0], 77);
  EXPECT_EQ(curves.tail[1], 0);
  EXPECT_EQ(curves.tail[26], 130);
  EXPECT_EQ(curves.tail[31], 125);
  // The strengths are 16-bit words in the block and 32-bit numbers in the property, so offset 12
  // is the fourth, 93.
  EXPECT_EQ(note.At<uint32_t>(kZelPropertyAsShotLooksetStrengths, 12), 93u);
  // The word at 0x4340 counts in ten-thousandths: 2500 is 0.25.
  EXPECT_EQ(note.Value(kZelPropertyWhiteLevelBias), 0.25);

  // 0x7FFF marks a value the camera left out, which has to become 0 and not a huge setting.
  const NoteValues notRecorded = {{0x4005, block}, {0x0093, Words(70, {{45, 0x7FFF}})}};
  EXPECT_EQ(ConvertedNote()
                .Convert(notRecorded)
                .At<uint16_t>(kZelPropertyAsShotLooksetCurves, offsetof(ZelPresetCurveBlock, tail)),
            0);

  // A block that ends before its last word tells no curves at all.
  block.resize(0x4342 + 83);
  // The last word needs 84 bytes from 0x4342. With 83 it is cut in half, and the block is turned
  // down as a whole.
  EXPECT_TRUE(ConvertedNote().Convert({{0x4005, block}}).Bytes(kZelPropertyAsShotLooksetCurves).empty());
}

TEST(MakerNote, LooksetsOfTheFirstCameras) {
  // The settings of a user's style: word 7 comes out as the second colour value, word 8 as the
  // first, and word 9 as the colour space.
  const auto styles = Words(22, {{0, 7}, {7, 5}, {8, -1}, {9, 2}}, 0);
  const NoteValues third = {{0x00A0, Words(20, {{10, 3}})}, {0x4003, styles}};
  const NoteValues plain = {{0x0001, Words(53, {{13, 1}, {14, 1}, {15, 4}, {42, 0}})}};
  // Model 0x80000168 counts from another middle, so a contrast of 1 is neutral and gives 0, and a
  // sharpness of 4 becomes 7. Selecting 3 in 0x00A0 reads the user's style and reports 0x84 as its
  // Lookset.
  const Case cases[] = {
      {"user settings", 0x80000174, third, kZelPropertyLooksetColor2, 5},
      {"user settings", 0x80000174, third, kZelPropertyLooksetColor1, -1},
      {"their colour space", 0x80000174, third, kZelPropertyColorSpace, 2},
      {"their Lookset", 0x80000174, third, kZelPropertyAsShotLooksetID, 0x84},
      {"another middle", 0x80000168, plain, kZelPropertyLooksetContrast, 0},
      {"another middle", 0x80000168, plain, kZelPropertySharpnessStrength, 7},
      {"monochrome", 0x80000168, {{0x0001, Words(53, {{11, 7}})}}, kZelPropertyAsShotLooksetID, 0x86},
  };
  ExpectCases(cases, kZelFileKind_OR2);
}

TEST(MakerNote, RAWMovies) {
  const auto combined = Longs(12, {{11, 1}});
  // Unlike a photo, a movie without a preset block keeps its 0x82. When several exposures were
  // combined, the standard 0x81 replaces it.
  const Case cases[] = {
      {"no preset block", kRecent, {{0x00A0, Words(20, {{10, 0x82}})}}, kZelPropertyAsShotLooksetID, 0x82},
      {"combined of several exposures", 0x80000428, {{0x4026, combined}}, kZelPropertyHighlightRangeMode, 2},
      {"is standard",
       0x80000428,
       {{0x4026, combined}, {0x00A0, Words(20, {{10, 0x82}})}},
       kZelPropertyAsShotLooksetID,
       0x81},
  };
  ExpectCases(cases, kZelFileKind_RAWMovie);
}
