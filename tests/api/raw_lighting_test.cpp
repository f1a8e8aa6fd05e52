// Shadows, highlights and automatic brightness of RAW files as a host sees them.
#include "container/maker_note/colour_data_layouts.h"
#include "imageserver/image_server.h"
#include "tests/api/lens_photo.h"
#include "tests/api/raw_scene.h"
#include "tests/support/lossless_frame.h"
#include "tests/support/sample_image.h"

using namespace zel;
using namespace zel::test;

namespace {

// Checks how shadows, highlights, automatic brightness and the rows of tone curves change the
// light of synthetic RAW files. Each test draws a scene as a function of place, opens it as a
// photo for one or more cameras, sets the lighting on its server and reads light or codes at
// places whose true light is known. Settings stay until they are set again, so the tests develop a
// plain picture first and compare later ones with it. The same results must come at half size, in
// parts of a photo, in work done in levels and after other requests.
struct RawLighting : Started {};

// Large enough for the shrink image to be coarser than the photo.
constexpr uint32_t kWidth = 1152, kHeight = 384, kEdge = kWidth / 2;
// Halves in both directions, so place (x, y) of the full picture is found at (x / 2, y / 2).
constexpr tagZelSize kHalf{kWidth / 2, kHeight / 2};
constexpr uint32_t kCameras[] = {0, kToningCamera, kNewestCamera};

// A shadow beside a bright area. The lower third has fine stripes, the top right corner fills the sensor.
SceneLight ShadowAndLight(double x, double y) {
  // Light above 1 is more than the sensor can hold, so this corner is clipped to white.
  if (x > kWidth - 96 && y < 64) return Grey(1.5);
  // Stripes are 4 columns wide and differ by 10 % up and down, from row 256 on. Above that row the
  // factor is 1 and both halves are flat.
  const double stripes = y < 2 * kHeight / 3 ? 1 : static_cast<int>(x / 4) % 2 ? 1.1 : 0.9;
  return Grey(x < kEdge ? 0.025 * stripes : y < 2 * kHeight / 3 ? 0.75 : 0.3 * stripes);
}

// Bright and dark in patches of every size, with no symmetry.
SceneLight Patchy(double x, double y) {
  // The exponent runs from -3 to 3 at most, so the light stays between 0.01 and 0.64 and even red,
  // at 1.1 times that, does not clip.
  const double light = 0.08 * std::exp2(2 * std::sin(x * x / 9000 + y / 23) + std::cos(y * y / 4000 - x / 31));
  return {1.1 * light, light, 0.8 * light};
}

// Sharpening is switched off because it draws its own bright and dark lines along edges, which the
// tests would take for halos. As in other helpers with ASSERT, a failure ends the helper and not
// the test that calls it.
void SetLighting(const OpenedPhoto& photo, double shadow, double highlight) {
  ASSERT_NE(photo.Size().width, 0u);
  ASSERT_EQ(Set(photo.server, kZelPropertySharpnessStrength, 0.0), kZelError_None);
  ASSERT_EQ(Set(photo.server, kZelPropertyShadow, shadow), kZelError_None);
  ASSERT_EQ(Set(photo.server, kZelPropertyHighlight, highlight), kZelError_None);
}

// Needs both calls: the value gives the strength, the state switches the function on. Strength 0
// is not off; a dark photo is brightened with it too.
void SetAutomatic(const OpenedPhoto& photo, uint32_t strength) {
  ASSERT_EQ(Set(photo.server, kZelPropertyAutoBrightness, strength), kZelError_None);
  ASSERT_EQ(ZelSetPropertyState(photo.server, kZelPropertyAutoBrightness, 1), kZelError_None);
}

// Mean absolute difference in codes over the pixels of the first picture. The second must be at
// least as large, and neither may be empty. Differences of opposite sign cannot cancel out.
double MeanDistance(const CZelImage& a, const CZelImage& b) {
  double sum = 0;
  for (uint32_t y = 0; y < a.ValidHeight(); ++y)
    for (uint32_t x = 0; x < a.ValidWidth(); ++x) sum += std::abs(CodeAt(a, x, y) - CodeAt(b, x, y));
  return sum / a.ValidWidth() / a.ValidHeight();
}

}  // namespace

