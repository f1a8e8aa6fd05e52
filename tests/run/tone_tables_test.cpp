/*
 * Checks the tables that BuildToneTables makes from the keys in the cache slots, and the
 * arithmetic that blends two tables into one. For pictures the keys come from
 * PrepareModelParameterTables, which has to run before the build and again after each edit. For
 * raw files the tests set the keys by hand with SetModelKeys and take the remaining settings from
 * RawRun. The blending functions are called directly on flat tables, so the expected values can be
 * worked out by hand.
 */
#include "run/tables/tone_tables.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "colour/curves/tone_levels.h"
#include "colour/curves/tone_tables.h"
#include "run/tables/preparation.h"
#include "run/tables/tone_blending.h"
#include "tests/support/fake_run.h"

using namespace zel;

using test::FakeRun;

namespace {

constexpr uint32_t kSystemCamera = 0x80000424;

// Reads a slot as 32-bit entries; the size of the table has to be a multiple of 4. An empty slot
// gives an empty vector, and the copy is then skipped, because memcpy must not be given a null
// pointer even for no bytes.
std::vector<uint32_t> TableIn(const CZelProcessData& process, size_t slot) {
  const ByteView bytes = process.slot(static_cast<ZelCacheSlot>(slot)).table();
  std::vector<uint32_t> table(bytes.size() / 4);
  if (!table.empty()) std::memcpy(table.data(), bytes.data(), bytes.size());
  return table;
}

std::vector<size_t> FilledSlots(const CZelProcessData& process) {
  std::vector<size_t> filled;
  // Both ends count, so slots below 3 or above 20 never show up in the results.
  for (size_t i = 3; i <= 20; ++i)
    if (!process.slot(static_cast<ZelCacheSlot>(i)).empty()) filled.push_back(i);
  return filled;
}

// A gentle curve over the whole range, at the levels that the middle of an exposure has.
void SetModelKeys(CZelProcessData& process) {
  ZelCurvePoints points{};
  // The first of the three points is left at (0, 0) by the zero initialisation. The second lifts
  // the curve, from 4800 to 7000, and the third ends it at 16383.
  points.storedCount = points.count = 3;
  points.x[1] = 4800, points.y[1] = 7000;
  points.x[2] = points.y[2] = 16383;
  points.inputHigh = 16383, points.outputHigh = 4095;
  ZelCurveBlock key{};
  InitNormalizedGainRecord({12, 0, 4095, 1200, 0, 4095}, points, 0, 0, 0, 0, 0, &key);
  // Slots 3 and 4 get a key as well, though the raw test below finds tables in 12 to 15 only.
  for (const int slot : {3, 4, 12, 13, 15}) process.slot(static_cast<ZelCacheSlot>(slot)).SetKey(key);
  key.points.outputHigh = 32767;  // this table's range is told on 15 bits
  process.slot(ZelCacheSlot::DepthTable).SetKey(key);
}

constexpr ZelToneHeader kNeutralTone{0, 100, 1, 1, 2, 0};
struct ToneBlock {
  ZelToneHeader header = kNeutralTone;
  uint8_t rest[64] = {};
};
struct LevelRecord {
  // The first six numbers are the levels that SetModelKeys uses; the other 33 are zero.
  double values[39] = {12, 0, 4095, 1200, 0, 4095};
};

// A value of 1 for `linear` asks for the straight tone, and 0 for the tone of the curves.
FakeRun RawRun(uint32_t linear = 0) {
  return FakeRun{{kZelPropertyModelID, kSystemCamera},
                 {kZelPropertyLinearTone, linear},
                 {kZelPropertyModelToneParameters, ToneBlock()},
                 {kZelPropertyLevelRecord, LevelRecord()}};
}

}  // namespace

