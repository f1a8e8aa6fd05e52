/*
 * Checks how settings become keys for the cache slots of CZelProcessData, and what that does to
 * the tables kept there. PrepareModelParameterTables reads the run and, for raw files, the camera
 * model. A slot whose key comes out the same keeps its table, and one whose key changes loses it.
 * No real tables are built here: plain objects are put into the slots, because the tests look at
 * nothing but whether a slot is empty.
 */
#include "run/tables/preparation.h"

#include <gtest/gtest.h>

#include <set>

#include "colour/curves/curve_records.h"
#include "run/develop_predicates.h"
#include "tests/support/fake_run.h"

using namespace zel;

using test::FakeRun;

namespace {

constexpr uint32_t kRawModel = 0x80000424;

ZelToneCurveSet NeutralCurves() {
  ZelToneCurveSet set;
  InitToneCurveSet(&set);
  return set;
}

// Key and table are separate: a slot counts here as soon as it has a key, even if no table has
// been built for it.
std::set<size_t> KeyedSlots(const CZelProcessData& process) {
  std::set<size_t> keyed;
  for (size_t i = 0; i < kZelCacheSlotCount; ++i)
    if (process.slot(static_cast<ZelCacheSlot>(i)).key()) keyed.insert(i);
  return keyed;
}

// A camera model that fills every block it is asked for, up to a limit of blocks.
class Model : public CZelModelObject {
 public:
  Model() : CZelModelObject(kRaw, kRawModel) {}
  ZelError GetDevelopPropertyData(CZelObject&, ZelPropertyID, uint32_t, uint32_t size, void* data) override {
    // With a limit of 3, three blocks are filled and the fourth call is refused. That call leaves
    // the count at -1, after which calls succeed again, so a test sets the limit anew before a run
    // that depends on it.
    if (answers-- == 0) return kZelError_NotSupported;
    // Each byte is 1, so a 16-bit field reads as 257 and a 32-bit one as 16843009; nothing in a
    // block is zero.
    std::memset(data, 1, size);
    return kZelError_None;
  }
  int answers = 1000;
};

}  // namespace

TEST(Preparation, LowerCacheLevelsKeepFewerTables) {
  const auto keptAt = [](uint32_t level) {
    const auto process = MakeZel<CZelProcessData>();
    // Every slot is filled first, so a dot in the result can only mean that the level dropped it.
    for (size_t i = 0; i < kZelCacheSlotCount; ++i)
      process->slot(static_cast<ZelCacheSlot>(i)).SetObject(MakeZel<CZelObject>(kZelObjectType_Object));
    process->ReleaseCachedData(level);
    std::string kept;
    for (size_t i = 0; i < kZelCacheSlotCount; ++i)
      kept += process->slot(static_cast<ZelCacheSlot>(i)).empty() ? '.' : 'x';
    return kept;
  };
  EXPECT_EQ(keptAt(2), "xxxxxxxxxxxxxxxxxxxxxxxxxxxxx");
  // One character stands for one slot, counted from 0. Level 1 drops 12 to 15 and 17 to 20, the
  // tone tables and the user curves; level 0 keeps nothing but 4 and 16.
  EXPECT_EQ(keptAt(1), "xxxxxxxxxxxx....x....xxxxxxxx");
  EXPECT_EQ(keptAt(0), "....x...........x............");
}

TEST(Preparation, PicturesKeepTablesUntilTheirSettingsChange) {
  FakeRun run{{kZelPropertyFileKind, uint32_t{kZelFileKind_JPEG}}, {kZelPropertyToneCurveSet, NeutralCurves()}};
  const auto process = MakeZel<CZelProcessData>();
  // A JPEG is prepared without a camera model, so null is accepted here. Slots such as 3, 12, 14
  // and 15, which a raw file gets keys for, stay without one.
  ASSERT_EQ(PrepareModelParameterTables(*process, *run.server(), nullptr), kZelError_None);
  EXPECT_EQ(KeyedSlots(*process), (std::set<size_t>{8, 9, 10, 11, 17, 18, 19, 20, 21, 22, 23, 25}));
  EXPECT_EQ(PrepareForImageServer(*process, *run.server()), kZelError_None);

  const auto table = MakeZel<CZelObject>(kZelObjectType_Object);
  // UserCurve is slot 17, that of the master curve, and the slots of the colour channels follow it
  // from 18 on.
  const auto red = ZelCacheSlot::UserCurve, green = static_cast<ZelCacheSlot>(18);
  process->slot(red).SetObject(table);
  process->slot(green).SetObject(table);
  // The settings are unchanged, so the same keys come out and the tables put in by hand must
  // survive.
  ASSERT_EQ(PrepareModelParameterTables(*process, *run.server(), nullptr), kZelError_None);
  EXPECT_FALSE(process->slot(red).empty());

  ZelToneCurveSet edited = NeutralCurves();
  // One moved point changes the key of the master curve alone. Its table has to go, since it was
  // made for the old curve, while the table in the neighbouring slot stays.
  edited.master.points[1].y = 200;
  run->settings[kZelPropertyToneCurveSet] = test::Setting(kZelPropertyToneCurveSet, edited).bytes;
  ASSERT_EQ(PrepareModelParameterTables(*process, *run.server(), nullptr), kZelError_None);
  EXPECT_TRUE(process->slot(red).empty());
  EXPECT_FALSE(process->slot(green).empty());
}

