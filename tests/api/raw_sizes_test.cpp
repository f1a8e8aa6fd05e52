// OR3 files of some cameras develop at a choice of RAW sizes.
#include "tests/api/retouching/retouched_photo.h"

using namespace zel;
using namespace zel::test;

namespace {

// The tests change the RAW size of a chart photo and check that colours stay in place and that
// edits, saved or not, keep their position in the picture. Rectangles read from the photo are in
// pixels of the size then chosen, so a test has to know which size code is set when it reads or
// writes one.
struct RawSizes : Started {};

void ExpectChart(const CZelImage& image, const ColourChart& chart) {
  for (uint32_t row = 0; row < ColourChart::kRows; ++row)
    for (uint32_t column = 0; column < ColourChart::kColumns; ++column) {
      // Takes the middle of the patch in proportion to the picture, so one chart serves for all
      // sizes. With patches 80 pixels wide at 640, column 3 is read at x = 280, and at 320 it is
      // read at x = 140. Multiplying before dividing keeps rounding from adding up over the
      // columns.
      const uint32_t x = image.ValidX() + (2 * column + 1) * image.ValidWidth() / (2 * ColourChart::kColumns);
      const uint32_t y = image.ValidY() + (2 * row + 1) * image.ValidHeight() / (2 * ColourChart::kRows);
      for (uint32_t c = 0; c < 3; ++c)
        EXPECT_NEAR(image.Samples<uint16_t>(c)[static_cast<int32_t>(y)][x] / 257.0, chart.Patch(column, row)[c] / 257.0,
                    3)
            << "patch " << column << ", " << row << ", channel " << c;
    }
}

std::string FileWithSizes(const ColourChart& chart) {
  Or3Options options;
  options.shot = ShotOf(chart.width, chart.height);
  // The settings start out as 0xFFFF in all 60 words, and only those that matter here are
  // replaced. The first becomes 120, which is the room that 60 words of two bytes take.
  std::vector<uint32_t> settings(60, 0xFFFF);
  settings[0] = 120;
  settings[3] = 7;                                 // the recording format that offers the sizes
  settings[13] = settings[14] = settings[42] = 0;  // the steps of the look
  options.shot.moreMakerNote.Short(0x0001, settings);
  options.mosaic = MosaicOf(chart.photo, chart.width, chart.height);
  const PhotoFile file = Or3Photo(options);
  return {file.bytes.begin(), file.bytes.end()};
}

}  // namespace

TEST_F(RawSizes, ChangeThePictureAndNothingElse) {
  const ColourChart chart(640, 480);
  const OpenedPhoto photo(FileWithSizes(chart), "photo.or3");
  const auto before = photo.Develop();
  ASSERT_TRUE(before);

  // Code 3 halves both sides and code 2 takes 13/16 of them, as 640 * 13 / 16 = 520. Code 1 comes
  // last, so that the photo is back at its first size for the comparison after the loop.
  for (const auto& [code, width, height] : {std::tuple{3u, 320u, 240u}, {2u, 520u, 390u}, {1u, 640u, 480u}}) {
    SCOPED_TRACE(code);
    ASSERT_EQ(Set(photo.server, kZelPropertyRawSizeCode, code), kZelError_None);
    EXPECT_EQ(photo.Size().width, width);
    EXPECT_EQ(photo.Size().height, height);
    // Half of each size is asked for as well, so scaling down for the develop is tested on top of
    // the RAW size.
    for (const uint32_t divisor : {1u, 2u}) {
      SCOPED_TRACE(divisor);
      const auto image = photo.Develop({width / divisor, height / divisor});
      ASSERT_TRUE(image);
      EXPECT_EQ(image->ValidWidth(), width / divisor);
      ExpectChart(*image, chart);
    }
  }
  // Going through the other sizes must leave no trace: the samples have to equal those from before
  // exactly.
  const auto after = photo.Develop();
  ASSERT_TRUE(after);
  for (uint32_t c = 0; c < 3; ++c) ExpectSamePicture(after->Samples<uint16_t>(c), before->Samples<uint16_t>(c));
}

