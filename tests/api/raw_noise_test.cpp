// Demosaicing, noise reduction and the removal of purple fringes of RAW files, as a host sees them.
#include <functional>
#include <random>

#include "base/geometry.h"
#include "base/luminance.h"
#include "tests/api/raw_scene.h"
#include "tests/support/lens_shots.h"
#include "tests/support/lossless_frame.h"

using namespace zel;
using namespace zel::test;

namespace {

constexpr uint32_t kIso = 1600;
constexpr uint32_t kSampleCamera = 0;  // an older one

// Tests name only what they change. Designated initializers must follow the order of declaration,
// and some tests give camera, width and height by position, so new members belong at the end.
struct Shot {
  uint32_t camera = kSampleCamera;
  uint32_t width = 320, height = 240;
  bool noisy = true;
  bool frames = false;  // one of several in its file
  double readNoise = 0;
  uint32_t pattern = Sensor{}.pattern;
};

// The sensor's count with the noise of the light.
int Counted(double value, std::mt19937& random, double readNoise = 0) {
  // The spread grows with the root of the light: a count of 400 gives sqrt(400 * 1600 / 400) = 40.
  // Read noise is independent of it and adds in squares, so 40 more make about 57. The value must
  // not be negative, or its root is not a number; the result may be.
  return RoundToInt(value +
                    std::normal_distribution<>()(random) * std::hypot(std::sqrt(value * kIso / 400), readNoise));
}

// The other cameras have no colour data, and so no black level.
Sensor SensorOf(const Shot& shot) {
  return shot.camera == kSampleCamera ? Sensor{.pattern = shot.pattern} : Sensor{.black = 0};
}

// The maker note describes the same sensor from which MosaicFile makes its samples, so black level
// and gains agree with the data. Small RAW data are balanced already and get equal gains instead;
// the pattern of the shot then has no effect.
ShotOptions OptionsOf(const Shot& shot, bool small) {
  const Sensor balanced{.red = 1024, .blue = 1024};  // as small RAW data are
  ShotOptions options = ShotOf(shot.width, shot.height, small ? balanced : SensorOf(shot));
  options.iso = kIso;
  // This empties the maker note entries, so it has to happen before the entry for a series is
  // added further down.
  if (shot.camera != kSampleCamera) options.modelID = GetModelIdFromIndex(shot.camera), options.moreMakerNote = {};
  // Fringes and blur are removed only where the lens is known.
  LensRecord{.optics = {}, .pitch = 6000, .smallRaw = small}.AddTo(options);
  if (shot.frames) options.moreMakerNote.Long(0x403F, {12, 0, 1});
  return options;
}

// Turns the scene into linear 16-bit light, three values for each pixel, then into one sample per
// pixel, and only then adds noise, as a sensor would. The noise is thus independent between
// neighbouring samples and the demosaic spreads it.
std::string MosaicFile(const Scene& scene, const Shot& shot) {
  std::vector<uint16_t> light;
  for (int32_t y = 0; y < static_cast<int32_t>(shot.height); ++y)
    for (int32_t x = 0; x < static_cast<int32_t>(shot.width); ++x)
      for (const double value : scene(x, y)) light.push_back(Clamp16(RoundToInt(value * 65535)));
  const Sensor sensor = SensorOf(shot);
  std::vector<uint16_t> mosaic = MosaicOfLight(light, shot.width, shot.height, sensor);
  // A fixed seed gives the same noise in every run and in every file of the same size, so limits
  // can be tight.
  std::mt19937 random(1);
  // Noise depends on the light alone, so the black level is taken off first and put back
  // afterwards. Where it is above 0, samples may fall below black, as real ones do. The clamp to
  // 14 bits also keeps a negative sum from wrapping round in the cast to 16 bits.
  if (shot.noisy)
    for (uint16_t& sample : mosaic)
      sample = static_cast<uint16_t>(
          std::clamp(Counted(sample - sensor.black, random, shot.readNoise) + sensor.black, 0, 16383));
  const auto file = Or2Photo(OptionsOf(shot, false), mosaic).bytes;
  return {file.begin(), file.end()};
}

// The frame asks for its values one at a time through the callback, which adds the noise. Read
// noise is not applied here.
std::string SmallRawFile(const Scene& scene, const Shot& shot) {
  std::mt19937 random(1);
  ShotOptions options = OptionsOf(shot, true);
  options.frame = SmallRawFrame(shot.width, shot.height, scene,
                                [&](double value) { return shot.noisy ? Counted(value, random) : RoundToInt(value); });
  const auto file = Or2Photo(options).bytes;
  return {file.begin(), file.end()};
}

// Without sharpening, which would blur what these tests measure.
struct RawPhoto : OpenedPhoto {
  explicit RawPhoto(const std::string& file) : OpenedPhoto(file, "photo.or2") {
    EXPECT_EQ(ZelSetPropertyState(server, kZelPropertySharpnessMode, 0), kZelError_None);
  }
  // Sets both levels on the open photo before each develop, so no call inherits those of an
  // earlier one. They stay set afterwards, which matters to whoever develops the same photo
  // directly. Other settings, such as the exposure, are kept from call to call.
  ZelRef<CZelImage> With(double luminance, double colour, uint32_t divisor = 1, ZelHandle info = nullptr) const {
    EXPECT_EQ(Set(server, kZelPropertyLuminanceNoiseReduction, luminance), kZelError_None);
    EXPECT_EQ(Set(server, kZelPropertyChrominanceNoiseReduction, colour), kZelError_None);
    const auto image = Develop({Size().width / divisor, Size().height / divisor}, info);
    // Callers dereference the result at once, so a failure must not come back as null.
    if (!image) throw std::runtime_error("no picture");
    return image;
  }
};

// On 0 to 255.
std::array<double, 3> At(const CZelImage& image, int32_t x, int32_t y) {
  const auto code = [&](uint32_t c) { return CodeAt(image, static_cast<uint32_t>(x), static_cast<uint32_t>(y), c); };
  return {code(0), code(1), code(2)};
}
// Weighs the coded values of the picture and not linear light, so noise is measured as it is seen.
double LumaAt(const CZelImage& image, int32_t x, int32_t y) {
  const auto c = At(image, x, y);
  return Luminance(c[0], c[1], c[2]);
}

// Right and bottom borders are excluded. A function that returns true or false gives the share of
// pixels for which it holds. The area must not be empty, since the sum is divided by its size.
double MeanOver(const Rect& area, const std::function<double(int32_t x, int32_t y)>& value) {
  double sum = 0;
  for (auto y = static_cast<int32_t>(area.y); y < area.bottom(); ++y)
    for (auto x = static_cast<int32_t>(area.x); x < area.right(); ++x) sum += value(x, y);
  return sum / static_cast<double>(area.width * area.height);
}

// Of a picture of Edge.
struct Measures {
  Measures(const CZelImage& image) {
    const int64_t width = image.ValidWidth(), height = image.ValidHeight();
    // Only the darker half, well away from the step: in a picture 320 wide it covers x from 4 to
    // 147, while the step is at 160. At half size it ends at 67, before a step at 80.
    const Rect even{4, 4, width / 2 - 16, height - 8};
    // Two passes: the mean first, then the mean of the squared distances from it.
    const auto variance = [&](const std::function<double(int32_t, int32_t)>& value) {
      const double mean = MeanOver(even, value);
      return MeanOver(even, [&](int32_t x, int32_t y) { return std::pow(value(x, y) - mean, 2); });
    };
    const auto luma = [&](int32_t x, int32_t y) { return LumaAt(image, x, y); };
    brightness = MeanOver(even, luma);
    luminanceNoise = std::sqrt(variance(luma));
    // Measured on red and blue less the luminance, so noise that is equal in the three channels
    // cancels out and counts only as luminance noise.
    colourNoise = std::sqrt(variance([&](int32_t x, int32_t y) { return At(image, x, y)[0] - luma(x, y); }) +
                            variance([&](int32_t x, int32_t y) { return At(image, x, y)[2] - luma(x, y); }));
    // Difference between the first column of the bright half and the one two to its left, 160 and
    // 158 at full size. A filter that smears the step makes it smaller.
    rise = MeanOver({width / 2, 0, 1, height}, [&](int32_t x, int32_t y) { return luma(x, y) - luma(x - 2, y); });
  }
  double brightness, luminanceNoise, colourNoise, rise;
};
// The step is in the middle of the default width of 320. Measures looks for it at half the width
// of the picture, so photos of this scene must keep that width.
SceneLight Edge(double x, double) { return Grey(x < 160 ? 0.1 : 0.3); }

// Threads that cross, in colours that change slowly; no two places look alike.
SceneLight Cloth(double x, double y) {
  // The weave stays between 0.6 and 1.4, so red reaches at most 1.4 * 0.35 = 0.49 and blue at
  // least 0.6 * 0.02 = 0.012. Nothing is clipped, and each error found is one of development.
  const double weave = 1 + 0.4 * std::sin(x * 1.3 + y * y * 0.002) * std::sin(y * 1.1 + x * x * 0.001);
  return {weave * (0.2 + 0.15 * std::sin(x * 0.05)), weave * 0.2, weave * (0.15 + 0.13 * std::cos(y * 0.04))};
}

// The ratio of peak signal to noise against the scene itself, on the scale of 0 to 255. A border
// of 8 pixels is left out. Pixel and scene coordinates are taken as equal, so the picture must be
// at full size.
double Decibels(const CZelImage& image, const Scene& scene) {
  const double squares = MeanOver({8, 8, image.ValidWidth() - 16, image.ValidHeight() - 16}, [&](int32_t x, int32_t y) {
    double sum = 0;
    for (size_t c = 0; c < 3; ++c) sum += std::pow(At(image, x, y)[c] - 255 * CodeOfLight(scene(x, y)[c]), 2);
    return sum / 3;
  });
  return 10 * std::log10(255 * 255 / squares);
}

// One combination of file kind, camera and output size. Both file functions have the same
// signature, so a test can run through all of them in one loop.
struct Way {
  const char* name;
  std::string (*file)(const Scene&, const Shot&);
  uint32_t camera, divisor;