TEST_F(RawLighting, MeasuresTheSourceOnceForAllMovesOfASlider) {
  const OpenedPhoto photo(RawFileOf(ShadowAndLight, kWidth, kHeight, 0), "photo.or2");
  const auto measured = [&](double shadow) {
    SetLighting(photo, shadow, 0);
    photo.Develop();
    // Reaches into the server for the image it keeps between develops. Getting the same one after
    // the shadows went from 2 to 3 shows that nothing was measured anew.
    return As<CZelImageServer>(ObjectOf(photo.server))->kept.shrinkImage;
  };
  const auto first = measured(2);
  ASSERT_TRUE(first);
  EXPECT_EQ(measured(3), first);
}

TEST_F(RawLighting, LiftsShadowsAndHoldsHighlightsWithoutHalos) {
  for (const uint32_t camera : kCameras) {
    const OpenedPhoto photo(RawFileOf(ShadowAndLight, kWidth, kHeight, camera), "photo.or2");
    SetLighting(photo, 0, 0);
    const auto plain = photo.Develop();
    ASSERT_TRUE(plain);
    // One slider is moved at a time, so each must leave the other side of the picture alone.
    for (const bool lifts : {true, false}) {
      SCOPED_TRACE(testing::Message() << "camera " << camera << (lifts ? ", shadows" : ", highlights"));
      SetLighting(photo, lifts ? 4 : 0, lifts ? 0 : -4);
      const auto full = photo.Develop(), half = photo.Develop(kHalf);
      ASSERT_TRUE(full && half);
      // Light relative to the develop without lighting, so the tone curve of the camera drops out
      // of the ratio.
      const auto gain = [&](uint32_t x, uint32_t y) { return LightAt(*full, x, y) / LightAt(*plain, x, y); };
      // Column 200 lies in the shadow and column 900 in the bright half. Lifting has to multiply
      // the shadow by 1.5 to 2.5 and leave the bright half within 1 %; holding back takes 10 to 30
      // % off the bright half and leaves the shadow.
      EXPECT_NEAR(gain(200, 150), lifts ? 2.0 : 1, lifts ? 0.5 : 0.01);
      EXPECT_NEAR(gain(900, 150), lifts ? 1 : 0.8, lifts ? 0.01 : 0.1);
      // The first column and the last but one are included, where a coarser image has no
      // neighbours on one side.
      for (const uint32_t x : {0u, 200u, 900u, kWidth - 2})
        EXPECT_NEAR(LightAt(*half, x / 2, 75) / LightAt(*full, x, 150), 1, 0.03) << x;

      // A halo would be a glow or a dark rim that fades away from the edge at column 576. Columns
      // from 2 to 59 pixels away on both sides must therefore have the code found far from it.
      for (uint32_t distance = 2; distance < 60; ++distance) {
        EXPECT_NEAR(CodeAt(*full, kEdge - 1 - distance, 150), CodeAt(*full, 200, 150), 1) << distance;
        EXPECT_NEAR(CodeAt(*full, kEdge + distance, 150), CodeAt(*full, 900, 150), 1.5) << distance;
      }
      // A curve for all pixels alike would take a tenth or more of the stripes' contrast.
      const uint32_t stripe = lifts ? 200 : 904;
      // Column 201 is in a dark stripe and 205 in the bright one beside it; 905 and 909 are such a
      // pair in the other half. Equal gain for both means that the contrast of the stripes
      // survives.
      EXPECT_NEAR(gain(stripe + 5, 330) / gain(stripe + 1, 330), 1, 0.015);
      // The clipped corner has to remain white in all three channels under either setting.
      for (uint32_t c = 0; c < 3; ++c) EXPECT_NEAR(CodeAt(*full, kWidth - 20, 20, c), 254, 1.5);
    }
  }
}

