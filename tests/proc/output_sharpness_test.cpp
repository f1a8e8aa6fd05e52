/*
 * Checks the sharpening of finished pictures from the inside out. A plain per-pixel calculation is
 * the measure for the fast luminance filter, and that filter, run on a copy, is then the measure
 * for the whole step. Between the two stands the calculation that turns settings, picture size and
 * source into the filter's amount. The step's test relies on both parts: it expects a strength of
 * 2 to act like an amount of 100.
 */
#include "proc/detail/output_sharpness.h"

#include <gtest/gtest.h>

#include "camera/model_table.h"
#include "proc/detail/luminance_sharpening.h"
#include "tests/support/fake_run.h"
#include "tests/support/sample_image.h"

using namespace zel;
using namespace zel::test;

namespace {

// The sample type must fit the picture's depth, which Sharpened looks up before it calls this.
// Just the first three planes are taken.
template <class T>
ColourPlanes<T> PlanesOf(const CZelImage& image) {
  return {image.Samples<T>(0), image.Samples<T>(1), image.Samples<T>(2)};
}

// Source and target are the same planes, so this also proves that the filter can work in place,
// where it still needs the old values of rows it has overwritten. The caller's picture stays as it
// was.
CZelImage::Ref Sharpened(const CZelImage& image, int32_t amount) {
  auto copy = image.Duplicate();
  if (image.bitsPerSample == 8) {
    const auto planes = PlanesOf<uint8_t>(*copy);
    EXPECT_EQ(SharpenLuminance({planes[0], planes[1], planes[2]}, planes, amount), kZelError_None);
  } else {
    const auto planes = PlanesOf<uint16_t>(*copy);
    EXPECT_EQ(SharpenLuminance({planes[0], planes[1], planes[2]}, planes, amount), kZelError_None);
  }
  return copy;
}

// With three equal channels the luma is the value itself, because the weights 306, 601 and 117 add
// up to 1024. That makes the expectations easy to work out by hand.
CZelImage::Ref Flat(tagZelSize size, uint16_t value) {
  auto image = CZelImage::Create(size, kZelColorModel_RGB, kZelPixelOrder_Planar, false, 16);
  for (uint32_t c = 0; c < 3; ++c)
    for (uint32_t y = 0; y < size.height; ++y)
      std::fill_n(image->Samples<uint16_t>(c)[static_cast<int32_t>(y)], size.width, value);
  return image;
}

// One pixel as the definition of the filter has it, from 16-bit luma of the whole neighbourhood.
int32_t PlainCorrection(const CZelImage& image, int32_t x, int32_t y, int32_t amount) {
  const auto luma = [&](int32_t i, int32_t j) {
    const auto at = [&](uint32_t c) { return SampleAt(image, static_cast<uint32_t>(i), static_cast<uint32_t>(j), c); };
    return static_cast<int32_t>((306 * at(0) + 601 * at(1) + 117 * at(2)) >> 10);
  };
  const int32_t centre = luma(x, y);
  int32_t sum = 0, count = 0, higher = 0, lower = 0, largest = 0, smallest = 65280;
  for (int32_t j = y - 1; j <= y + 1; ++j) {
    for (int32_t i = x - 1; i <= x + 1; ++i) {
      // Neighbours outside the picture are left out rather than repeated, so the count is 9
      // inside, 6 at an edge and 4 in a corner. The mean and the test for a lone point below both
      // use this count.
      if (i < 0 || j < 0 || i >= static_cast<int32_t>(image.width) || j >= static_cast<int32_t>(image.height)) continue;
      sum += luma(i, j), ++count;
      // The centre belongs to the mean but not to the differences, where its own 0 would spoil the
      // smallest one.
      if (i == x && j == y) continue;
      const int32_t d = centre - luma(i, j);
      higher += d > 0, lower += d < 0;
      largest = std::max(largest, std::abs(d)), smallest = std::min(smallest, std::abs(d));
    }
  }
  // A pixel above or below all of its neighbours is a lone point, and its term grows with how
  // unevenly it stands out. Other pixels get 768, which makes the factor below (768 + 3072) / 3840
  // = 1.
  const int32_t e = higher == count - 1 || lower == count - 1 ? (largest - smallest) / 85 : 768;
  const int32_t d = centre - sum / count;
  // Small differences are damped by a factor in 1024ths, so that faint noise is raised less than
  // edges. From 1280 on the full amount counts.
  const int32_t g = std::abs(d) >= 1280 ? amount : SharpnessCoring(std::abs(d)) * amount >> 10;
  // The divisions are whole-number ones, and their order is part of the definition. Dividing by
  // 3840 before multiplying by the difference also keeps the product within 32 bits at the largest
  // amount.
  return (e + 3072) * g / 3840 * d / 100;
}

}  // namespace