TEST(Preparation, StoredCurvesCanHoldAnything) {
  ZelToneCurveSet damaged;
  // Bytes of 0xFF give point counts and coordinates far outside what a curve can have. The green
  // curve is then set to no points at all, to cover the other end.
  std::memset(&damaged, 0xFF, sizeof damaged);
  damaged.green.pointCount = 0;
  FakeRun run{{kZelPropertyFileKind, uint32_t{kZelFileKind_JPEG}}, {kZelPropertyToneCurveSet, damaged}};
  const auto process = MakeZel<CZelProcessData>();
  ASSERT_EQ(PrepareModelParameterTables(*process, *run.server(), nullptr), kZelError_None);
  const auto& key = process->slot(ZelCacheSlot::UserCurve).key();
  ASSERT_TRUE(key.has_value());
  ZelCurveBlock block;
  // The key is held as plain bytes, so its size is checked before it is copied into a block.
  ASSERT_EQ(key->size(), sizeof block);
  std::memcpy(&block, key->data(), sizeof block);
  // The count must be cut to the 10 points that a key has room for, whatever the file says. A
  // curve without points gets no key, as the slot two places on shows.
  EXPECT_LE(block.points.count, 10);
  EXPECT_FALSE(process->curveSlot(ZelCacheSlot::UserCurve, 2).key().has_value());
}

TEST(Preparation, LongCurvesKeepTheirUpperEnd) {
  ZelToneCurveSet set;
  InitToneCurveSet(&set);
  set.master.pointCount = 16;
  // Sixteen points, 17 apart, run from 0 to 15 * 17 = 255, which is six more than a key can hold.
  for (uint32_t i = 0; i < 16; ++i) set.master.points[i] = {i * 17, i * 17};
  FakeRun run{{kZelPropertyFileKind, uint32_t{kZelFileKind_JPEG}}, {kZelPropertyToneCurveSet, set}};
  const auto process = MakeZel<CZelProcessData>();
  ASSERT_EQ(PrepareModelParameterTables(*process, *run.server(), nullptr), kZelError_None);
  const auto& key = process->slot(ZelCacheSlot::UserCurve).key();
  ASSERT_TRUE(key && key->size() == sizeof(ZelCurveBlock));
  ZelCurveBlock block;
  std::memcpy(&block, key->data(), sizeof block);
  EXPECT_EQ(block.points.count, 10);
  // The first nine points stay in place: point 8 is at 136 of 255, which is 34952 on 16 bits. The
  // tenth place takes the last point, 255 * 257 = 65535, and not point 9 at 39321; otherwise the
  // curve would end well below white.
  EXPECT_NEAR(block.points.x[8], 8 * 17 * 257, 256);
  EXPECT_EQ(block.points.x[9], 65535);
}

TEST(Preparation, RawFilesNeedTheirCameraAndItsLensData) {
  const FakeRun run{{kZelPropertyFileKind, uint32_t{kZelFileKind_OR3}}, {kZelPropertyModelID, kRawModel}};
  const auto model = MakeZel<Model>();
  const auto process = MakeZel<CZelProcessData>();
  EXPECT_EQ(PrepareModelParameterTables(*process, *run.server(), nullptr), kZelError_PartMissing);
  // The fourth block is refused, and the error of the model must come through unchanged.
  model->answers = 3;
  EXPECT_EQ(PrepareModelParameterTables(*process, *run.server(), model.get()), kZelError_NotSupported);
  model->answers = 1000;
  // The model now answers in full, but the run has no lens data. The model parameters have been
  // stored by then, while no slot has a key yet.
  EXPECT_EQ(PrepareModelParameterTables(*process, *run.server(), model.get()), kZelError_DataMissing);
  EXPECT_TRUE(process->HasValue(kZelPropertyModelParameters));
  EXPECT_TRUE(KeyedSlots(*process).empty());

  // The four bytes are all zero: it is enough for the property to be there.
  run->settings[kZelPropertyHasLensData] = std::vector<uint8_t>(4);
  EXPECT_EQ(PrepareModelParameterTables(*process, *run.server(), model.get()), kZelError_None);
  const auto keyed = KeyedSlots(*process);
  for (const size_t slot : {0, 1, 2}) EXPECT_FALSE(keyed.contains(slot)) << slot;
  for (const size_t slot : {3, 12, 14, 15, 21, 24, 26, 28}) EXPECT_TRUE(keyed.contains(slot)) << slot;
}

TEST(Preparation, EmbeddedPicturesNeedNothing) {
  FakeRun run{{kZelPropertyFileKind, uint32_t{kZelFileKind_OR3}}, {kZelPropertyModelID, kRawModel}};
  // The file is raw, yet its embedded preview is what gets developed. So the missing camera model,
  // an error in the test above, does no harm here, and no slot gets a key.
  run.values().imageSource = kZelImageSrc_Preview;
  const auto process = MakeZel<CZelProcessData>();
  EXPECT_EQ(PrepareModelParameterTables(*process, *run.server(), nullptr), kZelError_None);
  EXPECT_EQ(PrepareWhiteBalance(*process, *run.server()), kZelError_None);
  EXPECT_EQ(PrepareForImageServer(*process, *run.server()), kZelError_None);
  EXPECT_TRUE(KeyedSlots(*process).empty());
}
