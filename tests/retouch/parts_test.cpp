// The masks of part adjustments, and what their settings do to a pixel.
#include <atomic>
#include <random>

#include "retouch/parts/part_tones.h"
#include "retouch/parts/stroke_mask.h"
#include "tests/support/sample_image.h"

using namespace zel;

namespace {

constexpr Size kSize{700, 200};  // several tiles

// Puts the tiles together into one row-major buffer. Tile places count from the corner of the
// mask's area, not of the photo, and pixels that no tile covers keep the weight 0. The callback
// copies without a lock and counts in an atomic, so it can run on several threads as long as tiles
// don't overlap.
std::vector<uint16_t> WeightsOf(const ZelPartAdjustmentMask& mask, std::atomic<int64_t>* handedOn = nullptr) {
  const Rect& area = mask.place();
  std::vector<uint16_t> weights(static_cast<size_t>(area.width * area.height));
  mask.ForEachTile([&](const Rect& tile, Plane<const uint16_t> part) {
    if (handedOn) *handedOn += tile.width * tile.height;
    for (int32_t y = 0; y < part.height(); ++y)
      std::copy_n(part[y], part.width(), weights.begin() + (tile.y + y) * area.width + tile.x);
  });
  return weights;
}

std::vector<uint16_t> Drawn(const CZelCopyStampHistoryData& history, const Rect& area,
                            ZelPartBrushes brushes = ZelPartBrushes()) {
  return WeightsOf(ZelPartAdjustmentMask(history, area, brushes));
}

// The first point opens a record and the others join it as further positions, so one call is one
// stroke. points must not be empty.
void AddStroke(CZelCopyStampHistoryData& history, ZelPartBrush brush, const std::vector<tagZelPoint>& points) {
  history.AddPartAdjustmentRecord({}, points[0], brush.size, brush.strength, 1);
  for (size_t i = 1; i < points.size(); ++i)
    history.AddPosition(CCopyStampPositionInfo::SingleValue(points[i], brush.size, brush.strength, 1));
}

using Colour = std::array<uint16_t, 3>;
// Works on its own copy of the colour: the three planes are views of one sample each, and the rows
// are adjusted in place.
Colour Adjusted(Colour colour, const ZelPartSettings& settings, uint16_t weight = kFullWeight) {
  RgbView16 pixel;
  for (size_t c = 0; c < 3; ++c) pixel.planes[c] = {&colour[c], 2, 1, 1};
  ZelPartTones tones;
  tones.Prepare({10, 20, 30, 40});  // nothing of it may stay
  tones.Prepare(settings);
  tones.RunPartAdjustmentRows(pixel, {&weight, 2, 1, 1});
  return colour;
}

}  // namespace

TEST(PartBrush, FallsOffSoftly) {
  const WeightGrid dab = BuildPartBrushDab({32, 100});
  ASSERT_EQ(dab.size(), (Size{129, 129}));
  const uint16_t* middle = dab.Row(64) + 64;
  // The dab reaches 64 to each side, twice its size of 32, and has half the weight at 40. The
  // weights at 16 and 64 lie equally far from that and are about 110 short of full and of zero.
  // The last sample is 64 down and 11 across, a distance of 64.9, so it is 0.
  EXPECT_EQ((std::array{middle[0], middle[16], middle[-40], middle[64], dab.Row(128)[75]}),
            (std::array<uint16_t, 5>{16380, 16274, 8192, 109, 0}));
  EXPECT_EQ(BuildPartBrushDab({10, 0}).Row(0)[10], kFullWeight);
}

TEST(PartMask, StrokesAddUpWhereTheyBeginAndNotAlongTheWay) {
  const auto history = MakeZel<CZelPartAdjustmentHistoryData>();
  // Draws the whole mask anew at each call, so it shows the history as it stands at that moment.
  const auto at = [&](size_t x, size_t y) { return Drawn(*history, Rect::Of(kSize))[y * kSize.width + x]; };
  AddStroke(*history, {32, 100}, {{100, 60}, {600, 60}, {100, 60}});
  // The point is 40 below the start, where the dab has half its weight. Coming back over the same
  // way within one stroke must not add to it.
  EXPECT_NEAR(at(100, 100), 8192, 30);
  EXPECT_NEAR(at(512, 100), 8100, 250);
  AddStroke(*history, {32, 100}, {{100, 140}});
  // The new stroke is 40 away from the other side, and as a record of its own it adds its half:
  // 8192 + 8192 = 16384.
  EXPECT_NEAR(at(100, 100), 16384, 60);
  history->MoveCurrent(CZelCopyStampHistoryData::Move::Undo);
  EXPECT_NEAR(at(100, 100), 8192, 30);
}