  // At level 15. At half size the demosaic has averaged already, and only a median of 3 x 3 pixels follows.
  double LuminanceNoiseLeft() const { return divisor == 1 ? 0.25 : 0.6; }
};
constexpr Way kWays[] = {{"older camera", MosaicFile, kSampleCamera, 1},
                         {"newest camera", MosaicFile, kNewestCamera, 1},
                         {"small RAW", SmallRawFile, kSampleCamera, 1},
                         {"older camera, half size", MosaicFile, kSampleCamera, 2},
                         {"newest camera, half size", MosaicFile, kNewestCamera, 2}};

using RawNoise = Started;

}  // namespace

TEST_F(RawNoise, FineColouredTextureIsDemosaicedFaithfully) {
  const double decibels = Decibels(*RawPhoto(MosaicFile(Cloth, {.noisy = false})).With(0, 0), Cloth);
  // 39 dB is a mean squared error of about 8.2, or a typical error of less than 3 codes out of
  // 255.
  EXPECT_GT(decibels, 39);
}

// The median of the colour differences takes specks for what is thinner than it, in the scene too.
TEST_F(RawNoise, TheNewestCamerasLoseSpecksOfColourUnlessTheQualityKeepsThem) {
  // Two by two pixels, redder than the grey around them but equal to it in green and blue.
  const auto speck = [](double x, double y) {
    return x >= 100 && x < 102 && y >= 100 && y < 102 ? SceneLight{0.5, 0.2, 0.2} : Grey(0.2);
  };
  // The quality travels with the request and not with the photo. The photo closes on return, while
  // the picture is held by its own reference.
  const auto develop = [](const Scene& scene, uint32_t camera, uint32_t quality) {
    Handle info;
    EXPECT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
    EXPECT_EQ(ZelSetDevelopQuality(info, quality), kZelError_None);
    return RawPhoto(MosaicFile(scene, {.camera = camera, .noisy = false})).With(0, 0, 1, info);
  };
  const auto redness = [&](uint32_t quality) {
    const auto colour = At(*develop(speck, kNewestCamera, quality), 101, 100);
    return colour[0] - colour[1];
  };
  EXPECT_GT(redness(4), 25);
  EXPECT_LT(redness(2), redness(4) / 3);
  // With the specks kept, the newest camera must render fine cloth about as well as an older one
  // does at quality 2.
  EXPECT_NEAR(Decibels(*develop(Cloth, kNewestCamera, 4), Cloth), Decibels(*develop(Cloth, kOlderCamera, 2), Cloth),
              0.3);
}