TEST(LuminanceSharpening, EqualsItsDefinitionEverywhere) {
  const auto image = SampleImage({1100, 40});
  for (const int32_t amount : {-300, 80, 32767}) {
    const auto sharp = Sharpened(*image, amount);
    for (int32_t y = 0; y < 40; ++y) {
      // Columns near both edges are checked one by one and those between in steps of seven, since
      // the special cases are at the edges. The walk goes 0 to 4, then 11, 18 and so on up to
      // 1096, and from there singly to 1099.
      for (int32_t x = 0; x<1100; x += x> 3 && x < 1090 ? 7 : 1) {
        const auto at = [&](const CZelImage& from) {
          return static_cast<int32_t>(SampleAt(from, static_cast<uint32_t>(x), static_cast<uint32_t>(y), 1));
        };
        // The correction from the luma is added to the channel as it is and limited to 16 bits.
        // Green stands for the three channels here.
        ASSERT_EQ(at(*sharp), std::clamp(at(*image) + PlainCorrection(*image, x, y, amount), 0, 65535))
            << x << ", " << y << ", " << amount;
      }
    }
  }
}

TEST(LuminanceSharpening, CoringPointsAndDepths) {
  // Makes the curve start between 41 and 43 and then rise by 0 to 2 per entry, without a step
  // back. It reaches 1024, the full amount, at 1258.
  int32_t before = 41;
  for (int32_t i = 0; i < kCoringEntries; ++i) {
    EXPECT_TRUE(SharpnessCoring(i) >= before && SharpnessCoring(i) <= before + 2) << i;
    before = SharpnessCoring(i);
  }
  EXPECT_EQ(SharpnessCoring(1257), 1023);
  EXPECT_EQ(SharpnessCoring(1258), 1024);

  // A single point gets 0.8 of what an edge gets.
  auto point = Flat({9, 9}, 10000);
  for (uint32_t c = 0; c < 3; ++c) point->Samples<uint16_t>(c)[4][4] = 28000;
  // The mean is (28000 + 8 * 10000) / 9 = 12000, so the difference is 16000. All neighbours differ
  // equally, which makes the extra term 0 and the factor 3072 / 3840 = 0.8. The point rises by
  // 12800.
  EXPECT_EQ(SampleAt(*Sharpened(*point, 100), 4, 4), 28000u + 16000 * 80 / 100);
  EXPECT_EQ(SampleAt(*Sharpened(*Flat({9, 9}, 10000), 100), 0, 0), 10000u);

  const auto wide = Sharpened(*SampleImage({64, 48}), 100);
  const auto small = Sharpened(*SampleImage({64, 48}, kZelColorModel_RGB, kZelPixelOrder_Planar, 8), 100);
  // The 8-bit result is compared on its own scale; rounding to 8 bits before the filter accounts
  // for the tolerance.
  for (uint32_t x = 0; x < 64; ++x) EXPECT_NEAR(SampleAt(*small, x, 20), SampleAt(*wide, x, 20) >> 8, 3);
}

