/*
 * Exercises the operations on ToolkitImage: conversion, block copies, quarter turns, resizing,
 * filters, and the exchange with CZelImage and with bitmaps in memory. Random supplies repeatable
 * noise, Sample reads one value according to the format, and ExpectSame compares pictures row by
 * row. Expected values come from arithmetic done here, from a second route to the same result, or
 * from undoing the operation.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <functional>
#include <random>

#include "image/toolkit/exchange.h"
#include "image/toolkit/filters.h"
#include "image/toolkit/resize.h"
#include "tests/support/sample_image.h"
#include "tests/support/temporary_folder.h"

using namespace zel;

using namespace zel::test;

namespace {

// Pixels from a generator, samples as their memory has them.
ToolkitImage Random(uint16_t format, uint32_t width, uint32_t height, uint32_t seed = 1) {
  ToolkitImage image = CreateToolkitImage(format, width, height);
  // The generator gives the same numbers for the same seed, so two calls with equal arguments
  // yield equal pictures. Some tests call it again instead of keeping the first picture.
  std::mt19937 random(seed);
  for (uint32_t y = 0; y < height; ++y)
    for (uint32_t i = 0; i < width * GetToolkitBytesPerPixel(format); ++i)
      image.data[y * image.stride + i] = static_cast<uint8_t>(random());
  // The values differ from one another, so an operation that drops or swaps these words fails the
  // aux2 check in ExpectSame.
  image.auxWord = 5, image.aux1 = 6, image.aux2 = 7;
  return image;
}

// Formats 0 and 8 have one byte a sample, the others two with the low byte first. In format 255
// the samples from index 3 on are signed: bytes FF FF read as -1 there, but as 65535 at index 2.
int Sample(const ToolkitImage& image, uint32_t x, uint32_t y, int s) {
  const uint32_t bytes = image.format == 0 || image.format == 8 ? 1 : 2;
  const uint8_t* at = image.data + y * image.stride + x * GetToolkitBytesPerPixel(image.format) + s * bytes;
  if (bytes == 1) return *at;
  const int value = at[0] | at[1] << 8;
  return image.format == 255 && s >= 3 ? static_cast<int16_t>(value) : value;
}

// Rows are compared one at a time and without their padding, because two equal pictures may have
// different strides and undefined bytes behind the pixels.
void ExpectSame(const ToolkitImage& a, const ToolkitImage& b) {
  ASSERT_EQ(a.format, b.format);
  ASSERT_EQ(a.width, b.width);
  ASSERT_EQ(a.height, b.height);
  EXPECT_EQ(a.aux2, b.aux2);
  for (uint32_t y = 0; y < a.height; ++y)
    ASSERT_EQ(std::memcmp(a.data + y * a.stride, b.data + y * b.stride, a.width * GetToolkitBytesPerPixel(a.format)), 0)
        << "row " << y;
}

TEST(Toolkit, RowsAndFormats) {
  // The chosen stride leaves room behind the pixels: 15 bytes of pixels get 32, and 30 bytes get
  // 48. A height of zero is allowed.
  EXPECT_EQ(CreateToolkitImage(0, 5, 3).stride, 32);
  EXPECT_EQ(CreateToolkitImage(2, 5, 0).stride, 48);
  for (const uint16_t format : {1, 3, 9, 11, 7}) EXPECT_THROW(CreateToolkitImage(format, 4, 4), CZelException);
  // Format 9 is refused when the stride is to be chosen, as above, but accepted when the caller
  // gives one.
  EXPECT_EQ(CreateToolkitImageWithStride(9, 4, 4, 17).stride, 17);
  EXPECT_THROW(CreateToolkitImageWithStride(254, 4, 4, 32), CZelException);
  // This would take 60000 * 60000 * 6 = 21,600,000,000 bytes, more than a 32 bit size can express.
  EXPECT_THROW(CreateToolkitImage(2, 60000, 60000), CZelException);
}

TEST(Toolkit, ConversionReversesWidensAndCuts) {
  ToolkitImage image = CreateToolkitImage(0, 2, 1);
  const uint8_t pixels[] = {0, 9, 255, 1, 2, 3};
  std::memcpy(image.data, pixels, 6);
  const ToolkitImage wide = ConvertToolkitImageFormat(image, 10);
  // The order of the channels is reversed, so sample 0 comes from the 255. Widening puts 127 in
  // the low byte: 255 * 256 + 127 = 65407, and a 0 becomes 127. Cutting the low byte on the way
  // back restores the original.
  EXPECT_EQ(Sample(wide, 0, 0, 0), 65407);
  EXPECT_EQ(Sample(wide, 0, 0, 2), 127);
  ExpectSame(ConvertToolkitImageFormat(wide, 0), image);
  ToolkitImage other = CreateToolkitImage(0, 2, 1);
  // Both pictures have the same format, and this function declines such a pair by returning false.
  EXPECT_FALSE(ConvertToolkitImagePixels(other, image));
  EXPECT_THROW(ConvertToolkitImageFormat(image, 254), CZelException);
}

TEST(Toolkit, BlocksStayInside) {
  const ToolkitImage image = Random(2, 10, 8);
  // From column 7 and row 6 of a 10 x 8 picture only 3 x 2 pixels remain, and a larger request is
  // cut to that. A corner outside the picture throws instead.
  ExpectSame(CropToolkitImage(image, 7, 6, 50, 50), CropToolkitImage(image, 7, 6, 3, 2));
  EXPECT_THROW(CropToolkitImage(image, 10, 0, 1, 1), CZelException);
  ToolkitImage moved = CopyToolkitImage(image);
  // Source and target overlap in one buffer. Copying from the top down would overwrite rows before
  // they are read.
  EXPECT_TRUE(BlitToolkitImage(moved, 1, 1, 8, 6, moved, 0, 0));
  ExpectSame(CropToolkitImage(moved, 1, 1, 8, 6), CropToolkitImage(image, 0, 0, 8, 6));
  // The column plus the width wraps round to 1 in 32 bits, so a plain comparison of the sum with
  // the picture width would let it pass. In the next call it is the doubling of 0x80000001 that
  // wraps, to 2.
  EXPECT_FALSE(BlitToolkitImage(moved, 0, 0, 2, 2, image, 0xFFFFFFFF, 0));
  EXPECT_FALSE(BlitToolkitImageHalf(moved, 0, 0, 0x80000001, 1, image, 0, 0));
  ToolkitImage target = CreateToolkitImage(8, 5, 5);
  EXPECT_TRUE(PasteToolkitImage(target, image, 3, 4));
  // Pasting converts as it goes: pixel (1, 0) lands at (3 + 1, 4 + 0), its channels are reversed
  // and 16 bits are cut to 8.
  EXPECT_EQ(Sample(target, 4, 4, 0), Sample(image, 1, 0, 2) >> 8);
  // A place wholly outside the target is no error. Nothing is left to paste, and the call still
  // succeeds.
  EXPECT_TRUE(PasteToolkitImage(target, image, 9, 9));
  EXPECT_FALSE(PasteToolkitImage(target, Random(254, 2, 2), 0, 0));
}

TEST(Toolkit, TurnsComeBackAfterFour) {
  for (const uint16_t format : {0, 2, 8, 10, 254, 255}) {
    for (const auto& [w, h] : {std::pair{1u, 1u}, {1u, 7u}, {5u, 3u}, {67u, 130u}}) {
      const ToolkitImage image = Random(format, w, h);
      const ToolkitImage once = RotateToolkitImage(image, 1), back = RotateToolkitImage(image, 3);
      // One turn is clockwise, so the top left pixel becomes the top right one, in column h - 1.
      EXPECT_EQ(Sample(once, h - 1, 0, 2), Sample(image, 0, 0, 2));
      ExpectSame(RotateToolkitImage(once, 3), image);
      ExpectSame(RotateToolkitImage(once, 2), back);
    }
  }
  ToolkitImage packed = CreateToolkitImageWithStride(0, 3, 2, 9);
  // A source without padding gives a result without padding: two pixels of 3 bytes make a stride
  // of 6, not the wider one chosen for new pictures.
  EXPECT_EQ(RotateToolkitImage(packed, 1).stride, 6);
  EXPECT_THROW(RotateToolkitImage(packed, 4), CZelException);
}

TEST(ToolkitResize, AreaReductionIsTheExactAverage) {
  for (const uint16_t format : {0, 2, 254, 255}) {
    for (const auto& [w, h, toW, toH] : {std::tuple{3u, 1u, 2u, 1u}, {40u, 30u, 20u, 10u}, {41u, 33u, 17u, 32u}}) {
      const ToolkitImage image = Random(format, w, h), small = ReduceToolkitImageByArea(image, toW, toH);
      for (uint32_t y = 0; y < toH; ++y) {
        for (uint32_t x = 0; x < toW; ++x) {
          // The last sample of a pixel is checked, since a wrong pixel size or sample count shows
          // there first. For format 255 it is also a signed one.
          const int last = format == 254 ? 3 : format == 255 ? 4 : 2;
          double sum = 0;
          for (uint32_t sy = y * h / toH; sy * toH < (y + 1) * h; ++sy) {
            for (uint32_t sx = x * w / toW; sx * toW < (x + 1) * w; ++sx) {
              // Shares are whole numbers when a source pixel counts toW units and a target pixel
              // w. From 3 to 2 pixels, target 0 takes 2 units of the first pixel and 1 of the
              // second, (2a + b) / 3. The loop bounds admit only overlapping pixels, so the
              // unsigned differences cannot wrap.
              const double shareX = std::min((sx + 1) * toW, (x + 1) * w) - std::max(sx * toW, x * w);
              const double shareY = std::min((sy + 1) * toH, (y + 1) * h) - std::max(sy * toH, y * h);
              sum += shareX * shareY * Sample(image, sx, sy, last);
            }
          }
          ASSERT_NEAR(Sample(small, x, y, last), sum / (w * h), 1.01) << format << " " << x << " " << y;
        }
      }
    }
  }
  // Reduction by area refuses to enlarge, even in one direction alone.
  EXPECT_THROW(ReduceToolkitImageByArea(Random(0, 4, 4), 5, 4), CZelException);
}

TEST(ToolkitResize, DoublingKeepsThePixels) {
  ToolkitImage row = CreateToolkitImage(0, 4, 1);
  for (int x = 0; x < 4; ++x) std::memset(row.data + 3 * x, x < 2 ? 0 : 255, 3);
  const ToolkitImage wide = UpscaleToolkitImage2x(row);
  // Even columns repeat the source, and odd ones lie between two pixels: halfway from 0 to 255 is
  // 127.5, rounded to 128. Beside the edge the curve would pass below 0 and above 255, and it is
  // clipped.
  for (uint32_t x = 0; x < 8; ++x)
    for (uint32_t y = 0; y < 2; ++y)
      EXPECT_EQ(Sample(wide, x, y, 1), (std::array{0, 0, 0, 128, 255, 255, 255, 255})[x]);
  for (const uint16_t format : {0, 2, 254, 255}) {
    for (const auto& [w, h] : {std::pair{1u, 1u}, {2u, 3u}, {130u, 90u}}) {
      const ToolkitImage image = Random(format, w, h), twice = UpscaleToolkitImage2x(image);
      for (uint32_t y = 0; y < h; ++y)
        for (uint32_t x = 0; x < w; ++x) ASSERT_EQ(Sample(twice, 2 * x, 2 * y, 1), Sample(image, x, y, 1));
    }
  }
}

TEST(ToolkitResize, InterpolationFollowsItsRules) {
  ToolkitImage two = CreateToolkitImage(2, 2, 1);
  const uint16_t pixels[] = {1000, 0, 0, 2000, 0, 0};
  std::memcpy(two.data, pixels, sizeof pixels);
  const ToolkitImage four = ResampleToolkitImageBilinear(two, 4, 1);
  // Pixel centres are matched: target 1 lies at 1.5 / 2 - 0.5 = 0.25 of the way from 1000 to 2000,
  // hence 1250. The outer two fall beyond the end pixels and repeat them.
  for (uint32_t x = 0; x < 4; ++x) EXPECT_EQ(Sample(four, x, 0, 0), (std::array{1000, 1250, 1750, 2000})[x]);
  for (const uint16_t format : {0, 2, 254, 255}) {
    const ToolkitImage image = Random(format, 23, 17);
    // At the same size each target falls exactly on a source pixel, so nothing may change, not
    // even by rounding.
    ExpectSame(ResampleToolkitImageBicubic(image, 23, 17), image);
    ExpectSame(ResampleToolkitImageBilinear(image, 23, 17), image);
  }
  const ToolkitImage near = ResampleToolkitImageNearest(Random(8, 4, 1), 2, 1);
  // The middle of target 0 is at 0.5 * 4 / 2 = 1, so the second source pixel is taken, not the
  // first.
  EXPECT_EQ(Sample(near, 0, 0, 0), Sample(Random(8, 4, 1), 1, 0, 0));
}

TEST(ToolkitResize, GivesWhatWasWorkedOutByHand) {
  using Line = std::vector<int>;
  using Resize = std::function<ToolkitImage(const ToolkitImage&, uint32_t width, uint32_t height)>;
  const Resize doubled = [](const ToolkitImage& image, uint32_t, uint32_t) { return UpscaleToolkitImage2x(image); };
  // Halving works on one direction at a time, so the wrapper picks the one in which the line lies.
  // The wanted size is ignored, as the function fixes it.
  const Resize halved = [](const ToolkitImage& image, uint32_t, uint32_t) {
    return image.width > 1 ? HalveToolkitImageWidth(image) : HalveToolkitImageHeight(image);
  };
  // Bicubic puts target x at x * 4 / 6, without the half pixel shift of bilinear: target 3 falls
  // on source 2 and gives 54000, and target 1 at 2/3 dips by 27000 * 4 / 27 to 23000. The doubled
  // values fit the weights -1, 5, 5, -1 over 8: (-800 + 4000 + 4000 - 1600) / 8 = 700. Halving
  // cuts 15.5 to 15 and keeps an odd last pixel.
  const struct {
    const char* what;
    Resize resize;
    uint16_t format;
    Line from, to;
    int tolerance;
  } cases[] = {
      {"bicubic",
       ResampleToolkitImageBicubic,
       2,
       {27000, 27000, 54000, 54000},
       {27000, 23000, 36000, 54000, 56000, 54000},
       0},
      {"bicubic", ResampleToolkitImageBicubic, 0, {54, 54, 108, 108}, {54, 46, 72, 108, 112, 108}, 1},
      {"bilinear", ResampleToolkitImageBilinear, 2, {1000, 2000}, {1000, 1250, 1750, 2000}, 0},
      {"doubled", doubled, 2, {800, 800, 1600, 1600}, {800, 700, 800, 1200, 1600, 1700, 1600, 1600}, 0},
      {"halved", halved, 2, {10, 21, 30, 50, 7}, {15, 40, 7}, 0},
  };
  for (const auto& c : cases) {
    // Each line is laid out once as a row and once as a column, so both directions must follow the
    // same rule.
    for (const bool column : {false, true}) {
      const auto from = static_cast<uint32_t>(c.from.size()), to = static_cast<uint32_t>(c.to.size());
      const ToolkitImage image = CreateToolkitImage(c.format, column ? 1 : from, column ? from : 1);
      for (uint32_t i = 0; i < from; ++i)
        std::memcpy(image.data + i * (column ? image.stride : GetToolkitBytesPerPixel(c.format)), &c.from[i],
                    c.format ? 2 : 1);
      const ToolkitImage result = c.resize(image, column ? 1 : to, column ? to : 1);
      for (uint32_t i = 0; i < to; ++i)
        EXPECT_NEAR(Sample(result, column ? 0 : i, column ? i : 0, 0), c.to[i], c.tolerance)
            << c.what << column << ": " << i;
    }
  }
}

TEST(ToolkitResize, ReachesEverySize) {
  for (const uint16_t format : {0, 2, 254, 255}) {
    for (const auto& [w, h, toW, toH] : {std::tuple{100u, 10u, 150u, 100u},
                                         {100u, 10u, 100u, 5u},
                                         {7u, 7u, 7u, 7u},
                                         {30u, 40u, 10u, 300u},
                                         {50u, 3u, 0u, 9u},
                                         {1u, 1u, 33u, 2u}}) {
      ToolkitImage image = CreateToolkitImage(format, w, h);
      for (uint32_t y = 0; y < h; ++y)
        std::memset(image.data + y * image.stride, 0x44, w * GetToolkitBytesPerPixel(format));
      const ToolkitImage result = ResizeToolkitImage(image, toW, toH);
      // A width of zero is raised to one, as the case from 50 x 3 to 0 x 9 shows.
      ASSERT_EQ(result.width, std::max(toW, 1u));
      ASSERT_EQ(result.height, toH);
      // Whatever steps a size is reached by, a flat picture must stay flat. Equal bytes of 0x44
      // read as 0x4444 in the 16 bit formats.
      for (uint32_t y = 0; y < toH; ++y)
        for (uint32_t x = 0; x < result.width; ++x)
          ASSERT_NEAR(Sample(result, x, y, 1), format == 0 ? 0x44 : 0x4444, 1);
    }
  }
  EXPECT_THROW(ResizeToolkitImage(CreateToolkitImage(0, 0, 5), 9, 9), CZelException);
  EXPECT_THROW(ResizeToolkitImage(Random(8, 5, 5), 9, 9), CZelException);
}

TEST(ToolkitResize, ResultsDoNotDependOnTheWorkers) {
  const ToolkitImage image = Random(2, 301, 207);
  // The sizes cover a reduction, a small enlargement and one to more than twice the size.
  for (const auto& [w, h] : {std::pair{150u, 99u}, {400u, 300u}, {700u, 900u}}) {
    SetWorkerCountOverride(1);
    const ToolkitImage alone = ResizeToolkitImage(image, w, h);
    SetWorkerCountOverride(8);
    ExpectSame(ResizeToolkitImage(image, w, h), alone);
    // The override holds for the whole process, so it is released before other tests run.
    SetWorkerCountOverride(0);
  }
}

TEST(ToolkitFilters, Smooth) {
  for (const uint16_t format : {0, 2}) {
    ToolkitImage image = CreateToolkitImage(format, 5, 5);
    for (uint32_t y = 0; y < 5; ++y) std::memset(image.data + y * image.stride, 0, 5 * GetToolkitBytesPerPixel(format));
    image.data[2 * image.stride + 2 * GetToolkitBytesPerPixel(format)] = 60;
    const ToolkitImage smooth = SmoothToolkitImage5Point(image);
    // The pixel itself weighs 2 of 6 parts and a direct neighbour 1 of 6, so the 60 leaves 20 here
    // and 10 beside it.
    EXPECT_EQ(Sample(smooth, 2, 2, 0), 20);
    EXPECT_EQ(Sample(smooth, 2, 1, 0), 10);
    EXPECT_EQ(Sample(smooth, 2, 1, 1), 0);
    const ToolkitImage blurred = GaussianBlurToolkitImage(image, 1);
    // With radius 1 the weights in a row are exp(-0.5), 1, exp(-0.5), divided by their sum 2.213.
    // The square is for rows and columns together: 60 / 4.898 = 12.25, and 0.51 allows for
    // rounding.
    EXPECT_NEAR(Sample(blurred, 2, 2, 0), 60 / std::pow(1 + 2 * std::exp(-0.5), 2), 0.51);
  }
  EXPECT_THROW(SmoothToolkitImage5Point(Random(0, 4, 10)), CZelException);
  EXPECT_THROW(GaussianBlurToolkitImage(Random(0, 4, 10), 201), CZelException);
}

TEST(ToolkitExchange, KeepsEveryPixelWhateverTheWidth) {
  // Widths from 1 to 17 leave every possible remainder after groups of up to 16 pixels, so
  // leftover pixels at the end of a row are covered.
  for (uint32_t width = 1; width <= 17; ++width) {
    const auto image = SampleImage({width + 2, 6}, kZelColorModel_BGR);
    image->SetValidRect(1, 1, width, 4);
    const ToolkitImage toolkit = CreateToolkitImageFromZelImage(*image);
    const auto back = CreateZelImageFromToolkitImage(toolkit);
    EXPECT_EQ(back->colorModel, kZelColorModel_RGB);
    const auto copy = CZelImage::CreateLike(*image, kZelColorModel_BGR, kZelPixelOrder_Planar, true, 16);
    ASSERT_TRUE(CopyToolkitImageIntoZelImage(toolkit, *copy));
    for (uint32_t y = 0; y < 4; ++y) {
      for (uint32_t x = 0; x < width; ++x) {
        for (uint32_t c = 0; c < 3; ++c) {
          // The way back yields RGB from a BGR source, so channel c is found at 2 - c. The result
          // has no margin, while the copy below keeps the valid rectangle at (1, 1).
          ASSERT_EQ(SampleAt(*back, x, y, 2 - c), SampleAt(*image, x + 1, y + 1, c));
          ASSERT_EQ(SampleAt(*copy, x + 1, y + 1, c), SampleAt(*image, x + 1, y + 1, c));
        }
      }
    }
  }
  EXPECT_THROW(CreateZelImageFromToolkitImage(Random(254, 2, 2)), CZelException);
  EXPECT_FALSE(CopyToolkitImageIntoZelImage(Random(10, 2, 2), *SampleImage({2, 2}, 2, kZelPixelOrder_Interleaved)));
}

TEST(ToolkitExchange, BitmapsInMemoryComeBack) {
  const ToolkitImage image = Random(0, 3, 4);
  const ZelDib dib = ExportToolkitImageToDib(image);
  // A row of 3 pixels has 9 bytes and is padded to 12, as bitmaps need multiples of four. The
  // header takes the 40.
  EXPECT_EQ(dib.size(), 40u + 12 * 4);
  ToolkitImage back = ImportDibAsToolkitImageBGR8(dib);
  // A bitmap has no place for the aux words, so they are copied over before ExpectSame looks at
  // aux2.
  back.CopyAttributes(image);
  ExpectSame(back, image);
  // This import widens by a plain shift, without the 127 that conversion between toolkit formats
  // adds.
  EXPECT_EQ(Sample(ImportDibAsToolkitImageBGR16(dib), 2, 3, 1), Sample(image, 2, 3, 1) << 8);
  // The places are the width, height, bit count and compression of the bitmap header. Height 5
  // needs 5 * 12 = 60 bytes of pixels where 48 are present.
  for (const auto& [place, value] : {std::pair{4, 200}, {8, 0}, {8, 5}, {14, 32}, {16, 1}}) {
    ZelDib damaged = dib;
    damaged[place] = static_cast<uint8_t>(value);
    EXPECT_THROW(ImportDibAsToolkitImageBGR8(damaged), CZelException) << place;
  }
  EXPECT_THROW(ImportDibAsToolkitImageBGR8({}), CZelException);
}

}  // namespace