TEST_F(RawNoise, GoesAndEdgesStay) {
  for (const Way& way : kWays) {
    SCOPED_TRACE(way.name);
    // One file is developed twice, so both pictures hold the same noise and differ only by the
    // filters.
    const RawPhoto photo(way.file(Edge, {way.camera}));
    const Measures before(*photo.With(0, 0, way.divisor)), after(*photo.With(15, 15, way.divisor));
    // Makes sure that there is noise to remove; otherwise the limits below would say little.
    EXPECT_GT(before.luminanceNoise, 0.8);
    EXPECT_LT(after.luminanceNoise, before.luminanceNoise * way.LuminanceNoiseLeft());
    EXPECT_LT(after.colourNoise, before.colourNoise / 3);
    // The edge may lose at most 15 percent of its height, which a plain blur of this strength
    // could not keep.
    EXPECT_GT(after.rise, before.rise * 0.85);
    EXPECT_NEAR(after.brightness, before.brightness, 0.3);
  }
}

TEST_F(RawNoise, EachLevelCountsAndLeavesTheOtherKindAlone) {
  const RawPhoto photo(MosaicFile(Edge, {}));
  const Measures none(*photo.With(0, 0));
  // Starts from no reduction at all. The levels rise, and each must remove at least 5 percent more
  // of its own kind than the one before, so a level that has no effect is noticed.
  Measures weakerLuminance = none, weakerColour = none;
  for (const double level : {1.0, 5.0, 12.0, 20.0}) {
    SCOPED_TRACE(level);
    const Measures luminance(*photo.With(level, 0)), colour(*photo.With(0, level));
    EXPECT_LT(luminance.luminanceNoise, weakerLuminance.luminanceNoise * 0.95);
    EXPECT_LT(colour.colourNoise, weakerColour.colourNoise * 0.95);
    // The ratio to the unfiltered picture must stay within 3 percent: one setting must not do the
    // work of the other.
    EXPECT_NEAR(luminance.colourNoise / none.colourNoise, 1, 0.03);
    EXPECT_NEAR(colour.luminanceNoise / none.luminanceNoise, 1, 0.03);
    weakerLuminance = luminance, weakerColour = colour;
  }
}