TEST(PartMask, IsBlurredByPixelsOfThePhotoAndTheSameInEveryPart) {
  const auto dot = MakeZel<CZelPartAdjustmentHistoryData>();
  AddStroke(*dot, {0, 0}, {{4, 0}});
  // One pass weighs by 1, 4, 6, 4, 1 over 16 in both directions, so the middle is 16384 * 6/16 *
  // 6/16 = 2304. Two passes give 70/256 in each direction, which makes 1225.
  const std::vector<uint16_t> sharp{0, 0, 0, 0, kFullWeight, 0, 0, 0, 0, 0},
      once{0, 0, 384, 1536, 2304, 1536, 384, 0, 0, 0}, twice{17, 140, 490, 980, 1225, 980, 490, 140, 17, 0};
  for (const auto& [scale, expected] : {std::pair{0.1, sharp}, {0.4, sharp}, {0.6, once}, {1.0, twice}, {3.0, twice}}) {
    dot->scale = scale;
    EXPECT_EQ(Drawn(*dot, {0, 0, 10, 1}), expected) << scale;
  }

  const auto history = MakeZel<CZelPartAdjustmentHistoryData>();
  std::minstd_rand dice;
  const auto anywhere = [&] {
    return tagZelPoint{static_cast<int32_t>(dice() % 800) - 50, static_cast<int32_t>(dice() % 300) - 50};
  };
  for (uint32_t i = 0; i < 10; ++i) AddStroke(*history, {2 + 2 * i, i % 3 * 50}, {anywhere(), anywhere(), anywhere()});
  // Nearly all of this line lies far outside. It crosses the area close to row 100, so the drawing
  // has to cope with the long way there.
  AddStroke(*history, {3, 0}, {{-(1 << 24), 90}, {1 << 24, 110}});
  const std::vector<uint16_t> whole = Drawn(*history, Rect::Of(kSize));
  EXPECT_EQ(Drawn(*history, Rect::Of(kSize), ZelPartBrushes(9000)), whole) << "brushes that make room for each other";
  // Neither part begins at the corner of the whole, yet each has to equal the same cutout of it,
  // sample by sample.
  for (const Rect part : {Rect{13, 7, 650, 150}, {500, 60, 31, 90}}) {
    const std::vector<uint16_t> weights = Drawn(*history, part);
    for (int64_t y = 0; y < part.height; ++y)
      ASSERT_TRUE(std::equal(weights.begin() + y * part.width, weights.begin() + (y + 1) * part.width,
                             whole.begin() + (part.y + y) * kSize.width + part.x))
          << y;
  }
}

// Under the brush, where far strokes must not make each move slower.
TEST(PartMask, GoesOnWithoutMoreWork) {
  const auto history = MakeZel<CZelPartAdjustmentHistoryData>();
  ZelPartBrushes brushes, others;
  ZelPartAdjustmentMask mask(*history, Rect::Of(kSize), brushes);
  for (int32_t x : {20, 100, 680}) {
    AddStroke(*history, {5, 100}, {{x, x / 4}, {x + 9, x / 4}});
    mask.Continue(*history, brushes);
  }
  // Equal weights are not enough: the continued mask must also hand on just as many pixels as one
  // drawn in one go with fresh brushes.
  std::atomic<int64_t> goingOn = 0, anew = 0;
  EXPECT_EQ(WeightsOf(mask, &goingOn), WeightsOf({*history, Rect::Of(kSize), others}, &anew));
  EXPECT_EQ(goingOn, anew);
}

TEST(PartTones, ChangeAPixelByItsWeight) {
  const Colour orange{50000, 20000, 10000}, grey{33280, 33280, 33280};
  EXPECT_EQ(Adjusted(orange, {}), orange);
  EXPECT_EQ(Adjusted(grey, {.contrast = 100}), (Colour{33525, 33558, 33528}));
  EXPECT_EQ(Adjusted(orange, {.hue = 180}), (Colour{5683, 35634, 45644}));
  // The weight scales the angle and doesn't mix the results. Mixing a full turn by half would give
  // orange again.
  EXPECT_EQ(Adjusted(orange, {.hue = 360}, kFullWeight / 2), Adjusted(orange, {.hue = 180}));
  EXPECT_NEAR(Adjusted({17920, 17920, 17920}, {.contrast = -50}, kFullWeight / 2)[1], (70 + 12 / 4) * 256, 20);
  // Here the result is mixed: the curve lifts 20000 to about 42740, and a quarter of the way there
  // is about 25680.
  const double lifted = 65535 * (1 - std::pow(1 - 20000 / 65535.0, 2.9));
  EXPECT_NEAR(Adjusted(orange, {.brightness = 55}, kFullWeight / 4)[1], 20000 + (lifted - 20000) / 4, 1.5);
  // The 2048 keeps the power above 0, so that even a full sample gets darker, to about 23200. With
  // 0 in its place the formula would leave 65535.
  EXPECT_NEAR(Adjusted({65535, 0, 0}, {.brightness = -100})[0], 65535 * (1 - std::pow(2048 / 67583.0, 0.125)), 1);
}
