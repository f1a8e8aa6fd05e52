// From the curves that a camera sends along to tables and segments.
#include "colour/looks/model_tables.h"

#include <gtest/gtest.h>

#include <random>

#include "camera/model_table.h"

using namespace zel;

namespace {

using Stage = ModelTableRequest::Stage;

// The curves stay as a new request has them. A strength of {} means that none is set, for which no
// table is made.
ModelTableRequest RequestOf(uint32_t index, Stage stage, std::optional<uint32_t> strength = 1) {
  ModelTableRequest request;
  request.model = GetModelIdFromIndex(index);
  request.stage = stage;
  request.strength = strength;
  return request;
}

// On levels of which 256 is white.
RgbColour Through(const std::optional<PresetTable10>& table, RgbColour levels) {
  // Levels are scaled to 0 to 1 for the table and back again: 64 goes in as 0.25. A missing table
  // makes value() throw, so the test fails instead of going on.
  return table.value().AsChange()(levels.Each([](double level) { return level / 256; })).Each([](double value) {
    return value * 256;
  });
}

}  // namespace

TEST(FixedSpline, PassesItsKnotsAndGoesOnBehindThem) {
  const HalfStepCurve one = BuildSplineCurve577(CurvePoints{{0, 0}, {128, 160}, {256, 256}, {256, 256}});
  // Knots are in levels, but entries and indices are in half levels: index 256 is level 128, whose
  // knot of 160 reads 320. Index 576 lies 32 levels behind the last knot, where the curve goes on
  // rising to 553.
  EXPECT_EQ((std::array{one[0], one[256], one[512], one[576]}), (std::array{0, 320, 512, 553}));
  const HalfStepCurve four =
      BuildSplineCurve577(CurvePoints{{0, 0}, {32, 52}, {64, 108}, {128, 173}, {224, 231}, {256, 256}});
  EXPECT_EQ((std::array{four[64], four[128], four[256], four[448]}), (std::array{104, 216, 346, 462}));
  // Each of these lists breaks a rule: it ends before 256, has a single knot, has two values at
  // 50, or does not begin at 0. The answer is the identity and no error. Only the repeated end
  // knot above was accepted.
  for (const CurvePoints& points :
       {CurvePoints{{0, 0}, {255, 255}}, {{0, 9}}, {{0, 0}, {50, 90}, {50, 99}, {256, 256}}, {{256, 0}, {300, 9}}})
    EXPECT_EQ(BuildSplineCurve577(points), IdentityCurve<HalfStepCurve>());
}

// The default curve of normal strength leads 32 to 42, 64 to 86 and 128 to 150.
TEST(ModelTables, FollowTheCurveOfTheStrength) {
  const auto byLuma = ComputeModelPresetTable(RequestOf(68, Stage::Alone));
  const auto byChannels = ComputeModelPresetTable(RequestOf(91, Stage::InsteadOfKto));
  const auto legacy = BuildLegacyModelPresetTable(RequestOf(33, Stage::Alone));
  for (const auto* table : {&byLuma, &byChannels, &legacy}) {
    for (const auto& [from, to] : {std::pair{0.0, 0.0}, {32, 42}, {64, 86}, {128, 150}, {256, 256}})
      for (const double level : {Through(*table, {from, from, from}).red, Through(*table, {from, from, from}).blue})
        EXPECT_NEAR(level, to, 1);
    // The luma of this brown is about 70, and it rises to 92. The distance of red and blue must
    // grow beyond its former 64, so the lift does not make the colour paler.
    const RgbColour brown = Through(*table, {96, 64, 32});
    EXPECT_NEAR(brown.Luma(), 92, 3);
    EXPECT_GT(brown.red - brown.blue, 72);
  }
  // This table sends each channel through the curve by itself: 128 becomes 150 and 32 becomes 42,
  // whatever the other channels are.
  const RgbColour each = Through(byChannels, {128, 64, 32});
  EXPECT_NEAR(each.red, 150, 2);
  EXPECT_NEAR(each.blue, 42, 2);
  EXPECT_FALSE(ComputeModelPresetTable(RequestOf(68, Stage::Alone, {})));
}