// Threads of twice the strength of the noise, at a level that halves it.
TEST_F(RawNoise, FineTextureSurvives) {
  const auto threads = [](double x, double y) { return std::sin(x * 1.1 + y * 0.5); };
  // The left half stays flat, because that is where Measures finds the noise and the mean
  // brightness. The threads swing by 0.012 about the same light on the right.
  const Scene scene = [&](double x, double y) { return Grey(x < 160 ? 0.1 : 0.1 + 0.012 * threads(x, y)); };
  const RawPhoto photo(MosaicFile(scene, {}));
  const auto before = photo.With(0, 0), after = photo.With(10, 10);
  // Multiplies the picture by the known pattern and averages. Noise has nothing in common with the
  // pattern and nearly averages out, so what remains is the height of the threads. The area keeps
  // 10 pixels from the middle and from the right border.
  const auto strength = [&](const CZelImage& image) {
    const double mean = Measures(image).brightness;
    return MeanOver({170, 0, 140, 240},
                    [&](int32_t x, int32_t y) { return (LumaAt(image, x, y) - mean) * threads(x, y); });
  };
  EXPECT_LT(Measures(*after).luminanceNoise, Measures(*before).luminanceNoise / 2);
  EXPECT_GT(strength(*after), strength(*before) * 0.8);
}

