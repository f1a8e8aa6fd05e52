/*
 * Runs colour space, profile and HDR conversions on small flat pictures and compares samples,
 * error codes and the recorded state with known values. A test builds its picture with Filled or
 * Hdr16, converts it in place and reads single pixels back through ColourAt. The profile manager
 * is shared, so the fixture asks for it before a test and destroys it afterwards.
 * ConvertColorSpace refuses a picture marked as HDR until ConvertHDRProcessMode has made it an
 * ordinary one. The last test reads the tone tables and the colour grid directly, without a
 * picture.
 */
#include "proc/colour/image_conversions.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "base/levels.h"
#include "colour/profiles/profile_manager.h"
#include "platform/colourmatching/colour_matching_module.h"
#include "proc/colour/hdr_tables.h"

using namespace zel;

namespace {

using namespace zel;

class ImageConversions : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_EQ(LoadColourMatchingModule(), 0);
    ASSERT_NE(CZelColorProfileManager::GetInstance(), nullptr);
  }
  void TearDown() override { CZelColorProfileManager::DestroyInstance(); }
};

template <class T>
CZelImage::Ref Filled(tagZelSize size, uint32_t order, T r, T g, T b) {
  const auto image = CZelImage::Create(size, 2, order, false, sizeof(T) * 8);
  const T colour[] = {r, g, b};
  // In order 1 the samples of a channel lie side by side; otherwise three channels alternate, so
  // the next one is 3 samples on. The loop below treats all rows as one run, which holds only
  // while rows have no padding between them.
  const uint32_t step = order == 1 ? 1 : 3;
  for (uint32_t c = 0; c < 3; ++c) {
    for (uint32_t i = 0; i < size.width * size.height; ++i) {
      reinterpret_cast<T*>(image->GetPlanePointer(c))[i * step] = colour[c];
    }
  }
  return image;
}

template <class T>
std::vector<int> ColourAt(const CZelImage& image, uint32_t x = 0, uint32_t y = 0) {
  std::vector<int> colour;
  // Goes by rowBytes and bytes per pixel, so the same expression reads planar and interleaved
  // pictures.
  for (uint32_t c = 0; c < 3; ++c) {
    colour.push_back(
        *reinterpret_cast<T*>(image.GetPlanePointer(c) + size_t{y} * image.rowBytes + x * image.GetBytesPerPixel()));
  }
  return colour;
}

TEST_F(ImageConversions, ColourSpacesAreConvertedAndRecorded) {
  for (uint32_t order : {1u, 2u}) {
    // The 8-bit codes 200, 120 and 60 times 257, so the red of 46336 expected below matches the
    // 180 in DevicesAndProofs.
    const auto image = Filled<uint16_t>({5, 3}, order, 51400, 30840, 15420);
    EXPECT_EQ(ConvertColorSpace(*image, 2), kZelError_None);
    EXPECT_EQ(image->colorSpace, 2u);
    EXPECT_NEAR(ColourAt<uint16_t>(*image)[0], 46336, 8);
    // Asking for the recorded space again succeeds and must not touch the samples, and neither may
    // the unknown space 7: otherwise the way back to space 1 would miss 51400.
    EXPECT_EQ(ConvertColorSpace(*image, 2), kZelError_None);
    EXPECT_EQ(ConvertColorSpace(*image, 7), kZelError_DataMissing);
    EXPECT_EQ(ConvertColorSpace(*image, 1), kZelError_None);
    EXPECT_NEAR(ColourAt<uint16_t>(*image)[0], 51400, 8);
  }
}

TEST_F(ImageConversions, FormulasKeepGreyAndTheRecordedSpace) {
  for (uint32_t target : {80u, 81u}) {
    for (uint32_t order : {1u, 2u}) {
      const auto grey = Filled<uint16_t>({5, 3}, order, 30000, 30000, 30000);
      EXPECT_EQ(ConvertColorSpace(*grey, target), kZelError_None);
      for (int sample : ColourAt<uint16_t>(*grey, 4, 2)) EXPECT_NEAR(sample, 30000, 60) << target;
      // Targets 80 and 81 change the samples but not the recorded space, unlike the conversion to
      // space 2 above.
      EXPECT_EQ(grey->colorSpace, 1u);
    }
    EXPECT_EQ(ConvertColorSpace(*Filled<uint8_t>({5, 3}, 1, 1, 2, 3), target), kZelError_NotSupported);
    EXPECT_EQ(ConvertColorSpace(*CZelImage::Create({5, 3}, 4, 1, false, 16), target), kZelError_NotInitialized);
  }
  const auto red = Filled<uint16_t>({1, 1}, 1, 40000, 0, 0);
  EXPECT_EQ(ConvertColorSpace(*red, 80), kZelError_None);
  // The factor 1.660522 applies to linear light. Through a power of 2.2 it becomes about 1.259 on
  // the codes, so 40000 turns into roughly 50370.
  EXPECT_NEAR(ColourAt<uint16_t>(*red)[0], 40000 * std::pow(1.660522, 1 / 2.2), 20);
  EXPECT_EQ(ColourAt<uint16_t>(*red)[1], 0);
}