TEST(ToneTables, TheCurvesOfAPictureChangeOnlyWhatWasEdited) {
  ZelToneCurveSet set;
  InitToneCurveSet(&set);
  set.red.pointCount = 3;
  // The first point stays where InitToneCurveSet puts it, so red is lifted in the middle and keeps
  // its ends.
  set.red.points[1] = {128, 160};
  set.red.points[2] = {255, 255};
  FakeRun run{{kZelPropertyFileKind, uint32_t{kZelFileKind_JPEG}}, {kZelPropertyToneCurveSet, set}};
  const auto process = MakeZel<CZelProcessData>();
  ASSERT_EQ(PrepareModelParameterTables(*process, *run.server(), nullptr), kZelError_None);
  ASSERT_EQ(BuildToneTables(*process, *run.server()), kZelError_None);
  // All four curves get a table, even those that were not edited.
  EXPECT_EQ(FilledSlots(*process), (std::vector<size_t>{17, 18, 19, 20}));

  const auto master = TableIn(*process, 17), red = TableIn(*process, 18);
  ASSERT_EQ(master.size(), 65536u);
  for (uint32_t value = 0; value < master.size(); ++value)
    ASSERT_NEAR(static_cast<double>(master[value]), value, 1) << value;
  // Table positions are 8-bit levels times 257, so that 255 lands on 65535. Input 128 is entry
  // 32896 and should hold about 160 * 257 = 41120; the tolerance is about one 8-bit level.
  EXPECT_NEAR(red[128 * 257], 160 * 257, 260);
  EXPECT_EQ(red[65535], 65535u);
  EXPECT_TRUE(std::ranges::is_sorted(red));

  // A second run finds them; after an edit only the edited one is made anew.
  const CZelObject* const before = process->slot(ZelCacheSlot::UserCurve).object();
  set.red.points[1] = {128, 100};
  run->settings[kZelPropertyToneCurveSet] = test::Setting(kZelPropertyToneCurveSet, set).bytes;
  // Preparing comes first: it replaces the key of the red curve and drops the old table. Without
  // it the build would find the slot filled and leave it alone.
  ASSERT_EQ(PrepareModelParameterTables(*process, *run.server(), nullptr), kZelError_None);
  ASSERT_EQ(BuildToneTables(*process, *run.server()), kZelError_None);
  EXPECT_EQ(process->slot(ZelCacheSlot::UserCurve).object(), before);
  // The point now lies at 100 * 257 = 25700, below the straight line at 32896, whereas the first
  // curve ran above it.
  EXPECT_LT(TableIn(*process, 18)[128 * 257], 128u * 257);

  // Fresh process data, so nothing can be carried over: the thumbnail has to arrive at the same
  // red table by itself.
  const auto ofThumbnail = MakeZel<CZelProcessData>();
  run.values().imageSource = kZelImageSrc_Thumbnail;
  ASSERT_EQ(PrepareModelParameterTables(*ofThumbnail, *run.server(), nullptr), kZelError_None);
  ASSERT_EQ(BuildToneTables(*ofThumbnail, *run.server()), kZelError_None);
  EXPECT_TRUE(std::ranges::equal(TableIn(*ofThumbnail, 18), TableIn(*process, 18)));
}

TEST(ToneTables, RawPicturesGetAToneThatRises) {
  const FakeRun run = RawRun();
  const auto process = MakeZel<CZelProcessData>();
  SetModelKeys(*process);
  ASSERT_EQ(BuildToneTables(*process, *run.server()), kZelError_None);
  EXPECT_EQ(FilledSlots(*process), (std::vector<size_t>{12, 13, 14, 15}));
  for (const size_t slot : {12, 14}) {
    const auto table = TableIn(*process, slot);
    ASSERT_EQ(table.size(), 131072u);
    EXPECT_TRUE(std::ranges::is_sorted(table)) << slot;
    EXPECT_LT(table[0], 64u) << slot;
    // Entry 32767 ends the first quarter of the table, and the tone must have climbed past 30000
    // by then.
    EXPECT_GT(table[32767], 30000u) << slot;
  }
}

TEST(ToneTables, AStraightToneKeepsTheKeyOfItsSlot) {
  const FakeRun run = RawRun(1);
  const auto process = MakeZel<CZelProcessData>();
  SetModelKeys(*process);
  // This is a copy and not a reference; otherwise the check after the build would compare the key
  // with itself.
  const auto key = process->slot(ZelCacheSlot::ToneTable).key();
  ASSERT_EQ(BuildToneTables(*process, *run.server()), kZelError_None);
  EXPECT_EQ(process->slot(ZelCacheSlot::ToneTable).key(), key);
  const auto table = TableIn(*process, 12);
  // The straight tone rises by 2 for each entry, so entry 1000 holds about 2000 and entry 30000
  // about 60000.
  for (const size_t i : {1000, 10000, 20000, 30000}) EXPECT_NEAR(table[i], 2.0 * static_cast<double>(i), 8) << i;
}