// The light around the sun grows steadily until it fills the sensor, and has to do so where it is held back.
TEST_F(RawLighting, DrawsNoRingAroundTheSun) {
  constexpr uint32_t kWay = 64;  // pixels for each stop
  // Light doubles every 64 columns and reaches 1 at column 256: column 192 has 0.5, column 0 has
  // 1/16. The last 32 columns are clipped.
  const Scene glow = [](double x, double) { return Grey(std::exp2((x - 256) / kWay)); };
  for (const uint32_t camera : kCameras) {
    const OpenedPhoto photo(RawFileOf(glow, 288, 64, camera), "photo.or2");
    for (const double exposure : {0.0, -1.0}) {
      SCOPED_TRACE(testing::Message() << "camera " << camera << ", exposure " << exposure);
      ASSERT_EQ(Set(photo.server, kZelPropertyExposureCompensation, exposure), kZelError_None);
      // Needed in each round, since the round before left the highlights at -5.
      SetLighting(photo, 0, 0);
      const auto plain = photo.Develop();
      SetLighting(photo, 0, -5);
      const auto held = photo.Develop();
      ASSERT_TRUE(plain && held);
      // Eight columns are an eighth of a stop, so growth in the scene itself is 0.125 between two
      // places.
      constexpr uint32_t kStep = kWay / 8;
      const auto growth = [](const CZelImage& image, uint32_t x) {
        return std::log2(LightAt(image, x + kStep, 32) / LightAt(image, x, 32));
      };
      // The last place read is 248, still short of the columns that clip.
      for (uint32_t x = 64; x < 256 - kStep; x += kStep) {
        // A ring shows as light that stops growing or falls, and then leaps to white. Growth must
        // therefore stay between 0.4 and 2 times that of the plain picture at every step.
        EXPECT_LT(growth(*held, x), 2 * growth(*plain, x)) << x;
        EXPECT_GT(growth(*held, x), 0.4 * growth(*plain, x)) << x;
      }
    }
  }
}

TEST_F(RawLighting, JudgesDarkAndBrightAfterTheExposure) {
  // Two stops multiply by 4, which takes the first step from 0.02 to 0.08, the light of the second
  // one.
  const Scene steps = [](double x, double) { return Grey(x < 64 ? 0.02 : x < 128 ? 0.08 : 0.18); };
  const OpenedPhoto photo(RawFileOf(steps, 192, 64, 0), "photo.or2");
  SetLighting(photo, 4, 0);
  const auto before = photo.Develop();
  ASSERT_EQ(Set(photo.server, kZelPropertyExposureCompensation, 2.0), kZelError_None);
  const auto brighter = photo.Develop();
  ASSERT_TRUE(before && brighter);
  // If the lift were chosen by the light before the exposure, the first step would still be
  // treated as 0.02 and come out brighter than the second one did.
  EXPECT_NEAR(CodeAt(*brighter, 32, 32), CodeAt(*before, 96, 32), 1.5);
  // 0.18 * 4 = 0.72 is no shadow any more, so the third step gets the exposure and no lift on top.
  EXPECT_NEAR(LightAt(*brighter, 160, 32), 0.72, 0.03);
}

// Corners that the correction brightens are no shadows.
TEST_F(RawLighting, JudgesThePictureWithoutItsVignetting) {
  constexpr uint32_t kColumns = LensShot::kWidth, kRows = LensShot::kHeight;
  for (const uint32_t camera : {0u, kNewestCamera}) {
    // An even light of 0.06 whose corners the lens darkens. After the correction the picture
    // should be flat again, so any difference left comes from the lighting.
    LensShot shot{.scene = [](double, double) { return 0.06; }, .optics = {.darkening = 0.5}, .camera = camera};
    const OpenedPhoto photo(shot.File(), "photo.or2");
    SetLighting(photo, 5, 0);
    ASSERT_EQ(Set(photo.server, kZelPropertyVignettingCorrection, 100.0), kZelError_None);
    ASSERT_EQ(ZelSetPropertyState(photo.server, kZelPropertyVignettingCorrection, 1), kZelError_None);
    if (camera != 0) SetAutomatic(photo, 1);
    for (const uint32_t divisor : {1u, 2u}) {
      const auto image = photo.Develop({kColumns / divisor, kRows / divisor});
      ASSERT_TRUE(image);
      const double middle = LightAt(*image, kColumns / 2 / divisor, kRows / 2 / divisor);
      // Proves that the shadows were lifted at all, by more than half of 0.06. Without it a
      // setting with no effect would pass the comparison of the corners.
      EXPECT_GT(middle, 0.09);
      // Judged before the correction, the corners would count as deeper shadows and end up
      // brighter than the middle.
      for (const uint32_t x : {8u, kColumns - 8})
        for (const uint32_t y : {8u, kRows - 8})
          EXPECT_NEAR(LightAt(*image, x / divisor, y / divisor) / middle, 1, 0.02) << camera << ", 1/" << divisor;
    }
  }
}

