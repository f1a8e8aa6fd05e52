// The sharpening of RAW data as a host sees it.
#include "tests/api/raw_scene.h"

using namespace zel;
using namespace zel::test;

namespace {

// The tests build a RAW file from a scene, develop it through the host interface and compare codes
// at chosen pixels. A property set on a photo stays for its later develops, so whatever is
// measured as shot must be developed before the first setting.
struct RawSharpening : Started {};

// The edge lies between columns 95 and 96, since a pixel's light is taken at x + 0.5.
constexpr uint32_t kWidth = 192, kHeight = 128, kEdge = 96;

// A reddish area that gets brighter by half over a few pixels, as behind a lens.
SceneLight SoftEdge(double x, double) {
  // Far left the light is 0.12 * 1.2 = 0.144, far right 0.12 * 1.8 = 0.216. Even the red on the
  // bright side, 0.28, stays well below white, so no clipping disturbs the measurement.
  const double light = 0.12 * (1.5 + 0.3 * std::erf((x + 0.5 - kEdge) / 1.6));
  return {1.3 * light, light, 0.8 * light};
}

// Takes the difference of green between the two columns that meet at the edge, in codes of 255.
double Steepness(const CZelImage& image) { return CodeAt(image, kEdge, 64) - CodeAt(image, kEdge - 1, 64); }

}  // namespace

TEST_F(RawSharpening, MakesEdgesSteeperAndLeavesAllElse) {
  for (const uint32_t camera : {0u, kOlderCamera, kNewestCamera}) {
    SCOPED_TRACE(camera);
    const OpenedPhoto photo(RawFileOf(SoftEdge, kWidth, kHeight, camera), "photo.or2");
    const auto asShot = photo.Develop();
    ASSERT_TRUE(asShot);
    ZelRef<CZelImage> soft;
    double before = 0;
    for (int strength = 0; strength <= 10; ++strength) {
      SCOPED_TRACE(strength);
      ASSERT_EQ(Set(photo.server, kZelPropertySharpnessStrength, double{1} * strength), kZelError_None);
      const auto image = photo.Develop();
      ASSERT_TRUE(image);
      // Strength 0 comes first and is kept as the reference for every higher strength.
      if (!soft) soft = image;
      EXPECT_GT(Steepness(*image), before + 0.2);
      before = Steepness(*image);
      // The first and last rows and columns are included because a filter there lacks neighbours.
      // The other columns are at least 46 pixels away from the edge, so nothing may change in
      // them.
      for (const uint32_t y : {0u, 1u, 4u, 5u, 64u, kHeight - 1}) {
        for (const uint32_t x : {0u, 1u, 5u, 50u, 150u, kWidth - 1})
          for (uint32_t c = 0; c < 3; ++c) EXPECT_NEAR(CodeAt(*image, x, y, c), CodeAt(*soft, x, y, c), 0.3);
        // Red minus blue on the edge itself must not move, so the sharpening has to add alike to
        // the channels. Otherwise edges would get coloured fringes.
        const auto redness = [y](const CZelImage& in) { return CodeAt(in, kEdge, y, 0) - CodeAt(in, kEdge, y, 2); };
        EXPECT_NEAR(redness(*image), redness(*soft), 0.1);
      }
    }
    EXPECT_GT(Steepness(*asShot), 1.15 * Steepness(*soft));
    // After the loop, before holds the steepness at strength 10.
    EXPECT_GT(before, 1.5 * Steepness(*soft));
  }
}

// Halos are limited, and that limit must not make all strengths alike.
TEST_F(RawSharpening, MakesStrongEdgesSteeperUpToTheHighestStrength) {
  // The light runs from 0.05 to 0.55, an elevenfold rise, which is strong enough to meet the limit
  // on halos.
  const Scene letters = [](double x, double) { return Grey(0.3 + 0.25 * std::erf((x + 0.5 - kEdge) / 1.6)); };
  for (const uint32_t camera : {kOlderCamera, kNewestCamera}) {
    const OpenedPhoto photo(RawFileOf(letters, kWidth, kHeight, camera), "photo.or2");
    double before = 0;
    for (int strength = 0; strength <= 10; ++strength) {
      ASSERT_EQ(Set(photo.server, kZelPropertySharpnessStrength, double{1} * strength), kZelError_None);
      const auto image = photo.Develop();
      ASSERT_TRUE(image);
      // A full code of gain is asked at every step, so strengths that end at the same limit fail
      // here.
      EXPECT_GT(Steepness(*image), before + 1) << camera << ", " << strength;
      before = Steepness(*image);
    }
  }
}

// The dark wall below a window gets brighter from left to right. Where it leaps, such places flicker while the exposure
// moves.
TEST_F(RawSharpening, DoesNotLeapBetweenDarkLevels) {
  constexpr uint32_t kSill = 64;
  const Scene window = [](double x, double y) { return Grey(y < kSill ? 0.3 : 0.001 + 0.0001 * x); };
  for (const uint32_t camera : {0u, kOlderCamera, kNewestCamera}) {
    const auto image = OpenedPhoto(RawFileOf(window, kWidth, kHeight, camera), "photo.or2").Develop();
    double most = 0;
    // Only the four rows right below the sill are looked at, where the bright window still
    // influences the sharpening of the dark wall.
    for (uint32_t y = kSill; y < kSill + 4; ++y)
      for (uint32_t x = 5; x < kWidth - 4; ++x)
        most = std::max(most, std::abs(CodeAt(*image, x, y) - CodeAt(*image, x - 1, y)));
    EXPECT_LT(most, 4) << camera;
  }
}