TEST(ToneTables, ACurveThatCannotBeBuiltEndsTheRun) {
  const FakeRun run = RawRun();
  const auto process = MakeZel<CZelProcessData>();
  ZelCurveBlock damaged{};
  // Sixty points are more than the 10 that a key has room for. The key is set by hand because
  // preparation would have cut the count.
  damaged.points.count = 60;
  process->slot(ZelCacheSlot::UserCurve).SetKey(damaged);
  EXPECT_EQ(BuildToneTables(*process, *run.server()), kZelError_PartMissing);
  EXPECT_TRUE(process->slot(ZelCacheSlot::UserCurve).empty());
}

TEST(ToneBlending, WeightsFallFromTheMiddleTonesToTheHighlights) {
  using namespace zel;
  // The weight is 100 up to 3200 and falls in a straight line to 0 at 8320. Input 3584 is 384 of
  // those 5120 steps along, or 7.5 percent, which leaves 92.5.
  for (const auto& [input, percent] : {std::pair{0.0, 100.0}, {3200, 100}, {3584, 92.5}, {8320, 0}, {20000, 0}})
    EXPECT_DOUBLE_EQ(BlendWeight(input), percent) << input;

  EXPECT_EQ(StretchedWhite(4095), 4095u);
  EXPECT_EQ(StretchedWhite(0), 0u);
  // 4095 * 2^1.58 is about 12242.8, and the fraction is cut off.
  EXPECT_EQ(StretchedWhite(8190), 12242u);  // one stop above the scale: 0.58 stops more
  const struct {
    ToneLevels levels;
    // With index 92 the results fit a ceiling of 4095 * middle / 1200: a middle of 1800 allows
    // 6142.5, so 8190 is cut and 5000 passes. Index 90 follows another ceiling, since a middle of
    // 3000 still gives 4095.
    uint32_t modelIndex, limited;
  } whites[] = {{{0, 1200, 4000}, 92, 4000}, {{0, 1200, 8190}, 92, 4095}, {{0, 1800, 8190}, 92, 6142},
                {{0, 1800, 5000}, 92, 5000}, {{0, 3000, 8190}, 90, 4095}, {{0, 3600, 20000}, 90, 15273}};
  for (const auto& c : whites) EXPECT_NEAR(LimitedWhite(c.levels, 4800, c.modelIndex), c.limited, 1) << &c - whites;
  EXPECT_LE(LimitedWhite({0, 0, 70000}, 0, 90), 70000u);  // nothing to divide by

  std::vector<uint32_t> tones(131072, 100), depths(131072, 200);
  // The tone table has four entries for each input. Input 3456 is 256 / 5120 = 5 percent down the
  // slope, so 100 and 200 mix to 105; input 5760 is halfway and gives 150.
  BlendToneTables(tones, std::vector<uint32_t>(131072, 200));
  for (const auto& [input, value] : {std::pair{3199u, 100u}, {3456, 105}, {5760, 150}, {8320, 200}})
    EXPECT_EQ(tones[4 * input], value);
  // Here the second table rules the low entries and the first one the high. The change runs from
  // entry 9200 to 16000, which is 8 times the white of 2000; entry 10900 is a quarter of the way
  // and gives 125.
  BlendDepthTables(depths, std::vector<uint32_t>(131072, 100), {0, 1000, 2000});
  for (const auto& [entry, value] : {std::pair{9199u, 100u}, {10900, 125}, {12600, 150}, {16000, 200}})
    EXPECT_EQ(depths[entry], value);

  // Levels in the wrong order only come from damaged files.
  std::vector<uint32_t> first(131072, 100), second(131072, 200);
  // White at 1000 puts the end of the change at entry 8000, below the middle tones. From there the
  // first table would bring back its 100, but a depth table must not fall, so the 200 before it is
  // held.
  BlendDepthTables(first, second, {0, 4000, 1000});
  EXPECT_EQ(first[7999], 200u);
  EXPECT_EQ(first[8000], 200u);  // never falls
}
