/*
 * Drives a history of stamp records through adding, undoing, merging, quarter turns and storing,
 * and checks which records remain and which one is current. AddStamps numbers records by the x of
 * their source and Order reads the numbers back, so a test can state a whole history as a short
 * list. Storage tests turn a history into bytes with Stored and fill a fresh one through ReadFrom,
 * which hands back an error code. The closing tests cover part adjustments with their settings and
 * the run form of brush masks.
 */
#include <gtest/gtest.h>

#include "base/geometry.h"
#include "base/mask_runs.h"
#include "core/memory_stream.h"
#include "property/retouching/stamp_history.h"
#include "tests/property/stored_objects.h"

using namespace zel;
using zel::test::ReadFrom;
using zel::test::Stored;

namespace {

using Bytes = std::vector<uint8_t>;
using History = CZelCopyStampHistoryData;

constexpr ZelEditGeometry kGeometry{{200, 100}, 0, 0, 0, -1, 0};

void AddStamps(History& history, int count, int first = 0) {
  for (int i = first; i < first + count; ++i) {
    history.AddCopyStampRecord(kGeometry, 0, 5, {i, 1}, {i, 2}, {}, 1);
  }
}

// The x of every record's source tells which one it is.
std::vector<int> Order(const History& history) {
  std::vector<int> order;
  for (const auto& record : history.records()) order.push_back(static_cast<int>(record.positions[0].source.x));
  return order;
}

TEST(StampHistory, ANewEditDropsWhatCouldBeRedone) {
  auto history = MakeZel<History>();
  AddStamps(*history, 5);
  history->MoveCurrent(History::Move::Undo);
  history->MoveCurrent(History::Move::Undo);
  EXPECT_TRUE(history->CanRedo());
  AddStamps(*history, 1, 9);
  // Two undos from index 4 leave index 2 current, so records 3 and 4 go and the new one takes
  // index 3.
  EXPECT_EQ(Order(*history), (std::vector{0, 1, 2, 9}));
  EXPECT_EQ(history->current(), 3);
  history->MoveCurrent(History::Move::RevertAll);
  EXPECT_FALSE(history->CanUndo());
  AddStamps(*history, 1, 8);
  EXPECT_EQ(Order(*history), (std::vector{8}));

  auto copy = MakeZel<History>();
  AddStamps(*history, 2, 10);
  history->MoveCurrent(History::Move::Undo);
  EXPECT_TRUE(history->CopyNextRecord(*copy));
  EXPECT_EQ(Order(*copy), (std::vector{11}));
  // Copying replaces what the target held: the 11 from the call before is gone.
  EXPECT_TRUE(history->CopyRecordsUpToCurrent(*copy));
  EXPECT_EQ(Order(*copy), (std::vector{8, 10}));
  history->TruncateAfterCurrent();
  // With 11 cut off there is no next record, and the failed copy still empties the target instead
  // of leaving 8 and 10 in it.
  EXPECT_FALSE(history->CopyNextRecord(*copy));
  EXPECT_TRUE(copy->IsEmpty());
}

TEST(StampHistory, AnUndoneStampStaysAwayFromTheMergedHistory) {
  auto stored = MakeZel<History>(tagZelSize{200, 100});
  AddStamps(*stored, 3);
  // The editing server works on records in other coordinates.
  auto edited = MakeZel<History>(tagZelSize{100, 50});
  for (const CCopyStampInfo& original : stored->records()) {
    CCopyStampInfo converted = original;
    converted.positions[0].source.x /= 2;
    edited->AddConvertedRecord(converted, original);
  }
  edited->MoveCurrent(History::Move::Undo);
  edited->SetTimeStampNow();
  AddStamps(*edited, 1, 50);

  auto merged = stored->MergeFrom(*edited);
  // Record 2 was undone in the edited history and then displaced by 50. Record 1 has a source x of
  // 0.5 there, which Order would cut to 0, so the 1 shows that the merge brought back the
  // original.
  EXPECT_EQ(Order(*merged), (std::vector{0, 1, 50}));
  EXPECT_EQ(merged->current(), 2);
  EXPECT_EQ(merged->imageSize().width, 200u);
  // IsEqual returns an error code and writes its answer through the pointer; starting at 9 shows
  // that the 0 was really written.
  uint32_t equal = 9;
  EXPECT_EQ(merged->IsEqual(*stored, &equal), 0);
  EXPECT_EQ(equal, 0u);
}

TEST(StampHistory, ForgetsAStampThatChangedNothing) {
  auto history = MakeZel<History>();
  AddStamps(*history, 1);
  history->AddCopyStampRecord(kGeometry, 0, 5, {7, 7}, {8, 8}, {}, 0);
  history->DropUnappliedCurrentRecord();
  EXPECT_EQ(history->current(), 0);
  // Record 0 was added as applied, so a second call must leave it alone.
  history->DropUnappliedCurrentRecord();
  EXPECT_EQ(Order(*history), (std::vector{0}));
}

TEST(StampHistory, AQuarterTurnAndBackGivesTheSamePlaces) {
  auto history = MakeZel<History>();
  history->AddCopyStampRecord(kGeometry, 0, 5, {0, 0}, {199, 99}, {}, 1);
  const CCopyStampInfo before = history->records()[0];
  // The size passed is that of the picture after the turn. Clockwise, a point (x, y) goes to
  // (width - 1 - y, x) with the new width, so (0, 0) becomes (99, 0) and (199, 99) becomes (0,
  // 199).
  history->RotateQuarterTurn(ZelQuarterTurn::Clockwise, {100, 200});
  const CCopyStampInfo& turned = history->records()[0];
  EXPECT_EQ(turned.positions[0].source.x, 99);  // the upper left pixel is now the upper right one
  EXPECT_EQ(turned.positions[0].source.y, 0);
  // It was painted before the turn, and is stored so.
  EXPECT_TRUE(IsSameCopyStampInfo(history->PaintedAs(0), before));
  EXPECT_TRUE(IsSameCopyStampInfo(MakeZel<History>()->MergeFrom(*history)->records()[0], before));
  history->RotateQuarterTurn(ZelQuarterTurn::CounterClockwise, {200, 100});
  EXPECT_TRUE(IsSameCopyStampInfo(history->records()[0], before));
}

TEST(StampHistory, StoredFormHoldsEverything) {
  // An empty history is three words before the records and five after them: 8 * 4 = 32 bytes.
  EXPECT_EQ(Stored(*MakeZel<History>()).size(), 32u);
  auto history = MakeZel<History>(tagZelSize{200, 100});
  history->AddCopyStampRecord(kGeometry, 1, 5, {1, 2}, {3, 4}, {0, 0, 4, 4}, 1);
  auto masked = CCopyStampPositionInfo::Masked({9, 9}, 0, {}, {});
  Bytes mask(49, 127);
  mask[0] = 0;
  ASSERT_EQ(masked.EncodeBrushMask(mask, {7, 7}), 0);
  history->AddDustReductionRecord(kGeometry, masked, 1);
  // Leaves record 0 current with record 1 still held, so the place in the history has to survive
  // storing as well as the records.
  history->MoveCurrent(History::Move::Undo);

  auto back = MakeZel<History>();
  ASSERT_EQ(ReadFrom(*back, Stored(*history)), 0);
  ASSERT_EQ(back->records().size(), 2u);
  EXPECT_EQ(back->current(), 0);
  Bytes cells;
  tagZelSize size{};
  ASSERT_EQ(back->records()[1].positions[0].DecodeBrushMask(cells, &size), 0);
  EXPECT_EQ(cells, mask);
  back->MoveCurrent(History::Move::Redo);
  history->MoveCurrent(History::Move::Redo);
  uint32_t equal = 0;
  EXPECT_EQ(back->IsEqual(*history, &equal), 0);
  EXPECT_EQ(equal, 1u);
}

// Files of earlier years hold these very bytes.
TEST(StampHistory, TheStoredFormStaysAsItIs) {
  // A double takes two words with the low one first, so 0 and 0xBFF80000 are the rotation of -1.5
  // checked below. The 64-bit time is laid out the same way: 7 and 1 give 2^32 + 7.
  constexpr uint32_t kWords[] = {
      0xFFFFFFFF, 1,          3,                                 // no scale, version, records
      6000,       4000,       90,                                // size, orientation
      0,          0xBFF80000, 0,          0x40040000,            // rotation, lens value
      3,          0,          0x40492000,                        // lens variant, lens factor
      7,          1,          0,          1,          1,         // time, kind, shape, positions
      0,          0x40260000, 0,          0x40280000,            // source
      0,          0x402A0000, 0,          0x402D0000,            // destination
      0,          1,          2,          3,          4,    21,  // reserved, changed rectangle, brush size
      0,          1,                                             // no mask, applied
      300,        200,        0,                                 // size, orientation
      0,          0,          0,          0,                     // rotation, lens value
      0xFFFFFFFF, 0,          0,                                 // lens variant, lens factor
      8,          0,          2,          2,          1,         // time, kind, shape, positions
      0,          0,          0,          0,                     // source
      0,          0x402E0000, 0,          0x40300000,            // destination
      0,          5,          6,          7,          8,    1,   // reserved, changed rectangle, brush size
      8,          0x06000000, 2304,       1,                     // mask, applied
      301,        201,        270,                               // size, orientation
      0,          0,          0,          0,                     // rotation, lens value
      0xFFFFFFFF, 0,          0,                                 // lens variant, lens factor
      9,          0,          4,          0,          1,         // time, kind, shape, positions
      0,          0,          0,          0,                     // source
      0,          0x40310000, 0,          0x40320000,            // destination
      0,          0,          0,          0,          0,    22,  // reserved, changed rectangle, brush size
      0xFFFFFFFF, 60,         1,                                 // no mask but a strength, applied
      0,          0,          1,          6000,       4000,      // no originals; two records count; picture
  };
  Bytes stored(sizeof kWords);
  std::memcpy(stored.data(), kWords, sizeof kWords);
  auto history = MakeZel<History>();
  ASSERT_EQ(ReadFrom(*history, stored), 0);
  ASSERT_EQ(history->records().size(), 3u);
  EXPECT_EQ(history->current(), 1);
  EXPECT_EQ(history->imageSize().width, 6000u);
  const CCopyStampInfo &stamp = history->records()[0], &dust = history->records()[1], &light = history->records()[2];
  const ZelEditGeometry& g = stamp.geometry;
  EXPECT_EQ((std::array{g.size.width, g.size.height, static_cast<uint32_t>(g.orientation)}),
            (std::array{6000u, 4000u, 90u}));
  EXPECT_EQ((std::array{g.rotation, g.lensValue, double(g.lensVariant), g.lensFactor}),
            (std::array{-1.5, 2.5, 3.0, 50.25}));
  EXPECT_EQ(stamp.timeStamp, (int64_t{1} << 32) + 7);
  EXPECT_EQ((std::array{stamp.kind, stamp.brushShape, dust.kind, dust.brushShape, light.kind, light.brushShape}),
            (std::array{0u, 1u, 2u, 2u, 4u, 0u}));
  const CCopyStampPositionInfo &hard = stamp.positions[0], &spot = dust.positions[0], &stroke = light.positions[0];
  EXPECT_EQ((std::array{hard.source.x, hard.source.y, hard.destination.x, hard.destination.y}),
            (std::array{11.0, 12.0, 13.0, 14.5}));
  EXPECT_EQ(Rect::From(hard.changedRect), (Rect{1, 2, 3, 4}));
  EXPECT_EQ((std::array{hard.brushSize, spot.brushSize, stroke.brushSize, stroke.strength}),
            (std::array{21u, 1u, 22u, 60u}));
  // The length word 8 is followed by two words whose bytes, lowest first, are these. The first six
  // are the run form of nine covered cells, as the MaskRuns test shows; the other two fill up the
  // word.
  EXPECT_EQ(spot.mask, (Bytes{0, 0, 0, 6, 0, 9, 0, 0}));
  EXPECT_EQ(spot.destination.y, 16);
  EXPECT_TRUE(stroke.isSingleValue && !hard.isSingleValue);
  EXPECT_EQ(Stored(*history), stored);
}

TEST(StampHistory, DamagedHistoriesAreRefusedAndSmallFaultsMended) {
  auto history = MakeZel<History>();
  AddStamps(*history, 2);
  const Bytes whole = Stored(*history);
  // Cuts the stored form at each length from nothing to one byte short. A history refused halfway
  // must not keep the records it had read by then.
  for (size_t length = 0; length < whole.size(); ++length) {
    auto back = MakeZel<History>();
    EXPECT_EQ(ReadFrom(*back, Bytes(whole.begin(), whole.begin() + static_cast<ptrdiff_t>(length))), 45) << length;
    EXPECT_TRUE(back->records().empty());
  }
  const auto patched = [&](size_t at, std::initializer_list<uint32_t> words) {
    Bytes bytes = whole;
    for (uint32_t word : words) {
      StoreAs(bytes.data() + at, word);
      at += 4;
    }
    return bytes;
  };
  auto back = MakeZel<History>();
  // The first record starts at byte 12 and its first position 60 bytes later, at 72. In turn these
  // are version 2, a huge record count, a kind of 5, a shape of 2 on a copy stamp, position counts
  // of 0 and 2^32 - 1, and a mask length of 2^31.
  for (const Bytes& impossible :
       {patched(4, {2}), patched(8, {0xFFFFFFFF}), patched(12 + 48, {5}), patched(12 + 52, {2}), patched(12 + 56, {0}),
        patched(12 + 56, {0xFFFFFFFF}), patched(72 + 56, {1u << 31})}) {
    EXPECT_EQ(ReadFrom(*back, impossible), 45);
  }
  // The current index is the third word from the end, before the picture's width and height. The
  // 1000 is pulled back to the last record, index 1.
  const size_t current = whole.size() - 12;
  ASSERT_EQ(ReadFrom(*back, patched(current, {1000})), 0);
  EXPECT_EQ(back->current(), 1);
  // Replaces both doubles of the first source. One becomes 0 and the other is held at 2^24, and
  // the history is still accepted.
  ASSERT_EQ(ReadFrom(*back, patched(72, {0, 0x7FF80000, 0, 0x7FE00000})), 0);  // not a number, and 1e307
  EXPECT_EQ(back->records()[0].positions[0].source.x, 0);
  EXPECT_EQ(back->records()[0].positions[0].source.y, 1 << 24);
}

TEST(PartAdjustmentHistory, CarriesItsSettings) {
  auto history = MakeZel<CZelPartAdjustmentHistoryData>();
  EXPECT_EQ(history->groupRecipe().GetOr(prop::PartAdjustmentBrightness, 0), 50);
  history->AddPartAdjustmentRecord(kGeometry, {5, 5}, 30, 60, 1);
  ASSERT_EQ(history->groupRecipe().Set(prop::PartAdjustmentBrightness, -20), 0);
  auto back = MakeZel<CZelPartAdjustmentHistoryData>();
  ASSERT_EQ(ReadFrom(*back, Stored(*history)), 0);
  EXPECT_EQ(back->records()[0].positions[0].strength, 60u);
  uint32_t equal = 0;
  EXPECT_EQ(back->IsEqual(*history, &equal), 0);
  EXPECT_EQ(equal, 1u);
  ASSERT_EQ(back->groupRecipe().Set(prop::PartAdjustmentBrightness, 7), 0);
  EXPECT_EQ(back->IsEqual(*history, &equal), 0);
  EXPECT_EQ(equal, 0u);
  // A history of the plain type cannot be compared with this one; that is an error, not an answer
  // of unequal.
  EXPECT_EQ(back->IsEqual(*MakeZel<History>(), &equal), 96);
  EXPECT_EQ(
      As<CZelPartAdjustmentHistoryData>(history->Clone().get())->groupRecipe().GetOr(prop::PartAdjustmentBrightness, 0),
      -20);
}

TEST(MaskRuns, KnownFormAndDamage) {
  // The first four bytes give the length of the whole form, highest byte first, and the runs
  // follow, beginning with uncovered cells. Nine covered cells therefore need an empty run in
  // front: 0, 9.
  EXPECT_EQ(EncodeMaskRuns(Bytes(9, 0)), (Bytes{0, 0, 0, 5, 9}));
  EXPECT_EQ(EncodeMaskRuns(Bytes(9, 127)), (Bytes{0, 0, 0, 6, 0, 9}));
  // A side of 61 gives 3721 cells with covered runs of 700 and 3020, both beyond what one byte can
  // count.
  Bytes large(61 * 61, 127);
  large[700] = 0;
  EXPECT_EQ(DecodeMaskRuns(EncodeMaskRuns(large), 61), large);
  EXPECT_EQ(DecodeMaskRuns(Bytes{0, 0, 0, 5, 10}, 3), std::nullopt);
  // A stated length of 200 in front of five bytes is tolerated, as the run that is there fills the
  // nine cells exactly.
  EXPECT_EQ(DecodeMaskRuns(Bytes{0, 0, 0, 200, 9}, 3), Bytes(9, 0));
}

}  // namespace
