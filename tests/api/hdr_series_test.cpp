// HDR series as a host makes them.
#include "base/parallel.h"
#include "os/file.h"
#include "tests/api/combined_pictures.h"
#include "tests/api/laws/scene_photos.h"

namespace zel::test {
namespace {

using HdrSeries = Started;

// The six numbers stand in the order of Value below. kEverything sets each of them away from
// neutral and to at least 10, because the preview test takes 10 from each in turn and the settings
// are unsigned.
constexpr ZelHDRToneParameter kNeutral{{50, 50, 0, 0, 0, 0}}, kEverything{{40, 90, 40, 50, 10, 40}};
// These index the values of ZelHDRToneParameter directly, so their order has to stay that of the
// array.
enum Value { kBrightness, kSaturation, kContrast, kCompression, kSmoothness, kDetail };

// Works on its own copy, so the shared constants stay as they are and calls can be nested to
// change several values.
ZelHDRToneParameter With(ZelHDRToneParameter look, Value value, uint16_t setting) {
  look.values[value] = setting;
  return look;
}

// Expects instead of asserting, since an ASSERT of gtest needs a function that returns nothing.
ZelHDRToneParameter Preset(uint32_t number) {
  ZelHDRToneParameter look{};
  EXPECT_EQ(ZelHDRInitializePresetParameter(number, &look), kZelError_None);
  return look;
}

// Grey shots of light(x), where 1 fills the sensor in the middle one.
template <class Light>
std::vector<ShotFile> GreyBracket(Kind kind, uint32_t width, uint32_t height, Light light) {
  // The three exposures multiply the light by 1/4, 1 and 4. Light of 0.25 just fills the last shot
  // and light of 4 the first, so anything above 0.25 goes beyond 16 bits in the last one.
  std::vector<ShotFile> files;
  for (const int stops : {-2, 0, 2}) {
    std::vector<uint16_t> samples(size_t{width} * height * 3);
    // Three samples make a pixel, so i / 3 counts pixels and the remainder gives the column: at a
    // width of 512, sample 1540 belongs to pixel 513, which is column 1 of the second row. All
    // rows come out alike.
    for (size_t i = 0; i < samples.size(); ++i)
      samples[i] = RoundToInt<uint16_t>(light(i / 3 % width) * std::exp2(stops) * 65535);
    files.push_back(FileOfLight(kind, samples, width, height, stops));
  }
  return files;
}

// Skips column 0 so that a measure may look at the neighbour at x - 1, and divides by the number
// of pixels visited. The picture therefore needs at least two columns.
template <class Measure>
double MeanOf(const Pixels& pixels, Measure measure) {
  double sum = 0;
  for (uint32_t y = 0; y < pixels.height; ++y)
    for (uint32_t x = 1; x < pixels.width; ++x) sum += measure(pixels, x, y);
  return sum / (pixels.height * (pixels.width - 1));
}

// Each misplaced call has to answer with its code and leave the series usable, which the equal
// pictures mapped before and after the later failures show.
TEST_F(HdrSeries, AnswerCallsOutOfOrder) {
  const auto files = RoomBracket(Kind::Jpeg, 48, 32);
  Series empty({}), series(files);
  const ZelHandle photo = series.photos.front().server;
  EXPECT_EQ(series.sameSize, 1u);
  // A single shot has nothing to be compared with and gives 0.
  EXPECT_EQ(Series({files[0]}).sameSize, 0u);
  EXPECT_EQ(ZelSetHDRImageServer(series.server, photo, &series.sameSize), kZelError_NullPointer);  // a fourth
  // The refused call has overwritten the 1 from before.
  EXPECT_EQ(series.sameSize, 0u);
  EXPECT_EQ(ZelCreateHDRServer(nullptr), kZelError_NullPointer);
  EXPECT_EQ(ZelSetHDRImageServer(empty.server, nullptr, nullptr), kZelError_NullPointer);
  // A handle of the wrong kind gets another code than a null one.
  EXPECT_EQ(ZelSetHDRImageServer(empty.server, empty.server, nullptr), kZelError_NotSupported);
  EXPECT_EQ(ZelCreateHDRImage(nullptr, 0, nullptr, nullptr, nullptr), kZelError_NullPointer);
  EXPECT_EQ(ZelCreateHDRImage(photo, 0, nullptr, nullptr, nullptr), kZelError_NotSupported);
  EXPECT_EQ(ZelCreateHDRImage(empty.server, 0, nullptr, nullptr, nullptr), kZelError_PartMissing);

  // Starts at 7 so that the 0 expected below proves that the failed call cleared it.
  tagZelSize size{7, 7};
  EXPECT_EQ(ZelGetPropertyData(series.server, kZelPropertyTrimmedSize, 0, 8, &size), kZelError_PartMissing);
  EXPECT_EQ(size.width, 0u);
  // There is nothing to map until the shots are merged.
  series.MapPart(kNeutral, 0, {0, 0, 48, 32}, {48, 32}, kZelError_PartMissing);
  const Pixels first = series.Merge().Map(kNeutral);
  // After a successful merge the same server refuses another one, with the code that a series
  // without shots gets.
  EXPECT_EQ(ZelCreateHDRImage(series.server, 0, nullptr, nullptr, nullptr), kZelError_PartMissing);
  EXPECT_EQ(ZelGetPropertyData(series.server, kZelPropertyTrimmedSize, 1, 8, &size), kZelError_NotSupported);
  // A tagZelSize takes 8 bytes, so a buffer of 4 is refused.
  EXPECT_EQ(ZelGetPropertyData(series.server, kZelPropertyTrimmedSize, 0, 4, &size), kZelError_SizeMismatch);
  EXPECT_EQ(ZelHDRApplyToneMapping(series.server, &kNeutral, 0, {}, {}, nullptr), kZelError_NullPointer);
  series.Map(With(kNeutral, kSaturation, 101), 0, kZelError_NotInitialized);
  // The merged light belongs to the series: mapping goes on working, with the same result, when
  // the photos are closed.
  series.photos.clear();
  EXPECT_EQ(series.Map(kNeutral), first);

  ZelHDRToneParameter look = Preset(2);
  EXPECT_TRUE(std::ranges::equal(look.values, std::array{50, 70, 50, 25, 0, 20}));
  // Presets 0 to 4 are used in these tests. An unknown number sets the look to zeros, so the
  // values of preset 2 do not survive the failure.
  EXPECT_EQ(ZelHDRInitializePresetParameter(5, &look), kZelError_NullPointer);
  EXPECT_TRUE(std::ranges::equal(look.values, std::array<int, 6>{}));
}

// It can be asked for again, with the photo as it is then.
TEST_F(HdrSeries, RefuseAShotThatAnotherProgramHolds) {
  const auto files = RoomBracket(Kind::Jpeg, 48, 32);
  const Pixels expected = Series(files).Merge().Map(kNeutral);
  // The first shot is held only while it is added, the last one until a merge has failed as well.
  for (const size_t held : {0, 2}) {
    SCOPED_TRACE(held);
    Series series({});
    os::File holder;
    for (const ShotFile& file : files) {
      const OpenedPhoto& photo = series.photos.emplace_back(file.bytes, file.name);
      if (series.photos.size() == held + 1) {
        // While this writer has the file open, the library cannot read it.
        ASSERT_EQ(holder.Open(photo.folder.wide(file.name), os::FileAccess::Write, os::FileCreation::OpenExisting),
                  os::kSystemError_None);
        // Asking for the comparison of sizes makes the call read the file, so it fails; the call
        // below does not ask and succeeds even while the file is held. The refused shot must not
        // stay in the series: with a limit of three, a later call would then fail.
        EXPECT_EQ(ZelSetHDRImageServer(series.server, photo.server, &series.sameSize), kZelError_FileNotRead);
        if (held == 0) holder.Close();
      }
      EXPECT_EQ(ZelSetHDRImageServer(series.server, photo.server, nullptr), kZelError_None);
    }
    if (held != 0) {
      // Here the pixels are needed. The failure is not final: once the file is let go, the same
      // server merges as usual.
      EXPECT_EQ(ZelCreateHDRImage(series.server, 0, nullptr, nullptr, nullptr), kZelError_FileNotRead);
      holder.Close();
    }
    EXPECT_EQ(series.Merge().Map(kNeutral), expected);
  }
}

// Steps of half a stop, from far below what the middle shot tells from black to nearly four times its white.
TEST_F(HdrSeries, HoldTheLightThatTheMiddleShotLostAtBothEndsInAnyOrder) {
  // Step s has the light 3.3 * 2^((s - 31) / 2). The last has 3.3, which is 0.825 in the darkest
  // shot and so not clipped there. The first has about 0.00007, which is code 5 in the middle shot
  // and 19 in the brightest.
  constexpr uint32_t kSteps = 32, kStep = 16;
  for (const Kind kind : {Kind::Jpeg, Kind::Raw}) {
    SCOPED_TRACE(static_cast<int>(kind));
    const auto files =
        GreyBracket(kind, kSteps * kStep, 32, [](size_t x) { return 3.3 * std::exp2((x / kStep + 1.0 - kSteps) / 2); });
    Series series(files);
    const Pixels merged = series.Merge().Map(Preset(0));
    ASSERT_EQ(merged.width, kSteps * kStep);
    // GreyBracket gives the stops -2, 0 and 2 in this order, so the second photo is the middle
    // exposure.
    const Pixels middle(HandleOf(std::next(series.photos.begin())->Develop().get()));
    // Compares the centres of two neighbouring steps, for step 1 the columns 24 and 8, each 8
    // pixels from the border between them.
    const auto rise = [](const Pixels& pixels, uint32_t step) {
      return pixels.At(step * kStep + 8, 16) - pixels.At(step * kStep - 8, 16);
    };
    // A step counts as regained when the middle shot shows it with a rise below 128 codes and the
    // merged picture with 128 or more. Steps 1 to 15 are shadows, the others highlights.
    int regainedShadows = 0, regainedHighlights = 0;
    for (uint32_t step = 1; step < kSteps; ++step) {
      // Brightness must not turn back where another shot takes over.
      EXPECT_GE(rise(merged, step), 0) << step;
      if (rise(middle, step) < 128 && rise(merged, step) >= 128)
        ++(step < kSteps / 2 ? regainedShadows : regainedHighlights);
    }
    EXPECT_GE(regainedShadows, 2);
    EXPECT_GE(regainedHighlights, 3);

    // The array starts sorted, so the first call already moves on to 0, 2, 1. The loop tries the
    // five other orders and ends when the sorted one would come round again.
    for (std::array order{0, 1, 2}; std::ranges::next_permutation(order).found;)
      EXPECT_GT(Decibels(Series({files[order[0]], files[order[1]], files[order[2]]}).Merge().Map(Preset(0)), merged),
                90);
  }
}

TEST_F(HdrSeries, HoldTheLightOfRawShotsThatTheUserBroughtToOneBrightness) {
  const auto files = RoomBracket(Kind::Raw, 192, 128);
  Series edited(files);
  // The exchange hands out 2, 0 and then -2, which lifts the first shot and lowers the last. The
  // merge has to look through this and give the picture of the untouched shots.
  double stops = 2;
  for (const OpenedPhoto& photo : edited.photos)
    ASSERT_EQ(Set(photo.server, kZelPropertyExposureCompensation, std::exchange(stops, stops - 2)), kZelError_None);
  EXPECT_EQ(edited.Merge().Map(Preset(0)), Series(files).Merge().Map(Preset(0)));
  // Merging must not have changed the setting on the photo itself.
  EXPECT_EQ(Get<double>(edited.photos.front().server, kZelPropertyExposureCompensation), 2);
}

TEST_F(HdrSeries, ShowTheEditsOfTheirShotsBeforeAndAfterASave) {
  for (const Kind kind : {Kind::Jpeg, Kind::Raw}) {
    SCOPED_TRACE(static_cast<int>(kind));
    // Two series of the same pictures: one keeps its edits uncommitted, the other commits them
    // before the merge.
    Series edited(RoomBracket(kind, 192, 128)), saved(RoomBracket(kind, 192, 128));
    for (const Series* series : {&edited, &saved})
      for (const OpenedPhoto& photo : series->photos) {
        ASSERT_EQ(Set(photo.server, kZelPropertySaturation, 0.0), kZelError_None);
        if (series == &saved) {
          ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
        }
      }
    const Pixels grey = edited.Merge(1).Map(Preset(0));
    // Without saturation the channels have to agree, here to within one code on average.
    const auto colour = [](const Pixels& p, uint32_t x, uint32_t y) { return std::abs(p.At(x, y, 0) - p.At(x, y)); };
    EXPECT_LT(MeanOf(grey, colour), 1);
    EXPECT_EQ(saved.Merge(1).Map(Preset(0)), grey);
  }
}

TEST_F(HdrSeries, TakenByHandGiveThePictureOfATripod) {
  constexpr uint32_t kWidth = 900, kHeight = 600;
  // In the three hand-held lists defined here the first shot stays in place and the others are
  // moved. In kFar the largest shift is 36 of 900 pixels, the 4 % in the name of its case.
  constexpr BracketShot kTwoAlike[] = {{-2}, {2, 9, 4, 0.1}, {2, -7, -6}}, kTwoAlikeStill[] = {{-2}, {2}, {2}};
  constexpr BracketShot kFalling[] = {{2}, {0, 12, -8, 0.2}, {-2, -9, 5, -0.15}}, kFallingStill[] = {{2}, {0}, {-2}};
  constexpr BracketShot kFar[] = {{-2}, {0, 30, -20, 0.2}, {2, -36, 9, -0.15}};
  const struct {
    const char* name;
    Kind kind;
    std::span<const BracketShot> byHand, still;
    uint32_t orientation;
    std::optional<int> toldStops = {};  // what all files tell; the last one is the reference then
    double least = 45;                  // decibels
  } cases[] = {{"JPEG", Kind::Jpeg, kHandHeldBracket, kTripodBracket, 0},
               {"RAW, standing", Kind::Raw, kHandHeldBracket, kTripodBracket, 90},
               {"moved by 4 %", Kind::Jpeg, kFar, kTripodBracket, 0, {}, 35},  // not all shots reach the edges
               {"two of one exposure", Kind::Jpeg, kTwoAlike, kTwoAlikeStill, 0},
               {"exposures not told", Kind::Jpeg, kFalling, kFallingStill, 0, 0}};
  for (const auto& [name, kind, byHand, still, orientation, toldStops, least] : cases) {
    SCOPED_TRACE(name);
    auto files = RoomBracket(kind, kWidth, kHeight, byHand, toldStops);
    // Puts the first shot last. Where no exposures are told, this makes the unmoved shot of
    // kFalling the reference, so that the aligned picture lies in the frame of the tripod.
    std::swap(files[0], files[2]);
    Series aligned(files), unaligned(files), tripod(RoomBracket(kind, kWidth, kHeight, still, toldStops));
    // The tripod's shots are trimmed to what alignment leaves, so that both have the same statistics.
    const tagZelRect left = orientation == 0 ? tagZelRect{20, 14, 860, 573} : tagZelRect{14, 20, 573, 860};
    for (Series* series : {&aligned, &unaligned, &tripod}) {
      for (const OpenedPhoto& photo : series->photos) {
        // Turned by 90 degrees, 900 x 600 becomes 600 x 900, which is why the rectangle for this
        // case has its coordinates and its sides exchanged.
        if (orientation != 0) {
          ASSERT_EQ(Set(photo.server, kZelPropertyOrientation, orientation), kZelError_None);
        }
        // Aligning cuts the edges by itself, so only the other two series are trimmed; all three
        // pictures can then be compared pixel by pixel.
        if (series != &aligned) {
          ASSERT_EQ(Set(photo.server, kZelPropertyTrimRect, left), kZelError_None);
        }
      }
    }
    const Pixels truth = tripod.Merge().Map(Preset(0));
    const double with = Decibels(aligned.Merge(1).Map(Preset(0)), truth);
    const double without = Decibels(unaligned.Merge().Map(Preset(0)), truth);
    EXPECT_EQ(aligned.aligned, 1u);
    EXPECT_EQ(unaligned.aligned, 0u);
    // Both limits are needed: the lower one shows that aligning works, the upper one that these
    // shots had moved enough to need it.
    EXPECT_GT(with, least);
    EXPECT_LT(without, 30);
  }
}

TEST_F(HdrSeries, TakeShotsOfDifferentKindsOfFile) {
  constexpr uint32_t kWidth = 900, kHeight = 600;
  const auto raw = RoomBracket(Kind::Raw, kWidth, kHeight, kHandHeldBracket);
  // The middle shot is a JPEG between two RAW files, so the merge has to bring both kinds to one
  // scale of light. The yardstick is the same bracket taken from RAW alone.
  Series mixed({raw[0], RoomBracket(Kind::Jpeg, kWidth, kHeight, kHandHeldBracket)[1], raw[2]});
  EXPECT_GT(Decibels(mixed.Merge(1).Map(Preset(0)), Series(raw).Merge(1).Map(Preset(0))), 35);
  EXPECT_EQ(mixed.aligned, 1u);
}

// Our own exports tell no exposure.
TEST_F(HdrSeries, OfTiffFilesAreTheirMean) {
  const auto halves = [](uint16_t left, uint16_t right) {
    const auto image = CZelImage::Create({32, 16}, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 16);
    // The inner fill_n returns the place behind the 16 samples it wrote, and the outer one goes on
    // from there with the right half. The image is planar, so each colour is filled by itself.
    for (uint32_t c = 0; c < 3; ++c)
      for (int32_t y = 0; y < 16; ++y) std::fill_n(std::fill_n(image->Samples<uint16_t>(c)[y], 16, left), 16, right);
    // The bytes are read into the result before the folder goes out of scope.
    const TemporaryFolder folder;
    EXPECT_EQ(ZelEncodeImage(HandleOf(image.get()), nullptr, kZelEncodeFormat_TIFF, 0, folder.wide("shot").c_str()),
              kZelError_None);
    return ShotFile{folder.Read("shot"), "photo.tif"};
  };
  // Each is weighed by the square of its code: (8 * 64 + 16 * 256) / (64 + 256) is 14.4.
  const ShotFile mean = halves(14400, 30000);
  // The right half has 30000 in each shot, so weighing leaves it there and both series have the
  // same bright end. The left half has to come out as if both shots had held 14400.
  EXPECT_GT(Decibels(Series({halves(8000, 30000), halves(16000, 30000)}).Merge().Map(kNeutral),
                     Series({mean, mean}).Merge().Map(kNeutral)),
            80);
}

TEST_F(HdrSeries, EachValueDoesItsWork) {
  Series series(RoomBracket(Kind::Jpeg, 300, 200));
  series.Merge();
  const auto level = [](const Pixels& p, uint32_t x, uint32_t y) { return p.At(x, y); };
  const auto colour = [](const Pixels& p, uint32_t x, uint32_t y) { return std::abs(p.At(x, y, 0) - p.At(x, y, 2)); };
  // The distance from the middle of the 16-bit range, which contrast should increase.
  const auto spread = [](const Pixels& p, uint32_t x, uint32_t y) { return std::abs(p.At(x, y) - 32768); };
  // Reads the left neighbour and so relies on MeanOf starting at column 1.
  const auto edges = [](const Pixels& p, uint32_t x, uint32_t y) { return std::abs(p.At(x, y) - p.At(x - 1, y)); };
  // Maps the one merged series with rising settings and expects each mean to exceed the one before
  // by more than 2 %. Starting at -1 lets the first mean be 0, as the colour is when saturation is
  // 0.
  const auto expectRising = [&](Value value, std::initializer_list<uint16_t> settings, auto measure) {
    double before = -1;
    for (const uint16_t setting : settings) {
      const double now = MeanOf(series.Map(With(kNeutral, value, setting)), measure);
      EXPECT_GT(now, before * 1.02) << value << " at " << setting;
      before = now;
    }
  };
  expectRising(kBrightness, {0, 25, 50, 60, 100}, level);
  expectRising(kSaturation, {0, 25, 50, 65, 80, 100}, colour);
  expectRising(kContrast, {0, 50, 100}, spread);
  expectRising(kDetail, {0, 50, 100}, edges);
  EXPECT_EQ(MeanOf(series.Map(With(kNeutral, kSaturation, 0)), colour), 0);
  // Brightness beyond its range counts as 100, whereas a saturation of 101 is refused in the first
  // test.
  EXPECT_EQ(series.Map(With(kNeutral, kBrightness, 999)), series.Map(With(kNeutral, kBrightness, 100)));

  // Compression brings window and wall closer; with few steps of the solver it does so most.
  const auto windowOverWall = [&](uint16_t compression, uint16_t smoothness) {
    // The first part lies in the window, the second on the wall. Their quotient falls as they come
    // closer: if it were 4 without compression, it would have to drop below 3.6.
    const Pixels pixels = series.Map(With(With(kNeutral, kCompression, compression), kSmoothness, smoothness));
    return MeanOf(pixels.Part(160, 80, 35, 35), level) / MeanOf(pixels.Part(5, 5, 100, 20), level);
  };
  EXPECT_LT(windowOverWall(100, 0), 0.9 * windowOverWall(0, 0));
  EXPECT_LT(windowOverWall(100, 0), 0.9 * windowOverWall(100, 100));

  // Takes each of the ten pairs of presets once. Less than 40 dB means that the two pictures
  // clearly differ.
  for (uint32_t a = 0; a < 5; ++a)
    for (uint32_t b = 0; b < a; ++b) EXPECT_LT(Decibels(series.Map(Preset(a)), series.Map(Preset(b))), 40) << a << b;
}

TEST_F(HdrSeries, OfOneShotStretchItsLuminance) {
  const laws::ScenePhoto& heif =
      *std::ranges::find(laws::ScenePhotos(), std::string_view("Heif"), &laws::ScenePhoto::name);
  for (const ShotFile& file : {RoomBracket(Kind::Jpeg, 96, 64)[2], ShotFile{heif.Take().bytes, heif.fileName}}) {
    SCOPED_TRACE(file.name);
    Series series({file});
    const auto developed = series.photos.front().Develop();
    // The developed shot serves as the yardstick, so it is brought to process mode 0 before its
    // samples are read.
    ASSERT_EQ(ZelConvertImageHDRProcessMode(HandleOf(developed.get()), 0), kZelError_None);
    Pixels shot(HandleOf(developed.get()));
    std::ranges::replace(shot.samples, 0, 1);  // black is the least light that could have been seen
    const Pixels mapped = series.Merge(1).Map(kNeutral);
    EXPECT_EQ(series.aligned, 0u);
    std::vector<double> luminance;
    // The weights add up to 1, so the luminance of a grey pixel is its own code.
    for (size_t i = 0; i < shot.samples.size(); i += 3)
      luminance.push_back(0.299 * shot.samples[i] + 0.587 * shot.samples[i + 1] + 0.114 * shot.samples[i + 2]);
    // These two become 0 and 65535. They have to differ, or the division below has no meaning.
    const auto [least, most] = std::ranges::minmax(luminance);
    ASSERT_EQ(mapped.samples.size(), shot.samples.size());
    // All channels follow the same straight line: with least 1000 and most 51000, a sample of
    // 26000 becomes 32767.5. A single channel can lie outside the range of the luminance, such as
    // 900 here, hence the clamp. The tolerance leaves room for one code of rounding.
    for (size_t i = 0; i < shot.samples.size(); ++i)
      ASSERT_NEAR(mapped.samples[i], std::clamp((shot.samples[i] - least) / (most - least) * 65535, 0.0, 65535.0),
                  1.001)
          << i;
  }
}

TEST_F(HdrSeries, PreviewsEqualFullResultsWhateverWasKeptAndHoweverManyWork) {
  const auto files = RoomBracket(Kind::Jpeg, 451, 300);
  // At this size a preview is held to equality with the full result, unlike the large one in the
  // next test.
  Series previewed(files), full(files);
  previewed.Merge(), full.Merge();
  ZelHDRToneParameter look = kEverything;
  // Gives the previews something to keep before the look starts to change.
  previewed.Map(look, 1);
  for (const Value value : {kBrightness, kSaturation, kContrast, kCompression, kSmoothness, kDetail}) {
    // The changes add up, one value a round, until the look is 30, 80, 30, 40, 0, 30. Anything
    // kept that depends on the changed value has to be made again, or the pictures differ.
    look.values[value] -= 10;
    EXPECT_EQ(previewed.Map(look, 1), full.Map(look)) << value;
  }
  const Pixels expected = full.Map(look);
  EXPECT_EQ(previewed.Map(look, 2), expected);
  EXPECT_EQ(previewed.MapPart(look, 1, {101, 50, 200, 99}, {200, 99}), expected.Part(101, 50, 200, 99));
  for (const int32_t workers : {1, 3, 16}) {
    SetWorkerCountOverride(workers);
    // A new series each time, so that the merge runs with this number of workers too.
    EXPECT_EQ(Series(files).Merge().Map(look), expected) << workers;
  }
  // The override is not bound to the scope of this test, so it is set back for those that follow.
  SetWorkerCountOverride(0);
}

TEST_F(HdrSeries, LargeOnesArePreviewedAtHalfTheSize) {
  // A lamp is one pixel wide.
  const auto light = [](size_t x) { return x == 2900 ? 3.9 : 0.3 + 0.2 * std::sin(x / 50.0); };
  // The lamp's 3.9 is 0.975 in the darkest shot, so that one still holds it unclipped.
  Series series(GreyBracket(Kind::Jpeg, 3001, 40, light));
  const ZelHDRToneParameter look = Preset(0);
  // The two are initialised from left to right, so the merge is done before the preview is asked
  // for.
  const Pixels full = series.Merge().Map(look), preview = series.Map(look, 1);
  EXPECT_NE(preview, full);
  // Ends at column 2800, well before the lamp, since a detail one pixel wide cannot survive
  // halving unchanged.
  EXPECT_GT(Decibels(preview.Part(0, 0, 2800, 40), full.Part(0, 0, 2800, 40)), 45);
  // The compressed layer is made at the full size here and reduced; its first row is like the others.
  const Pixels compressed = series.MapPart(With(look, kCompression, 100), 1, series.Whole(), {1500, 20});
  EXPECT_GT(Decibels(compressed.Part(0, 0, 1500, 1), compressed.Part(0, 10, 1500, 1)), 40);
  EXPECT_GT(Decibels(series.MapPart(look, 1, {1000, 10, 400, 20}, {400, 20}), full.Part(1000, 10, 400, 20)), 40);
  // Half of 3001 is 1500, which covers the columns 0 to 2999. The last column has no partner, yet
  // a part that lies there has to give its one pixel.
  EXPECT_EQ(series.MapPart(look, 1, {3000, 39, 1, 1}, {1, 1}).width, 1u);
  EXPECT_EQ(series.MapPart(look, 1, series.Whole(), {750, 10}).width, 750u);
  // The rectangles reach past the right edge (2990 + 20 is 3010), start left of the picture, have
  // a negative width, overflow 32 bits with 1 + INT32_MAX, or are empty.
  for (const uint32_t previewed : {0, 1})
    for (const tagZelRect outside :
         {tagZelRect{2990, 0, 20, 10}, {-8, 0, 10, 10}, {0, 0, -5, 10}, {1, 0, INT32_MAX, 1}, {}})
      series.MapPart(kNeutral, previewed, outside, {10, 10}, kZelError_OutOfMemory);
}

// Stops at the call with the number `at`.
struct Watch {
  // By default a number that no run reaches, so that the watch just records.
  size_t at = SIZE_MAX;
  std::vector<std::pair<uint32_t, uint32_t>> calls;  // stage, percent

