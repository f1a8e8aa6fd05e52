/*
 * Runs old ORW photos through a test engine and checks what the library asks of it and what it
 * does around it. The engine paints a ramp in place of a picture, 200 per pixel of the photo, with
 * channel 0 growing to the right and channel 1 downwards, so a sample tells which spot of the
 * photo it shows. ExpectPainted relies on this for parts and reductions. TakeCalls lists the
 * engine's steps, and Wish makes it fail or answer differently.
 */
#include "property/preset_records.h"
#include "tests/host/modules/installation.h"

using namespace zel::test;

namespace {

struct LegacyEngine : WithModules {
  void SetUp() override {
    WithModules::SetUp();
    Install("legacy_engine", "Zel3Engine.so");
  }

  // In the colours in which the engine paints.
  struct OldPhoto : HostPhoto {
    OldPhoto() : HostPhoto(OrwPhoto(), "photo.orw") {
      EXPECT_EQ(Set(*this, kZelPropertyColorSpace, 2u), kZelError_None);
    }
  };

  static constexpr tagZelRect kWhole{0, 0, 304, 224};
  // Takes the middle of each output pixel back to its place in the photo. With the whole 304 wide
  // shown at 152, pixel 10 lies at 10.5 * 304 / 152 = 21 and must hold 4200. A border of 4 pixels
  // is not compared.
  static void ExpectPainted(const HostPicture& picture, tagZelRect shown, tagZelSize size, double tolerance = 1) {
    ASSERT_EQ(picture.error, kZelError_None);
    ASSERT_EQ(picture.width(), size.width);
    ASSERT_EQ(picture.height(), size.height);
    for (uint32_t y = 4; y < size.height - 4; ++y) {
      for (uint32_t x = 4; x < size.width - 4; ++x) {
        ASSERT_NEAR(picture.At(x, y, 0), 200 * (shown.x + (x + 0.5) * shown.width / size.width), tolerance) << x;
        ASSERT_NEAR(picture.At(x, y, 1), 200 * (shown.y + (y + 0.5) * shown.height / size.height), tolerance) << y;
      }
    }
  }
};

}  // namespace

TEST_F(LegacyEngine, PaintsOrwFilesWholeInPartAndReduced) {
  EXPECT_EQ(TakeCalls(), (Calls{"initialize", "callbacks 0 96 96"}));
  const OldPhoto photo;
  ExpectPainted(photo.Develop(), kWhole, {304, 224});
  ExpectPainted(photo.Develop({.rect = {51, 30, 100, 81}}), {51, 30, 100, 81}, {100, 81});
  ExpectPainted(photo.Develop({.size = {152, 112}}), kWhole, {152, 112});
  const Calls calls = TakeCalls();
  // The three pictures share one decoded mosaic; only the development is asked for again, twice at
  // full size and once with ratio 2.
  EXPECT_EQ(Count(calls, "process source 0 type 1 level 0: 1 channels"), 1);  // the mosaic is kept
  EXPECT_EQ(Count(calls, "process source 0 type 0 level 0: 3 channels, ratio 1"), 2);
  EXPECT_EQ(Count(calls, "process source 0 type 0 level 0: 3 channels, ratio 2"), 1);

  ASSERT_EQ(Set(photo, kZelPropertyOrientation, 90), kZelError_None);
  const HostPicture turned = photo.Develop({.rect = {20, 40, 60, 50}});
  ASSERT_EQ(turned.error, kZelError_None);
  // Pixel (10, 10) of the part has its middle at (30.5, 50.5) in the turned picture. Turning by 90
  // degrees makes the row the photo's x, 50.5, and counts the column from the bottom, 224 - 30.5 =
  // 193.5; the samples are 10100 and 38700.
  EXPECT_NEAR(turned.At(10, 10, 0), 200 * 50.5, 1);
  EXPECT_NEAR(turned.At(10, 10, 1), 200 * (224 - 30.5), 1);

  ASSERT_EQ(Set(photo, kZelPropertyColorSpace, 1u), kZelError_None);
  // In another colour space the samples must move well away from the painted ones, which shows
  // that the colours are converted after the engine.
  EXPECT_GT(std::abs(photo.Develop({.rect = {20, 40, 60, 50}}).At(10, 10, 0) - turned.At(10, 10, 0)), 1000);
}

