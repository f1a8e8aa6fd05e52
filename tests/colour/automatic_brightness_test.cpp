// The two analyses of the automatic brightness, on pictures whose results are worked out by hand.
#include <gtest/gtest.h>

#include <map>

#include "camera/auto_brightness_block.h"
#include "colour/automatic/brightness_curve.h"
#include "colour/automatic/face_level.h"
#include "colour/automatic/picture_brightness.h"
#include "colour/automatic/picture_statistics.h"
#include "colour/automatic/raw_brightness.h"
#include "colour/curves/tone_tables.h"
#include "property/preset_records.h"

using namespace zel;

namespace {

// Keeps properties as raw bytes in memory, so that a test can hand over inputs and read the
// results back from the same object. The third parameter of both overrides is ignored: an id has
// one value.
class Settings : public ICZelPropertyContainer {
 public:
  Settings() : ICZelPropertyContainer(kZelObjectType_PropertyContainer) {}
  ZelError GetPropertyData(ZelPropertyID id, uint32_t, uint32_t size, void* data) override {
    // A missing id is reported and data stays untouched, which is what lets GetOr fall back to its
    // default.
    if (!values_.contains(id)) return kZelError_DataMissing;
    // Copies no more than both sides hold; if the stored value is shorter, the rest of data keeps
    // its old content.
    std::memcpy(data, values_[id].data(), std::min<size_t>(size, values_[id].size()));
    return kZelError_None;
  }
  ZelError SetPropertyData(ZelPropertyID id, uint32_t, uint32_t size, const void* data) override {
    // Replaces the old value together with its length.
    values_[id].assign(static_cast<const uint8_t*>(data), static_cast<const uint8_t*>(data) + size);
    return kZelError_None;
  }
  template <class T>
  void Put(ZelPropertyID id, const T& value) {
    Check(Set(Property<T>{id}, value));
  }
  template <class T>
  T Take(ZelPropertyID id) {
    // A property that was not set looks like one full of zeros, so a test that must tell them
    // apart uses GetOr with a default of its own.
    return GetOr(Property<T>{id}, T{});
  }

 private:
  std::map<ZelPropertyID, std::vector<uint8_t>> values_;
};

// Builds a grey picture by giving all channels of a pixel the same level. Interleaved rows have
// three samples for each pixel, so x / 3 gives the column there.
template <class Sample, class Level>
CZelImage::Ref Greys(tagZelSize size, Level&& levelAt, uint32_t order = kZelPixelOrder_Planar) {
  const auto image = CZelImage::Create(size, kZelColorModel_RGB, order, true, 8 * sizeof(Sample));
  for (uint32_t plane = 0; plane < image->planeCount; ++plane)
    for (int32_t y = 0; y < static_cast<int32_t>(size.height); ++y)
      for (int32_t x = 0; x < static_cast<int32_t>(image->SamplesPerRow()); ++x)
        image->Samples<Sample>(plane)[y][x] = static_cast<Sample>(levelAt(image->IsPlanar() ? x : x / 3, y));
  return image;
}

// A square with the same bounds on both axes, given by its four corners. A negative turn is stored
// modulo 2^32.
ZelFaceInfo Face(int32_t from, int32_t to, int32_t turn = 0, uint32_t score = 900) {
  return {0, {{from, from}, {to, from}, {from, to}, {to, to}}, static_cast<uint32_t>(turn), score, 0, 0};
}

// What the three curves add at a level.
std::array<int32_t, 3> LiftsAt(size_t level, const CZelImage& image, std::vector<ZelFaceInfo> faces = {},
                               Settings&& settings = {}) {
  // The curves have two steps for each 8-bit level on both axes: level 60 reads entry 120, and a
  // value of 140 there means 70, a lift of 10.
  EXPECT_EQ(AnalyzeBVXJpeg(image, faces, settings), kZelError_None);
  std::array<int32_t, 3> lifts;
  for (uint32_t i = 0; i < 3; ++i)
    lifts[i] = settings.Take<BvxToneCurve>(kZelPropertyAutoBrightnessCurveWeak + i)[2 * level] / 2 -
               static_cast<int32_t>(level);
  return lifts;
}

// Spreads the levels evenly over 512 columns, both ends included: 40 to 167 are 128 levels of 4
// columns each.
CZelImage::Ref Slope(int32_t from, int32_t to, uint32_t order = kZelPixelOrder_Planar) {
  return Greys<uint8_t>(
      {512, 64}, [=](int32_t x, int32_t) { return from + x * (to - from + 1) / 512; }, order);
}

// Carries the parameters of a camera model and the settings through several analyses. Tests change
// p or record between calls, while settings keeps what earlier calls left in it.
struct RawCamera {
  BvxRawParams p{1,    -1, -1,  100,  400, {0, 16}, {128},  1,   1,   0,   6, 4095,
                 4095, 0,  100, -150, 100, 100000,  100001, 100, 100, 100, 0};
  ZelLevelRecord record{kZelDefaultPresetLevels, 0, {}};
  Settings settings;

