// Double exposures as a host makes them.
#include "tests/api/combined_pictures.h"
#include "tests/api/retouching/retouched_photo.h"
#include "tests/support/lossless_frame.h"

namespace zel::test {
namespace {

using DoubleExposures = Started;

// ASSERT can only return from a void function, so the picture comes back through a pointer.
void MakePicture(uint32_t width, uint32_t height, uint32_t seed, ZelHandle* image) {
  auto samples = SamplePicture(static_cast<int32_t>(width), static_cast<int32_t>(height), 3, seed).Interleaved16();
  Handle stream;
  ASSERT_EQ(ZelCreateMemoryStreamFromPointer(samples.data(), width * height * 6, &stream), kZelError_None);
  ASSERT_EQ(ZelCreateImage(kZelImageType_RGB16, stream, {width, height}, width * 6, image), kZelError_None);
}

// The weight of 80 matters to the expected values of mode 2: one part of the first picture to four
// of the second. After a failure the result is 0 x 0, which the caller's size check catches.
Pixels Combine(ZelHandle first, ZelHandle second, tagZelRect rect, tagZelPoint offset, uint32_t mode) {
  Handle both;
  EXPECT_EQ(ZelExpComposite(first, second, rect, offset, 0, mode, 80, nullptr, nullptr, &both), kZelError_None);
  return Pixels(both);
}

TEST_F(DoubleExposures, CombineWhereTheSecondPictureLiesInEveryModeAndLayout) {
  Handle wide, narrow, second, interleaved;
  MakePicture(120, 80, 1, &wide), MakePicture(70, 90, 2, &second);
  ASSERT_EQ(ZelCopyImage(wide, 8, &narrow), kZelError_None);
  ASSERT_EQ(ZelCopyImage(second, 16, &interleaved), kZelError_None);
  ASSERT_EQ(As<CZelImage>(ObjectOf(interleaved))->ConvertPixelOrder(kZelPixelOrder_Interleaved, 2), kZelError_None);
  // Covers columns 7 to 106 and rows 5 to 64 of the first picture. The result has the size of this
  // part, not of the picture.
  constexpr tagZelRect kRect{7, 5, 100, 60};
  for (const auto& [under, over] :
       {std::pair<ZelHandle, ZelHandle>{wide, second}, {narrow, interleaved}, {wide, narrow}}) {
    const Pixels a(under), b(over);
    // Offsets count from the corner of the first picture, not of the part. {106, 64} leaves just
    // the last pixel of the part covered, {107, 0} lies one column beyond it, and the extremes
    // would overflow 32-bit sums.
    for (const tagZelPoint offset : {tagZelPoint{20, 15}, {-5, -9}, {106, 64}, {107, 0}, {INT32_MAX, INT32_MIN}}) {
      for (uint32_t mode = 0; mode < 5; ++mode) {
        const Pixels both = Combine(under, over, kRect, offset, mode);
        ASSERT_EQ(std::pair(both.width, both.height), std::pair(100u, 60u));
        for (uint32_t i = 0; i < both.samples.size(); ++i) {
          // A row of the part has 300 samples. For i = 305 that is column 1, row 1, channel 2, so
          // x = 8 and y = 6 in the first picture.
          const uint32_t x = i / 3 % 100 + kRect.x, y = i / 300 + kRect.y;
          const int64_t inX = int64_t{x} - offset.x, inY = int64_t{y} - offset.y;
          const bool covered = inX >= 0 && inX < b.width && inY >= 0 && inY < b.height;
          const int first = a.At(x, y, i % 3), other = covered ? b.At(inX, inY, i % 3) : 0;
          // One entry for each mode. With 60000 under 10000 they are 65535 (70000 clamped), 35000,
          // 20000, 60000 and 10000.
          const int expected[] = {std::min(first + other, 65535), (first + other) / 2, (first + 4 * other) / 5,
                                  std::max(first, other), std::min(first, other)};
          // The tolerance is a bool: 1 for covered pixels of the weighted mode, otherwise 0, so
          // all else must match exactly. Uncovered pixels keep the first picture in each mode.
          ASSERT_NEAR(both.samples[i], covered ? expected[mode] : first, covered && mode == 2)
              << "mode " << mode << ", offset " << offset.x << ", at " << x << ", " << y;
        }
      }
    }
  }
}

TEST_F(DoubleExposures, RefuseWhatIsOutOfRange) {
  Handle picture, series;
  MakePicture(40, 30, 1, &picture);
  ASSERT_EQ(ZelCreateHDRServer(&series), kZelError_None);
  constexpr tagZelRect kWhole{0, 0, 40, 30};
  // Apart from the null picture, each case breaks one argument: a part whose right edge overflows,
  // has a negative width, ends one column too far, starts at -1 or is empty; a flag of 1 for these
  // ordinary pictures, or of 2; a mode past 4; a weight over 100 or not a number, which no plain
  // comparison catches.
  const struct {
    ZelHandle other;
    tagZelRect rect;
    uint32_t flag, mode;
    double weight;
  } cases[] = {{nullptr, kWhole, 0, 0, 50},          {picture, {1, 0, INT32_MAX, 1}, 0, 0, 50},
               {picture, {9, 0, -5, 1}, 0, 0, 50},   {picture, {1, 0, 40, 30}, 0, 0, 50},
               {picture, {-1, 0, 9, 9}, 0, 0, 50},   {picture, {}, 0, 0, 50},
               {picture, kWhole, 1, 0, 50},          {picture, kWhole, 2, 0, 50},
               {picture, kWhole, 0, 5, 50},          {picture, kWhole, 0, 0, 150},
               {picture, kWhole, 0, 2, std::nan("")}};
  for (const auto& bad : cases) {
    // Starts as a real handle, so that the null check below proves that the refused call clears
    // it.
    ZelHandle both = picture;
    EXPECT_EQ(
        ZelExpComposite(picture, bad.other, bad.rect, {}, bad.flag, bad.mode, bad.weight, nullptr, nullptr, &both),
        kZelError_NullPointer)
        << &bad - cases;
    EXPECT_EQ(both, nullptr);
  }
  Handle both;
  // The series is a valid handle but no picture, which gives a different error than a null one.
  EXPECT_EQ(ZelExpComposite(picture, series, kWhole, {}, 0, 0, 50, nullptr, nullptr, &both), kZelError_NotSupported);
  EXPECT_EQ(ZelExpComposite(picture, picture, kWhole, {}, 0, 0, 50, nullptr, nullptr, nullptr), kZelError_NullPointer);
}

TEST_F(DoubleExposures, TellRisingProgressAndCanBeStopped) {
  Handle picture;
  MakePicture(400, 300, 1, &picture);
  struct Watch {
    uint32_t stopAt;
    std::vector<uint32_t> told;
  };
  // Without captures the lambda converts to a plain function pointer, so its state has to come in
  // through the context.
  const auto tell = [](uint32_t percent, void* context, uint32_t* stop) -> uint32_t {
    auto& watch = *static_cast<Watch*>(context);
    watch.told.push_back(percent);
    *stop = percent == watch.stopAt;
    return 0;
  };
  // 99 is the last percentage told, so a stop there still discards the picture, while 100 is never
  // reached and lets the call finish.
  for (const uint32_t stopAt : {0, 40, 99, 100}) {
    Watch watch{stopAt, {}};
    Handle both;
    EXPECT_EQ(ZelExpComposite(picture, picture, {0, 0, 400, 300}, {}, 0, 0, 0, tell, &watch, &both),
              stopAt < 100 ? kZelError_Stopped : kZelError_None);
    EXPECT_EQ(both == nullptr, stopAt < 100);
    EXPECT_TRUE(std::ranges::is_sorted(watch.told));
    // Each percentage from 0 is told once, up to the stop: stopping at 40 makes 41 calls, and a
    // full run makes 100.
    EXPECT_EQ(watch.told.size(), std::min(stopAt + 1, 100u));
  }
}

TEST_F(DoubleExposures, NeedTwoRawShotsOfOneCameraSizeAndSpeed) {
  const auto text = [](const PhotoFile& file) { return std::string(file.bytes.begin(), file.bytes.end()); };
  ShotOptions faster = ShotOf(64, 48), otherCamera = faster;
  faster.iso = 800, otherCamera.modelID = 0x80000424;
  const OpenedPhoto photo(text(Or2Photo(ShotOf(64, 48))), "photo.or2");
  const auto can = [&](const PhotoFile& file, const char* name) {
    // 9 is no valid answer, so a flag that was not written fails whether 1 or 0 is expected.
    uint32_t flag = 9;
    EXPECT_EQ(ZelCanRAWExpComposite(photo.server, OpenedPhoto(text(file), name).server, &flag), kZelError_None);
    return flag;
  };
  EXPECT_EQ(can(Or2Photo(ShotOf(64, 48)), "photo.or2"), 1u);
  EXPECT_EQ(can(Or2Photo(ShotOf(64, 40)), "photo.or2"), 0u);
  EXPECT_EQ(can(Or2Photo(faster), "photo.or2"), 0u);
  EXPECT_EQ(can(Or2Photo(otherCamera), "photo.or2"), 0u);
  EXPECT_EQ(can(JpegPhoto(), "photo.jpg"), 0u);
  ShotOptions withHighlightRange = ShotOf(64, 48);
  // Size, speed and camera are still equal here; this maker note entry alone makes the answer 0.
  withHighlightRange.moreMakerNote.Long(0x4018, {16, 0, 3, 1});
  EXPECT_EQ(can(Or2Photo(withHighlightRange), "photo.or2"), 0u);

  Or3Options still, movie;
  movie.movie = true;
  // The same still bytes pass under one name and fail under the other, so the file name counts as
  // well as the content.
  for (const auto& [options, name, expected] :
       {std::tuple{still, "photo.or3", 1u}, {still, "photo.qip", 0u}, {movie, "movie.mov", 0u}}) {
    const OpenedPhoto twice(text(Or3Photo(options)), name);
    uint32_t flag = 9;
    EXPECT_EQ(ZelCanRAWExpComposite(twice.server, twice.server, &flag), kZelError_None) << name;
    EXPECT_EQ(flag, expected) << name;
  }
  uint32_t flag = 9;
  EXPECT_EQ(ZelCanRAWExpComposite(photo.server, nullptr, &flag), kZelError_NullPointer);
  EXPECT_EQ(flag, 0u);
}

// The way of a RAW double exposure: both to their linear pictures, combined, and developed as the first.
Pixels DevelopBoth(const OpenedPhoto& first, const OpenedPhoto& second, uint32_t mode) {
  constexpr auto kType = kZelProcessSequenceType_ExpComposite;
  // Both results stay in variables because the composite call gets only handles taken from them,
  // and they must live until it returns.
  const auto a = first.Develop({}, nullptr, nullptr, kType, kZelProcessLV_1st);
  const auto b = second.Develop({}, nullptr, nullptr, kType, kZelProcessLV_1st);
  const tagZelSize size = first.Size();
  const tagZelRect whole{0, 0, static_cast<int32_t>(size.width), static_cast<int32_t>(size.height)};
  Handle linear, developed;
  // Flag 1 goes with these first-stage pictures; the tests with ordinary pictures pass 0. The
  // weight is 0 as the callers use only modes 0, 1 and 3.
  EXPECT_EQ(ZelExpComposite(HandleOf(a.get()), HandleOf(b.get()), whole, {}, 1, mode, 0, nullptr, nullptr, &linear),
            kZelError_None);
  EXPECT_EQ(
      ZelProcessImageWithImageEx(first.server, linear, kType, kZelProcessLV_2nd, whole, size, nullptr, &developed),
      kZelError_None);
  return Pixels(developed);
}

TEST_F(DoubleExposures, OfRawShotsAddTheirLight) {
  constexpr uint32_t kWidth = 384, kHeight = 256;
  // Where the two windows meet, the sum is more than the sensor holds.
  const auto one = RoomLight(kWidth, kHeight, {-2}), other = RoomLight(kWidth, kHeight, {-2, 90, -40, 25});
  std::vector<uint16_t> sum(one.size());
  // The addition is done in int, so that 40000 + 30000 is clamped to 65535 and does not wrap at 16
  // bits.
  std::ranges::transform(one, other, sum.begin(), [](int a, int b) { return Clamp16(a + b); });
  const auto open = [](const std::vector<uint16_t>& light) {
    // All the files are written with 0 stops, so they differ in their light alone.
    return OpenedPhoto(FileOfLight(Kind::Raw, light, kWidth, kHeight, 0).bytes, "photo.or2");
  };
  const OpenedPhoto first = open(one), second = open(other);
  const Pixels truth(HandleOf(open(sum).Develop().get()));
  EXPECT_GT(Decibels(DevelopBoth(first, second, 0), truth), 45);
  // Keeping the brighter sample must land far from the sum, which shows that the measure can tell
  // the modes apart. 45 means a typical error of about 370 of 65535, 30 one of about 2070.
  EXPECT_LT(Decibels(DevelopBoth(first, second, 3), truth), 30);
  EXPECT_FALSE(IsEdited(first.server) || IsEdited(second.server));
}

// They are played on the linear picture, for which their curves are not made.
TEST_F(DoubleExposures, OfRawShotsKeepTheirLocalAdjustments) {
  for (const auto& [id, amount] : {std::pair{kZelPropertyPartAdjustmentContrast, 90.0},
                                   {kZelPropertyPartAdjustmentBrightness, -50.0},
                                   {kZelPropertyPartAdjustmentSaturation, 20.0}}) {
    SCOPED_TRACE(testing::Message() << std::hex << id);
    const RetouchedPhoto photo(FileKind::Raw);
    const Picture plain = photo.Develop();
    ASSERT_EQ(ZelStartCopyStampProcessEx(photo.server, 1), kZelError_None);
    ASSERT_EQ(Set(photo.server, id, amount), kZelError_None);
    photo.Brush({plain}, 100, 100, {{120, 100}, {400, 260}});
    ASSERT_EQ(ZelEndCopyStampProcess(photo.server), kZelError_None);

    const Pixels alone(H(photo.Develop()));
    // The brush must change the picture clearly, or the comparisons below would pass even if the
    // adjustment were lost.
    EXPECT_LT(Decibels(Pixels(H(plain)), alone), 36);
    // The mean of a photo with itself is the same light, so the result has to match the photo
    // developed alone.
    EXPECT_GT(Decibels(DevelopBoth(photo, photo, 1), alone), 50);
    constexpr auto kBracket = kZelProcessSequenceType_HDRComposite;
    const Picture linear = photo.Develop({}, nullptr, nullptr, kBracket, kZelProcessLV_1st);
    EXPECT_GT(Decibels(Pixels(H(photo.GoOn(linear, kBracket, kZelProcessLV_2nd))), alone), 50);
  }
}

// Small RAW data have no demosaic step to balance their white: that must happen once all the same. The lower half is
// blown.
TEST_F(DoubleExposures, OfSmallRawShotsKeepTheirWhiteBalance) {
  constexpr uint32_t kWidth = 64, kHeight = 48;
  FrameWriter frame(15, kWidth, kHeight, {0x21, 0x11, 0x11}, 1, 0);
  for (uint32_t i = 0; i < kWidth * kHeight; ++i) {
    // A lossless frame of 15 bits starts its prediction at 16384, so the first difference gives
    // 3000. Zeros repeat that until pixel 1536, the start of row 24, where 13383 more gives 16383.
    frame.Difference(i == 0 ? 3000 - 16384 : i == kWidth * kHeight / 2 ? 16383 - 3000 : 0);
    // The sampling of 0x21 stores two values of the first component for one of each other, so
    // these two follow every second pixel.
    if (i % 2 == 1) frame.Difference(0), frame.Difference(0);
  }
  ShotOptions shot = ShotOf(kWidth, kHeight);
  shot.frame = frame.Finish();
  std::vector<uint32_t> settings(60);
  settings[0] = 120, settings[46] = 1;  // its length in bytes, and the small size
  shot.moreMakerNote.Short(0x0001, settings);
  const auto file = Or2Photo(shot).bytes;
  const OpenedPhoto photo({file.begin(), file.end()}, "photo.or2");
  // Makes sure that the settings above really put the photo on the small RAW path.
  ASSERT_EQ(Get<uint32_t>(photo.server, kZelPropertyIsSmallRaw), 1u);
  ASSERT_EQ(Set(photo.server, kZelPropertyWhiteBalanceMode, 9), kZelError_None);
  ASSERT_EQ(Set(photo.server, kZelPropertyColorTemperature, 9000.0), kZelError_None);
  const Pixels alone(HandleOf(photo.Develop().get()));
  // Row 20 is above the blown half, which starts at row 24. The clear lead of red proves that the
  // balance shows, so that leaving it out or applying it twice would lower the match below.
  EXPECT_GT(alone.At(30, 20, 0), alone.At(30, 20, 2) + 3000);
  EXPECT_GT(Decibels(DevelopBoth(photo, photo, 1), alone), 40);
}

}  // namespace
}  // namespace zel::test