TEST_F(RawSizes, AreSavedWithTheTrimmingMadeAtThem) {
  const ColourChart chart(640, 480);
  // The size of the photo is asked before the code is set in one round and not in the other, so
  // the result must not depend on whether the photo has been read yet.
  for (const bool readFirst : {true, false}) {
    SCOPED_TRACE(readFirst);
    OpenedPhoto photo(FileWithSizes(chart), "photo.or3");
    if (readFirst) {
      EXPECT_EQ(photo.Size().width, 640u);
    }
    ASSERT_EQ(Set(photo.server, kZelPropertyRawSizeCode, 3u), kZelError_None);
    // This is in pixels of the 320 by 240 picture, because code 3 is already set.
    const tagZelRect trimming{40, 40, 160, 120};
    ASSERT_EQ(Set(photo.server, kZelPropertyTrimRect, trimming), kZelError_None);
    ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
    photo.Open("photo.or3");
    EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyRawSizeCode), 3u);
    EXPECT_EQ(photo.Size().width, 320u);
    auto saved = Get<tagZelRect>(photo.server, kZelPropertyTrimRect);
    EXPECT_EQ(saved.x, trimming.x);
    EXPECT_EQ(saved.width, trimming.width);
    // Choosing the full size after reopening scales the saved rectangle by two: x goes from 40 to
    // 80 and height from 120 to 240.
    ASSERT_EQ(Set(photo.server, kZelPropertyRawSizeCode, 1u), kZelError_None);
    saved = Get<tagZelRect>(photo.server, kZelPropertyTrimRect);
    EXPECT_EQ(saved.x, 2 * trimming.x);
    EXPECT_EQ(saved.height, 2 * trimming.height);

    Handle onlyTheSize;  // the trimming is then as it was saved
    ASSERT_EQ(ZelCreateRecipe(&onlyTheSize), kZelError_None);
    ASSERT_EQ(Set(onlyTheSize, kZelPropertyRawSizeCode, 1u), kZelError_None);
    // The new recipe has a size but no trimming, so the saved rectangle comes back. It was saved
    // at half size and must again be read as 80 and 240 at full size, not as the bare numbers.
    ASSERT_EQ(ZelReplaceRecipe(onlyTheSize, photo.server), kZelError_None);
    saved = Get<tagZelRect>(photo.server, kZelPropertyTrimRect);
    EXPECT_EQ(saved.x, 2 * trimming.x);
    EXPECT_EQ(saved.height, 2 * trimming.height);
  }
}

// Also one that reaches the lower edge, where half of it has no room left after rounding.
TEST_F(RawSizes, BringTheTrimmingBack) {
  const OpenedPhoto photo(FileWithSizes(ColourChart(320, 240)), "photo.or3");
  using Rect = std::array<int32_t, 4>;
  Handle size;
  ASSERT_EQ(ZelCreateRecipe(&size), kZelError_None);
  // Halves are rounded up: 21 becomes 11 and 151 becomes 76. In the second case 239 becomes 120,
  // the full height of the half-size picture, so y has to move from 1 to 0.
  for (const auto& [trimming, half] :
       {std::pair<Rect, Rect>{{21, 33, 201, 151}, {11, 17, 101, 76}}, {{1, 1, 300, 239}, {1, 0, 150, 120}}}) {
    ASSERT_EQ(Set(photo.server, kZelPropertyTrimRect, trimming), kZelError_None);
    // Doubling the rounded half would give 22 for 21, so the exact rectangle must be remembered
    // and restored at code 1.
    for (const auto& [code, expected] : {std::pair{3u, half}, {1u, trimming}}) {
      ASSERT_EQ(Set(photo.server, kZelPropertyRawSizeCode, code), kZelError_None);
      ASSERT_EQ(Set(size, kZelPropertyRawSizeCode, code), kZelError_None);
      // Applying the same size once more must neither scale the rectangle again nor lose the exact
      // one.
      ASSERT_EQ(ZelSetRecipe(size, photo.server), kZelError_None);  // which the photo has already
      EXPECT_EQ(Get<Rect>(photo.server, kZelPropertyTrimRect), expected);
    }
  }
}

TEST_F(RawSizes, BringEditsBackAlsoBehindTheLimitedMode) {
  RetouchedPhoto photo(FileWithSizes(ColourChart(640, 480)), "photo.or3");
  ASSERT_EQ(Set(photo.server, kZelPropertySaturation, 120.0), kZelError_None);
  // Saturation is saved and read back, while the stamp and the trimming below stay unsaved, so
  // edits of both kinds go through the changes of size.
  photo.SaveAndReopen();
  ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kZelError_None);
  photo.Stamp(photo.Develop(), 0, 21, {80, 80}, {{101, 97}});
  ASSERT_EQ(ZelEndCopyStampProcess(photo.server), kZelError_None);
  // Odd numbers are used because halving and doubling them would not return the same rectangle.
  ASSERT_EQ(Set(photo.server, kZelPropertyTrimRect, tagZelRect{33, 47, 201, 131}), kZelError_None);
  const Picture before = photo.Develop();
  for (const auto& [id, value] : {std::pair{kZelPropertyRawSizeCode, 3u},
                                  {kZelPropertyRawSizeCode, 3u},  // again
                                  {kZelPropertyImageLimitedMode, 1u},
                                  {kZelPropertyImageLimitedMode, 0u},
                                  {kZelPropertyRawSizeCode, 1u}})
    ASSERT_EQ(Set(photo.server, id, value), kZelError_None);
  EXPECT_EQ(Get<tagZelRect>(photo.server, kZelPropertyTrimRect).x, 33);
  // The picture must come back without any difference, stamp and trimming included.
  EXPECT_EQ(Farthest(photo.Develop(), before), 0);
}