  ZelError Analyse(const CZelImage& image, std::vector<ZelFaceInfo> faces = {}) {
    BvxRawThresholds thresholds{};
    // The shadow thresholds become 16, 24, 32, 40 and 48, those of the highlights 96 to 128 in the
    // same steps.
    for (int32_t i = 0; i < 5; ++i)
      thresholds.shadows[i].threshold = 16 + 8 * i, thresholds.highlights[i].threshold = 96 + 8 * i;
    // The inputs are stored anew on each call, so changes to p and record take effect.
    settings.Put(kZelPropertyModelAutoBrightness, p);
    settings.Put(kZelPropertyModelShadowHighlight, thresholds);
    settings.Put(kZelPropertyModelToneParameters, ZelToneHeader{1, 100, 1, 1, 2, 0});
    settings.Put(kZelPropertyModelLevelRecord, record);
    return Guarded([&] { return AnalyzeBVX(image, faces, settings); });
  }
  // Black, middle and white on 12 bits.
  std::array<double, 3> LevelsOf(const CZelImage& image, std::vector<ZelFaceInfo> faces = {}) {
    EXPECT_EQ(Analyse(image, faces), kZelError_None);
    // The result is a different property from the model's record that went in. Its levels are four
    // times as fine as the 12 bits that the tests compare.
    const ZelPresetLevels levels = settings.Take<ZelLevelRecord>(kZelPropertyLevelRecord).levels;
    return {levels.black / 4, levels.middle / 4, levels.white / 4};
  }
};

CZelImage::Ref Light(int32_t level) {
  return Greys<uint16_t>({200, 200}, [=](int32_t, int32_t) { return level; });
}

}  // namespace

TEST(Faces, AreSampledInTheirMiddle) {
  // Of 61 columns from 119 on, the brighter half is 149 to 179; of 41 rows from 129 on, 149 to 169.
  const auto across = Greys<uint8_t>({200, 200}, [](int32_t x, int32_t) { return x; });
  const auto down = Greys<uint8_t>(
      {200, 200}, [](int32_t, int32_t y) { return y; }, kZelPixelOrder_Interleaved);
  const auto level = [](const CZelImage::Ref& image, std::vector<ZelFaceInfo> faces) {
    // No usable face becomes -1, which no sample can have.
    return CollectFaceHistograms(*image, faces).value_or(-1);
  };
  // The mean of 149 to 179 is 164. The first face, with a score of 100, must not pull it towards
  // the dark side.
  EXPECT_EQ(level(across, {Face(0, 50, 0, 100), Face(100, 199)}), 164);
  // Levels now run down the rows, so the mean is that of 149 to 169; this also covers interleaved
  // samples.
  EXPECT_EQ(level(down, {Face(100, 199)}), 159);
  EXPECT_EQ(level(across, {Face(100, 200, 90)}), 137);
  EXPECT_EQ(level(across, {Face(100, 200, -45)}), 187);  // the last column that there is, is 199
  // None of the three counts: one begins left of the picture, one ends beyond 200, and one has a
  // score of 499. A corner at exactly 200 is accepted above.
  EXPECT_EQ(level(across, {Face(-1, 50), Face(100, 201), Face(0, 50, 0, 499)}), -1);
  EXPECT_THROW(level(across, {Face(100, 199, 30)}), CZelException);
  // The highest level of 16 bits has to come back unchanged from a large face.
  EXPECT_EQ(level(Greys<uint16_t>({800, 800}, [](int32_t, int32_t) { return 65535; }), {Face(0, 800)}), 65535);
}