// These cameras store luminance and colour differences; here a dark and a bright half without colour.
TEST_F(RawLighting, LiftsTheShadowsOfRawDataOfReducedSize) {
  constexpr int kDark = 410, kBright = 12287, kNeutral = 16384;
  // The factor 0x21 gives the first component two samples for one of each of the others, so a pair
  // of pixels is stored as two luminances and two colour differences.
  FrameWriter frame(15, 128, 64, {0x21, 0x11, 0x11}, 1, 0);
  for (uint32_t i = 0; i < 128 * 64; ++i) {
    // The frame stores differences from a prediction. The first one starts from 16384, half the
    // range of 15 bits; column 64 of each row steps up to the bright value. The first column of
    // later rows is predicted from the row above, so it needs no step back.
    frame.Difference(i == 0 ? kDark - kNeutral : i % 128 == 64 ? kBright - kDark : 0);
    // Zero differences keep both colour components at their neutral start.
    if (i % 2 == 1) frame.Difference(0), frame.Difference(0);
  }
  ShotOptions shot = ShotOf(128, 64, {.red = 1024, .blue = 1024});
  shot.frame = frame.Finish();
  LensRecord{.optics = {}, .smallRaw = true}.AddTo(shot);
  const auto file = Or2Photo(shot).bytes;
  const OpenedPhoto photo({file.begin(), file.end()}, "photo.or2");
  SetLighting(photo, 4, 0);
  for (const uint32_t divisor : {1u, 2u}) {
    const auto image = photo.Develop({128 / divisor, 64 / divisor});
    ASSERT_TRUE(image);
    // 410 of 16384 is a light of 0.025, which the lift doubles. 12287 is 0.75 and stays as it is.
    // Rows are alike, so row 10 serves both sizes.
    EXPECT_NEAR(LightAt(*image, 20 / divisor, 10), 0.05, 0.005);
    EXPECT_NEAR(LightAt(*image, 100 / divisor, 10), 0.75, 0.02);
  }
}

TEST_F(RawLighting, BrightensADarkPhotoByItself) {
  for (const uint32_t camera : {kToningCamera, kNewestCamera}) {
    for (const double exposed : {0.25, 1.0}) {
      SCOPED_TRACE(testing::Message() << "camera " << camera << ", exposed " << exposed);
      // Runs over four stops with the middle at column 192: 0.18 when well exposed, 0.045 at a
      // quarter of that. The white patch in the corner checks that clipped areas stay white.
      const Scene ramp = [&](double x, double y) {
        return y < 24 && x < 48 ? Grey(1.5) : Grey(exposed * 0.18 * std::exp2((x - 192) / 96));
      };
      const OpenedPhoto photo(RawFileOf(ramp, 384, 128, camera), "photo.or2");
      SetLighting(photo, 0, 0);
      const auto plain = photo.Develop();
      ASSERT_TRUE(plain);
      // Holds the middle of the previous round, so each strength is compared with the one below it
      // and the first with no automatic brightness at all.
      double before = CodeAt(*plain, 192, 64);
      for (const uint32_t strength : {0u, 1u, 2u}) {
        SetAutomatic(photo, strength);
        const auto full = photo.Develop(), half = photo.Develop({192, 64});
        ASSERT_TRUE(full && half);
        const double middle = CodeAt(*full, 192, 64);
        // A photo with its middle at 0.18 needs no help, so no strength may move it. The dark one
        // has to gain 15 % in code at first and 5 % with each further strength.
        if (exposed == 1) {
          EXPECT_NEAR(middle, before, 1.5);
        } else {
          EXPECT_GT(middle, before * (strength == 0 ? 1.15 : 1.05));
        }
        before = middle;
        // Along the ramp both sizes must agree, the codes must keep rising without a flat or
        // reversed stretch, and red must equal blue so that greys stay grey.
        for (uint32_t x = 8; x < 384; x += 8) {
          EXPECT_NEAR(CodeAt(*half, x / 2, 32) / CodeAt(*full, x, 64), 1, 0.015) << x;
          EXPECT_GT(CodeAt(*full, x, 64), CodeAt(*full, x - 8, 64));
          EXPECT_NEAR(CodeAt(*full, x, 64, 0), CodeAt(*full, x, 64, 2), 1);
        }
        for (uint32_t c = 0; c < 3; ++c) EXPECT_NEAR(CodeAt(*half, 10, 5, c), 254, 1.5);
      }
    }
  }
}

