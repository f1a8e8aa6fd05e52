// Cameras with a fixed lens, which record curves by pixels and correct some of the distortion in any case.
#include "tests/api/lens_scenes.h"

using namespace zel;
using namespace zel::test;

namespace {

using CompactLenses = Started;

// One in the fixed point numbers of the curve, with 14 bits behind the point: 16384.
constexpr uint32_t kOne = 1 << 14;
constexpr Optics kBarrel{.darkening = 0.5, .bulge = -0.06};

// A shot by a compact, of which a test names only what differs from the defaults. The tests use
// designated initialisers, so the members must keep their order.
struct CompactShot {
  GreyScene scene;
  Optics optics = kBarrel;
  uint32_t model = 0x3640000, points = 17;
  std::optional<uint32_t> enlargement = {};
  bool correctedFringes = false;

  // The optics go in twice: into the shot, where they bend and darken the scene, and into tag
  // 0x4015 as the curves that undo this. A test passes only if both agree.
  std::string File() const {
    LensShot shot{.scene = scene, .optics = optics, .camera = GetModelIndex(model)};
    shot.moreTags.Long(0x4015, CompactLensRecord{optics, points, enlargement, correctedFringes}.Words());
    return shot.File(false);
  }
};

// The dots show where things lie and the flat field how light they are, so each correction is
// measured without the other.
TEST_F(CompactLenses, BringTheirOwnCurves) {
  const LensPhoto dots(CompactShot{Dots}.File());
  dots.Switch(kZelPropertyVignettingCorrection, true);
  EXPECT_NEAR(MissesOf(dots).place, 6, 1) << "half of the distortion is left";
  // Checked before and after the switch, since the points have to move along with the picture.
  ExpectPointsOnDots(dots, {.optics = kBarrel});
  dots.Switch(kZelPropertyDistortionCorrection, true);
  ExpectPointsOnDots(dots, {.optics = kBarrel});
  for (const Request& request : {Request{}, Request{1, kPart}, Request{2}})
    EXPECT_LT(MissesOf(dots, request).place, 0.5);

  const LensPhoto flat(CompactShot{FlatField}.File());
  flat.Switch(kZelPropertyVignettingCorrection, true);
  EXPECT_LT(Unevenness(flat.See()), 0.02);
  // A part must be evened by its place in the whole picture, not by its distance from its own
  // middle.
  EXPECT_LT(Unevenness(flat.See({1, kPart})), 0.02);
}

TEST_F(CompactLenses, EnlargeAsTheRecordSaysWithAnyNumberOfPoints) {
  // 17 is the usual number of points. With 15 the record has another length, so the number must be
  // read and not assumed.
  for (const uint32_t points : {17u, 15u}) {
    const LensPhoto dots(
        CompactShot{.scene = Dots, .optics = {.bulge = -0.06}, .points = points, .enlargement = 40}.File());
    dots.Switch(kZelPropertyDistortionCorrection, true);
    // The record's 40 counts in parts of 1024: (1024 + 40) / 1024 is about 1.039, and by this
    // factor the dots lie farther from the middle.
    EXPECT_LT(MissesOf(dots, {1, {156, 100, 200, 184}}, 0, {}, 1064.0 / 1024).place, 0.5) << points;
  }
}

// Straightened, a pincushion would reach beyond the sensor in the corners.
TEST_F(CompactLenses, EnlargeToKeepTheirBorderFilled) {
  constexpr Optics kPincushion{.bulge = 0.02};
  const LensPhoto dots(CompactShot{.scene = Dots, .optics = kPincushion, .model = GetModelIdFromIndex(65)}.File());
  dots.Switch(kZelPropertyDistortionCorrection, true);
  // The corner at 320 pixels was drawn from 314.4; two more are left to spare.
  EXPECT_LT(MissesOf(dots, {1, {156, 100, 200, 184}}, 0, {}, 320 / 313.0).place, 0.5);
  // The same factor, 320 / 313 or about 1.022, must hold for the whole picture out to its corners,
  // here with a wider limit.
  EXPECT_LT(MissesOf(dots, {}, 0, {}, 320 / 313.0).place, 0.8);
}

TEST_F(CompactLenses, TheOldestHaveOneCurveAndNoChoice) {
  constexpr uint32_t kPoints = 15;
  constexpr Optics kOptics{.bulge = -0.06};
  std::vector<uint32_t> words(17);
  // The record is written word by word: 17 words of head, the number of points, the value of one,
  // then a pair of radius and factor for each point.
  words[0] = 0x8001, words[3] = 2, words[7] = 100;
  words.insert(words.end(), {kPoints, kOne});
  // Points stand 24 pixels apart, from 0 to 14 * 24 = 336. Where r is 1, the factor is 16384 *
  // 0.94 = 15400.96, stored as 15401.
  for (uint32_t radius = 0; radius < kPoints * 24; radius += 24) {
    const double r = radius * LensShot::kMillimetres / 21.635;
    words.insert(words.end(), {radius, RoundToInt<uint32_t>(kOne * (1 + kOptics.bulge * r * r))});
  }
  LensShot shot{.scene = Dots, .optics = kOptics, .camera = GetModelIndex(0x2230000)};
  shot.moreTags.Short(0x4015, words);
  const LensPhoto dots(shot.File(false));
  // Nothing was switched on before this: the one curve has to be applied unasked.
  for (const Request& request : {Request{}, Request{1, kPart}, Request{2}})
    EXPECT_LT(MissesOf(dots, request).place, 0.5);
  EXPECT_EQ(Set(dots.server, kZelPropertyDistortionCorrection, 100.0), kZelError_NotSupported);
}

TEST_F(CompactLenses, FringesOtherThanAsShotAreRefused) {
  constexpr ZelPropertyID kAmount = kZelPropertyChromaticAberrationCorrection,
                          kRed = kZelPropertyChromaticAberrationRed;
  for (const bool shotSo : {false, true}) {
    SCOPED_TRACE(shotSo);
    // What switching on must answer while the amounts are as shot: only a shot that was already
    // corrected may have it on.
    const ZelError otherwise = shotSo ? kZelError_None : kZelError_NotSupported;
    const LensPhoto photo(CompactShot{.scene = FlatField, .correctedFringes = shotSo}.File());
    EXPECT_EQ(ZelSetPropertyState(photo.server, kAmount, 1), otherwise);
    // After a successful switch the correction is on, and other amounts are refused. Where the
    // switch was refused it is still off, and they are accepted.
    EXPECT_EQ(Set(photo.server, kAmount, 50.0), shotSo ? kZelError_NotSupported : kZelError_None);
    EXPECT_EQ(Set(photo.server, kRed, 5.0), shotSo ? kZelError_NotSupported : kZelError_None);
    // While the correction is off its amounts do not count.
    EXPECT_EQ(ZelSetPropertyState(photo.server, kAmount, 0), kZelError_None);
    EXPECT_EQ(Set(photo.server, kRed, 5.0), kZelError_None);
    // Red stands at 5 now, which is not as shot, so even the corrected shot refuses to be switched
    // on until red is back at 0.
    EXPECT_EQ(ZelSetPropertyState(photo.server, kAmount, 1), kZelError_NotSupported);
    EXPECT_EQ(Set(photo.server, kRed, 0.0), kZelError_None);
    EXPECT_EQ(ZelSetPropertyState(photo.server, kAmount, 1), otherwise);
    EXPECT_EQ(photo.Answer(), kZelError_None);
  }
}

// They correct without being asked, and the settings count from there.
TEST_F(CompactLenses, RecentCamerasAlwaysCorrect) {
  EXPECT_LT(Unevenness(LensPhoto(AsCorrectedByCamera(FlatField, 92)).See()), 0.02);
  const LensPhoto dots(AsCorrectedByCamera(Dots, 92));
  for (const Request& request : {Request{}, Request{1, kPart}, Request{2}})
    EXPECT_LT(MissesOf(dots, request).place, 0.5);
}

TEST_F(CompactLenses, RecentCamerasDevelopWithoutDataOfTheirLens) {
  // Without distortion or darkening in the optics, the field must come out even although there is
  // nothing to correct it with.
  LensShot shot{FlatField, {}};
  shot.camera = 92;
  for (const bool refused : {false, true}) {
    // The first round has no points in the file. The second has them, but the host refuses to use
    // them; it comes last because nothing here takes the refusal back.
    shot.record.withPoints = refused;
    if (refused) {
      ASSERT_EQ(ZelSetSystemPropertyData(kZelPropertyUseStoredLensEntry, 0, 4, std::array{0u}.data()), kZelError_None);
    }
    const LensPhoto photo(shot);
    for (const kZelImageSrc source : {kZelImageSrc_FullView, kZelImageSrc_Thumbnail}) {
      Handle image;
      EXPECT_EQ(photo.Try({.source = source}, &image), kZelError_None) << refused << ", " << source;
    }
    EXPECT_LT(Unevenness(photo.See()), 0.02);
  }
}

TEST_F(CompactLenses, ACropCountsInTheCorrectedPictureOfRecentCameras) {
  LensShot shot{FlatField, {.bulge = 0.1}};
  shot.camera = 92;
  const LensPhoto photo(shot);
  photo.Switch(kZelPropertyDistortionCorrection, true);
  // Makes sure that the corrected picture is really smaller than the sensor's. Otherwise a crop
  // counted in the wrong one of the two could go unnoticed.
  ASSERT_LT(photo.Size().width, LensShot::kWidth - 4);
  ASSERT_EQ(Set(photo.server, kZelPropertyTrimRect, tagZelRect{100, 80, 200, 160}), kZelError_None);
  const auto rect = Get<tagZelRect>(photo.server, kZelPropertyTrimRect);
  EXPECT_EQ((std::array{rect.x, rect.y, rect.width, rect.height}), (std::array{100, 80, 200, 160}));
}

}  // namespace
