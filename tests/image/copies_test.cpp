/*
 * Checks the operations that make a new picture from another one, such as duplicates, conversions,
 * parts and mirrored borders, and those that change samples in place. SampleImage gives pictures
 * with known content, and SampleAt reads one sample by column, row and channel whatever the
 * layout, so copies with another layout or origin can be compared with their source.
 */
#include <gtest/gtest.h>

#include "tests/support/sample_image.h"

using namespace zel::test;

namespace {

constexpr uint32_t kPlanar = kZelPixelOrder_Planar, kInterleaved = kZelPixelOrder_Interleaved;

// An array can be compared as a whole, in the order x, y, width, height.
std::array<double, 4> ValidRectOf(const CZelImage& image) {
  const auto& r = image.validRect;
  return {r.x, r.y, r.width, r.height};
}

TEST(ImageCopies, KeepPixelsInEveryLayout) {
  for (const uint32_t order : {kPlanar, kInterleaved}) {
    for (const uint32_t bits : {8u, 16u}) {
      const auto image = SampleImage({37, 11}, kZelColorModel_BGR, order, bits);
      image->SetValidRect(10, 2, 20, 6);
      const auto copy = image->Duplicate();
      ExpectSameImage(*copy, *image);
      EXPECT_EQ(copy->rowBytes, image->rowBytes);
      EXPECT_EQ(ValidRectOf(*copy), ValidRectOf(*image));
      const auto compact = image->CreateCompactCopy();
      ExpectSameImage(*compact, *image);
      EXPECT_FALSE(compact->HasPaddedRows());
      const auto other = bits == 8 ? image->CreateConverted16Bit() : image->CreateConverted8Bit();
      // Widening shifts left by 8 and narrowing shifts right by 8 without rounding: 0x12 becomes
      // 0x1200, and 0x12FF becomes 0x12.
      EXPECT_EQ(SampleAt(*other, 5, 7, 2), bits == 8 ? SampleAt(*image, 5, 7, 2) << 8 : SampleAt(*image, 5, 7, 2) >> 8);
      // Converting to the depth that a picture already has is an error, not a copy.
      EXPECT_THROW(bits == 8 ? image->CreateConverted8Bit() : image->CreateConverted16Bit(), CZelException);
    }
  }
  const auto image = SampleImage({30, 20});
  image->SetValidRect(3, 4, 10, 5);
  const auto part = image->CreateValidRectImage();
  EXPECT_EQ(ValidRectOf(*part), (std::array{0., 0., 10., 5.}));
  // The last pixel of the 10 x 5 part is (9, 4), which lies at (3 + 9, 4 + 4) in the source.
  EXPECT_EQ(SampleAt(*part, 9, 4, 1), SampleAt(*image, 12, 8, 1));
}

TEST(ImageCopies, PartsHaveTheirMarginsAndTheRectangleAsValid) {
  struct Case {
    uint32_t model;
    tagZelRect rect;
    int32_t margin;
    tagZelSize size;
    std::array<double, 4> valid;
  };
  // Margins end at the picture's edge: from 10 only 10 of the 16 columns fit on the left, so the
  // width is 10 + 30 + 16 = 56. In the second case 11 + 30 + 16 = 57 is expected as 56. The last
  // rectangle hangs over the corner and keeps 5 x 5.
  for (const Case& c : {Case{2, {10, 10, 30, 20}, 16, {56, 46}, {10, 10, 30, 20}},
                        {1, {11, 11, 30, 20}, 16, {56, 46}, {11, 11, 30, 20}},
                        {2, {5, 5, 90, 70}, 16, {100, 80}, {5, 5, 90, 70}},
                        {2, {95, 75, 10, 10}, 0, {5, 5}, {0, 0, 5, 5}}}) {
    const auto image = SampleImage({100, 80}, c.model);
    tagZelRect rect = c.rect;
    const auto part = image->CreatePartialImage(rect, c.margin, c.margin, true, false, true);
    EXPECT_EQ(part->width, c.size.width);
    EXPECT_EQ(part->height, c.size.height);
    EXPECT_EQ(ValidRectOf(*part), c.valid);
    EXPECT_EQ(SampleAt(*part, part->ValidX(), part->ValidY()), SampleAt(*image, c.rect.x, c.rect.y));
  }
  const auto image = SampleImage({100, 80});
  // None of these rectangles shares a pixel with the picture; the third ends at column -4. The
  // last would overflow if its edges were added carelessly.
  for (tagZelRect rect : {tagZelRect{100, 0, 5, 5}, {0, 200, 5, 5}, {-9, 0, 5, 5}, {INT32_MAX, INT32_MAX, -1, -1}})
    EXPECT_THROW(image->CreatePartialImage(rect, 0, 0, true, false, true), CZelException) << rect.x;
}

TEST(ImageCopies, BordersMirrorWholePixels) {
  const auto row = CZelImage::Create({4, 2}, kZelColorModel_Mono, kPlanar, false, 16);
  for (uint16_t x = 0; x < 4; ++x) row->Samples<uint16_t>(0)[0][x] = row->Samples<uint16_t>(0)[1][x] = x + 1;
  CZelImage::Margins margins{2, 2, 1, 9};
  const auto wide = row->CreateMirrorBorderedImage(margins);
  // Two rows have only one to mirror beyond the edge row, so the 9 asked for is cut to 1 and
  // written back to the caller.
  EXPECT_EQ(margins.bottom, 1);
  const uint16_t* line = wide->Samples<uint16_t>(0)[0];
  // The edge pixel is not repeated: left of 1 come 2 and 3.
  EXPECT_EQ(std::vector<uint16_t>(line, line + 8), (std::vector<uint16_t>{3, 2, 1, 2, 3, 4, 3, 2}));

  const auto rgb = SampleImage({9, 7}, kZelColorModel_RGB, kInterleaved);
  margins = {3, 2, 4, 1};
  const auto bordered = rgb->CreateMirrorBorderedImage(margins);
  for (uint32_t c = 0; c < 3; ++c) {
    EXPECT_EQ(SampleAt(*bordered, 0, 0, c), SampleAt(*rgb, 3, 4, c));
    // The last pixel is two columns and one row past the source's corner (8, 6), so it mirrors to
    // (6, 5).
    EXPECT_EQ(SampleAt(*bordered, 13, 11, c), SampleAt(*rgb, 6, 5, c));
  }
}

TEST(SampleOperations, ChangeSixteenBitsInPlace) {
  const auto image = CZelImage::Create({19, 2}, kZelColorModel_RGB, kInterleaved, true, 16);
  // 19 pixels of three samples make 57, so index 56 is the last sample of the last row, where a
  // loop over whole vectors would stop short.
  auto last = [&]() -> uint16_t& { return image->Samples<uint16_t>(0)[1][56]; };
  last() = 0x4001;
  image->ShiftSamplesLeft(2);
  // 0x4001 shifted by 2 is 0x10004, and the bit above 16 is lost.
  EXPECT_EQ(last(), 4);
  image->ClampSamples(100, 200);  // a minimum above the maximum wins
  EXPECT_EQ(last(), 200);
  // Negative limits count as 0 and do not wrap to large values.
  image->ClampSamples(-5, -9);
  EXPECT_EQ(last(), 0);
  last() = 1;
  // A shift by more than the width of the type is undefined in C++, so it needs its own answer,
  // which is 0.
  image->ShiftSamplesLeft(40);
  EXPECT_EQ(last(), 0);
}

TEST(SampleOperations, OutsideOfTheValidRectangleMirrorsItsInside) {
  const auto image = SampleImage({20, 16}, kZelColorModel_Work);
  image->SetValidRect(4, 3, 12, 9);
  const auto before = image->Duplicate();
  image->MirrorOutsideValidRect();
  // The valid columns are 4 to 15 and the rows 3 to 11. Here the edge itself is repeated, unlike
  // in bordered copies: column 3 takes 4, column 0 takes 7, and row 15 takes 8.
  EXPECT_EQ(SampleAt(*image, 3, 5), SampleAt(*before, 4, 5));
  EXPECT_EQ(SampleAt(*image, 0, 5), SampleAt(*before, 7, 5));
  EXPECT_EQ(SampleAt(*image, 16, 5), SampleAt(*before, 15, 5));
  EXPECT_EQ(SampleAt(*image, 3, 0), SampleAt(*before, 4, 5));
  EXPECT_EQ(SampleAt(*image, 10, 15), SampleAt(*before, 10, 8));
}

TEST(ImageCopies, DummyHasGreyLines) {
  // Height 0 only has to be created without failing. Heights 1 and 2 stay black, and of five rows
  // the first and third are grey.
  for (uint32_t height : {0u, 1u, 2u, 5u}) {
    const auto image = CZelImage::CreateDummy({4, height});
    for (uint32_t y = 0; y < height; ++y)
      EXPECT_EQ(SampleAt(*image, 3, y, 2), height == 5 && (y == 0 || y == 2) ? 128u : 0u) << height << " " << y;
  }
}

}  // namespace