// It makes up for two and a half stops at the most: what is darker was meant to be dark.
TEST_F(RawLighting, LeavesANightDark) {
  // The middle is a tenth of 0.18, about 3.3 stops darker, and so beyond what is made up for.
  const Scene night = [](double x, double) { return Grey(0.018 * std::exp2((x - 192) / 96)); };
  const OpenedPhoto photo(RawFileOf(night, 384, 128, kNewestCamera), "photo.or2");
  SetLighting(photo, 0, 0);
  SetAutomatic(photo, 2);
  // The range is narrow on both sides: brightening without a limit would overshoot it, and leaving
  // the photo untouched would fall short.
  EXPECT_NEAR(CodeAt(*photo.Develop(), 192, 64), 70.5, 1);
}

TEST_F(RawLighting, LeavesTheShotsAloneWhoseCamerasOnlyRecordAStrength) {
  ShotOptions shot = ShotOf(96, 96, {.black = 0});
  // Multiplying by 257 spreads a code of 8 bits over 16, so 118 should come out again as about
  // 118.
  const std::vector<uint16_t> grey(size_t{96} * 96 * 3, 118 * 257);
  for (const uint32_t camera : {14u, 43u, 62u, 68u, kToningCamera, kNewestCamera}) {
    shot.modelID = GetModelIdFromIndex(camera);
    // The photo brings this record along, but no call here switches automatic brightness on. The
    // grey must therefore keep its code with each of the cameras.
    shot.moreMakerNote = Ifd().Long(0x4018, {28, 7, 2, 0, 0, 0, 0});
    const auto file = Or2Photo(shot, MosaicOf(grey, 96, 96, {.black = 0})).bytes;
    const auto image = OpenedPhoto({file.begin(), file.end()}, "photo.or2").Develop();
    ASSERT_TRUE(image);
    EXPECT_NEAR(CodeAt(*image, 48, 48), 118, 8) << "camera " << camera;  // one has less range than the others
  }
}

TEST_F(RawLighting, TakesTheVeilOffWhereTheCameraAllowsIt) {
  constexpr uint32_t kCamera = 0x80000424, kSide = 256, kAllowed = 0xC22, kFullLevels = 0x638;
  constexpr double kVeil = 0.015;
  std::vector<uint16_t> light;  // black squares on grey, all behind the veil
  // Three equal channels for each pixel. Squares of 32 pixels are black where both column / 32 and
  // row / 32 are multiples of 4, such as columns and rows 128 to 159; the rest has 0.4 more light.
  // The veil of 0.015 lies on both.
  for (uint32_t i = 0; i < kSide * kSide; ++i)
    light.insert(light.end(), 3, RoundToInt<uint16_t>(65535 * (kVeil + (i / 32 % 4 || i / kSide / 32 % 4 ? 0.4 : 0))));
  const auto file = [&](uint32_t allowed) {
    const Sensor sensor{.black = 0};
    const ColorDataLayout& layout = GetColorDataLayout(kColorData15);
    std::vector<uint32_t> words(layout.words);
    // Places in the layout are counted in bytes, while the words have 16 bits, hence the division
    // by 2 here and below. Every preset gets the same balance.
    for (const uint16_t place : layout.presets)
      std::ranges::copy(std::array{sensor.red, sensor.green, sensor.green, sensor.blue}, words.begin() + place / 2);
    words[kFullLevels / 2] = words[kFullLevels / 2 + 1] = 16380;
    // The one word in which the two files differ.
    words[kAllowed / 2] = allowed;
    ShotOptions shot = ShotOf(kSide, kSide, sensor);
    shot.modelID = kCamera;
    shot.moreMakerNote = {};
    shot.moreMakerNote.Short(0x4001, words);
    const auto bytes = Or2Photo(shot, MosaicOfLight(light, kSide, kSide, sensor)).bytes;
    return std::string(bytes.begin(), bytes.end());
  };
  const OpenedPhoto veiled(file(0), "photo.or2"), clear(file(1), "photo.or2");
  // Without automatic brightness the word must have no effect at all, so the pictures have to be
  // identical.
  EXPECT_EQ(MeanDistance(*veiled.Develop(), *clear.Develop()), 0);
  for (const OpenedPhoto* photo : {&veiled, &clear}) SetAutomatic(*photo, 2);
  for (const uint32_t divisor : {1u, 2u}) {
    const tagZelSize size{kSide / divisor, kSide / divisor};
    const auto before = veiled.Develop(size), after = clear.Develop(size);
    ASSERT_TRUE(before && after);
    // Light that the permission removed at a place on the diagonal. Place 144 is in a black
    // square, place 80 on grey.
    const auto taken = [&](uint32_t at) {
      return LightAt(*before, at / divisor, at / divisor) - LightAt(*after, at / divisor, at / divisor);
    };
    // Half the veil, 0.0075, has to go from black and from grey alike: it is subtracted and not
    // scaled with the light.
    EXPECT_NEAR(taken(144), kVeil / 2, 0.002) << divisor;
    EXPECT_NEAR(taken(80), kVeil / 2, 0.004) << divisor;
    // A part has to lose as much as it does in the whole picture, so the veil must not be judged
    // from the part alone.
    EXPECT_LT(PartAgainstWhole(clear, {120, 100, 64, 80}, divisor), 1) << divisor;
  }
}

