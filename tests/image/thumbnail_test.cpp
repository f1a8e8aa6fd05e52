/*
 * Checks that ZelMakeThumbnailImage scales a picture into a 160 x 120 frame, centres it between
 * black bars and reports where it was placed, and that missing pictures are refused.
 */
#include "image/thumbnail.h"

#include <gtest/gtest.h>

namespace {

TEST(Thumbnail, FitsThePictureBetweenBars) {
  struct Case {
    tagZelSize size;
    tagZelRect placed;
  };
  // 600 x 400 becomes 160 wide and 106.67, rounded 107, high, with (120 - 107) / 2 = 6 rows above.
  // 10000 x 10 would be 0.16 high and is kept at one row.
  for (const auto& [size, placed] : {Case{{600, 400}, {0, 6, 160, 107}},
                                     {{400, 600}, {40, 0, 80, 120}},
                                     {{10000, 10}, {0, 59, 160, 1}},
                                     {{160, 120}, {0, 0, 160, 120}}}) {
    const auto image = CZelImage::Create(size, kZelColorModel_RGB, kZelPixelOrder_Interleaved, true, 16);
    for (uint32_t y = 0; y < size.height; ++y) {
      for (uint32_t x = 0; x < size.width; ++x) image->Samples<uint16_t>(0)[static_cast<int32_t>(y)][3 * x] = 200 << 8;
    }
    CZelImage::Ref thumbnail;
    tagZelRect at{};
    ASSERT_EQ(ZelMakeThumbnailImage(image.get(), &thumbnail, &at), kZelError_None);
    EXPECT_EQ(at.x, placed.x);
    EXPECT_EQ(at.y, placed.y);
    EXPECT_EQ(at.width, placed.width);
    EXPECT_EQ(at.height, placed.height);
    EXPECT_EQ(thumbnail->width, 160u);
    EXPECT_EQ(thumbnail->height, 120u);
    const uint8_t* red = thumbnail->GetChannelPointerByCode(6);
    const auto redAt = [&](int32_t x, int32_t y) {
      return red[y * thumbnail->rowBytes + x * thumbnail->GetBytesPerPixel()];
    };
    EXPECT_EQ(redAt(at.x + at.width / 2, at.y + at.height / 2), 200);
    // The third and later sizes may leave no corner bar: 160 x 120 fills the frame, so there is
    // nothing black to look for.
    if (at.x + at.y > 0) {
      EXPECT_EQ(redAt(0, 0), 0);
    }
  }
  CZelImage::Ref thumbnail;
  tagZelRect at;
  EXPECT_EQ(ZelMakeThumbnailImage(nullptr, &thumbnail, &at), kZelError_NullPointer);
  EXPECT_EQ(ZelMakeThumbnailImage(CZelImage::CreateNull().get(), &thumbnail, &at), kZelError_NullPointer);
}

}  // namespace
