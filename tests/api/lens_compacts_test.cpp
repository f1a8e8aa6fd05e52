// Cameras with a fixed lens, which record curves by pixels and correct some of the distortion in any case.
#include "tests/api/lens_scenes.h"

using namespace zel;
using namespace zel::test;

namespace {

using CompactLenses = Started;

constexpr uint32_t kOne = 1 << 14;
constexpr Optics kBarrel{.darkening = 0.5, .bulge = -0.06};

// A record of what the camera always corrects (half of the distortion), of the whole correction, and of the light.
struct CompactShot {
  GreyScene scene;
  Optics optics = kBarrel;
  uint32_t model = 0x3640000, points = 17;
  std::optional<uint32_t> enlargement = {};  // in 1/1024; only later records have one
  bool correctedFringes = false;

  std::string File() const {
    std::vector<uint32_t> words(19);
    words[0] = enlargement ? 0x8004 : 0x8003;
    words[4] = correctedFringes, words[8] = 100 * 100;
    const auto addCurve = [&](std::initializer_list<uint32_t> parameters, auto&& valueAt) {
      words.insert(words.end(), parameters);
      for (uint32_t radius = 0; radius < points * 24; radius += 24) {
        const double value = valueAt(radius, radius * LensShot::kMillimetres / 21.635);
        words.insert(words.end(), {radius, static_cast<uint32_t>(RoundToInt(kOne * value))});
      }
    };
    for (const double part : {0.5, 1.0}) {
      words.push_back(points);
      if (enlargement) words.push_back(*enlargement);
      addCurve({1, kOne}, [&](double pixels, double r) { return -pixels * optics.bulge * part * r * r; });
    }
    words.insert(words.end(), 5, 0);
    addCurve({points, kOne}, [&](double, double r) { return optics.Light(r); });
    words.resize(words.size() + 30);

    LensShot shot{.scene = scene, .optics = optics, .camera = GetModelIndex(model)};
    shot.moreTags.Long(0x4015, words);
    return shot.File(false);
  }
};

TEST_F(CompactLenses, BringTheirOwnCurves) {
  const LensPhoto dots(CompactShot{Dots}.File());
  dots.Switch(kZelPropertyVignettingCorrection, true);
  EXPECT_NEAR(MissesOf(dots).place, 6, 1) << "half of the distortion is left";
  dots.Switch(kZelPropertyDistortionCorrection, true);
  for (const Request& request : {Request{}, Request{1, kPart}, Request{2}})
    EXPECT_LT(MissesOf(dots, request).place, 0.5);

  const LensPhoto flat(CompactShot{FlatField}.File());
  flat.Switch(kZelPropertyVignettingCorrection, true);
  EXPECT_LT(Unevenness(flat.See()), 0.02);
  EXPECT_LT(Unevenness(flat.See({1, kPart})), 0.02);
}

TEST_F(CompactLenses, EnlargeAsTheRecordSaysWithAnyNumberOfPoints) {
  for (const uint32_t points : {17u, 15u}) {
    const LensPhoto dots(
        CompactShot{.scene = Dots, .optics = {.bulge = -0.06}, .points = points, .enlargement = 40}.File());
    dots.Switch(kZelPropertyDistortionCorrection, true);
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
  EXPECT_LT(MissesOf(dots, {}, 0, {}, 320 / 313.0).place, 0.8);
}

TEST_F(CompactLenses, TheOldestHaveOneCurveAndNoChoice) {
  constexpr uint32_t kPoints = 15;
  constexpr Optics kOptics{.bulge = -0.06};
  std::vector<uint32_t> words(17);
  words[0] = 0x8001, words[3] = 2, words[7] = 100;
  words.insert(words.end(), {kPoints, kOne});
  for (uint32_t radius = 0; radius < kPoints * 24; radius += 24) {
    const double r = radius * LensShot::kMillimetres / 21.635;
    words.insert(words.end(), {radius, RoundToInt<uint32_t>(kOne * (1 + kOptics.bulge * r * r))});
  }
  LensShot shot{.scene = Dots, .optics = kOptics, .camera = GetModelIndex(0x2230000)};
  shot.moreTags.Short(0x4015, words);
  const LensPhoto dots(shot.File(false));
  for (const Request& request : {Request{}, Request{1, kPart}, Request{2}})
    EXPECT_LT(MissesOf(dots, request).place, 0.5);
  EXPECT_EQ(Set(dots.server, kZelPropertyDistortionCorrection, 100.0), kZelError_NotSupported);
}

TEST_F(CompactLenses, FringesOtherThanAsShotAreRefused) {
  for (const auto& [shotSo, amount, red, answer] : {std::tuple{false, 100.0, 0.0, kZelError_NotSupported},
                                                    {true, 100.0, 0.0, kZelError_None},
                                                    {true, 0.0, 0.0, kZelError_None},
                                                    {true, 50.0, 0.0, kZelError_NotSupported},
                                                    {true, 100.0, 5.0, kZelError_NotSupported}}) {
    const LensPhoto photo(CompactShot{.scene = FlatField, .correctedFringes = shotSo}.File());
    photo.Switch(kZelPropertyChromaticAberrationCorrection, true, amount);
    ASSERT_EQ(Set(photo.server, kZelPropertyChromaticAberrationRed, red), kZelError_None);
    EXPECT_EQ(photo.Answer(), answer) << shotSo << ", " << amount << ", " << red;
  }
}

// They correct without being asked, and the settings count from there.
TEST_F(CompactLenses, RecentCamerasAlwaysCorrect) {
  EXPECT_LT(Unevenness(LensPhoto(AsCorrectedByCamera(FlatField, 92)).See()), 0.02);
  const LensPhoto dots(AsCorrectedByCamera(Dots, 92));
  for (const Request& request : {Request{}, Request{1, kPart}, Request{2}})
    EXPECT_LT(MissesOf(dots, request).place, 0.5);
}

}  // namespace