TEST(PictureBrightness, FindsLevelsSubjectAndCast) {
  const BvxJpegStatistics black = ComputeBvxJpegStatistics(*Slope(0, 0)),
                          slope = ComputeBvxJpegStatistics(*Slope(40, 167));
  // An entirely black picture still gets black and white points of 15 and 245, not two equal ones.
  EXPECT_EQ((std::array{black.black, black.white, black.mean}), (std::array{15, 245, 0}));
  // The ends move inwards by two levels from 40 and 167, and the mean of 103.5 is rounded up. Grey
  // has no cast.
  EXPECT_EQ((std::array{slope.black, slope.white, slope.mean, slope.cast}), (std::array{42, 165, 104, 0}));
  const auto humps = Greys<uint8_t>({64, 64}, [](int32_t x, int32_t y) { return y < 32 ? 40 + x % 21 : 200 + x % 21; });
  // Of two equally large humps the darker one is the subject, and 50 is the middle of its levels
  // 40 to 60.
  EXPECT_EQ(ComputeBvxJpegStatistics(*humps).subject, 50);
  std::memset(humps->planes[0] + 48 * humps->rowBytes, 255, 16 * humps->rowBytes);  // a quarter is bright red
  EXPECT_NEAR(ComputeBvxJpegStatistics(*humps).cast, 46, 4);
}

TEST(PictureBrightness, LiftsByTheHistogram) {
  const auto lifts = LiftsAt(60, *Slope(0, 150));
  // The three curves have to rise in strength, from weak to strong.
  EXPECT_TRUE(5 < lifts[0] && lifts[0] < lifts[1] && lifts[1] < lifts[2] && lifts[2] <= 56)
      << testing::PrintToString(lifts);
  EXPECT_EQ(LiftsAt(60, *Slope(0, 150, kZelPixelOrder_Interleaved)), lifts);
  EXPECT_EQ(LiftsAt(40, *Slope(0, 70)), (std::array{0, 0, 0}));  // the night stays dark
  EXPECT_LT(LiftsAt(64, *Slope(60, 255))[1], 0);                 // haze is taken out
}

// Sums of 32 bits end at some 17 million pixels of this picture.
TEST(PictureBrightness, DoesNotDependOnTheSize) {
  // 512 x 89600 are about 45.9 million pixels, well past that bound.
  const auto large = CZelImage::Create({512, 64 * 1400}, 1, kZelPixelOrder_Planar, true, 8), small = Slope(0, 150);
  // Each row repeats the first row of the small picture, so both have the same shares of each
  // level and should get the same curves, give or take one step.
  for (int32_t y = 0; y < 64 * 1400; ++y) std::memcpy(large->Samples<uint8_t>(0)[y], small->planes[0], 512);
  const auto lifts = LiftsAt(60, *large), expected = LiftsAt(60, *small);
  for (size_t i = 0; i < 3; ++i) EXPECT_NEAR(lifts[i], expected[i], 1);
}

TEST(PictureBrightness, LiftsByFacesAsFarAsTheNoiseAllows) {
  const auto flat = [](int32_t level) { return Greys<uint8_t>({64, 64}, [=](int32_t, int32_t) { return level; }); };
  EXPECT_EQ(LiftsAt(64, *flat(40), {Face(0, 64)}), (std::array{31, 44, 56}));
  // A face that is already bright is not lifted.
  EXPECT_EQ(LiftsAt(64, *flat(200), {Face(0, 64)}), (std::array{0, 0, 0}));
  Settings noisy;
  noisy.Put(kZelPropertyAutoBrightnessFaceLimit, 4 * (104 - 32));
  // Without the limit the second curve adds 44, as above. The settings are moved because LiftsAt
  // takes a temporary.
  EXPECT_NEAR(LiftsAt(64, *flat(40), {Face(0, 64)}, std::move(noisy))[1], 20, 2);  // half; whole limits round down
}