TEST_F(ImageConversions, DevicesAndProofs) {
  const auto image = Filled<uint8_t>({5, 3}, 2, 200, 120, 60);
  EXPECT_EQ(ApplyOutputProfile(*image, 2, u"/there/is/no/profile.icc", 1), kZelError_None);  // sRGB in its place
  EXPECT_EQ(ColourAt<uint8_t>(*image), (std::vector<int>{200, 120, 60}));
  // A proof has no substitute for a missing profile: the path that was accepted for output is an
  // error here.
  EXPECT_EQ(ApplySimulationProfile(*image, 2, u"/there/is/no/profile.icc"), kZelError_NotAnImage);
  const auto adobe = CZelColorProfileManager::GetExisting()->GetWorkingSpaceProfile(2)->path;
  EXPECT_EQ(ApplyOutputProfile(*image, 2, adobe, 0), kZelError_None);
  EXPECT_NEAR(ColourAt<uint8_t>(*image)[0], 46336 / 257, 1);
  EXPECT_EQ(image->colorSpace, 1u);
  // The recorded space is still 1, so a second pass would lower red again from 180. With hdrMode
  // set the call reports success but leaves the codes alone.
  image->hdrMode = 1;
  EXPECT_EQ(ApplyOutputProfile(*image, 2, adobe, 0), kZelError_None);
  EXPECT_NEAR(ColourAt<uint8_t>(*image)[0], 46336 / 257, 1);
}

CZelImage::Ref Hdr16(tagZelSize size, double light, double peak) {
  // LinearToPq takes light in eighths of a cd/m2, so 100 cd/m2 goes in as 800. Its result is a
  // fraction of 1, scaled here to 16 bits; the peak is coded in the same way.
  const auto code = [](double cd) { return static_cast<uint16_t>(LinearToPq(static_cast<int32_t>(cd * 8)) * 65535); };
  auto image = Filled<uint16_t>(size, 1, code(light), code(light), code(light));
  image->hdrMode = 1;
  image->hdrPeakCode = code(peak);
  return image;
}

TEST_F(ImageConversions, CodesOfHdrPicturesAreNoneOfAColourSpace) {
  const auto image = Hdr16({6, 6}, 100, 600);
  const auto before = ColourAt<uint16_t>(*image);
  for (const uint32_t space : {1u, 2u, 32u}) EXPECT_EQ(ConvertColorSpace(*image, space), kZelError_NotSupported);
  // An unknown space is reported as missing even for an HDR picture, so this error takes
  // precedence over the refusal above.
  EXPECT_EQ(ConvertColorSpace(*image, 9), kZelError_DataMissing);
  EXPECT_EQ(ColourAt<uint16_t>(*image), before);
  ASSERT_EQ(ConvertHDRProcessMode(image.get(), 0), kZelError_None);
  EXPECT_EQ(ConvertColorSpace(*image, 2), kZelError_None);
}

