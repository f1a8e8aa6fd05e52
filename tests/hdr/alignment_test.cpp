/*
 * Checks the steps that bring the shots of a bracket into line: a grid of cells is laid over the
 * reference, burnt cells are dropped, the others are searched for in another frame, a model is
 * fitted to the matches, and the frame is warped by it. The steps are tested one by one on made-up
 * matches or on cuts from a generated scene whose shift is known, and once together through
 * ZelAlignHdrImages. Points of matches and models count from the centre of their picture, while
 * areas of cells and samples count from the top left corner.
 */
#include <gtest/gtest.h>

#include <random>

#include "hdr/alignment/align_frames.h"
#include "hdr/alignment/block_matching.h"
#include "hdr/alignment/cells.h"
#include "hdr/alignment/model_fitting.h"
#include "hdr/alignment/warp.h"
#include "tests/support/sample_picture.h"

namespace zel::hdr {
namespace {

// The 117 cells are 9 rows of 13, stored row by row. Cell 14 = 13 + 1 is thus the second of the
// second row, 58 = 4 * 13 + 6 the one in the centre and 116 the last. In the texts the rightmost
// digit is bit 0, which is set in all three.
TEST(HdrAlignment, LaysItsGridInsideMargins) {
  const auto cells = BuildHdrAlignGrid({6000, 4000});
  ASSERT_EQ(cells.size(), 117u);
  EXPECT_EQ(cells[14].area, (Rect{183 + 433, 200 + 400, 433, 400}));
  EXPECT_EQ(cells[14].regions, Regions("00011"));
  EXPECT_EQ(cells[58].regions, Regions("00001"));
  EXPECT_EQ(cells[116].regions, Regions("10001"));
}

// Each cell has 20 * 10 = 200 pixels, a twentieth of which is 10. Nine pixels of 241 leave the
// first cell in, ten put the second out. The rest of the frame is 240, which must not count as
// burnt, or both would go.
TEST(HdrAlignment, LeavesCellsOutOfWhichATwentiethIsBurnt) {
  const auto frame = OwnedPlane<uint8_t>::Filled(40, 10, 240);
  ZelAlignCell cells[] = {{Regions(1), {}, {0, 0, 20, 10}, {}}, {Regions(1), {}, {20, 0, 20, 10}, {}}};
  std::fill_n(frame[3], 9, 241);
  std::fill_n(frame[3] + 20, 10, 241);
  FilterCellsByExposure(frame, cells);
  EXPECT_TRUE(cells[0].regions.any());
  EXPECT_FALSE(cells[1].regions.any());
}

// Whatever the place of a cell is modulo 4, and though the frame ends before some of them.
TEST(HdrAlignment, FindsEveryCellToThePixel) {
  const OwnedPlane<uint8_t> scene(1100, 760);
  test::SamplePicture(1100, 760, 1).CopyChannel(0, scene);
  const PlaneLevels reference(scene.Part(20, 20, 1030, 700));
  const auto cells = BuildHdrAlignGrid({1030, 700});
  for (const auto& [dx, dy] : {std::pair{0, 0}, {13, -6}, {-11, 9}}) {
    // Cutting the frame dx further to the left moves what it shows dx to the right. It is also 200
    // columns narrower than the reference, so cells that begin past column 830 have nothing to be
    // found in.
    const PlaneLevels frame(scene.Part(20 - dx, 20 - dy, 830, 700));
    int found = 0;
    const auto matches = MatchCells(reference, frame, cells);
    for (size_t i = 0; i < cells.size(); ++i) {
      const ZelAlignMatch& match = matches[i];
      if (cells[i].area.x > 830) {
        EXPECT_TRUE(match.regions.none()) << i;
      }
      // The 100 is the distance between the two centres, 1030 / 2 - 830 / 2. Column 515 of the
      // reference is x = 0 there; in the frame it lies at 515 + dx, which is dx + 100 from the
      // centre at 415.
      found += match.regions.any() && match.to == Point{match.from.x + dx + 100, match.from.y + dy};
    }
    EXPECT_GE(found, 9 * 10) << dx;
  }
}

// Matches on a grid of 200 by 150 pixels, row by row, which the tests rely on when they spoil some
// by index. With the default size x runs from -400 to 400 and y from -200 to 250. Each match
// belongs to bit 0 of the regions alone.
std::vector<ZelAlignMatch> Shifted(int64_t dx, int columns = 5, int rows = 4) {
  std::vector<ZelAlignMatch> matches;
  for (int i = 0; i < columns * rows; ++i) {
    const Point from{i % columns * 200 - 400, i / columns * 150 - 200};
    matches.push_back({Regions(1), Regions(1), from, {from.x + dx, from.y}});
  }
  return matches;
}

TEST(HdrAlignment, FitsTheMatchesThatAgree) {
  auto matches = Shifted(120);
  // Four of the 20 matches go wrong, by 6, 12, 17 and 18 pixels. The point checked below lies far
  // outside the grid and must still be exact to 1e-6, so the wrong ones may not pull on the model
  // at all.
  for (const int wrong : {1, 7, 12, 13}) matches[wrong].to.y += 5 + wrong;
  const ZelAlignModel model = FitAlignModels(matches, AlignRole::Middle)[kWholeRegion].model;
  ASSERT_TRUE(model.valid);
  EXPECT_NEAR(model.Map(900, -700).x, 1020, 1e-6);
  EXPECT_NEAR(model.Map(900, -700).y, -700, 1e-6);
  // Too far for this role, not moved, too few, and all on one line.
  for (const auto& unfit : {matches, Shifted(0), Shifted(9, 1, 3), Shifted(9, 6, 1)})
    EXPECT_FALSE(FitAlignModels(unfit, AlignRole::Other)[kWholeRegion].model.valid);
  // Matches that did not move give no valid model, yet their error is 0: `valid` being false does
  // not by itself mean a bad fit.
  EXPECT_EQ(FitAlignModels(Shifted(0), AlignRole::Other)[kWholeRegion].error, 0);
}

// In the dark most cells are found anywhere, and a few always agree on something.
TEST(HdrAlignment, FollowsOnlyAMovementThatManyMatchesShow) {
  // Turns 63 matches about the centre and scatters all but the `agreeing` nearest ones by up to 30
  // pixels each way. The sort decides which ones agree: those near the centre, which a turn moves
  // least.
  const auto isFollowed = [](double degrees, size_t agreeing) {
    std::vector<ZelAlignMatch> matches = Shifted(0, 9, 7);
    std::ranges::sort(matches, {}, [](const ZelAlignMatch& match) { return std::hypot(match.from.x, match.from.y); });
    const double sine = std::sin(degrees / 57.29578), cosine = std::cos(degrees / 57.29578);
    std::minstd_rand random;
    std::uniform_int_distribution<int64_t> anywhere(-30, 30);
    for (size_t i = 0; i < matches.size(); ++i) {
      const auto x = static_cast<double>(matches[i].from.x), y = static_cast<double>(matches[i].from.y);
      matches[i].to = {std::llround(x * cosine - y * sine), std::llround(x * sine + y * cosine)};
      if (i >= agreeing) matches[i].to.x += anywhere(random), matches[i].to.y += anywhere(random);
    }
    return FitAlignModels(matches, AlignRole::Other)[kWholeRegion].model.valid;
  };
  // Six matches are too few for a large movement but enough for a small one. At 206 pixels from
  // the centre, 20 degrees move a point by about 72 pixels and one degree by 3.6.
  EXPECT_FALSE(isFollowed(20, 6));
  EXPECT_TRUE(isFollowed(1, 30));
  EXPECT_TRUE(isFollowed(1, 6));  // where little is sharp

  auto aPixelBeside = Shifted(0);
  // Seven of 20 matches are a pixel off and 13 stay, which must not pass for a movement.
  for (size_t i = 0; i < aPixelBeside.size(); i += 3) ++aPixelBeside[i].to.x;
  EXPECT_FALSE(FitAlignModels(aPixelBeside, AlignRole::Other)[kWholeRegion].model.valid);
}

// A mean of the distances would rank these the wrong way round: one match 90 pixels off gives 90 /
// 20 = 4.5, five that are 3 off give 15 / 20 = 0.75.
TEST(HdrAlignment, JudgesAModelByHowManyMatchesAgreeAndNotByItsWorst) {
  auto oneFarOff = Shifted(20), manyBeside = Shifted(20);
  oneFarOff[0].to.y += 90;
  for (const int wrong : {0, 4, 9, 15, 19}) manyBeside[wrong].to.y += 3;
  EXPECT_LT(FitAlignModels(oneFarOff, AlignRole::Other)[kWholeRegion].error,
            FitAlignModels(manyBeside, AlignRole::Other)[kWholeRegion].error);
}

// As the darkest and the brightest shot of a wide bracket: only the middle one shows what either of them does.
TEST(HdrAlignment, FindsAShotThatSharesNothingWithTheReferenceByWayOfTheMiddle) {
  constexpr int32_t kWidth = 1030, kHeight = 700, kShared = 560;
  const auto sample = [](uint32_t seed) {
    OwnedPlane<uint8_t> plane(1100, 760);
    test::SamplePicture(1100, 760, 1, seed).CopyChannel(0, plane);
    return plane;
  };
  const OwnedPlane<uint8_t> scene = sample(1), dark = sample(2), burnt = sample(3);
  // Shows `left` before column kShared and `right` from there on, both moved by dx and dy. The
  // factor 257 spreads 8 bits over 16, as 255 * 257 = 65535.
  const auto shot = [&](int32_t dx, int32_t dy, const OwnedPlane<uint8_t>& left, const OwnedPlane<uint8_t>& right) {
    const ColourPicture picture = ColourPicture::Create({kWidth, kHeight});
    for (int32_t y = 0; y < kHeight; ++y)
      for (int32_t x = 0; x < kWidth; ++x)
        for (int c = 0; c < 3; ++c)
          picture[y][c][x] = static_cast<uint16_t>((x < kShared ? left : right)[y + 20 - dy][x + 20 - dx] * 257);
    return picture;
  };
  // The reference has the scene on its left only and the brightest shot on its right only; the
  // other halves come from unrelated seeds. A direct comparison of the two therefore finds nothing
  // in common.
  ColourPicture reference = shot(0, 0, scene, dark), middle = shot(9, -5, scene, scene),
                brightest = shot(-12, 7, burnt, scene);
  std::vector<ZelHdrAlignFrame> frames;
  frames.push_back(CreateHdrAlignFrame(reference, AlignRole::Reference, std::nullopt));
  frames.push_back(CreateHdrAlignFrame(middle, AlignRole::Middle, std::nullopt));
  frames.push_back(CreateHdrAlignFrame(brightest, AlignRole::Other, std::nullopt));
  ColourPicture* const pictures[] = {&reference, &middle, &brightest};
  ASSERT_TRUE(ZelAlignHdrImages(std::move(frames), pictures));
  // Columns from 600 on are those where the reference does not show the scene. The brightest shot,
  // changed in place, must now have it where an unmoved shot would, at an offset of 20 both ways.
  for (int32_t x = 600; x < 1000; x += 50) EXPECT_NEAR(brightest[300].green[x] / 257, scene[320][x + 20], 6) << x;
}

TEST(HdrAlignment, WarpsBetweenPixelsAndLeavesBlackWhatItCannotSee) {
  const ColourPicture frame = ColourPicture::Create({60, 40});
  // A plane in x and y, which interpolation between neighbours reproduces exactly, so what remains
  // is rounding. Its largest value, 45200, stays clear of the end of the range.
  const auto ramp = [](double x, double y, int c) { return 2000 + 500 * x + 300 * y + 1000 * c; };
  for (int32_t y = 0; y < 40; ++y)
    for (int32_t x = 0; x < 60; ++x)
      for (int c = 0; c < 3; ++c) frame[y][c][x] = ToCode(ramp(x, y, c));
  // The second model sends a column to infinity.
  for (const ZelAlignModel& model : {ZelAlignModel{true, {0.99, 0.1, 3.3, -0.1, 1.01, -2.6, 1e-4, 0, 1}},
                                     ZelAlignModel{true, {1, 0, 0, 0, 1, 0, 0.125, 0, 1}}}) {
    const ColourPicture warped = WarpHdrFrame(frame, model, {64, 36});
    for (int32_t y = 0; y < 36; ++y) {
      for (int32_t x = 0; x < 64; ++x) {
        // The model leads from the result to the frame, each counted from its own centre: 32, 18
        // and 30, 20. For the second model the divisor 0.125 * x + 1 is 0 at x = -8, which is
        // column 24.
        const auto [atX, atY] = model.Map(x - 32, y - 18);
        // Less than a pixel before the first column or row still counts as seen, with the ramp
        // carried on; at the far side the limit is the last column, 59 - 30 = 29.
        const bool seen = atX > -31 && atX < 29 && atY > -21 && atY < 19;
        ASSERT_NEAR(warped[y].blue[x], seen ? ramp(atX + 30, atY + 20, 2) : 0, 1.01) << x << ", " << y;
      }
    }
  }
}

}  // namespace
}  // namespace zel::hdr