TEST_F(LegacyEngine, MakesPreviewsInTwoLevels) {
  const OldPhoto photo;
  constexpr uint32_t kPreview = kZelProcessSequenceType_FastPreview;
  // The first level gives an intermediate picture of four channels, which the second level takes
  // as its input for any part and size.
  const HostPicture first = photo.Develop({.sequence = kPreview, .level = kZelProcessLV_1st});
  EXPECT_EQ(first.detail.channels, 4u);
  constexpr tagZelRect kPart{60, 40, 120, 100};
  ExpectPainted(photo.Develop({kPart, {120, 100}, kPreview, kZelProcessLV_2nd}, first), kPart, {120, 100});
  // At half size a sample may come from a place half a pixel of the photo away, which is 100 on a
  // ramp of 200 per pixel; hence 101 rather than 1.
  ExpectPainted(photo.Develop({kPart, {60, 50}, kPreview, kZelProcessLV_2nd}, first), kPart, {60, 50}, 101);

  TakeCalls();
  ExpectPainted(photo.Develop({.sequence = kZelProcessSequenceType_PartAdjustment, .level = kZelProcessLV_1st}), kWhole,
                {304, 224});
  // One request for the first level makes the engine run both, so the result is already a finished
  // picture.
  EXPECT_EQ(TakeCalls(), (Calls{"process source 0 type 3 level 1: 4 channels, ratio 1",
                                "process source 0 type 3 level 2: 3 channels, ratio 1"}));
}

// The mosaic of 12 bits is brought to 14 and reduced here; the engine takes the small picture over.
TEST_F(LegacyEngine, MakesThumbnailsAndHistograms) {
  const OldPhoto photo;
  for (const uint32_t sequence : {kZelProcessSequenceType_Normal, kZelProcessSequenceType_RGBHistogram}) {
    const HostPicture thumbnail = photo.Develop(
        {{0, 0, 38, 28}, {38, 28}, sequence, sequence ? kZelProcessLV_1st : kZelProcessLV_All, kZelImageSrc_Thumbnail});
    ASSERT_EQ(thumbnail.error, kZelError_None);
    EXPECT_EQ(thumbnail.width(), 38u);
    // This is no painted sample: the ramp would give 200 * 14.5 * 8 = 23200 here, as 38 x 28 is an
    // eighth of the photo. It shows that the engine passed on the picture it was given.
    EXPECT_NEAR(thumbnail.At(20, 14, 1), 4000, 4);
  }

  const HostPicture mosaic = photo.Decode();
  EXPECT_EQ(mosaic.width(), 304u);
  double bins[17];
  // The histogram needs the gains from the engine; until it tells them, the call is refused.
  EXPECT_EQ(ZelCalculateRawHistogram(photo, 0, mosaic, 17, bins), kZelError_NotSupported);
  Wish("tell the gains");
  ASSERT_EQ(ZelCalculateRawHistogram(photo, 0, mosaic, 17, bins), kZelError_None);
  EXPECT_GT(*std::max_element(bins, bins + 17), 0);
}

TEST_F(LegacyEngine, PhotosKeepTheirSettingsAndAreSharpened) {
  OldPhoto photo;
  ASSERT_EQ(Set(photo, kZelPropertyOrientation, 180), kZelError_None);
  const HostPicture edited = photo.Develop();
  ASSERT_EQ(ZelCommitRecipe(photo), kZelError_None);
  // Opened again, the photo has only what the commit stored, so both the setting and the identical
  // picture prove that it was kept.
  photo.Reopen();
  EXPECT_EQ(Get<int32_t>(photo, kZelPropertyOrientation), 180);
  EXPECT_TRUE(photo.Develop().SameAs(edited));

  Install("analyzer", "ZelAnalyzer.so");
  // The installation restarted the library, so the photo is opened again before it is used.
  photo.Reopen();
  TakeCalls();
  ASSERT_EQ(photo.Develop().error, kZelError_None);
  EXPECT_EQ(TakeCalls().back(), "end 18 304");
}