TEST_F(RawLighting, IsTheSameInPartsOfTurnedPhotos) {
  for (const uint32_t camera : kCameras) {
    const OpenedPhoto photo(RawFileOf(Patchy, 400, 300, camera), "photo.or2");
    SetLighting(photo, 5, -5);
    // Automatic brightness is left out for camera 0, here and in the other tests that go through
    // all cameras.
    if (camera != 0) SetAutomatic(photo, 2);
    for (const uint32_t turn : {90u, 180u}) {
      ASSERT_EQ(Set(photo.server, kZelPropertyOrientation, turn), kZelError_None);
      // The part fits into the 300 x 400 picture of the quarter turn as well as the 400 x 300 one
      // of the half turn. As the scene has no symmetry, lighting taken from the wrong place would
      // show.
      for (const uint32_t divisor : {1u, 2u})
        EXPECT_LT(PartAgainstWhole(photo, {160, 70, 100, 120}, divisor), 0.3)
            << camera << ", " << turn << ", " << divisor;
    }
  }
}

// The photo keeps its shrink image: that must not carry the settings of the run that made it.
TEST_F(RawLighting, DoesNotDependOnEarlierRequests) {
  const std::string file = RawFileOf(Patchy, 400, 300, 0);
  // Three photos of one file: one develops at once, one has worked with other settings before, one
  // has its lighting prepared by a separate call.
  const OpenedPhoto fresh(file, "photo.or2"), used(file, "photo.or2"), prepared(file, "photo.or2");
  for (const OpenedPhoto* photo : {&fresh, &used, &prepared}) SetLighting(*photo, 4, -2);
  ASSERT_EQ(Set(used.server, kZelPropertyWhiteBalanceMode, 9u), kZelError_None);
  ASSERT_EQ(Set(used.server, kZelPropertyColorTemperature, 3000.0), kZelError_None);
  ASSERT_EQ(Set(used.server, kZelPropertyExposureCompensation, -2.0), kZelError_None);
  // This small develop makes the photo measure its source under a different balance and two stops
  // less exposure. Both are put back afterwards, so a trace of them in the last picture could come
  // just from what was kept.
  ASSERT_TRUE(used.Develop({100, 75}));
  ASSERT_EQ(Set(used.server, kZelPropertyWhiteBalanceMode, 255u), kZelError_None);
  ASSERT_EQ(Set(used.server, kZelPropertyExposureCompensation, 0.0), kZelError_None);
  const auto decoded = prepared.Develop({}, nullptr, nullptr, kZelProcessSequenceType_Decode);
  ASSERT_TRUE(decoded);
  ZelHandle none = nullptr;
  // This step gives no picture; it leaves its result with the photo, and the handle has to stay
  // null.
  ASSERT_EQ(ZelProcessImageWithImageEx(prepared.server, HandleOf(decoded.get()),
                                       kZelProcessSequenceType_PrepareHilightShadowParameter, kZelProcessLV_2nd, {}, {},
                                       nullptr, &none),
            kZelError_None);
  EXPECT_FALSE(none);
  const auto expected = fresh.Develop();
  ASSERT_TRUE(expected);
  for (const OpenedPhoto* photo : {&used, &prepared}) {
    const auto image = photo->Develop();
    ASSERT_TRUE(image);
    ExpectSameImage(*image, *expected);
  }
}

