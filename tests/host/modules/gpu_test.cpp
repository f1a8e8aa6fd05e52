/*
 * Develops photos with a test GPU module in place and compares the pictures with the known chart
 * or with those made without the module. The fixture installs the module and allows the GPU;
 * Develop then sets the mode on the photo. Mode 0 leaves the module out, mode 1 turns its failure
 * into the error of the picture, and mode 2 falls back to developing without it. The module's
 * pictures have red and blue swapped, which is how ExpectChart tells that one really came from it.
 * Wish changes the module's behaviour through the environment, and TakeCalls reads what it was
 * asked.
 */
#include "camera/model_table.h"
#include "tests/host/modules/installation.h"
#include "tests/support/dual_photo.h"
#include "tests/support/lossless_frame.h"

using namespace zel;

using namespace zel::test;

namespace {

struct Gpu : WithModules {
  void SetUp() override {
    WithModules::SetUp();
    Install("gpu_module", "Extension/ZelCoreG.so");
    AllowGpu(1);
  }
  static HostPicture Develop(const HostPhoto& photo, uint32_t mode, const HostRequest& request = {}) {
    EXPECT_EQ(ZelSetGPUAccelerationMode(photo.info, mode), kZelError_None);
    return photo.Develop(request);
  }
  // Whether one is supported, whether it can be used, and the codes of suspending and resuming.
  static std::vector<uint32_t> Answers() {
    // The first two start at 9, so an answer that is not written shows up. The elements of a
    // braced list are evaluated from left to right, which puts suspending before resuming.
    std::vector<uint32_t> answers{9, 9, ZelSuspendGPUAcceleration(), ZelResumeGPUAcceleration()};
    EXPECT_EQ(ZelIsSupportedGPU(&answers[0]), kZelError_None);
    EXPECT_EQ(ZelCanUseGPUAcceleration(&answers[1]), kZelError_None);
    return answers;
  }
  // Its highlights lose their colour on the balanced mosaic, before the module gets that.
  static PhotoFile EarlyFile() { return ChartFile(GetModelIdFromIndex(14), {.red = 1024, .blue = 1024, .black = 0}); }
};

}  // namespace

TEST_F(Gpu, IsAskedOnlyWhileItIsAllowed) {
  EXPECT_EQ(TakeCalls(), (Calls{"initialize", "callbacks 0 97 0 97, valid 9 0 0 8"}));
  EXPECT_EQ(Answers(), (std::vector<uint32_t>{1, 1, 101, 102}));
  Wish("fail");
  // A failing module is still supported but cannot be used.
  EXPECT_EQ(Answers()[1], 0u);
  AllowGpu(0);
  // Once the GPU is forbidden, support is still reported, but suspending and resuming give 0
  // instead of the 101 and 102 seen above.
  EXPECT_EQ(Answers(), (std::vector<uint32_t>{1, 0, 0, 0}));
  EXPECT_EQ(Develop(HostPhoto(ChartFile(), "photo.or2"), 1).error, kZelError_NotProvided);

  Wish("refuse the callbacks");
  // The restart ends the running module once. It then refuses the callbacks and is not taken up,
  // so the second restart below finds none to end.
  Restart();
  EXPECT_EQ(Count(TakeCalls(), "terminate"), 1);
  EXPECT_EQ(Answers(), (std::vector<uint32_t>{0, 0, 0, 0}));
  Restart();
  EXPECT_EQ(Count(TakeCalls(), "terminate"), 0);
}

TEST_F(Gpu, ItsPictureComesOutTonedTurnedAndCut) {
  const HostPhoto photo(ChartFile(), "photo.or2");
  TakeCalls();
  // With kRows as the number of swapped rows, red and blue must be exchanged in every patch; the 0
  // further down demands the chart's own order and so a picture made without the module.
  ExpectChart(Develop(photo, 1), ColourChart::kRows);
  ExpectChart(Develop(photo, 2, {.size = {kWidth / 2, kHeight / 2}}), ColourChart::kRows);
  EXPECT_EQ(TakeCalls(), Calls(2, "process 256x200 to 256x200"));  // a small picture is reduced afterwards
  ExpectChart(Develop(photo, 0), 0);

  ASSERT_EQ(Set(photo, kZelPropertyOrientation, 90), kZelError_None);
  for (const uint32_t divisor : {1u, 2u}) {
    const HostPicture whole = Develop(photo, 1, {.size = {kHeight / divisor, kWidth / divisor}});
    // The photo is turned by 90 degrees, so the whole is 192 wide and 256 high, and the rectangle
    // is counted in the turned picture. With divisor 2 the pixel (4, 4) of the part must equal (4
    // + 25, 4 + 35) = (29, 39) of the whole. The outer 4 pixels are left out of the comparison.
    const HostPicture part = Develop(photo, 1, {{50, 70, 80, 120}, {80 / divisor, 120 / divisor}});
    ASSERT_EQ(part.width(), 80 / divisor);
    for (uint32_t y = 4; y < part.height() - 4; ++y)
      for (uint32_t x = 4; x < part.width() - 4; ++x)
        ASSERT_EQ(part.At(x, y), whole.At(x + 50 / divisor, y + 70 / divisor)) << x << ", " << y << " / " << divisor;
  }
}