TEST_F(RawSizes, CarryTheEditsOfAnOpenEditingModeAlong) {
  const ColourChart chart(640, 480);
  // The editing mode is open while the size changes. Afterwards it is either started again or
  // ended, and neither may lose the stamps.
  for (const auto goOn : {ZelStartCopyStampProcess, ZelEndCopyStampProcess}) {
    const OpenedPhoto photo(FileWithSizes(chart), "photo.or3");
    const auto picture = photo.Develop();
    // Each stamp copies the middle of the first patch into that of another; the first is committed, the second is not.
    constexpr tagZelPoint kPatches[] = {{3, 2}, {6, 4}};
    ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kZelError_None);
    ASSERT_EQ(ZelSetCopyStampMask(photo.server, 1, 20), kZelError_None);
    for (const auto [column, row] : kPatches) {
      // Each commit settles the stamp of the round before. The first has none to settle and the
      // second settles the one at {3, 2}, so the one at {6, 4} is still pending when the size
      // changes.
      ASSERT_EQ(ZelCommitCopyStamp(photo.server), kZelError_None);
      ASSERT_EQ(ZelApplyCopyStamp(photo.server, HandleOf(picture.get()), {40, 40}, {column * 80 + 40, row * 80 + 40}),
                kZelError_None);
    }
    ASSERT_EQ(Set(photo.server, kZelPropertyRawSizeCode, 3u), kZelError_None);
    ASSERT_EQ(goOn(photo.server), kZelError_None);

    // The expected chart has the colour of the first patch in both target patches. ExpectChart
    // then reads them at half size, where the stamps made at {280, 200} and {520, 360} must cover
    // {140, 100} and {260, 180}.
    ColourChart stamped = chart;
    for (const auto [column, row] : kPatches)
      std::copy_n(chart.Patch(0, 0), 3, stamped.colours[row * ColourChart::kColumns + column]);
    const auto half = photo.Develop();
    ASSERT_TRUE(half);
    EXPECT_EQ(half->ValidWidth(), 320u);
    ExpectChart(*half, stamped);
  }
}

TEST_F(RawSizes, TravelWithTheRetouchingMadeAtThem) {
  RetouchedPhoto photo(FileWithSizes(ColourChart(640, 480)), "photo.or3");
  const RetouchedPhoto next(FileWithSizes(ColourChart(640, 480)), "photo.or3");
  ASSERT_EQ(Set(photo.server, kZelPropertyRawSizeCode, 3u), kZelError_None);
  const Picture plain = photo.Develop();
  ASSERT_EQ(ZelStartCopyStampProcessEx(photo.server, 1), kZelError_None);
  const Picture lit = photo.Brush({plain}, 30, 50, {{100, 100}});
  // The brush has to change the picture clearly, or the equalities below would hold even if the
  // retouching got lost.
  EXPECT_GT(Farthest(lit, plain), 8000);
  ASSERT_EQ(ZelEndCopyStampProcess(photo.server), kZelError_None);
  Handle all;
  ASSERT_EQ(ZelCreateRecipe(&all), kZelError_None);
  ASSERT_EQ(ZelGetFullRecipe(photo.server, all), kZelError_None);

  Handle info;  // a request has them for itself
  ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
  ASSERT_EQ(ZelReplaceRecipe(all, info), kZelError_None);
  // The request brings its own size and retouching, and the photo it is run on keeps its 640
  // pixels.
  EXPECT_EQ(Farthest(next.Develop({}, info), lit), 0);
  EXPECT_EQ(next.Size().width, 640u);

  // Pasting puts the same recipe into the photo itself, so a plain develop must now give the same
  // picture.
  ASSERT_EQ(ZelPasteRecipe(all, next.server), kZelError_None);
  EXPECT_EQ(Farthest(next.Develop(), lit), 0);

  // Without a size in its recipe a request has that of the photo, and the retouching follows.
  ASSERT_EQ(ZelRemoveProperty(all, kZelPropertyRawSizeCode), kZelError_None);
  ASSERT_EQ(ZelReplaceRecipe(all, info), kZelError_None);
  ASSERT_EQ(Set(photo.server, kZelPropertyRawSizeCode, 1u), kZelError_None);
  // The request now takes the full size from the photo, and the retouching made at half size must
  // be scaled to it just as in the photo's own develop.
  EXPECT_EQ(Farthest(photo.Develop({}, info), photo.Develop()), 0);
}
