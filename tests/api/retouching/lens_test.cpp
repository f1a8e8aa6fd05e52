// Edits stay on what they were made for when the correction of the lens changes.
#include "base/fpoint.h"
#include "tests/api/lens_photo.h"
#include "tests/api/retouching/retouched_photo.h"

using namespace zel;
using namespace zel::test;

namespace {

// Grey, with a black blemish far from the middle, where the lens moves things most.
double Blemished(double x, double y) { return std::hypot(x - 215, y + 150) < 5 ? 0.01 : 0.2; }

// The middle of the pixels that are far from grey, and how many they are.
struct Spot {
  // SpotIn adds up coordinates here and divides by `pixels` at the end, so the middle means
  // nothing while `pixels` is 0. Checks that expect no spot read the count alone.
  tagZelFPoint middle{};
  int32_t pixels = 0;
};
// Reads the green plane, as the scenes here are grey and one colour is enough. Below 20000 counts
// as dark, above 42000 as bright, and the grey between them is ignored.
Spot SpotIn(const Picture& picture, bool bright = false) {
  const Plane<uint16_t> green = RgbView16::Of(*picture)->planes[1];
  Spot spot;
  for (int32_t y = 0; y < green.height(); ++y)
    for (int32_t x = 0; x < green.width(); ++x)
      if (bright ? green[y][x] > 42000 : green[y][x] < 20000) spot.middle.x += x, spot.middle.y += y, ++spot.pixels;
  spot.middle = {spot.middle.x / spot.pixels, spot.middle.y / spot.pixels};
  return spot;
}

using RetouchingAndLens = Started;

}  // namespace

// `photo` carries the edits while `untouched` keeps its blemish. After the same change of
// settings, the blemish in the second tells where the edits of the first must lie.
TEST_F(RetouchingAndLens, EditsFollowTheCorrection) {
  const LensShot shot{.scene = Blemished, .optics = {.bulge = -0.08}};
  // The strength of the correction while the edits are made, and while they are checked. 0 turns
  // it off, {40, 100} goes between two strengths, and {100, 100} leaves the correction as it was.
  for (const auto& [first, later] : {std::pair{0.0, 100.0}, {100, 0}, {40, 100}, {100, 100}}) {
    SCOPED_TRACE(testing::Message() << first << " to " << later);
    LensPhoto photo(shot), untouched(shot);
    photo.Switch(kZelPropertyDistortionCorrection, first != 0, first);
    const Picture picture = photo.Develop();
    const tagZelPoint blemish = RoundFPoint(SpotIn(picture).middle);

    // A stamp that barely covers it, and a bright dab on the place that it copies from.
    const tagZelPoint source{blemish.x - 60, blemish.y + 40};
    Handle array, shown;
    ASSERT_EQ(ZelCreateImageArray(&array), kZelError_None);
    ASSERT_EQ(ZelAddImageArrayItem(array, H(picture)), kZelError_None);
    ASSERT_EQ(ZelStartCopyStampProcessEx(photo.server, 1), kZelError_None);
    ASSERT_EQ(ZelSetCopyStampMaskEx(photo.server, 0, 12, 0), kZelError_None);
    // The brush answers into `shown`, and `picture` stays without the dab. A bright copy over the
    // blemish can therefore appear later only if developing applies the local adjustment before
    // the stamp.
    ASSERT_EQ(ZelApplyPartStamp(photo.server, array, &shown, {}, source), kZelError_None);
    ASSERT_EQ(ZelEndCopyStampProcess(photo.server), kZelError_None);
    ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kZelError_None);
    ASSERT_EQ(ZelSetCopyStampMask(photo.server, 1, 8), kZelError_None);
    ASSERT_EQ(ZelApplyCopyStamp(photo.server, H(picture), source, blemish), kZelError_None);
    ASSERT_EQ(ZelEndCopyStampProcess(photo.server), kZelError_None);
    ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
    photo.Open("photo.or2");

    for (const LensPhoto* each : {&photo, &untouched}) {
      each->Switch(kZelPropertyDistortionCorrection, later != 0, later);
      ASSERT_EQ(Set(each->server, kZelPropertyOrientation, 90u), kZelError_None);
    }
    const tagZelFPoint wanted = SpotIn(untouched.Develop()).middle;
    const tagZelSize size = photo.Size();
    // No dark pixel may be left, at full size or at half size, where the brush has to shrink with
    // the photo.
    EXPECT_EQ(SpotIn(photo.Develop()).pixels, 0);
    EXPECT_EQ(SpotIn(photo.Develop({size.width / 2, size.height / 2})).pixels, 0);

    // 36 pixels from 20 before the middle: a middle at 300 gives 280 to 315. The dab itself is
    // about 60 and 40 pixels away and stays outside, so what is bright in here is the stamp's
    // copy.
    const tagZelRect part{ToInt(wanted.x) - 20, ToInt(wanted.y) - 20, 36, 36};
    ZelHandle cut = nullptr;
    ASSERT_EQ(ZelProcessImageEx(photo.server, kZelImageSrc_FullView, kZelProcessSequenceType_Normal, kZelProcessLV_All,
                                part, {}, nullptr, &cut),
              kZelError_None);
    const Spot stamped = SpotIn(Adopt(cut), true);
    EXPECT_GT(stamped.pixels, 150);
    EXPECT_NEAR(part.x + stamped.middle.x, wanted.x, 1.2);
    EXPECT_NEAR(part.y + stamped.middle.y, wanted.y, 1.2);
  }
}