// A host moves the sliders while it holds the first level of a preview; a composite takes them into its first stage.
TEST_F(RawLighting, ShowsInWorkThatIsDoneInStages) {
  for (const uint32_t camera : kCameras) {
    for (const tagZelSize size : {tagZelSize{400, 300}, {200, 150}}) {
      SCOPED_TRACE(testing::Message() << "camera " << camera << ", width " << size.width);
      const OpenedPhoto photo(RawFileOf(Patchy, 400, 300, camera), "photo.or2");
      SetLighting(photo, 0, 0);
      const auto plain = photo.Develop(size);
      // The first level is made while both sliders are at 0 and held while they move, so the
      // second level has to bring the new values in.
      const auto first = photo.Develop(size, nullptr, nullptr, kZelProcessSequenceType_FastPreview, kZelProcessLV_1st);
      ASSERT_TRUE(plain && first);
      SetLighting(photo, 4, -4);
      const auto preview = photo.SecondLevel(*first, kZelProcessSequenceType_FastPreview, size);
      const auto normal = photo.Develop(size);
      ASSERT_TRUE(preview && normal);
      // Makes sure that the sliders change the picture clearly. Otherwise a preview that ignored
      // them would pass the next check.
      EXPECT_GT(MeanDistance(*normal, *plain), 8);
      EXPECT_LT(MeanDistance(*preview, *normal), 0.5);

      // The settings have to be in place before this first stage, unlike with the preview above,
      // whose first level was made earlier.
      ASSERT_EQ(Set(photo.server, kZelPropertyExposureCompensation, 0.5), kZelError_None);
      const auto stage = photo.Develop(size, nullptr, nullptr, kZelProcessSequenceType_ExpComposite, kZelProcessLV_1st);
      ASSERT_TRUE(stage);
      const auto composite = photo.SecondLevel(*stage, kZelProcessSequenceType_ExpComposite, size);
      const auto exposed = photo.Develop(size);
      ASSERT_TRUE(composite && exposed);
      EXPECT_LT(MeanDistance(*composite, *exposed), 1);

      if (camera == 0) continue;
      SetAutomatic(photo, 2);
      // The first level is made anew after automatic brightness is switched on; the earlier one is
      // not used again.
      const auto lit = photo.Develop(size, nullptr, nullptr, kZelProcessSequenceType_FastPreview, kZelProcessLV_1st);
      ASSERT_TRUE(lit);
      const auto litPreview = photo.SecondLevel(*lit, kZelProcessSequenceType_FastPreview, size);
      const auto litNormal = photo.Develop(size);
      ASSERT_TRUE(litPreview && litNormal);
      EXPECT_LT(MeanDistance(*litPreview, *litNormal), 0.5);
    }
  }
}

// These files have no colour data, so the first level of a preview leaves them without their balance.
TEST_F(RawLighting, LeavesWhiteWhiteInPreviewsToo) {
  // Reaches 1 at about column 205, so the columns after that are clipped in the RAW data.
  const auto ramp = [](double x, double) { return Grey(0.2 + x / 256); };
  for (const uint32_t camera : {kToningCamera, kNewestCamera}) {
    const OpenedPhoto photo(RawFileOf(ramp, 256, 64, camera), "photo.or2");
    SetLighting(photo, 0, -4);
    const auto normal = photo.Develop();
    const auto first = photo.Develop({}, nullptr, nullptr, kZelProcessSequenceType_FastPreview, kZelProcessLV_1st);
    ASSERT_TRUE(normal && first);
    const auto preview = photo.SecondLevel(*first, kZelProcessSequenceType_FastPreview);
    ASSERT_TRUE(preview);
    // Column 230 is clipped and must be white although highlights are held back. Applying the
    // balance after the clipping would tint or dim it.
    EXPECT_GT(CodeAt(*preview, 230, 32), 253) << camera;
    for (uint32_t x = 0; x < 256; x += 8) EXPECT_NEAR(CodeAt(*preview, x, 32), CodeAt(*normal, x, 32), 2) << x;
  }
}

