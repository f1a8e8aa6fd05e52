/*
 * Checks how shots of different exposure become one picture of light: exposure values give each
 * shot a factor, the codes are divided by it and averaged by weights, and places where the shots
 * disagree are marked as ghosts and keep a hue that the shots show. Most frames are flat, so one
 * pixel can be worked out by hand. The helpers for hues, for the blurred ghost mask and for
 * exposures are tested apart from the merge.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

#include "hdr/merge/exposures.h"
#include "hdr/merge/ghosts.h"
#include "hdr/merge/merge_core.h"

namespace zel::hdr {
namespace {

using Codes = std::array<uint16_t, 3>;

MergeFrame Flat(Codes codes, double factor, FrameKind kind, Size size = {9, 9}) {
  const ColourPicture picture = ColourPicture::Create(size);
  for (int32_t y = 0; y < picture.height(); ++y)
    for (int c = 0; c < 3; ++c) std::fill_n(picture[y][c], picture.width(), codes[c]);
  return {picture, factor, kind};
}

TEST(HdrMerge, WeighsEachShotWhereItIsGood) {
  using enum FrameKind;
  // A shot adds its code divided by its factor, times its weight. In the case of three shots the
  // dark one gives 16384 / 1 * 0.25 = 4096, the middle one 16384 / 2 * 0.5 = 4096 and the bright
  // one 3800 / 4 * 1 = 950; the weights sum to 1.75. Code 0 counts as 1, hence 0.25 for black at
  // factor 4.
  const auto grey = [](uint16_t code, double factor, FrameKind kind) { return Flat({code, code, code}, factor, kind); };
  // The dark shot weighs a quarter at a quarter of the range, the middle one a half; the bright curve lowers 6000 to
  // 3800.
  const std::pair<std::vector<MergeFrame>, double> cases[] = {
      {{grey(0, 4, Dark)}, 0.25},
      {{grey(58082, 4, Dark)}, 58082 / 4.0},
      {{grey(0, 2, Dark), grey(65535, 8, Bright)}, 0.5},
      {{grey(65535, 2, Dark), grey(65535, 8, Bright)}, 65535 / 2.0},
      {{grey(58082, 2, Dark), grey(65535, 8, Bright)}, 53456 / 2.0},
      {{grey(65535, 4, Middle), grey(65535, 8, Bright)}, 65534 / 4.0},
      {{grey(16384, 1, Dark), grey(16384, 2, Middle), grey(6000, 4, Bright)}, (4096 + 4096 + 950) / 1.75},
      {{grey(60000, 1.0 / 1024, Dark)}, 60000 * 1024}};
  for (const auto& [frames, expected] : cases) {
    const ZelHdrMergeResult result = MergeHdrFrames(frames, {9, 9});
    EXPECT_NEAR(result.image[4].green[4], expected, 0.2);
    EXPECT_NEAR(result.luminance.least, expected, 0.2);
  }
}

TEST(HdrMerge, CountsWhatASmallerShotDoesNotCoverAsBlack) {
  const MergeFrame frames[] = {Flat({32768, 32768, 32768}, 1, FrameKind::Dark),
                               Flat({32768, 32768, 32768}, 2, FrameKind::Middle, {3, 5})};
  const ZelHdrImage image = MergeHdrFrames(frames, {9, 9}).image;
  // The small shot sits in the centre, over columns 3 to 5 and rows 2 to 6. There both shots weigh
  // the same, and the result is the mean of 32768 / 1 and 32768 / 2, which is 24576; elsewhere the
  // dark shot stands alone.
  for (int32_t y = 0; y < 9; ++y)
    for (int32_t x = 0; x < 9; ++x)
      EXPECT_NEAR(image[y].red[x], x >= 3 && x < 6 && y >= 2 && y < 7 ? 24576 : 32768, 1) << x << ", " << y;
}

// Both shots show an orange, but its red comes from the dark one alone and its green mostly from the bright one.
TEST(HdrMerge, GivesAGhostTheHueOfTheShots) {
  const MergeFrame frames[] = {Flat({9000, 9000, 9000}, 1, FrameKind::Dark), Flat({0, 0, 0}, 1.25, FrameKind::Bright)};
  const auto paint = [&](int32_t x, Codes dark, Codes bright) {
    for (int c = 0; c < 3; ++c) frames[0].picture[4][c][x] = dark[c], frames[1].picture[4][c][x] = bright[c];
  };
  paint(0, {0, 0, 0}, {0, 0, 0});
  paint(8, {60000, 60000, 60000}, {65535, 65535, 65535});
  // The shots disagree here: green is 5000 in the dark one and 40000 / 1.25 = 32000 in the bright
  // one. Red at 65535 is burnt, so 12000 from the dark shot would end up below the green. Yet red
  // is 2.4 times green in the one shot and 1.6 times in the other, hence the 1.3 below.
  paint(4, {12000, 5000, 2000}, {65535, 40000, 16000});
  const ZelHdrMergeResult result = MergeHdrFrames(frames, {9, 9});
  EXPECT_GT(result.image[4].red[4], 1.3 * result.image[4].green[4]);
}

// The hues span an arc, which may cross 0 and need not be given in order, with 20 degrees allowed
// past each end: 100 to 140 takes in 159 but not 161. Fewer than two hues make no arc, and three
// spread evenly leave nothing outside.
TEST(HdrMerge, FindsHuesOutsideThoseOfTheShots) {
  const struct {
    std::vector<double> hues;
    double hue;
    bool outside;
  } cases[] = {{{350, 10}, 30, false},    {{350, 10}, 60, true},     {{350, 10}, 310, true},
               {{100, 140}, 159, false},  {{100, 140}, 161, true},   {{0, 120, 240}, 300, false},
               {{340, 5, 40}, 59, false}, {{340, 5, 40}, 200, true}, {{90, 60, 130}, 30, true},
               {{77}, 250, false},        {{}, 250, false}};
  for (const auto& [hues, hue, outside] : cases) EXPECT_EQ(IsHueOutsideArc(hues, hue), outside) << hue;
}

TEST(HdrMerge, SoftensTheMarksOfGhosts) {
  const auto mask = OwnedPlane<uint8_t>::Filled(8, 9, 0);
  mask[4][4] = mask[4][7] = 255;
  uint16_t sums[8];
  std::vector<uint8_t> row(8);
  ASSERT_TRUE(BlurGhostMaskRow(mask, 4, sums, row.data()));
  // A marked pixel stays 255; the others get the mean of 5 by 5, cut to whole numbers. One mark
  // gives 255 / 25 = 10. Pixel 5 sees the marks at 4 and 7, so 20; pixel 6 sees the last column
  // twice, so 30. Pixels 0 and 1 share the window of pixel 2.
  EXPECT_EQ(row, (std::vector<uint8_t>{10, 10, 10, 10, 255, 20, 30, 255}));
  // The result tells whether the row has any mark in reach. Row 0 uses rows 0 to 4 and still meets
  // the mark; the window of row 7 begins at row 5.
  EXPECT_TRUE(BlurGhostMaskRow(mask, 0, sums, row.data()));
  EXPECT_FALSE(BlurGhostMaskRow(mask, 7, sums, row.data()));
}

struct Shot : CZelObject {
  explicit Shot(uint32_t iso, tagZelRational fNumber = {40, 10})
      : CZelObject(kZelObjectType_ImageServer), iso(iso), fNumber(fNumber) {}
  // Any property but the speed and the exposure time is answered with the f-number. `size` is
  // taken as given, so a caller may not ask for more than the value holds.
  ZelError GetPropertyData(ZelPropertyID id, uint32_t, uint32_t size, void* data) override {
    const tagZelRational fraction = id == kZelPropertyExposureTime ? tagZelRational{1, 100} : fNumber;
    std::memcpy(data, id == kZelPropertyISOSpeed ? static_cast<const void*>(&iso) : &fraction, size);
    return kZelError_None;
  }
  uint32_t iso;
  tagZelRational fNumber;
};

// 102400 needs more than 16 bits, and speed 0, which has no logarithm, gives 1. From 100 to 400
// the speed doubles twice, hence the difference of 2, even with an aperture of 0/0.
TEST(HdrMerge, MeasuresExposuresOfAnySpeedAndKeepsTheirFactorsInRange) {
  EXPECT_NEAR(ComputeHdrExposureValue(*MakeZel<Shot>(102400)), 2.406, 0.001);
  EXPECT_EQ(ComputeHdrExposureValue(*MakeZel<Shot>(0)), 1);
  const tagZelRational notTold{0, 0};
  EXPECT_NEAR(
      ComputeHdrExposureValue(*MakeZel<Shot>(400, notTold)) - ComputeHdrExposureValue(*MakeZel<Shot>(100, notTold)), 2,
      1e-9);
  EXPECT_EQ(FindHdrExposureRange(std::array{2.0, 0.0, -2.0}).middle, 0);
  // The middle is not the median, which would be -2 here.
  EXPECT_EQ(FindHdrExposureRange(std::array{-2.0, -2.0, 2.0}).middle, 2);
  // The factors end at 2^8 and 2^-8.
  EXPECT_EQ(ComputeHdrExposureFactor(22, FindHdrExposureRange(std::array{22.0, 24.0})), 256);
  EXPECT_EQ(ComputeHdrExposureFactor(-23, FindHdrExposureRange(std::array{-23.0, -25.0})), 1.0 / 256);
}

}  // namespace
}  // namespace zel::hdr