TEST_F(RawNoise, PartsOfTurnedPhotosShowWhatTheWholeShows) {
  for (const Way& way : kWays) {
    // More than one tile in both directions.
    const RawPhoto photo(way.file(Cloth, {way.camera, 1120, 240}));
    // Without lens data the fringe removal set next would do nothing, and the test would miss it.
    ASSERT_EQ(Get<uint32_t>(photo.server, kZelPropertyHasLensData), 1u) << way.name;
    ASSERT_EQ(Set(photo.server, kZelPropertyPurpleFringeCorrection, 1u), kZelError_None);
    ASSERT_EQ(Set(photo.server, kZelPropertyOrientation, 90u), kZelError_None);
    const auto whole = photo.With(12, 17, way.divisor);
    const auto divisor = static_cast<int32_t>(way.divisor);
    // In pixels of the turned photo, 240 wide and 1120 high. At full size it starts at the odd
    // position 29, 901; at half size at 58, 902, which divides evenly to 29, 451. An uneven start
    // would fall between the pixels of the whole picture.
    const tagZelRect rect{29 * divisor, 901 + divisor - 1, 120, 160};
    ZelHandle image = nullptr;
    ASSERT_EQ(ZelProcessImage(photo.server, kZelImageSrc_FullView, kZelProcessLV_All, rect,
                              {120 / way.divisor, 160 / way.divisor}, &image),
              kZelError_None);
    const auto part = ZelRef<CZelImage>::Adopt(As<CZelImage>(ObjectOf(image)));
    // The share of pixels that differ in any channel. It must be exactly 0, so filters may not
    // depend on where a part or a tile begins.
    const double different = MeanOver({0, 0, 120 / divisor, 160 / divisor}, [&](int32_t x, int32_t y) {
      return At(*part, x, y) != At(*whole, x + rect.x / divisor, y + rect.y / divisor);
    });
    EXPECT_EQ(different, 0) << way.name;
  }
}

TEST_F(RawNoise, IsTheSameForEveryNumberOfThreads) {
  for (const Way& way : kWays) {
    SCOPED_TRACE(way.name);
    const RawPhoto photo(way.file(Cloth, {way.camera, 160, 640}));
    ZelRef<CZelImage> expected;
    for (const uint32_t threads : {1u, 3u, 16u}) {
      Handle info;
      ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
      ASSERT_EQ(ZelSetDevelopThreadCount(info, threads), kZelError_None);
      const auto image = photo.With(12, 17, way.divisor, info);
      // The picture made with one thread is the reference; it is compared with itself once, then
      // with those of 3 and 16 threads.
      if (!expected) expected = image;
      for (uint32_t c = 0; c < 3; ++c) ExpectSamePicture(image->Samples<uint16_t>(c), expected->Samples<uint16_t>(c));
    }
  }
}

TEST_F(RawNoise, FastPreviewsHaveLessOfItToo) {
  for (const Way& way : kWays) {
    const RawPhoto photo(way.file(Edge, {way.camera}));
    const auto preview = [&](double level) {
      // Needed for more than its size: With also stores the levels that both steps of the preview
      // then use.
      const auto normal = photo.With(level, level, way.divisor);
      const tagZelSize size{normal->ValidWidth(), normal->ValidHeight()};
      // The preview takes two steps. The first makes a picture from the photo, and the second
      // works on that picture, so it must stay alive until then.
      const auto first = photo.Develop(size, nullptr, nullptr, kZelProcessSequenceType_FastPreview, kZelProcessLV_1st);
      ZelHandle image = nullptr;
      Check(ZelProcessImageWithImageEx(photo.server, HandleOf(first.get()), kZelProcessSequenceType_FastPreview,
                                       kZelProcessLV_2nd, {}, size, nullptr, &image));
      // Releases the picture when the lambda ends, after Measures has copied its numbers out of
      // it.
      const Handle held(image);
      return Measures(*As<CZelImage>(ObjectOf(image)));
    };
    const Measures before = preview(0), after = preview(15);
    EXPECT_LT(after.luminanceNoise, before.luminanceNoise * way.LuminanceNoiseLeft()) << way.name;
    // Without reduction the preview must show the colour noise of a normal develop within 5
    // percent, or the comparison above would start from a picture that is already smooth.
    EXPECT_NEAR(before.colourNoise / Measures(*photo.With(0, 0, way.divisor)).colourNoise, 1, 0.05) << way.name;
  }
}