// This engine has no middle level of its own: it lies where 1200 lies between the lowest black and 16383.
TEST_F(LegacyEngine, PastedLevelsAreFittedToIt) {
  const double share = 1200 / (16383 - 1200.0 / 512), halfStop = std::sqrt(2.0);
  // With white at 1, this black puts the middle half a stop below white. The share is about 0.0733
  // and the black about 0.684, and 0.684 + 0.0733 * 0.316 gives 0.707.
  const double darkest = 1 / halfStop - (1 - 1 / halfStop) * share / (1 - share);  // for a white of 1
  const struct {
    double black, white, blackAfter, middleAfter, whiteAfter;
  } cases[] = {{100, 9000, 100, 100 + 8900 * share, 9000},
               {0, 1, darkest, halfStop * darkest, darkest + (halfStop - 1) * darkest / share}};
  // From 100 and 9000 the ends stay and the middle falls at 100 + 8900 * 0.0733, about 752. The
  // range from 0 to 1 is too narrow: black rises to 0.684, the middle lies half a stop above it at
  // 0.967, and white moves up to about 4.55 so that the middle keeps its share.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.white);
    const HostPhoto source(ChartFile(), "photo.or2");
    auto record = Get<ZelLevelRecord>(source, kZelPropertyLevelRecord);
    record.levels = {14, c.black, c.white, 3000, 0, 16383};
    ASSERT_EQ(Set(source, kZelPropertyLevelRecord, record), kZelError_None);
    Handle recipe;
    ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(source, recipe), kZelError_None);
    const OldPhoto photo;
    ASSERT_EQ(ZelPasteRecipe(recipe, photo), kZelError_None);
    Handle pasted;
    ASSERT_EQ(ZelCreateRecipe(&pasted), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(photo, pasted), kZelError_None);
    const ZelPresetLevels levels = Get<ZelLevelRecord>(pasted, kZelPropertyLevelRecord).levels;
    EXPECT_NEAR(levels.black, c.blackAfter, 0.01);
    EXPECT_NEAR(levels.middle, c.middleAfter, 0.01);
    EXPECT_NEAR(levels.white, c.whiteAfter, 0.01);
  }
}

TEST_F(LegacyEngine, GetsWholeStepsAndTheHostKeepsItsOwn) {
  ShotOptions shot;
  shot.modelID = 0x80000168;
  const HostPhoto photo(Or2Photo(shot), "photo.or2");
  Handle recipe;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  ASSERT_EQ(Set(recipe, kZelPropertyLooksetContrast, 1.75), kZelError_None);
  ASSERT_EQ(ZelSetRecipe(recipe, photo), kZelError_None);
  // The photo gets 1.75 cut to 1, not rounded to 2, while the recipe from which it was set stays
  // unchanged.
  EXPECT_EQ(Get<double>(photo, kZelPropertyLooksetContrast), 1);
  EXPECT_EQ(Get<double>(recipe, kZelPropertyLooksetContrast), 1.75);
}

TEST_F(LegacyEngine, ItsFailuresAreCodes) {
  const struct {
    const char* wish;
    ZelError error;
  } cases[] = {{"refuse the file", kZelError_NotAnImage},
               {"fail to decode with 5", kZelError_NotInitialized},
               {"fail to develop", kZelError_OutOfMemory},
               {"change the layout", kZelError_OutOfMemory}};
  for (const auto& [wish, error] : cases) {
    Wish(wish);
    // The photo is a temporary and is gone at the end of this statement, so its releases are
    // already written down when the calls are taken. They must match the creations on every path
    // of failure.
    EXPECT_EQ(HostPhoto(OrwPhoto(), "photo.orw").Develop().error, error) << wish;
    const Calls calls = TakeCalls();
    EXPECT_EQ(Count(calls, "release"), Count(calls, "create")) << wish;
  }
  Wish("claim every camera");  // those of the model plug-ins stay theirs
  // The chart in its own colours, not the ramp, shows that the engine did not get this photo.
  ExpectChart(HostPhoto(ChartFile(), "photo.or2").Develop(), 0);
}

TEST_F(LegacyEngine, ReadsPhotosInMemoryAndCopiesOfPhotos) {
  PhotoFile file = OrwPhoto();
  Handle stream, server, copy, image;
  ASSERT_EQ(ZelCreateMemoryStreamFromPointer(file.bytes.data(), static_cast<uint32_t>(file.bytes.size()), &stream), 0u);
  ASSERT_EQ(ZelCreateImageServer(stream, &server), kZelError_None);
  ASSERT_EQ(ZelCreateImageServer(stream, &copy), kZelError_None);
  EXPECT_EQ(Get<tagZelSize>(server, kZelPropertyTrimmedSize).width, 304u);
  // Drops what opening the two servers caused, so that the single creation counted below belongs
  // to copying the cache or developing the copy.
  TakeCalls();
  ASSERT_EQ(ZelCopyCacheData(server, copy), kZelError_None);
  EXPECT_EQ(ZelProcessImage(copy, kZelImageSrc_FullView, kZelProcessLV_All, kWhole, {304, 224}, &image),
            kZelError_None);
  EXPECT_EQ(Count(TakeCalls(), "create memory"), 1);
}

TEST_F(LegacyEngine, KeepsNoHandleWhenTheLibraryStops) {
  // The photo is made on the heap so that the helper can destroy it after the library has stopped
  // and started again, when nothing may be released a second time.
  ExpectNoHandleLeft([] { return std::make_unique<OldPhoto>(); });
}
