// Pictures on their way into HEIF files.
#include "proc/colour/heif_planes.h"

#include <gtest/gtest.h>

using namespace zel;

namespace {

using Codes = std::array<int, 3>;

// Colour planes have half the columns but all the rows, so x is halved and y is not.
Codes At(const HeifPicture& picture, uint32_t x, uint32_t y) {
  return {picture.planes[0].Row(y)[x], picture.planes[1].Row(y)[x / 2], picture.planes[2].Row(y)[x / 2]};
}

void Fill(CZelImage& image, const std::array<uint16_t, 3>& color) {
  // Works for planar and interleaved pictures: the channel pointer gives the first sample, and
  // bytes per pixel / 2 is the distance to the next in 16-bit units.
  for (uint32_t y = 0; y < image.height; ++y)
    for (uint32_t x = 0; x < image.width; ++x)
      for (int c = 0; c < 3; ++c)
        reinterpret_cast<uint16_t*>(image.GetChannelPointerByCode(kZelChannel_Red + c) +
                                    size_t{y} * image.rowBytes)[x * image.GetBytesPerPixel() / 2] = color[c];
}

}  // namespace

TEST(HeifPlanes, KnownColoursInEveryLayout) {
  // Codes have 10 bits, with 512 as the middle of both colour planes, where white lies. Red has a
  // luminance weight of 0.2627, and 0.2627 x 1023 = 268.7 is rounded to 269; its own difference
  // reaches the upper end.
  const struct {
    std::array<uint16_t, 3> color;
    Codes codes;
  } cases[] = {
      {{65535, 65535, 65535}, {1023, 512, 512}}, {{65535, 0, 0}, {269, 369, 1023}}, {{0, 65535, 0}, {694, 143, 41}}};
  for (const uint32_t model : {kZelColorModel_RGB, kZelColorModel_BGR})
    for (const uint32_t order : {kZelPixelOrder_Planar, kZelPixelOrder_Interleaved})
      for (const auto& [color, codes] : cases) {
        auto image = CZelImage::Create({7, 3}, model, order, true, 16);
        Fill(*image, color);
        const auto picture = ToHeifPicture(*image);
        ASSERT_TRUE(picture);
        EXPECT_EQ(picture->width, 6u);  // an odd column has no partner
        // Column 5 of row 2 is the last one kept, so wrong row or pixel distances would show here.
        EXPECT_EQ(At(*picture, 5, 2), codes) << model << " " << order;
      }
}

TEST(HeifPlanes, TakeTheValidPartOnly) {
  auto image = CZelImage::Create({20, 10}, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 16);
  // White fills exactly the valid part and the rest is left unset, so samples taken from outside
  // would change the codes.
  for (int plane = 0; plane < 3; ++plane)
    for (int y = 4; y < 8; ++y)
      for (int x = 6; x < 10; ++x) image->Samples<uint16_t>(plane)[y][x] = 65535;
  image->SetValidRect(tagZelRect{6, 4, 4, 4});
  const auto picture = ToHeifPicture(*image);
  ASSERT_TRUE(picture);
  for (uint32_t y = 0; y < 4; ++y)
    for (uint32_t x = 0; x < 4; ++x) EXPECT_EQ(At(*picture, x, y), (Codes{1023, 512, 512}));
  // One column has no partner to share its colour samples with, so no picture can be made.
  image->SetValidRect(tagZelRect{0, 0, 1, 10});
  EXPECT_FALSE(ToHeifPicture(*image));
  const auto empty = CZelImage::CreateNull();
  empty->bitsPerSample = 8;
  EXPECT_FALSE(ToHeifPicture(*empty));
  for (const uint32_t order : {kZelPixelOrder_Planar, kZelPixelOrder_Interleaved})  // three channels, but no colours
    EXPECT_FALSE(ToHeifPicture(*CZelImage::Create({4, 4}, kZelColorModel_Three, order, true, 16)));
  auto grey = CZelImage::Create({4, 4}, kZelColorModel_Mono, kZelPixelOrder_Interleaved, true, 8);
  // Grey without colour gets 512 in both colour planes, and 8 bits are accepted.
  EXPECT_EQ(At(*ToHeifPicture(*grey), 0, 0), (Codes{0, 512, 512}));
}

TEST(HeifPlanes, ComeBackFromTheirCodes) {
  for (const uint32_t width : {1u, 2u, 5u, 64u}) {
    HeifPicture picture;
    picture.width = width;
    picture.height = 2;
    // Rounded up, so the last column of an odd width has a colour sample of its own: 5 columns
    // need 3.
    const uint32_t stored = (width + 1) / 2;
    picture.planes[0] = {width, 2, std::vector<uint16_t>(width * 2, 500)};
    // 612 and 412 lie 100 above and below the middle, so the factors can be read off the sums
    // below.
    picture.planes[1] = {stored, 2, std::vector<uint16_t>(stored * 2, 612)};
    picture.planes[2] = {stored, 2, std::vector<uint16_t>(stored * 2, 412)};
    CZelImage::Ref image;
    ASSERT_EQ(FromHeifPicture(picture, image), kZelError_None) << width;
    for (const uint32_t x : {0u, width - 1}) {
      // The fraction is dropped, 352.54 to 352, and the 10-bit code times 64 fills 16 bits.
      EXPECT_EQ(image->Samples<uint16_t>(0)[1][x], 352 * 64) << width;  // 500 - 147.46
      EXPECT_EQ(image->Samples<uint16_t>(1)[1][x], 540 * 64) << width;  // 500 - 16.455 + 57.135
      EXPECT_EQ(image->Samples<uint16_t>(2)[1][x], 688 * 64) << width;  // 500 + 188.14
    }
    picture.planes[2].samples.clear();
    picture.planes[2].width = 0;
    EXPECT_EQ(FromHeifPicture(picture, image), kZelError_NotInitialized);
    // The third plane is still missing here, so the depth must be checked before the planes.
    picture.bits = 8;
    EXPECT_EQ(FromHeifPicture(picture, image), kZelError_NotSupported);
  }
}