TEST_F(ImageConversions, SmallHdrPicturesBecomeOrdinaryOnes) {
  int last = 0;
  for (double light : {5.0, 50.0, 200.0, 600.0}) {
    const auto image = Hdr16({6, 6}, light, 600);
    ASSERT_EQ(ConvertHDRProcessMode(image.get(), 0), kZelError_None);
    EXPECT_EQ(image->hdrMode, 0u);
    EXPECT_EQ(image->colorSpace, 1u);
    const auto colour = ColourAt<uint16_t>(*image, 5, 5);
    EXPECT_EQ(colour[0], colour[1]);
    EXPECT_EQ(colour[0], colour[2]);
    // Starting from 0, each brighter input must give a strictly higher code, so the curve may not
    // flatten anywhere between these four lights.
    EXPECT_GT(colour[0], last);
    last = colour[0];
  }
  EXPECT_GT(last, 64000);  // the peak is white

  const auto through = Hdr16({20, 24}, 100, 600);  // its quarter is small enough
  through->hdrSubMode = 4;
  ASSERT_EQ(ConvertHDRProcessMode(through.get(), 0), kZelError_None);
  EXPECT_GT(ColourAt<uint16_t>(*through, 19, 23)[0], 10000);

  const auto window = Hdr16({6, 6}, 100, 600);  // at a small scale only the valid pixels are converted
  const int before = ColourAt<uint16_t>(*window)[0];
  window->scale = 0.24;
  // The rectangle starts at 2 and is 3 wide and high, so it holds pixels 2 to 4: (3, 3) changes
  // while (5, 5) keeps its HDR code.
  window->SetValidRect(2.0, 2.0, 3.0, 3.0);
  ASSERT_EQ(ConvertHDRProcessMode(window.get(), 0), kZelError_None);
  EXPECT_EQ(ColourAt<uint16_t>(*window, 5, 5)[0], before);
  EXPECT_NE(ColourAt<uint16_t>(*window, 3, 3)[0], before);
}

TEST_F(ImageConversions, LargerHdrPicturesAgreeWithThemAndKeepTheirTexture) {
  for (const auto& [light, code] : {std::pair{1.0, 19}, {18.0, 112}, {100.0, 152}, {1000.0, 254}}) {
    for (const uint32_t side : {7u, 8u, 64u, 65u}) {
      const auto image = Hdr16({side, side}, light, 1000);
      // Without a peak the result must be the same as with 1000 cd/m2, so that is the value
      // assumed for it.
      if (side == 65) image->hdrPeakCode = 0;  // not told
      ASSERT_EQ(ConvertHDRProcessMode(image.get(), 0), kZelError_None);
      EXPECT_EQ(image->hdrMode, 0u);
      // Dividing by 257 brings 16-bit samples to the scale of 255, on which the expected codes are
      // given.
      for (const int sample : ColourAt<uint16_t>(*image, 5, 5))
        EXPECT_NEAR(sample / 257.0, code, 1.5) << light << ", " << side;
    }
  }
  int codes[2];
  for (const int told : {0, 1}) {
    const auto image = Filled<uint8_t>({6, 6}, 1, 150, 150, 150);
    image->hdrMode = 1;
    image->hdrPeakCode = told ? 769 << 6 : 0;  // 1000 cd/m2
    ASSERT_EQ(ConvertHDRProcessMode(image.get(), 0), kZelError_None);
    codes[told] = ColourAt<uint8_t>(*image)[0];
  }
  EXPECT_EQ(codes[0], codes[1]);
  // Stripes where the curve is flattest.
  const auto contrast = [](uint32_t height) {
    const auto image = Hdr16({64, height}, 95, 1000), bright = Hdr16({64, height}, 110, 1000);
    // The index runs on through all rows. As the width of 64 is even, even indices are even
    // columns in every row, which makes upright stripes of 110 and 95 cd/m2.
    for (uint32_t c = 0; c < 3; ++c)
      for (uint32_t i = 0; i < 64 * height; i += 2)
        image->Samples<uint16_t>(c)[0][i] = bright->Samples<uint16_t>(c)[0][i];
    EXPECT_EQ(ConvertHDRProcessMode(image.get(), 0), kZelError_None);
    // Column 30 is a bright stripe and column 31 a dark one, so the difference is the contrast
    // left in green.
    return ColourAt<uint16_t>(*image, 30, 3)[1] - ColourAt<uint16_t>(*image, 31, 3)[1];
  };
  // Both heights hold the same stripes; only the taller picture has to keep their texture.
  EXPECT_GT(contrast(64), 2 * contrast(7));
}

