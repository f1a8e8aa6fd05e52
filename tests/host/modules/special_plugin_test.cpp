/*
 * Develops photos while a special plug-in is installed and compares the results with photos that
 * hold the same data themselves, or with the chart. What the plug-in offers is steered by a file
 * beside the photo, named like it with ".mosaic" at the end, and by the wish that a test sets.
 * Supply fills that file with a description and samples; other tests leave it empty and look at
 * pixels, lens curves or handles. The file must be written before the photo is developed. The last
 * two tests put gain tables for HDR into the library's folder instead.
 */
#include "plugin_api/special_plugin.h"

#include "camera/model_table.h"
#include "tests/host/modules/installation.h"

using namespace zel;

using namespace zel::test;

namespace {

struct SpecialPlugin : WithModules {
  void SetUp() override {
    WithModules::SetUp();
    Install("special_plugin", "ZelSpecialPlugin.so");
  }

  // The border is taken from all four sides: with 16 the valid part starts at (16, 16) and is 32
  // smaller in width and height.
  static ZelSPImage Described(uint32_t width, uint32_t height, uint32_t border = 0) {
    return {7, 2, width, height, border, border, width - 2 * border, height - 2 * border, {}};
  }
  // The file is the bytes of the description followed directly by the samples, two bytes each.
  // Nothing checks that their number fits the description, which the test of refused mosaics makes
  // use of.
  static void Supply(const HostPhoto& photo, const std::string& name, const ZelSPImage& image,
                     const std::vector<uint16_t>& mosaic) {
    std::string bytes(reinterpret_cast<const char*>(&image), sizeof image);
    photo.folder.Write(name + ".mosaic", bytes.append(reinterpret_cast<const char*>(mosaic.data()), 2 * mosaic.size()));
  }
  // Without a mosaic it holds one with soft changes.
  static PhotoFile File(bool or3, std::vector<uint16_t> mosaic, uint32_t border = 0) {
    Or3Options options;
    options.shot = ShotOf(kWidth, kHeight);
    // The first two entries become the margin and the last two move in by it, so the file
    // describes the same valid part as Described does for the same border.
    options.shot.border[0] = options.shot.border[1] = border;
    options.shot.border[2] -= border, options.shot.border[3] -= border;
    options.mosaic = mosaic;
    return or3 ? Or3Photo(options) : Or2Photo(options.shot, std::move(mosaic));
  }
};

}  // namespace

TEST_F(SpecialPlugin, ItsMosaicDevelopsAsThatOfAFile) {
  const auto mosaic = MosaicOf(Chart().photo, kWidth, kHeight);
  for (const bool or3 : {false, true}) {
    for (const uint32_t border : {0u, 16u}) {
      const std::string name = or3 ? "photo.or3" : "photo.or2";
      // The holder has the mosaic in its file. The other has the soft default one there and can
      // match only through the plug-in.
      const HostPhoto holder(File(or3, mosaic, border), name), other(File(or3, {}), name);
      ZelSPImage image = Described(kWidth, kHeight, border);
      // The colours of the samples depend on the pattern, so it must be that of the file which the
      // result is compared with.
      image.pattern = Get<uint32_t>(holder, kZelPropertyColorFilterPattern);
      Supply(other, name, image, mosaic);
      for (const HostRequest& request : {HostRequest{}, {.size = {64, 48}}, {.rect = {31, 20, 100, 77}}})
        EXPECT_TRUE(other.Develop(request).SameAs(holder.Develop(request))) << name << ", border " << border;
      // The comparison above would also hold if both photos ignored the border, so the width is
      // checked by itself: a border of 16 takes 32 columns.
      EXPECT_EQ(other.Develop().width(), kWidth - 2 * border);
    }
  }
}

TEST_F(SpecialPlugin, ALargerMosaicThanTheFileHasShowsAllAtEveryRawSize) {
  const ColourChart large(2 * kWidth, 2 * kHeight);
  const auto file = [](uint32_t width, uint32_t height) {
    Or3Options options;
    options.shot = ShotOf(width, height);
    // The sizes are offered only with this block of settings in the maker note.
    std::vector<uint32_t> settings(60, 0xFFFF);
    settings[0] = 120, settings[3] = 7;  // the recording format that offers the sizes
    settings[13] = settings[14] = settings[42] = 0;
    options.shot.moreMakerNote.Short(0x0001, settings);
    return Or3Photo(options);
  };
  HostPhoto photo(file(kWidth, kHeight), "photo.or3");
  Supply(photo, "photo.or3", Described(large.width, large.height), MosaicOf(large.photo, large.width, large.height));
  for (const uint32_t code : {3u, 2u, 1u}) {
    ASSERT_EQ(Set(photo, kZelPropertyRawSizeCode, code), kZelError_None);
    const HostPicture picture = photo.Develop();
    // Whatever raw size is chosen, the picture must be at least as wide as the file's own mosaic.
    EXPECT_GT(picture.width(), kWidth - 1) << code;
    ExpectChart(picture, 0);
  }

  // A crop shows the same part when the plug-in is gone.
  ASSERT_EQ(Set(photo, kZelPropertyTrimRect, tagZelRect{128, 96, 256, 80}), kZelError_None);
  // The crop has to be in the file before the photo is opened again, or it would be lost with the
  // old handle.
  ASSERT_EQ(ZelCommitRecipe(photo), kZelError_None);
  std::filesystem::remove(photo.folder.path() / "photo.or3.mosaic");
  photo.Reopen();
  const auto crop = Get<tagZelRect>(photo, kZelPropertyTrimRect);
  // The crop was set on a mosaic twice as wide and high as the file's, so its numbers are halved:
  // 128, 96, 256, 80 become 64, 48, 128, 40.
  EXPECT_EQ((std::array{crop.x, crop.y, crop.width, crop.height}), (std::array{64, 48, 128, 40}));
}