TEST_F(Gpu, GetsTheMosaicOfEarlyCamerasBalanced) {
  const HostPhoto photo(EarlyFile(), "photo.or2");
  // The chart does not tell the colours here, because the highlights lose theirs, so the picture
  // made without the module serves as the reference.
  const HostPicture plain = Develop(photo, 0);
  ExpectChart(Develop(photo, 1), ColourChart::kRows, &plain);
}

TEST_F(Gpu, GetsTheMosaicWithItsAutomaticBrightness) {
  std::vector<uint16_t> dark = LightOf(Chart().photo);
  // An eighth of the light leaves the automatic brightness something to raise.
  for (uint16_t& light : dark) light /= 8;
  ShotOptions shot = ShotOf(kWidth, kHeight, {.black = 0});
  shot.modelID = GetModelIdFromIndex(94);
  shot.moreMakerNote = {};
  const HostPhoto photo(Or2Photo(shot, MosaicOfLight(dark, kWidth, kHeight, {.black = 0})), "photo.or2");
  const HostPicture before = Develop(photo, 0);
  ASSERT_EQ(Set(photo, kZelPropertyAutoBrightness, 2u), kZelError_None);
  ASSERT_EQ(ZelSetPropertyState(photo, kZelPropertyAutoBrightness, 1), kZelError_None);
  const HostPicture plain = Develop(photo, 0);
  // Shows that the setting takes effect at all; otherwise the comparison after it would prove
  // nothing about brightness.
  EXPECT_GT(PatchOf(plain, 0, 3, 1), PatchOf(before, 0, 3, 1) + 10);
  ExpectChart(Develop(photo, 1), ColourChart::kRows, &plain);
}

TEST_F(Gpu, GetsTheMosaicWithoutVignetting) {
  const HostPhoto photo(ChartFileWithLens({.darkening = 0.4}), "photo.or2");
  SwitchOn(photo, kZelPropertyVignettingCorrection);
  for (const uint32_t divisor : {1u, 2u}) {
    const HostRequest request{.size = {kWidth / divisor, kHeight / divisor}};
    const HostPicture plain = Develop(photo, 0, request);
    const HostPicture picture = Develop(photo, 1, request);
    // Channel 1 is green, which stays in place when red and blue are swapped, so both pictures can
    // be compared directly, at both ends and near the middle of the row.
    for (const uint32_t column : {0u, 3u, 7u})
      EXPECT_NEAR(PatchOf(picture, column, 0, 1), PatchOf(plain, column, 0, 1), 2) << column << " / " << divisor;
    // The chart was drawn without the darkening that the lens data describe, so the correction has
    // to make the outer patch brighter than the chart. Equal pictures alone could also mean that
    // neither was corrected.
    EXPECT_GT(PatchOf(picture, 7, 0, 1), Chart().Patch(7, 0)[1] / 257.0 + 4);
  }
}

TEST_F(Gpu, MakesLargePicturesAtHalfSizeItself) {
  const ColourChart chart(3008, 2004);
  Or3Options options;
  options.shot = ShotOf(chart.width, chart.height);
  options.mosaic = MosaicOf(chart.photo, chart.width, chart.height);
  TakeCalls();
  // A quarter of the size is asked for. The module is told to make half, 1504x1002, and the rest
  // of the reduction happens afterwards, unlike the small photo above, which the module made at
  // full size.
  ExpectChart(Develop(HostPhoto(Or3Photo(options), "photo.or3"), 1, {.size = {752, 501}}), ColourChart::kRows);
  EXPECT_EQ(TakeCalls(), Calls{"process 3008x2004 to 1504x1002"});
}

