// Settings of tone and colour, as a host writes them and sees them in the picture.
#include "colour/curves/curve_records.h"
#include "colour/looks/lookset_profiles.h"
#include "tests/api/opened_photo.h"

using namespace zel;
using namespace zel::test;

namespace {

// Each test opens the same striped photo, sets an edit on its server, develops it and reads a
// pixel from the middle of a stripe.
struct EditedColours : Started {
  // Four fields: grey, red, blue, green.
  static OpenedPhoto Photo() {
    // Rows are filled as blue, green, red; x / 16 picks the stripe, so x = 20 falls in field 1,
    // the red one.
    Bytes pixels;
    for (int y = 0; y < 64; ++y)
      for (int x = 0; x < 64; ++x)
        for (const int value : kFields[x / 16]) pixels.push_back(static_cast<uint8_t>(value));
    return OpenedPhoto(CompressJpeg(pixels, 64, 64, {.quality = 100}));
  }
  using Colour = std::array<int, 3>;
  static constexpr int kFields[4][3] = {{100, 100, 100}, {60, 60, 200}, {200, 80, 40}, {60, 180, 60}};  // B, G, R

  // Gives red, green, blue, the reverse of the order in kFields. Column field * 16 + 8 is the
  // middle of a stripe (24 for field 1), away from the borders where JPEG blends neighbouring
  // colours.
  static Colour FieldOf(const CZelImage& image, uint32_t field) {
    Colour colour;
    for (uint32_t c = 0; c < 3; ++c) {
      const uint8_t* at = image.GetChannelPointerByCode(6 + c) + size_t{32} * image.rowBytes +
                          size_t{field * 16 + 8} * image.GetBytesPerPixel();
      // The second byte of a little-endian 16-bit sample is the high one: 0x9600 reads as 150, on
      // the scale of an 8-bit sample.
      colour[c] = image.bitsPerSample == 16 ? at[1] : at[0];
    }
    return colour;
  }
};

int Spread(const std::array<int, 3>& colour) {
  const auto [least, most] = std::minmax_element(colour.begin(), colour.end());
  return *most - *least;
}

}  // namespace

TEST_F(EditedColours, AToneCurveLiftsWhatItIsDrawnFor) {
  const OpenedPhoto photo = Photo();
  ZelToneCurveSet curves;
  InitToneCurveSet(&curves);
  curves.master.pointCount = 3;
  // The point lies at 100, the value of the grey field, so the expected 150 does not hang on how
  // the curve runs between its points.
  curves.master.points[1] = {100, 150};
  curves.master.points[2] = {255, 255};
  ASSERT_EQ(ZelSetPropertyData(photo.server, kZelPropertyToneCurveSet, 0, sizeof curves, &curves), kZelError_None);
  auto image = photo.Develop();
  ASSERT_TRUE(image);
  EXPECT_NEAR(FieldOf(*image, 0)[1], 150, 3);

  // A fresh set has to bring the grey back to 100, so a new curve must not be laid over the result
  // of the last one.
  InitToneCurveSet(&curves);
  ASSERT_EQ(ZelSetPropertyData(photo.server, kZelPropertyToneCurveSet, 0, sizeof curves, &curves), kZelError_None);
  image = photo.Develop();
  ASSERT_TRUE(image);
  EXPECT_NEAR(FieldOf(*image, 0)[1], 100, 2);
}

// While a user moves one of them to and fro, the other counts, and so does the curve that was drawn.
TEST_F(EditedColours, TheSlidersOfTheCurveTakeNothingAway) {
  const OpenedPhoto photo = Photo();
  const auto slide = [&](ZelPropertyID id, double value) { ASSERT_EQ(Set(photo.server, id, value), kZelError_None); };
  const auto grey = [&] { return FieldOf(*photo.Develop(), 0)[1]; };
  ZelToneCurveSet curves;
  InitToneCurveSet(&curves);
  curves.master.pointCount = 3;
  curves.master.points[1] = {100, 130};
  curves.master.points[2] = {255, 255};
  ASSERT_EQ(Set(photo.server, kZelPropertyToneCurveSet, curves), kZelError_None);
  const int drawn = grey();
  slide(kZelPropertyToneCurveBrightness, 30);
  const int bright = grey();
  EXPECT_GT(bright, drawn + 20);
  for (const double contrast : {30, 61, 40, 100}) slide(kZelPropertyToneCurveContrast, contrast);
  // Copied while brightness is 30 and contrast is 100: the copy has to find the drawn point again
  // from what it holds itself.
  Handle copy;
  ASSERT_EQ(ZelCopyObject(photo.server, &copy), kZelError_None);
  slide(kZelPropertyToneCurveContrast, 0);
  // Compared exactly, so that even one level of rounding left behind by the four contrast values
  // would show.
  EXPECT_EQ(grey(), bright);
  slide(kZelPropertyToneCurveBrightness, 0);
  EXPECT_EQ(grey(), drawn);

  for (const ZelPropertyID id : {kZelPropertyToneCurveContrast, kZelPropertyToneCurveBrightness})
    ASSERT_EQ(Set(copy, id, 0.0), kZelError_None);
  const auto middle = Get<ZelToneCurveSet>(copy, kZelPropertyToneCurveSet).master.points[1];
  EXPECT_EQ(std::pair(middle.x, middle.y), std::pair(100u, 130u));
}

TEST_F(EditedColours, HueRotationTurnsRedTowardsYellow) {
  const OpenedPhoto photo = Photo();
  ASSERT_EQ(Set(photo.server, kZelPropertyHueRotation, 30.0), kZelError_None);
  const auto image = photo.Develop();
  ASSERT_TRUE(image);
  // Green and blue both start at 60 in the red field, so a gap of more than 50 has to come from
  // the rotation.
  const auto [red, green, blue] = FieldOf(*image, 1);
  EXPECT_GT(green, blue + 50);
}

TEST_F(EditedColours, AHueAxisChangesItsOwnColours) {
  const OpenedPhoto photo = Photo();
  const ZelHueAxisChange withoutRed{0, -10, 0};
  ASSERT_EQ(ZelSetPropertyData(photo.server, kZelPropertyColorAdjustRed, 0, sizeof withoutRed, &withoutRed),
            kZelError_None);
  const auto image = photo.Develop();
  ASSERT_TRUE(image);
  // Red starts with a spread of 200 - 60 = 140 and has to end nearly grey; blue keeps 200 - 40 =
  // 160 and green 180 - 60 = 120.
  EXPECT_LE(Spread(FieldOf(*image, 1)), 6);
  EXPECT_NEAR(Spread(FieldOf(*image, 2)), 160, 6);
  EXPECT_NEAR(Spread(FieldOf(*image, 3)), 120, 6);
}
