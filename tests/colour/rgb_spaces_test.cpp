/*
 * Converts tiny one-row images between RGB spaces and compares the samples with known values, with
 * a second route or with the start of a round trip. Pixels builds the images and the conversions
 * change them in place, so results are read from the same buffer. The tone tables behind the
 * curves are checked on their own.
 */
#include "colour/profiles/rgb_spaces.h"

#include <gtest/gtest.h>

#include <cstring>

using namespace zel;

namespace {

// The image is a third as wide as the list is long, so callers pass whole triples of samples. In
// 8-bit formats only the low byte of a sample survives.
ToolkitImage Pixels(uint16_t format, std::initializer_list<uint16_t> samples) {
  auto image = CreateToolkitImage(format, static_cast<uint32_t>(samples.size() / 3), 1);
  size_t i = 0;
  for (const uint16_t sample : samples) {
    if (GetToolkitBytesPerSample(format) == 2)
      image.Samples<uint16_t>()[0][i++] = sample;
    else
      image.Samples<uint8_t>()[0][i++] = static_cast<uint8_t>(sample);
  }
  return image;
}

}  // namespace

TEST(RgbSpaces, ToneTables) {
  const ZelRgbToneTables& t = ZelGetRgbToneTables();
  // The entries follow the known curves. Near black sRGB is a straight line, so 1024 / 12.92 gives
  // 79. The plain gamma is 1.8: 128 is about 1/512 of the range, and 65535 times 1/512 to the
  // power 1/1.8 is 2048.
  const std::tuple<const std::vector<uint16_t>&, size_t, int> cases[] = {
      {t.srgbToLight, 1024, 79},     {t.srgbToLight, 32768, 14027}, {t.srgbToLight, 65535, 65535},
      {t.lightToSrgb, 1, 12},        {t.lightToSrgb, 32768, 48191}, {t.lightToSrgb, 65535, 65534},
      {t.gammaToLight, 16384, 5405}, {t.lightToGamma, 1, 138},      {t.lightToGamma, 128, 2048},
  };
  for (const auto& [table, at, value] : cases) EXPECT_EQ(table[at], value) << at;
}

TEST(RgbSpaces, KnownColours) {
  auto wide = Pixels(kToolkitPixelFormat_RGB16, {0, 0, 0, 65535, 65535, 65535, 40000, 20000, 10000});
  ASSERT_TRUE(ConvertColorSpaceRgb(wide, kZelRgbConversion_AdobeToSrgb, false, {0, 0, 3, 1}));
  const uint16_t* s = wide.Samples<uint16_t>()[0];
  EXPECT_EQ(s[0], 0);
  EXPECT_EQ(s[3], 65534);
  EXPECT_EQ(s[4], 65533);
  EXPECT_EQ(s[5], 65534);
  EXPECT_GT(s[6], 44000);  // a narrower space needs stronger numbers

  // Blue first, the quick way, and 8 bits come to nearly the same.
  auto quick = Pixels(kToolkitPixelFormat_BGR16, {10000, 20000, 40000});
  ASSERT_TRUE(ConvertColorSpaceRgb(quick, kZelRgbConversion_AdobeToSrgb, true, {0, 0, 1, 1}));
  EXPECT_NEAR(quick.Samples<uint16_t>()[0][2], s[6], 400);
  // These are the high bytes of 40000, 20000 and 10000, so the red result belongs near the high
  // byte of s[6].
  auto small = Pixels(kToolkitPixelFormat_RGB8, {156, 78, 39});
  ASSERT_TRUE(ConvertColorSpaceRgb(small, kZelRgbConversion_AdobeToSrgb, false, {0, 0, 1, 1}));
  EXPECT_NEAR(small.Samples<uint8_t>()[0][0], s[6] >> 8, 2);

  // There and back, also between spaces with different white points and curves.
  for (uint32_t other : {1u, 2u, 3u, 4u}) {
    // A channel that is clipped on the way out cannot come back, so the colour is close to grey.
    auto image = Pixels(kToolkitPixelFormat_RGB16, {30000, 32000, 28000});
    ASSERT_TRUE(ConvertColorSpaceRgb(image, ZelFindRgbConversion(0, other), false, {0, 0, 1, 1}));
    ASSERT_TRUE(ConvertColorSpaceRgb(image, ZelFindRgbConversion(other, 0), false, {0, 0, 1, 1}));
    EXPECT_NEAR(image.Samples<uint16_t>()[0][0], 30000, 60) << other;
    EXPECT_NEAR(image.Samples<uint16_t>()[0][2], 28000, 60) << other;
  }
}

TEST(RgbSpaces, RefusesWhatItCannotDo) {
  auto image = Pixels(kToolkitPixelFormat_RGB16, {1000, 2000, 3000});
  for (const uint16_t conversion : {8, 9, 14, 0xFFFF})
    EXPECT_FALSE(ConvertColorSpaceRgb(image, conversion, false, {0, 0, 1, 1}));
  EXPECT_FALSE(ConvertColorSpaceRgb(image, 0, false, {0, 0, 2, 1}));
  EXPECT_FALSE(ConvertColorSpaceRgb(image, 0, false, {0, 0, -1, 1}));
  auto other = Pixels(kToolkitPixelFormat_BGR16, {0, 0, 0});
  EXPECT_FALSE(ConvertColorSpaceRgbTo(other, image, 0, false, {0, 0, 1, 1}, nullptr));
  // A refusal has to come before the first write, or a conversion in place would leave the image
  // half changed.
  EXPECT_EQ(image.Samples<uint16_t>()[0][1], 2000);
  // 0xFFFF means that there is no such conversion. It is among the numbers refused above, so
  // passing it on unchecked fails instead of converting wrongly.
  EXPECT_EQ(ZelFindRgbConversion(2, 3), 0xFFFF);
  EXPECT_EQ(ZelFindRgbConversion(0x8001, 1), kZelRgbConversion_SrgbToAdobe);
}