TEST_F(RawLighting, TakesAnySettingAndAnySize) {
  // Very small photos, whose halves can have odd sides: 10 x 34 becomes 5 x 17 and 4 x 6 becomes 2
  // x 3.
  for (const tagZelSize size : {tagZelSize{4, 6}, {8, 8}, {10, 34}, {26, 18}}) {
    for (const uint32_t camera : kCameras) {
      const OpenedPhoto photo(RawFileOf(Patchy, size.width, size.height, camera), "photo.or2");
      ASSERT_EQ(photo.Size().width, size.width);
      if (camera != 0) SetAutomatic(photo, 1);
      for (const double value : {3.0, -3.0, 1e300, -1e300, std::nan("")}) {
        // Every value has to be accepted by Set, even infinite-looking ones and NaN; what may fail
        // is the develop. The highlight gets the opposite sign, so both sliders push at once.
        SetLighting(photo, value, -value);
        ASSERT_EQ(Set(photo.server, kZelPropertyExposureCompensation, value), kZelError_None);
        for (const uint32_t divisor : {1u, 2u}) {
          ZelError error = kZelError_None;
          const auto image = photo.Develop({size.width / divisor, size.height / divisor}, nullptr, &error);
          // An error and a picture exclude each other, and one of the two has to come.
          EXPECT_EQ(error == kZelError_None, static_cast<bool>(image));
          // A picture is demanded for 3 and -3. The comparison is false for NaN and the huge
          // values, which may therefore end in an error.
          EXPECT_TRUE(image || !(std::abs(value) == 3)) << size.width << ", camera " << camera << ": " << error;
        }
      }
    }
  }
}

TEST_F(RawLighting, ARowOfCurvesLiftsTheDarkTonesOfTheNewestCameras) {
  const OpenedPhoto photo(RawFileOf(ShadowAndLight, kWidth, kHeight, kNewestCamera), "photo.or2");
  SetLighting(photo, 0, 0);
  // At 2.5 % of white the rows add 11.4 of their steps to a gain of 1024, at 75 % one.
  for (const auto& [row, step] : {std::pair<int16_t, double>{0, 0}, {1, 16}, {2, 64}, {3, 96}, {4, 160}}) {
    // The value is passed as int16_t here and below, the type this property is set with
    // throughout.
    ASSERT_EQ(Set(photo.server, kZelPropertyToneCurveRow, row), kZelError_None);
    for (const uint32_t divisor : {1u, 2u}) {
      const auto image = photo.Develop({kWidth / divisor, kHeight / divisor});
      ASSERT_TRUE(image);
      // Row 2 has a step of 64, so the shadow gains 1 + 11.4 * 64 / 1024 = 1.71, and row 4 gains
      // 2.78. In the bright half row 4 gives no more than 1.16.
      EXPECT_NEAR(LightAt(*image, 200 / divisor, 80) / 0.025, 1 + 11.4 * step / 1024, 0.05) << row;
      EXPECT_NEAR(LightAt(*image, 800 / divisor, 80) / 0.75, 1 + step / 1024, 0.05) << row;
    }
  }
  SetAutomatic(photo, 1);
  // The loop left row 4 in place, so this is the row and automatic brightness together. Going back
  // to row 0 must cost more than half the light, which shows that neither replaces the other.
  const double both = LightAt(*photo.Develop(), 200, 80);
  ASSERT_EQ(Set(photo.server, kZelPropertyToneCurveRow, int16_t{0}), kZelError_None);
  EXPECT_GT(both, 2 * LightAt(*photo.Develop(), 200, 80));

  EXPECT_EQ(Set(photo.server, kZelPropertyToneCurveRow, int16_t{5}), kZelError_NotSupported);
  // Cameras record such ones, and recipes of their photos bring them along.
  Handle recipe;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  // A recipe takes the value and hands it to the server, where developing still has to give a
  // picture.
  ASSERT_EQ(Set(recipe, kZelPropertyToneCurveRow, int16_t{-1}), kZelError_None);
  ASSERT_EQ(ZelSetRecipe(recipe, photo.server), kZelError_None);
  EXPECT_TRUE(photo.Develop());
}