TEST_F(ImageConversions, WhatCannotBeConvertedStaysAsItWas) {
  const auto empty = Hdr16({6, 6}, 100, 600);
  empty->scale = 0.125;
  empty->SetValidRect(2.0, 2.0, 0.0, 0.0);
  EXPECT_EQ(ConvertHDRProcessMode(empty.get(), 0), kZelError_None);
  // Success does not prove a conversion: with no valid pixels the picture is still HDR, so callers
  // have to look at hdrMode.
  EXPECT_EQ(empty->hdrMode, 1u);
  EXPECT_EQ(ConvertHDRProcessMode(nullptr, 0), kZelError_NullPointer);
  const auto ordinary = Filled<uint8_t>({6, 6}, 1, 1, 2, 3);
  EXPECT_EQ(ConvertHDRProcessMode(ordinary.get(), 0), kZelError_None);
  EXPECT_EQ(ConvertHDRProcessMode(ordinary.get(), 1), kZelError_NotSupported);
  const auto marked = Hdr16({6, 6}, 100, 600);
  marked->hdrSubMode = 2;
  // Sub mode 2 is refused, whereas sub mode 4 is converted in the test of small pictures.
  EXPECT_EQ(ConvertHDRProcessMode(marked.get(), 0), kZelError_NotSupported);
}

TEST_F(ImageConversions, EightBitHdrPictures) {
  int last = -1;
  for (uint8_t code : {uint8_t{10}, uint8_t{64}, uint8_t{128}, uint8_t{160}}) {
    const auto image = Filled<uint8_t>({64, 48}, 2, code, code, code);
    image->hdrMode = 1;
    image->hdrPeakCode = 688 << 6;
    ASSERT_EQ(ConvertHDRProcessMode(image.get(), 0), kZelError_None);
    const auto colour = ColourAt<uint8_t>(*image, 63, 47);
    EXPECT_NEAR(colour[0], colour[1], 1);
    // Equal results are allowed here, since 8 bits may round two dark codes to the same value; -1
    // lets the first be 0.
    EXPECT_GE(colour[0], last);
    last = colour[0];
  }
  EXPECT_GT(last, 150);
}

TEST(HdrTables, BlendBetweenTheirKeys) {
  std::vector<int32_t> a(kHdr8BitEntries), b(a), c(a), low(a);
  ZelGetHdr8BitToneTable(520, a.data());
  ZelGetHdr8BitToneTable(613, b.data());
  ZelGetHdr8BitToneTable(600, c.data());
  ZelGetHdr8BitToneTable(3, low.data());
  // A code below the first key gets the table of that key, so 3 and 520 give the same entries.
  EXPECT_EQ(a, low);
  EXPECT_EQ(a.back(), 11663);
  // 600 lies 80 of the 93 steps from 520 to 613, so the upper table weighs 80/93 and the lower one
  // 13/93.
  for (size_t i = 0; i < a.size(); i += 501) EXPECT_NEAR(c[i], (80.0 * b[i] + 13.0 * a[i]) / 93, 1);
  for (uint32_t code = 500; code < 800; code += 7) {
    ZelGetHdr8BitToneTable(code, c.data());
    // Blending may not make a table fall anywhere, or brighter input would come out darker.
    EXPECT_TRUE(std::is_sorted(c.begin(), c.end())) << code;
  }
  ZelHdrToneCurve curve;
  for (double peak : {100.0, 200.0, 400.0, 1200.0, 2000.0}) {
    ZelGetHdrToneCurvePoints(peak, &curve);
    EXPECT_TRUE(std::is_sorted(curve.x, curve.x + 18)) << peak;
    EXPECT_TRUE(std::is_sorted(curve.y, curve.y + 18)) << peak;
    EXPECT_EQ(curve.peak, peak);
  }
  const auto& grid = HdrColourGrid();
  const auto node = [&](int r, int g, int b) {
    // The grid has 17 steps for each channel with blue running fastest, so 4913 nodes, and its
    // three outputs follow each other as whole blocks. Node (16, 16, 16) is at index 4912.
    const int i = (r * 17 + g) * 17 + b;
    return std::vector<int>{grid[i], grid[4913 + i], grid[2 * 4913 + i]};
  };
  EXPECT_EQ(node(16, 0, 0), (std::vector<int>{156, -73, 253}));
  EXPECT_EQ(node(16, 16, 0), (std::vector<int>{453, -255, 42}));
  EXPECT_EQ(node(16, 0, 16), (std::vector<int>{200, 123, 221}));
  // On the grey diagonal the first output rises by 32 a step up to 512 and the other two are 0, so
  // grey gains no colour.
  for (int i = 0; i <= 16; ++i) EXPECT_EQ(node(i, i, i), (std::vector<int>{i * 32, 0, 0}));
}

}  // namespace
