// RAW files as a host develops them: the picture looks like the photo that their data were made from.
#include "tests/api/opened_photo.h"
#include "tests/support/raw_photo.h"

using namespace zel;
using namespace zel::test;

namespace {

constexpr uint32_t kWidth = 640, kHeight = 480;

struct RawFiles : Started {
  static const ColourChart& Chart() {
    static const ColourChart chart(kWidth, kHeight);
    return chart;
  }
  static std::string Or2File() {
    const auto file = Or2Photo(ShotOf(kWidth, kHeight), MosaicOf(Chart().photo, kWidth, kHeight)).bytes;
    return {file.begin(), file.end()};
  }
};

// The mean of the inner half of a patch, on 0 to 255.
double MeanOf(const CZelImage& image, uint32_t column, uint32_t row, uint32_t channel) {
  const uint32_t width = image.ValidWidth() / ColourChart::kColumns, height = image.ValidHeight() / ColourChart::kRows;
  const uint32_t left = image.ValidX() + column * width + width / 4, top = image.ValidY() + row * height + height / 4;
  double sum = 0;
  for (uint32_t y = top; y < top + height / 2; ++y) {
    const uint8_t* line = image.GetChannelPointerByCode(kZelChannel_Red + channel) + size_t{y} * image.rowBytes;
    for (uint32_t x = left; x < left + width / 2; ++x)
      sum += LoadAs<uint16_t>(line + size_t{x} * image.GetBytesPerPixel());
  }
  return sum / (width / 2) / (height / 2) / 257;
}

void ExpectChart(const CZelImage& image, const ColourChart& chart) {
  for (uint32_t row = 0; row < ColourChart::kRows; ++row) {
    for (uint32_t column = 0; column < ColourChart::kColumns; ++column) {
      const uint16_t* expected = chart.Patch(column, row);
      const bool grey = expected[0] == expected[1] && expected[1] == expected[2];
      for (uint32_t c = 0; c < 3; ++c)
        EXPECT_NEAR(MeanOf(image, column, row, c), expected[c] / 257.0, grey ? 2 : 2.55)
            << "patch " << column << ", " << row << ", channel " << c;
    }
  }
}

}  // namespace

TEST_F(RawFiles, LookLikeThePhotoAtHalfSize) {
  const OpenedPhoto photo(Or2File(), "photo.or2");
  const tagZelSize whole = photo.Size();
  EXPECT_EQ(whole.width, kWidth);
  EXPECT_EQ(whole.height, kHeight);
  const auto image = photo.Develop({kWidth / 2, kHeight / 2});
  ASSERT_TRUE(image);
  EXPECT_EQ(image->ValidWidth(), kWidth / 2);
  EXPECT_EQ(image->bitsPerSample, 16u);
  ExpectChart(*image, Chart());
}

TEST_F(RawFiles, LookLikeThePhotoAtFullSize) {
  const OpenedPhoto photo(Or2File(), "photo.or2");
  const auto image = photo.Develop();
  ASSERT_TRUE(image);
  EXPECT_EQ(image->ValidWidth(), kWidth);
  ExpectChart(*image, Chart());
}