TEST_F(Gpu, DevelopsRawDataOfReducedSize) {
  constexpr int kNeutral = 16384;
  // Eight steps of 32 pixels, one for each column of patches: 1500 at the left up to 1500 + 7 *
  // 1500 = 12000 at the right.
  const auto level = [](uint32_t x) { return 1500 + static_cast<int>(x / 32) * 1500; };
  FrameWriter frame(15, kWidth, kHeight, {0x21, 0x11, 0x11}, 1, 0);
  for (uint32_t y = 0; y < kHeight; ++y)
    for (uint32_t x = 0; x < kWidth; ++x) {
      // Lossless JPEG stores differences: from the left neighbour, at the start of a row from the
      // sample above, and for the very first sample from half the range of 15 bits. That one is
      // 1500 - 16384 = -14884; later rows start with 0, as all rows are alike.
      frame.Difference(x > 0 ? level(x) - level(x - 1) : y > 0 ? 0 : level(0) - kNeutral);
      // The sampling 0x21 gives two brightness samples to one pair of colour samples. Differences
      // of 0 keep the colours at their neutral start, so the picture is grey.
      if (x % 2 == 1) frame.Difference(0), frame.Difference(0);
    }
  ShotOptions shot = ShotOf(kWidth, kHeight, {.red = 1024, .blue = 1024});
  shot.frame = frame.Finish();
  std::vector<uint32_t> settings(60);
  settings[0] = 120, settings[46] = 1;
  shot.moreMakerNote.Short(0x0001, settings);
  const HostPhoto photo(Or2Photo(shot), "photo.or2");
  for (const uint32_t divisor : {1u, 2u}) {
    const HostPicture picture = Develop(photo, 1, {.size = {kWidth / divisor, kHeight / divisor}});
    ASSERT_EQ(picture.error, kZelError_None);
    // Each level is taken as a share of 16383 and put through the tone curve; column 0 stands for
    // 1500 / 16383, about 0.09.
    for (uint32_t column = 0; column < 8; ++column)
      EXPECT_NEAR(PatchOf(picture, column, 2, 1), 255 * CodeOfLight(level(32 * column) / 16383.0), 3) << divisor;
  }
}

TEST_F(Gpu, ThatFailsLeavesNoTrace) {
  const struct {
    const char* wish;
    ZelError error;
  } cases[] = {{"fail", kZelError_NotProvided},
               {"fail with 5", kZelError_NotProvided},
               {"answer nothing", kZelError_InvalidObject},
               {"make it smaller", kZelError_InvalidObject},
               {"make it grey", kZelError_InvalidObject},
               {"make 8 bits", kZelError_InvalidObject}};
  // One file has its vignetting corrected and the other its mosaic balanced before the module
  // runs. If a failed run left such a change in place, the fallback of mode 2 would differ from
  // the picture made without the module.
  for (const PhotoFile& file : {ChartFileWithLens({.darkening = 0.3}), EarlyFile()}) {
    const HostPhoto photo(file, "photo.or2");
    if (Get<uint32_t>(photo, kZelPropertyModelID) == Sensor::kModelID)
      SwitchOn(photo, kZelPropertyVignettingCorrection);
    ASSERT_EQ(ZelSetMemoryCacheLevel(photo, 0), kZelError_None);  // the mosaic belongs to the run, which may change it
    for (const HostRequest& request : {HostRequest{}, {{50, 70, 80, 100}, {40, 50}}}) {
      const HostPicture without = Develop(photo, 0, request);
      for (const auto& [wish, error] : cases) {
        Wish(wish);
        // A module that reports failure gives the same error whatever its code, while one that
        // claims success with an unusable picture gives kZelError_InvalidObject.
        EXPECT_EQ(Develop(photo, 1, request).error, error) << wish;
        EXPECT_TRUE(Develop(photo, 2, request).SameAs(without)) << wish;
      }
    }
  }
}

TEST_F(Gpu, IsLeftOutWhereItCannotHelp) {
  const HostPhoto photo(ChartFile(), "photo.or2"), newest(ChartFile(GetModelIdFromIndex(100)), "photo.or2");
  TakeCalls();
  // Even mode 1 is no error here: the picture is made without the module, as the empty list of
  // calls at the end confirms.
  EXPECT_EQ(Develop(photo, 1, {.rect = {0, 0, 32, 24}, .source = kZelImageSrc_Thumbnail}).error, kZelError_None);
  EXPECT_EQ(Develop(newest, 1).error, kZelError_None);
  EXPECT_EQ(Develop(HostPhoto(JpegPhoto(), "photo.jpg"), 1).error, kZelError_None);

  const struct {
    ZelPropertyID id;
    double value;
  } settings[] = {{kZelPropertyShadow, 3},
                  {kZelPropertyHighlight, -3},
                  {kZelPropertyExposureCompensation, -1.5},  // white lies more than twice as high as at the shot
                  {kZelPropertyDualPhotodiodeSharpening, 3}};
  // Each setting gets a fresh photo, so that it alone is the reason for leaving out the module.
  // The exposure of -1.5 steps, for one, corresponds to a factor of 2^1.5, about 2.8.
  for (const auto& [id, value] : settings) {
    const HostPhoto edited(DualPhoto::File(), "photo.or3");
    ASSERT_EQ(Set(edited, id, value), kZelError_None);
    if (id == kZelPropertyDualPhotodiodeSharpening) {
      ASSERT_EQ(ZelSetPropertyState(edited, id, 1), kZelError_None);
    }
    EXPECT_TRUE(Develop(edited, 1).SameAs(Develop(edited, 0))) << std::hex << id;
  }
  EXPECT_EQ(TakeCalls(), Calls{});
}