// Noise reaches below black, where it is cut off: what is left of it is the brightest in the colour with the highest
// gain.
TEST_F(RawNoise, DoesNotTurnANightSkyPurple) {
  // Each pattern puts the colours in other places of the mosaic, so a tint that depends on the
  // place shows in at least one of them.
  for (const uint32_t pattern : {1, 2, 3, 4})
    for (const double light : {0.0, 0.001, 0.003}) {
      SCOPED_TRACE(testing::Message() << "pattern " << pattern << ", light " << light);
      const RawPhoto photo(
          MosaicFile([light](double, double) { return Grey(light); }, {.readNoise = 40, .pattern = pattern}));
      // Two stops multiply the light by 4 and make a slight tint large enough to measure.
      ASSERT_EQ(Set(photo.server, kZelPropertyExposureCompensation, 2.0), kZelError_None);
      for (const double level : {5, 15}) {
        const auto image = photo.With(level, level);
        const auto mean = [&](size_t c) {
          return MeanOver({8, 8, 304, 224}, [&](int32_t x, int32_t y) { return At(*image, x, y)[c]; });
        };
        EXPECT_NEAR(mean(0), mean(1), 3) << level;
        EXPECT_NEAR(mean(2), mean(1), 3) << level;
      }
    }
}

TEST_F(RawNoise, FramesOfASeriesLoseItInTheFastQualityToo) {
  const RawPhoto photo(MosaicFile(Edge, {.frames = true}));
  Handle fast;
  ASSERT_EQ(ZelCreateProcessImageInfo(&fast), kZelError_None);
  ASSERT_EQ(ZelSetDevelopQuality(fast, 1), kZelError_None);
  // The luminance level is 0 in both, so the change comes from the colour level alone.
  const Measures before(*photo.With(0, 0, 1, fast)), after(*photo.With(0, 11, 1, fast));
  EXPECT_LT(after.colourNoise, before.colourNoise / 3);
  EXPECT_LT(after.luminanceNoise, before.luminanceNoise * 0.95);  // the colour level raises the other one
  EXPECT_NEAR(after.brightness, before.brightness, 0.5);
}

TEST_F(RawNoise, ThumbnailsOfVeryHighSensitivityAreFilteredInPlace) {
  constexpr uint32_t kWidth = 640, kHeight = 480;
  const ColourChart chart(kWidth, kHeight);
  // The two files differ only in the sensitivity, so any difference between their thumbnails is
  // the work of the filter.
  const auto thumbnail = [&](uint32_t iso) {
    ShotOptions shot = ShotOf(kWidth, kHeight);
    shot.iso = iso;
    const auto file = Or2Photo(shot, MosaicOf(chart.photo, kWidth, kHeight), ThumbnailOf(chart.photo, kWidth, kHeight));
    const RawPhoto photo(std::string(file.bytes.begin(), file.bytes.end()));
    EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyISOSpeed), iso);
    ZelHandle image = nullptr;
    Check(ZelProcessImage(photo.server, kZelImageSrc_Thumbnail, kZelProcessLV_All, {0, 0, 80, 60}, {80, 60}, &image));
    return ZelRef<CZelImage>::Adopt(As<CZelImage>(ObjectOf(image)));
  };
  const auto plain = thumbnail(100), filtered = thumbnail(204800);
  ASSERT_EQ(filtered->ValidWidth(), 80u);
  const auto change = [&](int32_t x, int32_t y) { return std::abs(At(*filtered, x, y)[0] - At(*plain, x, y)[0]); };
  EXPECT_GT(MeanOver({0, 0, 80, 60}, change), 0.05);  // where four patches meet
  // One point from each block of 10 by 10 pixels, from 1, 5 to 71, 55. Away from the corners the
  // filter may change the colours by less than 1 on average.
  EXPECT_LT(MeanOver({0, 0, 8, 6}, [&](int32_t x, int32_t y) { return change(10 * x + 1, 10 * y + 5); }), 1);
}

