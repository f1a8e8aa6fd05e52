// RAW files in HDR mode. The truth is the PQ curve of SMPTE ST 2084 and the primaries of BT.2020.
#include "tests/api/raw_scene.h"

using namespace zel;
using namespace zel::test;

namespace {

struct RawHdr : Started {};

constexpr uint32_t kWidth = 384, kHeight = 96, kPatch = 64;
constexpr uint32_t kHdrCameras[] = {77, 91, 100, 102, 103};

SceneLight Patches(double x, double) {
  constexpr SceneLight kLights[] = {{0.0366, 0.0366, 0.0366}, {0.0732, 0.0732, 0.0732}, {0.18, 0.18, 0.18}, {1, 1, 1},
                                    {0.3, 0.02, 0.02},        {0.01, 0.01, 0.01}};
  return kLights[static_cast<size_t>(x) / kPatch];
}

double NitsOfCode(double code) {
  const double power = std::pow(code / 255, 1 / 78.84375);
  return 10000 * std::pow(std::max(power - 0.8359375, 0.0) / (18.8515625 - 18.6875 * power), 1 / 0.1593017578125);
}

double Nits(const CZelImage& image, uint32_t patch, uint32_t channel = 1) {
  return NitsOfCode(CodeAt(image, (2 * patch + 1) * image.ValidWidth() / 12, image.ValidHeight() / 2, channel));
}

void SwitchOn(const OpenedPhoto& photo) {
  ASSERT_NE(photo.Size().width, 0u);
  ASSERT_EQ(Set(photo.server, kZelPropertyHDRMode, 1u), kZelError_None);
}

}  // namespace

TEST_F(RawHdr, DevelopsLightToPqCodesInWideColours) {
  for (const uint32_t camera : kHdrCameras) {
    const OpenedPhoto photo(RawFileOf(Patches, kWidth, kHeight, camera), "photo.or2");
    SwitchOn(photo);
    for (const uint32_t divisor : {1u, 2u}) {
      SCOPED_TRACE(testing::Message() << "camera " << camera << ", 1/" << divisor);
      const auto develop = [&](double exposure) {
        EXPECT_EQ(Set(photo.server, kZelPropertyExposureCompensation, exposure), kZelError_None);
        return photo.Develop({kWidth / divisor, kHeight / divisor});
      };
      const auto image = develop(0), brighter = develop(1), darker = develop(-1);
      ASSERT_TRUE(image && brighter && darker);
      EXPECT_EQ(image->hdrMode, 1u);
      for (uint32_t c = 0; c < 3; ++c) {
        EXPECT_NEAR(Nits(*image, 1, c), 24, 2);
        EXPECT_NEAR(Nits(*image, 2, c), 90, 10);
        for (const auto& exposed : {image, brighter}) {
          EXPECT_NEAR(Nits(*exposed, 3, c), 970, 40);
          EXPECT_NEAR(Nits(*exposed, 3, c), NitsOfCode(exposed->hdrPeakCode / 257.0), 50);
        }
        EXPECT_NEAR(Nits(*darker, 3, c) / Nits(*darker, 3), 1, 0.02);
      }
      EXPECT_NEAR(Nits(*brighter, 0) / Nits(*image, 1), 1, 0.02);
      EXPECT_NEAR(Nits(*darker, 1) / Nits(*image, 0), 1, 0.02);
      // This red is (0.196, 0.039, 0.025) in the wide primaries.
      EXPECT_NEAR(Nits(*image, 4, 0) / Nits(*image, 2), 1.12, 0.06);
      EXPECT_NEAR(Nits(*image, 4, 1) / Nits(*image, 0), 1.12, 0.06);
    }
  }
}

TEST_F(RawHdr, IsSharpenedLitAndMadeOrdinaryOnRequest) {
  for (const uint32_t camera : {91u, kNewestCamera}) {
    SCOPED_TRACE(camera);
    const OpenedPhoto photo(RawFileOf(Patches, kWidth, kHeight, camera), "photo.or2");
    SwitchOn(photo);
    const auto sharp = photo.Develop();
    ASSERT_EQ(Set(photo.server, kZelPropertySharpnessStrength, 0.0), kZelError_None);
    const auto soft = photo.Develop();
    ASSERT_EQ(Set(photo.server, kZelPropertyShadow, 4.0), kZelError_None);
    const auto lifted = photo.Develop();
    ASSERT_TRUE(sharp && soft && lifted);
    const auto step = [](const CZelImage& image) { return CodeAt(image, kPatch, 40) - CodeAt(image, kPatch - 1, 40); };
    EXPECT_GT(step(*sharp), 1.2 * step(*soft));
    EXPECT_GT(Nits(*lifted, 5), 1.5 * Nits(*soft, 5));
    ASSERT_EQ(Set(photo.server, kZelPropertyShadow, 0.0), kZelError_None);

    Handle thumbnail;
    ASSERT_EQ(ZelProcessImage(photo.server, kZelImageSrc_Thumbnail, kZelProcessLV_All, {0, 0, kWidth / 8, kHeight / 8},
                              {kWidth / 8, kHeight / 8}, &thumbnail),
              kZelError_None);
    EXPECT_NEAR(Nits(*As<CZelImage>(ObjectOf(thumbnail)), 2) / Nits(*soft, 2), 1, 0.05);

    Handle info;
    ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
    ASSERT_EQ(ZelSetHDRQuality(info, 1), kZelError_None);
    const auto ordinary = photo.Develop({}, info);
    ASSERT_TRUE(ordinary);
    EXPECT_EQ(ordinary->hdrMode, 0u);
    EXPECT_NEAR(CodeAt(*ordinary, 96, 40), 118, 8);
    EXPECT_GT(CodeAt(*ordinary, 224, 40), 250);

    ASSERT_EQ(Set(photo.server, kZelPropertyLooksetID, 134u), kZelError_None);
    const auto grey = photo.Develop();
    ASSERT_TRUE(grey);
    EXPECT_NEAR(Nits(*grey, 4, 0) / Nits(*grey, 4, 2), 1, 0.02);
  }
}