TEST_F(RawSharpening, FollowsFinenessAndThreshold) {
  const Scene ripples = [](double x, double y) {
    // The ripple has a period of four pixels: sin(x * pi / 2) is 1 at x = 41 and -1 at x = 43, the
    // two columns that ripple() subtracts. Its height is only 0.6 % of the light, so that a
    // threshold can tell it from the edge.
    return y < 32 ? Grey(0.2 + 0.0012 * std::sin(x * M_PI / 2)) : SoftEdge(x, y);
  };
  for (const uint32_t camera : {kOlderCamera, kNewestCamera}) {
    SCOPED_TRACE(camera);
    const OpenedPhoto photo(RawFileOf(ripples, kWidth, kHeight, camera), "photo.or2");
    const auto develop = [&](double strength, double fineness, double threshold) {
      EXPECT_EQ(Set(photo.server, kZelPropertySharpnessStrength, strength), kZelError_None);
      EXPECT_EQ(Set(photo.server, kZelPropertySharpnessFineness, fineness), kZelError_None);
      EXPECT_EQ(Set(photo.server, kZelPropertySharpnessThreshold, threshold), kZelError_None);
      return photo.Develop();
    };
    const auto ripple = [](const CZelImage& image) { return CodeAt(image, 41, 12) - CodeAt(image, 43, 12); };
    // Column 50 is flat and column 93 lies just before the edge, so a dark halo there makes the
    // difference larger. A wider filter reaches farther and must darken it more.
    const auto halo = [](const CZelImage& image) { return CodeAt(image, 50, 64) - CodeAt(image, kEdge - 3, 64); };
    const auto soft = develop(0, 2, 0), fine = develop(8, 1, 0), wide = develop(8, 5, 0), cored = develop(8, 1, 10);
    ASSERT_TRUE(soft && fine && wide && cored);
    EXPECT_GT(halo(*wide), halo(*fine) + 2);
    EXPECT_GT(ripple(*fine), 1.5 * ripple(*soft));
    EXPECT_NEAR(ripple(*cored), ripple(*soft), 0.05);
    // The threshold that leaves the ripple alone must still let the real edge through.
    EXPECT_GT(Steepness(*cored), 1.2 * Steepness(*soft));

    for (const double odd : {-5.0, 1e300, std::nan("")}) {
      for (const ZelPropertyID id :
           {kZelPropertySharpnessStrength, kZelPropertySharpnessFineness, kZelPropertySharpnessThreshold}) {
        // This puts valid values back first, as the odd value of the round before may have been
        // accepted and would still be set.
        ASSERT_TRUE(develop(3, 2, 0));
        // Refusing an odd value is fine; an accepted one must leave a flat area as it is.
        if (Set(photo.server, id, odd) != kZelError_None) continue;
        const auto image = photo.Develop();
        ASSERT_TRUE(image);
        EXPECT_NEAR(CodeAt(*image, 50, 80), CodeAt(*soft, 50, 80), 1);
      }
    }
  }
}

TEST_F(RawSharpening, IsTheSameInPartsOfTurnedPhotos) {
  // The rings get finer away from the origin, and faster along y than along x, so a filter that
  // mixes up the axes of a turned photo shows.
  const Scene rings = [](double x, double y) { return Grey(0.2 + 0.1 * std::sin((x * x + 2 * y * y) / 700)); };
  for (const uint32_t camera : {kOlderCamera, kNewestCamera}) {
    const OpenedPhoto photo(RawFileOf(rings, 320, 240, camera), "photo.or2");
    ASSERT_EQ(Set(photo.server, kZelPropertySharpnessStrength, 9.0), kZelError_None);
    for (const uint32_t turn : {0u, 90u}) {
      ASSERT_EQ(Set(photo.server, kZelPropertyOrientation, turn), kZelError_None);
      // At divisor 1 no rim is left out, so the part must be sharpened with pixels from beyond its
      // own border.
      EXPECT_LT(PartAgainstWhole(photo, {70, 90, 100, 80}, 1), 0.1) << camera << ", " << turn;
    }
  }
}

// Black and white brings a sharpening of its own.
TEST_F(RawSharpening, LetsALookWithOtherValuesDevelopAtFullSize) {
  for (const uint32_t camera : {0u, kNewestCamera}) {
    const OpenedPhoto photo(RawFileOf(SoftEdge, kWidth, kHeight, camera), "photo.or2");
    ASSERT_EQ(photo.Size().width, kWidth);
    ASSERT_EQ(Set(photo.server, kZelPropertyLooksetID, 134u), kZelError_None);
    const auto image = photo.Develop();
    ASSERT_TRUE(image);
    // The scene is reddish, so three equal channels on both sides and at the edge show that the
    // look took effect.
    for (const uint32_t x : {20u, kEdge, 170u})
      for (const uint32_t c : {0u, 2u}) EXPECT_NEAR(CodeAt(*image, x, 64, c), CodeAt(*image, x, 64, 1), 1) << camera;
  }
}