TEST_F(SpecialPlugin, AMosaicThatDoesNotFitIsRefused) {
  const std::vector<uint16_t> mosaic(kWidth * kHeight, 3000);
  ZelSPImage outside = Described(kWidth, kHeight);
  // With the full width still valid, a start at 1 reaches one column past the mosaic.
  outside.validX = 1;
  // A description that cannot be true is ignored: a valid part outside, a width of 0, or 70000 x
  // 70000, whose 4.9 billion samples pass 32 bits. One that is possible but does not fit the file
  // or the samples supplied makes developing fail.
  const struct {
    ZelSPImage image;
    ZelError error;  // 0: the file's own data are developed
  } cases[] = {{outside, kZelError_None},
               {Described(0, kHeight), kZelError_None},
               {Described(70000, 70000), kZelError_None},
               {Described(kWidth, kHeight - 2), kZelError_NotInitialized},
               {Described(kWidth, kHeight + 2), kZelError_NotInitialized}};  // it has no samples for so many
  for (const bool or3 : {false, true}) {
    const std::string name = or3 ? "photo.or3" : "photo.or2";
    const HostPicture own = HostPhoto(File(or3, {}), name).Develop();
    for (const auto& [image, error] : cases) {
      const HostPhoto photo(File(or3, {}), name);
      Supply(photo, name, image, mosaic);
      const HostPicture picture = photo.Develop();
      EXPECT_EQ(picture.error, error) << name << " " << image.height;
      // The picture equals the file's own exactly when no error is expected, so a mosaic that was
      // ignored cannot have left traces.
      EXPECT_EQ(picture.SameAs(own), error == kZelError_None) << name << " " << image.height;
    }
  }
}

// Each of the three kernels that offer their pixels.
TEST_F(SpecialPlugin, ChangesThePixelsThatItAnswers) {
  Wish("swap colours");
  for (const uint32_t model : {Sensor::kModelID, GetModelIdFromIndex(100)}) {
    SCOPED_TRACE(model);
    const PhotoFile file = ChartFile(model, {.black = 0});
    // Nothing lies beside this photo, so it shows what the plug-in's answer is measured against.
    const HostPicture plain = HostPhoto(file, "photo.or2").Develop();
    const HostPhoto photo(file, "photo.or2");
    photo.folder.Write("photo.or2.mosaic", "");
    // Drops the calls made so far, so that the count below covers one development.
    TakeCalls();
    ExpectChart(photo.Develop(), 3, &plain);
    EXPECT_EQ(Count(TakeCalls(), "probe 1001 1x1 0 of 256"), 1);
  }

  const HostPhoto linear(ChartFile(), "photo.or2");
  linear.folder.Write("photo.or2.mosaic", "");
  ASSERT_EQ(Set(linear, kZelPropertyLinearRawStage, 1u), kZelError_None);
  const HostPicture picture = linear.Develop();
  ASSERT_EQ(picture.error, kZelError_None);
  for (uint32_t c = 0; c < 3; ++c) {
    // Row 1 is expected with its first and third colour exchanged and with the chart's own codes;
    // dividing by 257 brings 65535 to 255. Row 4 is expected in its own order and as light, as the
    // linear stage gives it.
    EXPECT_NEAR(PatchOf(picture, 2, 1, c), Chart().Patch(2, 1)[2 - c] / 257.0, 4);
    EXPECT_NEAR(PatchOf(picture, 2, 4, c), 255 * LightOfCode(Chart().Patch(2, 4)[c] / 65535.0), 4);
  }
}

TEST_F(SpecialPlugin, ThatWantsNothingOfAFileChangesNothing) {
  const HostPicture unknown = HostPhoto(ChartFile(), "photo.or2").Develop();
  for (const char* wish : {"", "refuse the file"}) {
    Wish(wish);
    {
      const HostPhoto photo(ChartFile(), "photo.or2");
      photo.folder.Write("photo.or2.mosaic", "");
      EXPECT_TRUE(photo.Develop().SameAs(unknown)) << wish;
    }
    // The photo went with the inner block, so its releases are among these calls, and each
    // creation must have one.
    const Calls calls = TakeCalls();
    EXPECT_EQ(Count(calls, "release"), Count(calls, "create")) << wish;
  }
}