TEST(RawBrightness, PlacesTheLevels) {
  using Levels = std::array<double, 3>;
  RawCamera camera;
  // The middle follows white at about 300 to 4095 in the cases without a face: 1447 x 300 / 4095
  // is 106.
  EXPECT_EQ(camera.LevelsOf(*Light(14000)), (Levels{3, 300, 4095}));
  EXPECT_EQ(camera.LevelsOf(*Light(8000)), (Levels{3, 192, 2632}));  // bin 4015 x 0.753 - 391
  EXPECT_EQ(camera.LevelsOf(*Light(500)), (Levels{3, 106, 1447}));
  EXPECT_EQ(camera.LevelsOf(*Light(6000), {Face(0, 200)}), (Levels{1, 219, 4095}));
  // With a face, white may lie beyond the 4095 of 12 bits.
  EXPECT_EQ(camera.LevelsOf(*Light(16000), {Face(0, 200)}), (Levels{3, 586, 7998}));
  // Stays in the settings for later calls, so it comes last. The same light of 500 keeps its white
  // of 1447, but the middle remains at 300 instead of 106.
  camera.settings.Put(kZelPropertyLinearTone, 1u);
  EXPECT_EQ(camera.LevelsOf(*Light(500)), (Levels{3, 300, 1447}));
}

TEST(RawBrightness, HoldsBackAndSoftensByTheSpread) {
  // Half the columns are dark and half bright, which gives the wide spread this test needs.
  const auto contrasty = Greys<uint16_t>({200, 200}, [](int32_t x, int32_t) { return x < 100 ? 400 : 30000; });
  RawCamera camera;
  camera.p.highestWhite = 8190;
  // 28 lies halfway between the shadow thresholds 24 and 32, at places 1 and 2, which matches the
  // 1.5 below; 104 is three places before the last highlight threshold, which matches -3.
  camera.p.lowTargets[1] = 28, camera.p.highTargets[0] = 104;
  EXPECT_EQ(camera.LevelsOf(*contrasty)[1], 424);
  // The default of 9 differs from the expected value, so a property that was not written is
  // noticed.
  EXPECT_EQ(camera.settings.GetOr(prop::Shadow, 9), 1.5);
  EXPECT_EQ(camera.settings.GetOr(prop::Highlight, 9), -3);
  camera.p.softenFrom = 100, camera.p.softenTo = 200, camera.p.softenedMiddle = 50;
  // The picture is the same as before; the softening alone takes the middle from 424 down to 362.
  EXPECT_EQ(camera.LevelsOf(*contrasty)[1], 362);
}

TEST(RawBrightness, RefusesLevelsThatAreNone) {
  RawCamera camera;
  // Calls the analysis directly, before Analyse has stored any input in the settings.
  EXPECT_EQ(Guarded([&] { return AnalyzeBVX(*Light(500), {}, camera.settings); }), kZelError_DataMissing);
  camera.record = {};
  EXPECT_EQ(camera.Analyse(*Light(500)), kZelError_NullPointer);
  // The failed analysis must not leave a shadow value behind.
  EXPECT_EQ(camera.settings.GetOr(prop::Shadow, 9), 9);
  camera.record = {kZelDefaultPresetLevels, 1e9, {}};
  // In signed integer fields these bytes give 0, a huge positive number, a huge negative one and
  // -1. The analysis has to cope with all of them, with and without a face.
  for (const int byte : {0x00, 0x7F, 0x80, 0xFF}) {
    std::memset(&camera.p, byte, sizeof camera.p);
    EXPECT_EQ(camera.Analyse(*Light(30000)), kZelError_None);
    EXPECT_EQ(camera.Analyse(*Light(500), {Face(0, 200)}), kZelError_None);
  }
}
