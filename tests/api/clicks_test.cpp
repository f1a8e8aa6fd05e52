// A host clicks into a picture, and the clicked place turns grey.
#include "tests/api/opened_photo.h"
#include "tests/support/raw_photo.h"

using namespace zel;
using namespace zel::test;

namespace {
struct Clicks : Started {};
}  // namespace

TEST_F(Clicks, IntoRawDataMakeThePlaceGrey) {
  const ColourChart chart(640, 480);
  const auto file = Or2Photo(ShotOf(chart.width, chart.height), MosaicOf(chart.photo, chart.width, chart.height)).bytes;
  const OpenedPhoto photo({file.begin(), file.end()}, "photo.or2");
  const auto mosaic = photo.Develop({}, nullptr, nullptr, kZelProcessSequenceType_Decode);
  ASSERT_TRUE(mosaic);
  ASSERT_EQ(mosaic->colorModel, static_cast<uint32_t>(kZelColorModel_Mosaic));

  std::vector<double> bins(17);
  EXPECT_EQ(ZelCalculateRawHistogram(photo.server, 0, HandleOf(mosaic.get()), 17, bins.data()), kZelError_None);
  EXPECT_GT(*std::ranges::max_element(bins), 0);

  // A patch with a colour, then one that is grey already.
  for (const uint32_t column : {6u, 1u}) {
    SCOPED_TRACE(column);
    const tagZelPoint place{static_cast<int32_t>(column * 80 + 40), 280};
    Handle recipe;
    ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
    ASSERT_EQ(ZelGetClickWhiteBalanceRecipe(photo.server, place, 0, HandleOf(mosaic.get()), recipe), kZelError_None);
    ASSERT_EQ(ZelSetRecipe(recipe, photo.server), kZelError_None);
    const auto image = photo.Develop();
    ASSERT_TRUE(image);
    const auto at = [&](uint32_t c) { return image->Samples<uint16_t>(c)[place.y][place.x] / 257.0; };
    EXPECT_NEAR(at(0), at(1), 3);
    EXPECT_NEAR(at(2), at(1), 3);
  }
}
