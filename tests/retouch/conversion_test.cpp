// Histories on their way into another geometry.
#include <random>

#include "base/fpoint.h"
#include "core/memory_stream.h"
#include "property/image_area_record.h"
#include "property/retouching/stamp_scaling.h"
#include "retouch/history_conversion.h"
#include "retouch/parts/stroke_mask.h"
#include "retouch/stamps/copy_stamp_applyer.h"
#include "tests/support/sample_image.h"

using namespace zel;

namespace {

// Builds a converter from property layers: the parsed data gives the 300 x 200 area that the
// histories below are made for, the settings give the turn and the fine rotation, and the stream
// stays empty.
CZelCopyStampCoordinateAxisConverter ConverterTo(uint32_t orientation, double scale, double angle = 0) {
  const auto stream = MakeZel<CZelMemoryStream>();
  const auto parse = MakeZel<CZelParseData>();
  const auto settings = MakeZel<CZelRecipe>();
  ZelImageAreaRecord area{};
  area.validWidth = 300, area.validHeight = 200;
  Check(parse->Set(prop::ImageArea, area));
  Check(settings->Set(prop::Orientation, orientation));
  Check(settings->Set(prop::FineRotation, angle));
  CZelPropertyServer::Source layers;
  layers.stream = stream.get(), layers.parse = parse.get(), layers.memory = settings.get();
  return {MakeZel<CZelPropertyServer>(layers), scale};
}

// A spot of radius 4 whose mask covers its upper right corner.
ZelRef<CZelCopyStampHistoryData> WithDustRepair() {
  // A radius of 4 gives 2 * 4 + 1 = 9 cells a side, 81 in total. The loop covers columns 6 to 8 of
  // rows 0 to 2.
  std::vector<uint8_t> cells(81);
  for (size_t y = 0; y < 3; ++y) std::fill_n(&cells[y * 9 + 6], 3, 127);
  auto spot = CCopyStampPositionInfo::Masked({100, 40}, 4, {}, {});
  Check(spot.EncodeBrushMask(cells, {9, 9}));
  auto history = MakeZel<CZelCopyStampHistoryData>(tagZelSize{300, 200});
  history->AddDustReductionRecord({.size = {300, 200}}, spot, 0);
  return history;
}

std::string Drawn(const CCopyStampPositionInfo& spot) {
  std::vector<uint8_t> cells;
  tagZelSize size{};
  EXPECT_EQ(spot.DecodeBrushMask(cells, &size), kZelError_None);
  std::string text;
  for (const uint8_t cell : cells) text += cell ? '#' : '.';
  return text;
}

}  // namespace

TEST(HistoryConversion, TurnsAndScalesTheMaskOfADustRepair) {
  const auto stored = WithDustRepair();
  auto half = ConverterTo(0, 0.5), turned = ConverterTo(90, 1);
  const CCopyStampPositionInfo small = ConvertCopyStampHistory(*stored, half)->records()[0].positions[0];
  EXPECT_TRUE(IsSameFPoint(small.destination, {50, 20}));
  // Radius 2 leaves 5 x 5 cells, and of the covered corner just the cell in row 0, column 3
  // remains.
  EXPECT_EQ(Drawn(small), std::string(25, '.').replace(3, 1, "#"));

  const CCopyStampPositionInfo upright = ConvertCopyStampHistory(*stored, turned)->records()[0].positions[0];
  // A quarter turn takes (100, 40) to (200 - 1 - 40, 100). The covered corner moves from upper
  // right to lower right: six empty rows of 9 cells, then three that end in ###.
  EXPECT_TRUE(IsSameFPoint(upright.destination, {159, 100}));
  EXPECT_EQ(Drawn(upright), std::string(54, '.').append("......###......###......###"));
  // The same as while somebody edits; and dust from the camera's list stays on the sensor.
  EXPECT_TRUE(IsSameCopyStampInfo(ConvertDustDeleteHistory(*stored, turned)->records()[0], stored->records()[0]));
  // Turns the stored history itself, so it has to come after the conversions that start from its
  // first form.
  stored->RotateQuarterTurn(ZelQuarterTurn::Clockwise, {200, 300});
  EXPECT_EQ(stored->records()[0].positions[0].mask, upright.mask);
}

TEST(HistoryConversion, DropsAMaskThatIsLargerThanThePictureAndStillMovesTheSpot) {
  const auto stored = WithDustRepair();
  stored->GetRecord(0)->positions[0].brushSize = 8000;
  auto half = ConverterTo(0, 0.5);
  for (const auto& history : {ConvertCopyStampHistory(*stored, half), ScaleStampHistory(*stored, {150, 100})}) {
    const CCopyStampPositionInfo& spot = history->records()[0].positions[0];
    EXPECT_TRUE(spot.mask.empty());
    EXPECT_TRUE(IsSameFPoint(spot.destination, {50, 20}));
    EXPECT_EQ(spot.brushSize, 4000u);
  }
}

TEST(HistoryConversion, ADotIsStillThereAtASmallerRawSize) {
  const auto dot = MakeZel<CZelCopyStampHistoryData>(tagZelSize{300, 200});
  dot->AddCopyStampRecord({}, 0, 1, {9, 9}, {20, 20}, {}, 1);
  // Half of 1 must not become 0, or the stamp would vanish.
  EXPECT_EQ(ScaleStampHistory(*dot, {150, 100})->records()[0].positions[0].brushSize, 1u);
}