  static uint32_t OfMerge(ZelHandle, uint32_t stage, uint32_t percent, void* context, uint32_t* cancel) {
    // The count is compared before this call is added, so the numbers start at 0.
    auto& watch = *static_cast<Watch*>(context);
    *cancel = watch.calls.size() == watch.at;
    watch.calls.emplace_back(stage, percent);
    return 77;  // means nothing
  }
  // Even percentages answer through the return value and odd ones through stop: a cancel at 50
  // returns 1, one at 51 writes 1 and returns 0.
  static uint32_t OfMapping(uint32_t percent, void* context, uint32_t* stop) {
    uint32_t cancel = 0;
    OfMerge(nullptr, 0, percent, context, &cancel);
    return percent % 2 == 0 ? cancel : (*stop = cancel, 0);  // both ways count
  }
};

TEST_F(HdrSeries, AMergeCanBeStoppedAtAnyMomentAndLeavesNoPhotoEdited) {
  constexpr BracketShot kShots[] = {{-2}, {0, 2, 1}, {2, -1, 2}};
  const auto files = RoomBracket(Kind::Raw, 192, 128, kShots);
  Series undisturbed(files);
  Watch all;
  ASSERT_EQ(ZelCreateHDRImage(undisturbed.server, 1, Watch::OfMerge, &all, nullptr), kZelError_None);
  // These have to occur in this order, with other reports allowed in between: each search goes on
  // from where the last one ended.
  const std::pair<uint32_t, uint32_t> checkpoints[] = {{0, 5}, {1, 5}, {2, 21}, {3, 37}, {4, 50}, {5, 80}, {5, 100}};
  auto next = all.calls.begin();
  for (const auto& checkpoint : checkpoints)
    ASSERT_NE(next = std::find(next, all.calls.end(), checkpoint), all.calls.end()) << checkpoint.second;
  const Pixels expected = undisturbed.Map(Preset(0));

  // From the back, so that each of the last checkpoints is met; how often a develop reports may vary.
  for (size_t fromBack = 1; fromBack <= all.calls.size(); fromBack += fromBack < 4 ? 1 : all.calls.size() / 8) {
    // With 80 calls in the first run, this stops 1, 2, 3 and 4 calls from the end, then 14, 24 and
    // so on up to 74.
    Watch watch{all.calls.size() - fromBack, {}};
    Series stopped(files);
    const ZelError error = ZelCreateHDRImage(stopped.server, 1, Watch::OfMerge, &watch, &stopped.aligned);
    // This run reported less often than the first and finished before the chosen call, so there
    // was no stop to check.
    if (watch.calls.size() <= watch.at) continue;
    EXPECT_EQ(error, kZelError_Stopped) << watch.at;
    // No further report may come after the one that asked for the stop.
    EXPECT_EQ(watch.calls.size(), watch.at + 1);
    EXPECT_EQ(stopped.aligned, 0u);
    // The same server can merge again from the start; nothing half done may show in the result.
    EXPECT_EQ(stopped.Merge(1).Map(Preset(0)), expected) << watch.at;
    for (const OpenedPhoto& photo : stopped.photos) EXPECT_FALSE(IsEdited(photo.server));
  }
}

TEST_F(HdrSeries, AShotThatIsTurnedWhileItIsMergedIsTurnedInTheNextPicture) {
  const auto files = RoomBracket(Kind::Jpeg, 96, 64);
  Series undisturbed(files), turned(files);
  const auto turn = [](ZelHandle, uint32_t stage, uint32_t percent, void* photo, uint32_t*) -> uint32_t {
    // Lets the first report of stage 1, at 5 percent, pass and turns the photo at a later one,
    // when work on that stage has begun. The code that Set returns is of no interest to the merge.
    if (stage != 1 || percent == 5) return 0;
    return Set(static_cast<ZelHandle>(photo), kZelPropertyOrientation, 90u);
  };
  const ZelHandle darkest = turned.photos.front().server;
  ASSERT_EQ(ZelCreateHDRImage(turned.server, 0, turn, darkest, nullptr), kZelError_None);
  // The photo keeps the turn, while the running merge finishes with the shot as it was before.
  EXPECT_EQ(Get<uint32_t>(darkest, kZelPropertyOrientation), 90u);
  EXPECT_EQ(turned.Map(Preset(0)), undisturbed.Merge().Map(Preset(0)));
}

TEST_F(HdrSeries, CanBeClosedWhileItIsMerged) {
  Series series(RoomBracket(Kind::Jpeg, 60, 40));
  // The callback gets the address of the handle, so that it can clear it in the series as well.
  ZelHandle* open = &series.server;
  const auto close = [](ZelHandle, uint32_t, uint32_t, void* context, uint32_t*) -> uint32_t {
    auto& handle = *static_cast<ZelHandle*>(context);
    if (handle) {
      EXPECT_EQ(ZelRelease(handle), 1u);  // the call has the last one
    }
    // Keeps later reports from releasing the series a second time.
    handle = nullptr;
    return 0;
  };
  // The handle is passed by value, so clearing the variable does not change what the running call
  // works on.
  EXPECT_EQ(ZelCreateHDRImage(*open, 0, close, open, nullptr), kZelError_None);
  EXPECT_FALSE(*open);
}

TEST_F(HdrSeries, AToneMappingCanBeStoppedAtAnyMoment) {
  Series series(RoomBracket(Kind::Jpeg, 60, 40));
  const ZelHDRToneParameter look = With(kEverything, kSmoothness, 3);
  Watch watch;
  ASSERT_EQ(ZelSetProgressCallback(series.Merge().server, Watch::OfMapping, 1, &watch), kZelError_None);
  const Pixels expected = series.Map(look);
  // The stage is 0 in each pair, so this checks that the percentage does not fall.
  EXPECT_TRUE(std::ranges::is_sorted(watch.calls));
  EXPECT_EQ(watch.calls.back().second, 100u);
  // The count is taken first because the loop overwrites the watch.
  for (size_t at = 0, count = watch.calls.size(); at < count; ++at) {
    watch = {at, {}};
    // Switches between modes 0 and 2 from one round to the next, while the mapping that follows
    // uses mode 1. What a stopped mapping left behind must not show there.
    series.Map(look, at % 2 * 2, kZelError_NotInitialized);
    EXPECT_EQ(watch.calls.size(), at + 1);
    watch = {};
    EXPECT_EQ(series.Map(look, 1), expected) << at;
  }
}

// As when a host lets its user go on from there.
TEST_F(HdrSeries, AMappingThatACallbackAsksForDisturbsNoOther) {
  Series series(RoomBracket(Kind::Jpeg, 60, 40));
  const ZelHDRToneParameter looks[] = {With(kEverything, kSmoothness, 3), With(kEverything, kSmoothness, 9)};
  // The elements are initialised from left to right, so the merge comes before the second mapping.
  const Pixels expected[] = {series.Merge().Map(looks[0]), series.Map(looks[1])};
  for (const uint32_t outer : {0u, 1u, 2u})
    for (const uint32_t inner : {0u, 1u}) {
      std::function<void()> ask = [&] { EXPECT_EQ(series.Map(looks[1], inner), expected[1]); };
      const ZelProgressCallback callback = [](uint32_t percent, void* context, uint32_t*) -> uint32_t {
        // The function is emptied before it runs. The inner mapping reports to this same callback
        // and would otherwise ask again at 50 percent, without end.
        if (percent >= 50)
          if (const auto once = std::exchange(*static_cast<std::function<void()>*>(context), nullptr)) once();
        return 0;
      };
      // The callback holds the address of ask, which lives for one round, so it is set anew each
      // time.
      ASSERT_EQ(ZelSetProgressCallback(series.server, callback, 1, &ask), kZelError_None);
      EXPECT_EQ(series.Map(looks[0], outer), expected[0]) << outer << inner;
      // Being empty proves that the inner mapping was really asked for.
      EXPECT_FALSE(ask);
    }
}

TEST_F(HdrSeries, OfOddShotsGiveAPictureOrACode) {
  // Single rows and columns and sides that are not round numbers. Whether such shots can be
  // aligned is left open; the mapped picture has to keep the height of the merged one, previewed
  // or not.
  for (const auto& [width, height] : {std::pair{2u, 1u}, {1u, 9u}, {15u, 15u}, {17u, 3u}, {113u, 112u}, {2600u, 1u}}) {
    SCOPED_TRACE(std::to_string(width) + " x " + std::to_string(height));
    Series series(RoomBracket(Kind::Jpeg, width, height, kHandHeldBracket));
    series.Merge(1);
    const ZelHDRToneParameter look = With(kEverything, kCompression, width == 2 ? 0 : 50);
    for (const uint32_t preview : {0, 1}) EXPECT_EQ(series.Map(look, preview).height, series.Size().height);
  }
  for (const uint32_t side : {1, 240}) {  // flat
    // A light of 0.2 gives 0.05, 0.2 and 0.8, so no shot is clipped, and an even grey offers
    // nothing to align by.
    Series series(GreyBracket(Kind::Jpeg, side, side, [](size_t) { return 0.2; }));
    EXPECT_EQ(series.Merge(1).aligned, 0u);
    const Pixels pixels = series.Map(With(kEverything, kCompression, 0));
    EXPECT_EQ(pixels.At(0, 0), pixels.At(side / 2, side - 1));
    EXPECT_GT(pixels.At(0, 0), 0);
    series.Map(kEverything, 0, kZelError_NotInitialized);  // nothing to compress
  }
}

TEST_F(HdrSeries, OfDifferentSizesAndDirectionsShareTheirCentre) {
  const auto files = RoomBracket(Kind::Jpeg, 450, 300);
  // The rectangle is centred: 450 - 300 leaves 75 on either side, 300 - 200 leaves 50. Trimming
  // one shot therefore leaves the same common area as trimming all three.
  const auto trim = [](const OpenedPhoto& photo) {
    EXPECT_EQ(Set(photo.server, kZelPropertyTrimRect, tagZelRect{75, 50, 300, 200}), kZelError_None);
  };
  Series all(files), one(files), aligning(files), untrimmed(files), turned(files);
  std::ranges::for_each(all.photos, trim);
  trim(one.photos.back());
  EXPECT_EQ(one.Merge().Map(Preset(1)), all.Merge().Map(Preset(1)));
  trim(aligning.photos.back());  // to a place that aligning would not find
  // When the shots are aligned, the trim of one must make no difference to the picture.
  EXPECT_EQ(aligning.Merge(1).Map(Preset(1)), untrimmed.Merge(1).Map(Preset(1)));

  ASSERT_EQ(Set(turned.photos.back().server, kZelPropertyOrientation, 90), kZelError_None);
  const Pixels square = turned.Merge(1).Map(Preset(1));
  EXPECT_EQ(turned.aligned, 0u);
  // 450 x 300 and, turned, 300 x 450 have 300 x 300 around their centre in common.
  EXPECT_EQ(std::pair(square.width, square.height), std::pair(300u, 300u));
  // The same proportions are not enough, the sizes themselves have to agree.
  EXPECT_EQ(Series({files[0], RoomBracket(Kind::Jpeg, 45, 30)[1]}).sameSize, 0u);
}

TEST_F(HdrSeries, TakeTheColourSpaceOfTheFirstPhoto) {
  Series series({});
  const auto files = RoomBracket(Kind::Raw, 96, 64);
  // The photo that is added first is the second of the bracket, so it is the order of adding that
  // decides.
  const OpenedPhoto first(files[1].bytes, files[1].name), second(files[0].bytes, files[0].name);
  for (const OpenedPhoto* photo : {&first, &second})
    ASSERT_EQ(ZelSetHDRImageServer(series.server, photo->server, nullptr), kZelError_None);
  // Set after both were added, so the series cannot rely on what it found at that time.
  ASSERT_EQ(Set(first.server, kZelPropertyColorSpace, 2), kZelError_None);
  Handle image;
  ASSERT_EQ(ZelHDRApplyToneMapping(series.Merge().server, &kNeutral, 0, {0, 0, 96, 64}, {48, 32}, &image),
            kZelError_None);
  EXPECT_EQ(As<CZelImage>(ObjectOf(image))->colorSpace, 2u);
  // The space was set on the first photo alone, yet both have to report it after the merge.
  for (const OpenedPhoto* photo : {&first, &second})
    EXPECT_EQ(Get<uint32_t>(photo->server, kZelPropertyColorSpace), 2u);
}

}  // namespace
}  // namespace zel::test