TEST_F(SpecialPlugin, KeepsNoHandleWhenTheLibraryStops) {
  // The photo is handed over as an owning pointer, so its lifetime is in the hands of
  // ExpectNoHandleLeft.
  ExpectNoHandleLeft([] {
    auto photo = std::make_unique<HostPhoto>(ChartFile(), "photo.or2");
    photo->folder.Write("photo.or2.mosaic", "");
    return photo;
  });
}

TEST_F(SpecialPlugin, ReplacesTheCurvesOfTheLensThatFit) {
  Wish("tell the lens");
  const HostPhoto photo(ChartFileWithLens({}), "photo.or2");
  photo.folder.Write("photo.or2.mosaic", "");
  const HostPicture plain = photo.Develop();
  SwitchOn(photo, kZelPropertyChromaticAberrationCorrection);
  // A shift between the colours would show at an edge first. The allowed 257 is one step of 8 bits
  // in a 16-bit sample.
  EXPECT_NEAR(photo.Develop().At(34, 170, 0), plain.At(34, 170, 0), 257);  // beside an edge of the chart

  // This file carries its own darkening curve. The plug-in's curve has to brighten the other photo
  // by the same amount.
  const HostPhoto holder(ChartFileWithLens({.darkening = 0.3}), "photo.or2");
  for (const HostPhoto* each : {&photo, &holder}) SwitchOn(*each, kZelPropertyVignettingCorrection);
  const double corrected = PatchOf(photo.Develop(), 7, 0, 1);
  EXPECT_NEAR(corrected, PatchOf(holder.Develop(), 7, 0, 1), 1.5);
  // Rules out that the two agree merely because neither was corrected.
  EXPECT_GT(corrected, PatchOf(plain, 7, 0, 1) + 4);
}

// Together these two only bring the light from 15 bits to 16. HDR pictures use three quarters of that.
TEST_F(SpecialPlugin, ItsGainTablesReplaceTheCurvesOfHdr) {
  const auto write = [](const std::string& name, double slope) {
    for (const char* ending : {".txt", "_vortan_0.5.txt"}) {
      std::ofstream file(Folder() / (name + ending));
      for (int i = 0; i < 65536; ++i) file << std::min(static_cast<int>(i * slope), 65535) << '\n';
    }
  };
  const HostPhoto photo(ChartFile(GetModelIdFromIndex(91), {.black = 0}), "photo.or2");
  ASSERT_EQ(Get<tagZelSize>(photo, kZelPropertyTrimmedSize).width, kWidth);
  ASSERT_EQ(Set(photo, kZelPropertyHDRMode, 1u), kZelError_None);
  const HostPicture builtIn = photo.Develop();
  write("hdr_doff_y", 0.5);
  write("hdr_doff_2nd", 4);
  EXPECT_NEAR(PatchOf(photo.Develop(), 0, 4, 1), 0.75 * 255 * LightOfCode(Chart().Patch(0, 4)[1] / 65535.0), 3);
  // One file of each pair goes, a different ending each time. Neither ending has both tables any
  // more, and the built-in curves must return.
  std::filesystem::remove(Folder() / "hdr_doff_y.txt");
  std::filesystem::remove(Folder() / "hdr_doff_2nd_vortan_0.5.txt");
  EXPECT_TRUE(photo.Develop().SameAs(builtIn));
}

TEST_F(SpecialPlugin, ItsGainTablesSteerTheSharpeningOfHdr) {
  const HostPhoto photo(ChartFile(GetModelIdFromIndex(91), {.black = 0}), "photo.or2");
  ASSERT_EQ(Get<tagZelSize>(photo, kZelPropertyTrimmedSize).width, kWidth);
  ASSERT_EQ(Set(photo, kZelPropertyHDRMode, 1u), kZelError_None);
  const HostPicture sharp = photo.Develop();
  std::ofstream(Folder() / "APCGainTable_doff.txt") << "0\n";  // nothing gets brighter
  const HostPicture darkSeams = photo.Develop();
  ASSERT_EQ(Set(photo, kZelPropertySharpnessStrength, 0.0), kZelError_None);
  const std::vector<uint16_t> soft = photo.Develop().Samples();
  // Compares sample by sample: ordinary sharpening must make at least one sample brighter than
  // without sharpening. With the gain of 0 no sample may be brighter, yet the pictures must
  // differ, so the darkening side is still at work.
  EXPECT_FALSE(std::ranges::equal(sharp.Samples(), soft, std::less_equal()));
  EXPECT_TRUE(std::ranges::equal(darkSeams.Samples(), soft, std::less_equal()));
  EXPECT_NE(darkSeams.Samples(), soft);
}