TEST(HistoryConversion, RefusesMasksThatWouldTakeTooLong) {
  const auto answer = [](uint32_t radius, size_t count, double scale) {
    const auto stored = WithDustRepair();
    std::vector<CCopyStampPositionInfo>& spots = stored->GetRecord(0)->positions;
    spots[0].brushSize = radius;
    // The copy is made before resize runs, so the value passed does not refer to an element that
    // may move.
    spots.resize(count, CCopyStampPositionInfo(spots[0]));
    auto converter = ConverterTo(0, scale);
    return Guarded([&] { return ConvertCopyStampHistory(*stored, converter), kZelError_None; });
  };
  // A square of 2 * 500 + 1 cells a side has about a million cells: ten spots make ten million,
  // 3000 make three billion.
  EXPECT_EQ(answer(500, 10, 1), kZelError_None);
  EXPECT_EQ(answer(500, 3000, 1), kZelError_OutOfMemory);  // each quarter turn while editing would take many seconds
  EXPECT_EQ(answer(30, 1, 4), kZelError_None);
  EXPECT_EQ(answer(30, 1, 200), kZelError_OutOfMemory);  // the later level of a preview works at the size of its output
}

// Nothing is accepted under the brush that a later develop refuses, in whatever pose and size.
TEST(HistoryConversion, WhatMayBePaintedMayBePlayed) {
  using History = CZelPartAdjustmentHistoryData;
  // Starts from its default seed, so each run of the test paints the same strokes.
  std::minstd_rand dice;
  for (const uint32_t kind : {CCopyStampInfo::kCopyStamp, CCopyStampInfo::kPartAdjustment}) {
    for (const uint32_t largest : {200, 800}) {
      // Counts the work of a history against a budget for a picture of this size and use. Stamps
      // are paid for up to the current record.
      const auto answer = [&](const CZelCopyStampHistoryData& history, Size whole, WorkBudget::Use use) {
        return Guarded([&] {
          WorkBudget budget(whole, use);
          kind == CCopyStampInfo::kCopyStamp
              ? PayForStamps(budget, history, 0, static_cast<size_t>(history.current() + 1), whole)
              : PayForLight(budget, history, whole);
          return kZelError_None;
        });
      };
      // As many strokes as a hand may paint, some more and some less.
      const auto history = MakeZel<History>(tagZelSize{300, 200});
      size_t strokes = 0;
      // Grows a trial history until the painting budget refuses it. What has passed is copied to
      // history before more is added, so history ends as the last accepted state. Batches of 20,
      // 25 and 31 strokes lead to 20, 45 and 76, so the limit comes within few rounds.
      for (auto more = MakeZel<History>(); answer(*more, {300, 200}, WorkBudget::Use::Painting) == kZelError_None;) {
        for (; strokes < more->records().size(); ++strokes) history->AddRecord(more->records()[strokes]);
        for (size_t i = 0; i < 20 + strokes / 4; ++i) {
          CCopyStampInfo stroke{.geometry = {.size = {300, 200}}, .kind = kind, .brushShape = 0, .positions = {}};
          for (int32_t p = 0; p < 100; ++p) {
            const tagZelPoint at{static_cast<int32_t>(dice() % 300), static_cast<int32_t>(dice() % 200)};
            stroke.positions.push_back(
                CCopyStampPositionInfo::Stamp({9, 9}, at, 1 + static_cast<uint32_t>(dice()) % largest, {}, 1));
          }
          more->AddRecord(std::move(stroke));
        }
      }
      // At least the first batch must have passed, or the checks below would prove nothing.
      EXPECT_GE(strokes, 20u);
      for (auto converter :
           {ConverterTo(90, 1), ConverterTo(180, 1, 30), ConverterTo(0, 0.5, -7), ConverterTo(0, 0.1)}) {
        // The second branch names the base type so that both sides of the choice have one type.
        const ZelRef<CZelCopyStampHistoryData> converted =
            kind == CCopyStampInfo::kCopyStamp
                ? ConvertCopyStampHistory(*history, converter)
                : ZelRef<CZelCopyStampHistoryData>(ConvertPartAdjustmentHistory(*history, converter));
        EXPECT_EQ(converted->records().size(), strokes);
        EXPECT_EQ(answer(*converted, converter.scaledSize(), WorkBudget::Use::Playing), kZelError_None)
            << kind << ", " << largest << ", " << strokes;
      }
    }
  }
}

TEST(HistoryConversion, CountsOnlyTheRecordsThatItKeeps) {
  const auto stored = WithDustRepair();
  for (int i = 0; i < 2; ++i) stored->AddCopyStampRecord({}, 0, 31, {101, 40}, {9, 9}, {}, 1);
  stored->MoveCurrent(CZelCopyStampHistoryData::Move::Undo);
  auto half = ConverterTo(0, 0.5);
  // Of dust repair, stamp and undone stamp, index 1 was current. Without the dust repair the same
  // stamp is index 0, so the index has to move down with the dropped record.
  const auto history = ConvertCopyStampHistory(*stored, half, ZelDustRepairs::LeftOut);
  EXPECT_EQ(history->current(), 0);
  ASSERT_EQ(history->records().size(), 2u);
  // Half of 31 is 15.5, rounded up to 16. The merge below still has to give back 31, from the
  // original kept with the record.
  EXPECT_EQ(history->records()[0].positions[0].brushSize, 16u);
  // Whatever is stored by then, a converted record goes back as it was made.
  EXPECT_TRUE(IsSameCopyStampInfo(MakeZel<CZelCopyStampHistoryData>()->MergeFrom(*history)->records()[0],
                                  stored->records()[1]));
}