TEST(OutputSharpness, AmountFollowsStrengthSizeAndSource) {
  struct Case {
    double strength;
    kZelProcessRatio ratio;
    double freeScale;
    kZelImageSrc source;
    int32_t amount;
  };
  // Strength 1 means 50 at full size and less the smaller the picture gets. The free scale is used
  // where the ratio is unknown, and enlarging does not go beyond 50. Negative results and a
  // strength that is no number count as 0, and the upper limit is 32767.
  for (const Case& c : std::initializer_list<Case>{
           {1, kZelProcessRatio_Full, 1, kZelImageSrc_FullView, 50},
           {1, kZelProcessRatio_Half, 1, kZelImageSrc_FullView, 32},
           {1, kZelProcessRatio_Quarter, 1, kZelImageSrc_FullView, 18},
           {1, kZelProcessRatio_Eighth, 1, kZelImageSrc_FullView, 8},
           {1, kZelProcessRatio_Unknown, 0.3, kZelImageSrc_FullView, 5},
           {1, kZelProcessRatio_Unknown, 2.0, kZelImageSrc_FullView, 50},
           {1, kZelProcessRatio_Full, 1, kZelImageSrc_DCFThumbnail, 1},
           {-0.026, kZelProcessRatio_Full, 1, kZelImageSrc_FullView, 0},
           {1e9, kZelProcessRatio_Full, 1, kZelImageSrc_FullView, 32767},
           {std::nan(""), kZelProcessRatio_Full, 1, kZelImageSrc_FullView, 0},
       }) {
    FakeRun run{{kZelPropertySharpnessMode, 0u}, {kZelPropertyOutputSharpness, c.strength}};
    run.values().ratio = c.ratio, run.values().freeScale = c.freeScale, run.values().imageSource = c.source;
    EXPECT_EQ(OutputSharpnessAmount(*run.server()), c.amount) << c.strength << " " << c.ratio;
  }
  const FakeRun jpeg{{kZelPropertySharpnessMode, 1u}, {kZelPropertySharpnessStrength, 1.0}};
  EXPECT_EQ(OutputSharpnessAmount(*jpeg.server()), 0);
  // The same mode and strength gave 0 for the run above; the file kind is what makes them count.
  const FakeRun raw{{kZelPropertySharpnessMode, 1u}, {kZelPropertySharpnessStrength, 1.0}, {kZelPropertyFileKind, 7u}};
  EXPECT_EQ(OutputSharpnessAmount(*raw.server()), 50);
  const FakeRun older{{kZelPropertySharpnessMode, 0u},
                      {kZelPropertyOutputSharpness, 1.0},
                      {kZelPropertyModelID, GetModelIdFromIndex(27)}};
  EXPECT_EQ(OutputSharpnessAmount(*older.server()), 40);
  FakeRun extended{{kZelPropertySharpnessMode, 0u},
                   {kZelPropertyOutputSharpness, 1.0},
                   {kZelPropertyFileKind, 7u},
                   {kZelPropertyISOSpeed, 204800u}};
  extended.values().imageSource = kZelImageSrc_Thumbnail;
  EXPECT_EQ(OutputSharpnessAmount(*extended.server()), 13);
}

TEST(OutputSharpness, SharpensTheValidPartOfItsOwnPicture) {
  const FakeRun run{{kZelPropertySharpnessMode, 0u}, {kZelPropertyOutputSharpness, 2.0}};
  const auto image = SampleImage({120, 90});
  const auto step = MakeZel<CZelSharpnessProc>(run);
  ASSERT_EQ(step->Execute(image.get()), kZelError_None);
  // Strength 2 at full size is an amount of 2 * 50 = 100.
  ExpectSameImage(*step->outputImage(), *Sharpened(*image, 100));
  ExpectSameImage(*image, *SampleImage({120, 90}));

  // The valid part begins at column 20 and row 10. Pixels outside it are handed on as they were,
  // and its first row must equal that of the part sharpened alone, so the filter may not look past
  // the border.
  image->SetValidRect(20, 10, 50, 40);
  const auto part = MakeZel<CZelSharpnessProc>(run);
  ASSERT_EQ(part->Execute(image.get()), kZelError_None);
  const auto inner = Sharpened(*image->CreateValidRectImage(), 100);
  EXPECT_EQ(SampleAt(*part->outputImage(), 19, 30), SampleAt(*image, 19, 30));
  for (uint32_t x = 0; x < 50; ++x) EXPECT_EQ(SampleAt(*part->outputImage(), 20 + x, 10), SampleAt(*inner, x, 0));

  const auto narrow = SampleImage({2, 50000});
  const auto unchanged = MakeZel<CZelSharpnessProc>(run);
  ASSERT_EQ(unchanged->Execute(narrow.get()), kZelError_None);
  // A picture two columns wide is passed on as the same object, without a copy and without an
  // error.
  EXPECT_EQ(unchanged->outputImage(), narrow.get());
  EXPECT_EQ(MakeZel<CZelSharpnessProc>(run)->Execute(SampleImage({9, 9}, kZelColorModel_RGBPlus).get()),
            kZelError_NotSupported);
}