TEST(ModelTables, BehindTheKtoStepOnlyDarken) {
  ModelTableRequest request = RequestOf(79, Stage::BehindKto);
  // The default curve only lifts, so at this stage nothing is left to do and there is no table.
  EXPECT_FALSE(ComputeModelPresetTable(request));
  // The second knot, at level 32, now leads down to 20 and, in the other set of curves, to 26.
  // Level 128 would still be lifted to 150, but stays at 128 because lifts are dropped here.
  request.curves.curves[1].y[1] = 20;
  request.curves.asShotCurves[1].y[1] = 26;
  EXPECT_NEAR(Through(ComputeModelPresetTable(request), {32, 32, 32}).green, 20, 1);
  EXPECT_NEAR(Through(ComputeModelPresetTable(request), {128, 128, 128}).green, 128, 1);
  // The second group takes its curve from asShotCurves, hence 26 instead of 20.
  request.secondGroup = true;
  EXPECT_NEAR(Through(ComputeModelPresetTable(request), {32, 32, 32}).green, 26, 1);
  request.model = GetModelIdFromIndex(103);
  // The same request gives no table for this model; for this stage it gets segments, as
  // SegmentsTellTheGainByLight shows.
  EXPECT_FALSE(ComputeModelPresetTable(request));
}

TEST(ModelTables, FramesOfASeriesAreLimitedByTheirBrightness) {
  ModelTableRequest request = RequestOf(94, Stage::InsteadOfKto);
  request.series = true;
  const auto lifted = [&] { return Through(ComputeModelPresetTable(request), {64, 64, 64}).green; };
  EXPECT_NEAR(lifted(), 86, 1);
  uint16_t* const tail = request.curves.tail;
  std::ranges::copy(std::array{10, 20, 30, 40, 50}, tail + 21);
  std::ranges::copy(std::array{100, 100, 50, 0, 0}, tail + 31);
  // 35 lies midway between 30 and 40, whose shares are 50 and 0, which makes 25 percent.
  tail[0] = 35;                  // a quarter of the limit, which is twice the curve
  EXPECT_NEAR(lifted(), 73, 2);  // whole limits round down
}

TEST(ModelTables, SegmentsTellTheGainByLight) {
  ModelTableRequest request = RequestOf(103, Stage::BehindKto);
  request.curves.hasFineCurve = 1;
  // Squares turn levels into light, so level 64 stands for 4096 and, divided by 4, for x = 1024.
  for (uint32_t level = 0; level < 256; ++level) request.curves.fineCurve[level] = level * level;
  const ZelSegmentRecord segments = BuildCurveSegments(request);
  EXPECT_GE(segments.words[1], 10u);
  EXPECT_EQ(segments.x[2], 64 * 64 / 4u);
  // The gain in light is (86 / 64) squared, about 1.81. On a scale where 256 is one that is 462,
  // and less the offset of 128 it is 334.
  EXPECT_EQ(segments.quarterY[2], 86 * 86 * 256 / (64 * 64) - 128u);
  // Multiplying by 1.0 first makes the difference a double; unsigned numbers would wrap where the
  // gain falls.
  const double slope = (1.0 * segments.quarterY[3] - segments.quarterY[2]) * 8192 / (segments.x[3] - segments.x[2]);
  EXPECT_NEAR(segments.slope[2] * (128 >> segments.shift[2]), slope, 2);
  EXPECT_EQ(segments.x[16], 16383u);
  EXPECT_EQ(BuildCurveSegments(RequestOf(103, Stage::BehindKto, {})).words[1], 0u);
}

TEST(ModelTables, BlocksOfRubbishDoNoHarm) {
  // A fixed seed, so a round that fails fails again in the next run.
  std::mt19937 dice(3);
  for (int round = 0; round < 300; ++round) {
    ModelTableRequest request = RequestOf(round % 2 ? 94 : 79, static_cast<Stage>(round % 3), dice() % 3);
    request.series = dice() % 2;
    const uint32_t most[] = {3, 300, 65536};
    // bit_cast compiles only if both sizes agree, so a change to the block's layout is noticed
    // here.
    auto words = std::bit_cast<std::array<uint16_t, 940>>(request.curves);
    // About a third of the words are replaced: with values below 3 in the first hundred rounds,
    // below 300 in the second and of any size in the last, and 65535 now and then.
    for (uint16_t& word : words)
      if (dice() % 3 == 0) word = static_cast<uint16_t>(dice() % 8 == 0 ? 65535 : dice() % most[round / 100]);
    request.curves = std::bit_cast<ZelPresetCurveBlock>(words);
    // Set after the words, so that it replaces whatever rubbish landed in the count: usually 0 to
    // 7, and every tenth time the largest number there is.
    request.curves.pointCount = round % 10 == 0 ? 0xFFFFFFFF : dice() % 8;
    HalfStepCurve stored;
    std::ranges::generate(stored, [&] { return static_cast<int32_t>(dice()); });
    for (const auto& table :
         {ComputeModelPresetTable(request), BuildLegacyModelPresetTable(request), BuildToneChromaTable(stored)})
      ASSERT_TRUE(!table ||
                  std::ranges::all_of(table->planes, [](int32_t level) { return level >= 0 && level <= 288; }));
    ASSERT_LE(BuildCurveSegments(request).words[1], 15u);
  }
}
