/*
 * Checks the steps that convert between colour models, on images of a single pixel whose results
 * can be worked out by hand. Pixel builds the input, Convert runs one step on it and compares the
 * error, and SamplesOf turns the output into plain numbers. Outputs are passed on as inputs, so
 * the ways there and back are tested as a chain. Inputs of a wrong model or depth have to be
 * refused.
 */
#include "proc/colour/colour_models.h"

#include <gtest/gtest.h>

#include <cstring>

#include "tests/support/fake_run.h"
#include "tests/support/sample_image.h"

using namespace zel;
using namespace zel::test;

namespace {

CZelImage::Ref Pixel(uint32_t model, std::vector<int> samples) {
  auto image = CZelImage::Create({1, 1}, model, kZelPixelOrder_Planar, false, 16);
  // A negative sample keeps its 16 bits: -10000 is stored as 55536.
  for (uint32_t c = 0; c < samples.size(); ++c) image->Samples<uint16_t>(c)[0][0] = static_cast<uint16_t>(samples[c]);
  return image;
}
std::vector<int> SamplesOf(const CZelImage& image) {
  std::vector<int> samples;
  for (uint32_t c = 0; c < image.planeCount; ++c) {
    const uint16_t sample = image.Samples<uint16_t>(c)[0][0];
    // The second and third planes of this model are signed: a stored 43824 is read as -21712.
    samples.push_back(image.colorModel == kZelColorModel_Three && c > 0 ? static_cast<int16_t>(sample) : sample);
  }
  return samples;
}

template <class Step>
CZelImage::Ref Convert(CZelImage& image, const FakeRun& run = {}, ZelError expected = kZelError_None) {
  const auto step = MakeZel<Step>(run);
  EXPECT_EQ(step->Execute(&image), expected);
  // The step ends with this function, so the image needs a reference of its own to outlive it.
  return CZelImage::Ref::Retain(step->outputImage());
}

}  // namespace

TEST(ColorModels, KnownColoursThereAndBack) {
  // The way back is not exact, so `back` holds the rounded values: white returns as 65513, 65535,
  // 65519.
  const struct {
    std::vector<int> rgb, yuv, back;
  } cases[] = {
      {{1000, 1000, 1000}, {1000, 0, 0}, {1000, 1000, 1000}},
      {{65535, 65535, 65535}, {65535, 0, -16}, {65513, 65535, 65519}},
      {{0, 65535, 0}, {38463, -21712, -27440}, {7, 65535, 2}},
      {{30000, 20000, 10000}, {21846, -6687, 5811}, {29995, 20012, 9998}},
  };
  for (const auto& c : cases) {
    const auto rgb = Pixel(kZelColorModel_RGB, c.rgb);
    const auto yuv = Convert<CZelRGB2YUVProc>(*rgb);
    EXPECT_EQ(SamplesOf(*yuv), c.yuv);
    auto back = c.back;
    // The fourth plane is the first one of the YUV input, carried over unchanged.
    back.push_back(c.yuv[0]);
    EXPECT_EQ(SamplesOf(*Convert<CZelYUV2RGBYProc>(*yuv)), back);
    const auto rgby = Convert<CZelRGB2RGBYProc>(*rgb);
    // An image that is already RGBY is handed through as the same object, not as a copy.
    EXPECT_EQ(Convert<CZelRGB2RGBYProc>(*rgby).get(), rgby.get());
    EXPECT_EQ(SamplesOf(*Convert<CZelRGBY2RGBProc>(*rgby)), c.back);
  }
}

TEST(ColorModels, WaysBehindTheRawRecipe) {
  const auto dark = Pixel(kZelColorModel_RGB, {0, 0, 0}), bright = Pixel(kZelColorModel_RGB, {61000, 0, 0});
  // With these properties black is lifted from 0 to 4096, and 61000 comes out as 65024.
  const FakeRun limited{{kZelPropertyCachedImageLimitedMode, 1u}, {kZelPropertyUseGamutTable, 1u}};
  EXPECT_EQ(SamplesOf(*Convert<CZelRecipedYUV2RGBProc>(*dark))[0], 0);
  EXPECT_EQ(SamplesOf(*Convert<CZelRecipedYUV2RGBProc>(*dark, limited))[0], 4096);
  EXPECT_EQ(SamplesOf(*Convert<CZelRecipedYUV2RGBProc>(*bright, limited))[0], 65024);

  std::vector<uint8_t> parameters(1984);
  // Each row gives one output channel. For 30000, -10000, 30000 the first is 30000 + 45000 =
  // 75000, held at 65535; the second is 30000; the third is 15000 - 20000 = -5000, held at 0. The
  // negative green must therefore be read as signed.
  const double matrix[9] = {1, 0, 1.5, 1, 0, 0, 0.5, 2, 0};
  std::memcpy(parameters.data() + 304, matrix, sizeof matrix);
  const FakeRun hdr{{kZelPropertyHDRMode, 1u}, {kZelPropertyModelParameters, parameters}};
  const auto colour = Pixel(kZelColorModel_RGB, {30000, -10000, 30000});
  EXPECT_EQ(SamplesOf(*Convert<CZelRecipedYUV2RGBProc>(*colour, hdr)), (std::vector<int>{65535, 30000, 0}));
}

TEST(ColorModels, OtherInputsAreRefused) {
  // A wrong colour model counts as no input at all, while the right model with 8 bits is reported
  // as not supported. Convert itself compares the error, so its result is dropped here.
  Convert<CZelRGB2YUVProc>(*SampleImage({8, 8}, kZelColorModel_Three), {}, kZelError_NoInputImage);
  Convert<CZelYUV2RGBYProc>(*SampleImage({8, 8}), {}, kZelError_NoInputImage);
  Convert<CZelRecipedYUV2RGBProc>(*SampleImage({8, 8}, kZelColorModel_Mono), {}, kZelError_NoInputImage);
  Convert<CZelRGB2YUVProc>(*SampleImage({8, 8}, kZelColorModel_RGB, kZelPixelOrder_Planar, 8), {},
                           kZelError_NotSupported);
}