TEST_F(RetouchingAndLens, AStampReachesTheCornerOfACorrectedPicture) {
  const LensPhoto photo(LensShot{.scene = Blemished, .optics = {.bulge = -0.08}});
  photo.Switch(kZelPropertyDistortionCorrection, true);
  const Picture picture = photo.Develop();
  const tagZelPoint blemish = RoundFPoint(SpotIn(picture).middle);
  ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kZelError_None);
  ASSERT_EQ(ZelSetCopyStampMask(photo.server, 1, 10), kZelError_None);
  // The blemish is the source here, so a dark corner proves that the stamp got there, with about
  // three quarters of its disc outside the picture.
  ASSERT_EQ(ZelApplyCopyStamp(photo.server, H(picture), blemish, {0, 0}), kZelError_None);
  ASSERT_EQ(ZelEndCopyStampProcess(photo.server), kZelError_None);
  EXPECT_LT(At(picture, 0, 0, 1), 20000);
  EXPECT_EQ(Farthest(photo.Develop(), picture), 0);
}

TEST_F(RetouchingAndLens, StampsKeepOutOfTheEmptyPartsOfAWideFrame) {
  LensShot shot{[](double x, double) { return 0.2 + x / 20000; }, {.bulge = 0.08}};
  shot.record.lensId = 13;
  const LensPhoto photo(shot);
  photo.Switch(kZelPropertyDistortionCorrection, true);
  ASSERT_EQ(Set(photo.server, kZelPropertyDistortionMode, 2u), kZelError_None);
  ASSERT_EQ(Set(photo.server, kZelPropertyOrientation, 90u), kZelError_None);
  const Picture plain = photo.Develop(), picture = photo.Develop();
  ASSERT_EQ(At(plain, 0, 20, 1), 0);
  ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kZelError_None);
  ASSERT_EQ(ZelSetCopyStampMask(photo.server, 1, 60), kZelError_None);
  // Radius 60 around (20, 20) reaches over both the grey and the empty border. The second stamp
  // goes the other way and would bring black into the grey.
  ASSERT_EQ(ZelApplyCopyStamp(photo.server, H(picture), {150, 200}, {20, 20}), kZelError_None);
  ASSERT_EQ(ZelApplyCopyStamp(photo.server, H(picture), {20, 20}, {150, 200}), kZelError_None);
  ASSERT_EQ(ZelEndCopyStampProcess(photo.server), kZelError_None);
  EXPECT_LT(Farthest(picture, plain), 1500);  // grey went over grey, and black stayed where it was
  // Without this the test would also pass if nothing had been stamped.
  EXPECT_GT(Farthest(picture, plain), 0);
  EXPECT_EQ(Farthest(photo.Develop(), picture), 0);
}