// A dark wall and a purple one against the sky; only the dark one has a seam.
TEST_F(RawNoise, PurpleFringesGoAndPurpleThingsStay) {
  // Above y = 120 a purple seam from x = 156 to 159 parts the dark wall from the sky. Below it the
  // whole wall has that same purple, so colour alone cannot tell a fringe from a thing.
  const Scene scene = [](double x, double y) {
    if (x >= 160) return Grey(0.9);
    return y >= 120 || x >= 156 ? SceneLight{0.15, 0.05, 0.25} : Grey(0.05);
  };
  for (const Way& way : kWays) {
    // The positions below are pixels at full size, so the ways with half size are left out.
    if (way.divisor != 1) continue;
    SCOPED_TRACE(way.name);
    const RawPhoto photo(way.file(scene, {.camera = way.camera, .noisy = false}));
    const auto before = photo.With(0, 0);
    ASSERT_EQ(Set(photo.server, kZelPropertyPurpleFringeCorrection, 1u), kZelError_None);
    const auto after = photo.With(0, 0);
    // How far the stronger of red and blue exceeds green; about 0 for grey.
    const auto purple = [](const CZelImage& image, int32_t x, int32_t y) {
      const auto colour = At(image, x, y);
      return std::max(colour[0], colour[2]) - colour[1];
    };
    EXPECT_GT(purple(*before, 157, 60), 40);
    EXPECT_LT(purple(*after, 157, 60), 3);
    // In the purple wall, deep inside and close to its edge, and in the sky beyond. At x = 157 the
    // seam higher up had to vanish, but here the colour must stay.
    for (const int32_t x : {100, 153, 157, 170}) EXPECT_NEAR(purple(*after, x, 180), purple(*before, x, 180), 8) << x;
  }
}

// Trim, lettering and flags, also in a photo that was made cooler.
TEST_F(RawNoise, BlueLinesBeforeWhiteAreNoPurpleFringes) {
  // A line four pixels wide, from 158 to 161, dark blue above and light blue below.
  const Scene scene = [](double x, double y) {
    if (x < 158 || x >= 162) return Grey(0.9);
    return y < 120 ? SceneLight{0.01, 0.06, 0.35} : SceneLight{0.1, 0.35, 0.8};
  };
  for (const Way& way : kWays) {
    if (way.divisor != 1) continue;
    const RawPhoto photo(way.file(scene, {.camera = way.camera, .noisy = false}));
    for (const double kelvin : {5200, 4200}) {
      SCOPED_TRACE(testing::Message() << way.name << ", " << kelvin);
      ASSERT_EQ(Set(photo.server, kZelPropertyWhiteBalanceMode, uint32_t{kZelWhiteBalance_Temperature}), 0);
      ASSERT_EQ(Set(photo.server, kZelPropertyColorTemperature, kelvin), kZelError_None);
      // Switched off explicitly, since the round before, with the other temperature, left it on.
      ASSERT_EQ(Set(photo.server, kZelPropertyPurpleFringeCorrection, 0u), kZelError_None);
      const auto before = photo.With(0, 0);
      ASSERT_EQ(Set(photo.server, kZelPropertyPurpleFringeCorrection, 1u), kZelError_None);
      const auto after = photo.With(0, 0);
      // One row in each of the two blues, and the two middle columns of the line.
      for (const int32_t y : {60, 180})
        for (const int32_t x : {159, 160})
          for (size_t c = 0; c < 3; ++c)
            EXPECT_NEAR(At(*after, x, y)[c], At(*before, x, y)[c], 3) << x << ", " << y << " " << c;
    }
  }
}

TEST_F(RawNoise, HardlyGrowsWhereTheBlurOfTheLensIsTakenOut) {
  constexpr std::string_view kBlur = "ZELBLUR 1\n50 5.6 9 9 9 9 9 9 9 9 9 9";
  // The call takes no photo, so the data are in place before the first one is opened.
  ASSERT_EQ(ZelSetCVXLensData(kBlur.data(), kBlur.size()), kZelError_None);
  for (const uint32_t camera : {kSampleCamera, kNewestCamera}) {
    const RawPhoto photo(MosaicFile(Edge, {.camera = camera}));
    const Measures before(*photo.With(0, 0));
    ASSERT_EQ(Set(photo.server, kZelPropertyRestorationAmount, 100.0), kZelError_None);
    // The amount and its state are set separately, and both are needed for the restoration to be
    // requested.
    ASSERT_EQ(ZelSetPropertyState(photo.server, kZelPropertyRestorationAmount, 1), kZelError_None);
    const Measures after(*photo.With(0, 0));
    EXPECT_LT(after.luminanceNoise, before.luminanceNoise * 1.1) << camera;
    EXPECT_LT(after.colourNoise, before.colourNoise * 1.1) << camera;
    // The edge has to gain more than 20 percent while both kinds of noise grow by less than 10.
    // Plain sharpening would raise noise along with the edge.
    EXPECT_GT(after.rise, before.rise * 1.2) << camera;
  }
}
