/*
 * Builds runs from test photos and checks which layer a setting comes from. A photo keeps what its
 * file says in parse, the settings at capture in atCapture and the host's edits in memory;
 * BuildDevelopParameters merges them, with an optional request, into a run that has values of its
 * own. The later tests call the steps for preset levels and for the at-capture recipe directly,
 * after putting values into a layer.
 */
#include "imageserver/parameters/develop_parameters.h"

#include <cmath>

#include "colour/curves/curve_records.h"
#include "imageserver/as_shot/at_capture_recipe.h"
#include "imageserver/presets/hdr_presets.h"
#include "lens/lens_records.h"
#include "tests/imageserver/read_photo.h"

using namespace zel;
using namespace zel::test;

TEST(DevelopParameters, AReadJpegDevelopsWithNeutralSettings) {
  const auto photo = ReadPhoto(JpegPhoto());
  const auto run = BuildDevelopParameters(*photo);
  const auto size = Value<tagZelSize>(*run, kZelPropertyTrimmedSize);
  EXPECT_EQ(size.width, 64u);
  EXPECT_EQ(size.height, 48u);
  EXPECT_EQ(Value<uint32_t>(*run, kZelPropertyOrientation), 0u);
  EXPECT_EQ(Value<uint32_t>(*run, kZelPropertyColorSpace), 1u);
  EXPECT_EQ(Value<uint32_t>(*run, kZelPropertyRunColorSpace), 1u);
  EXPECT_EQ(Value<double>(*run, kZelPropertySaturation), 100.0);
  EXPECT_FALSE(HasCurveOrColourEdits(*run));
  EXPECT_TRUE(run->processData()->slot(ZelCacheSlot::UserCurve).key().has_value());

  // What a run changes is its own, and what the host changes later does not reach the run.
  ASSERT_EQ(run->Set(prop::Saturation, 10.0), kZelError_None);
  EXPECT_EQ(Value<double>(*photo, kZelPropertySaturation), 100.0);
  EXPECT_TRUE(HasCurveOrColourEdits(*run));
}

TEST(DevelopParameters, TablesTravelBetweenThePhotoAndItsRuns) {
  const auto photo = ReadPhoto(JpegPhoto());
  (void)BuildDevelopParameters(*photo);
  const auto table = MakeZel<CZelObject>(kZelObjectType_Object);
  const auto first = BuildDevelopParameters(*photo);
  // A bare object stands in as the table, as only its address matters. It goes from this run into
  // the photo's process data, and the next run must hold that same object, not a copy.
  first->processData()->slot(ZelCacheSlot::HueAxisProfile).SetObject(table);
  photo->process->TakeAllTablesFrom(*first->processData());
  EXPECT_EQ(BuildDevelopParameters(*photo)->processData()->slot(ZelCacheSlot::HueAxisProfile).object(), table.get());
}

// The recipe of a request wins over the photo's own layer for that run only: 180 with it, and the
// stored 90 again in the next run without it.
TEST(DevelopParameters, ARequestCanBringARecipeOfItsOwn) {
  const auto photo = ReadPhoto(JpegPhoto());
  Put(*photo->memory, kZelPropertyOrientation, 90u);
  const auto recipe = MakeZel<CZelRecipe>();
  Put(*recipe, kZelPropertyOrientation, 180u);
  ZelDevelopRequest request;
  request.recipe = recipe.get();
  EXPECT_EQ(Value<uint32_t>(*BuildDevelopParameters(*photo, request), kZelPropertyOrientation), 180u);
  EXPECT_EQ(Value<uint32_t>(*BuildDevelopParameters(*photo), kZelPropertyOrientation), 90u);
}

// Of the three edits only the turn by 270 reaches the preview. The look 131 gives way to the
// file's 240, and the compensation of 2 stops leaves a run exposure of 0.
TEST(DevelopParameters, EmbeddedPicturesKeepOnlyWhatFollowsThemEverywhere) {
  const auto photo = ReadPhoto(Or3Photo());
  Put(*photo->memory, kZelPropertyOrientation, 270u);
  Put(*photo->memory, kZelPropertyExposureCompensation, 2.0);
  Put(*photo->memory, kZelPropertyLooksetID, 131u);
  ZelDevelopRequest request;
  request.source = kZelImageSrc_Preview;
  const auto run = BuildDevelopParameters(*photo, request);
  EXPECT_EQ(Value<uint32_t>(*run, kZelPropertyOrientation), 270u);
  EXPECT_EQ(Value<uint32_t>(*run, kZelPropertyLooksetID), 240u);  // as the file tells it
  EXPECT_EQ(Value<double>(*run, kZelPropertyRunExposure), 0.0);
}

// Without the tables, which need more of a camera than these tests have.
TEST(DevelopParameters, ExposureBecomesAMatterOfLevels) {
  const auto photo = ReadPhoto(Or3Photo());
  ZelDevelopRequest request;
  request.prepare = false;
  // Builds a new run at each call, so it sees what was last put into the photo. The run's
  // compensation must be 0 because the amount has gone into the white level; kept in both places
  // it would count twice.
  const auto white = [&] {
    const auto run = BuildDevelopParameters(*photo, request);
    EXPECT_EQ(Value<double>(*run, kZelPropertyExposureCompensation), 0.0);
    return Value<ZelLevelRecord>(*run, kZelPropertyLevelRecord).levels.white;
  };
  const double neutral = white();
  Put(*photo->memory, kZelPropertyExposureCompensation, 0.5);
  EXPECT_NEAR(white(), neutral * std::exp2(-0.5), 1e-6);
  Put(*photo->parse, kZelPropertyAsShotUseGamutTable, 1u);
  // With the gamut table flag white drops by one more stop: 0.5 + 1 gives a factor of 2^-1.5,
  // about 0.354, where the compensation alone gave about 0.707.
  EXPECT_NEAR(white(), neutral * std::exp2(-1.5), 1e-6);
  Put(*photo->memory, kZelPropertyExposureCompensation, std::nan(""));
  EXPECT_TRUE(std::isfinite(white()));
}

TEST(DevelopParameters, ClicksDevelopAsQuickPreviewsWithoutTheHostsColours) {
  const auto photo = ReadPhoto(JpegPhoto());
  Put(*photo->memory, kZelPropertySaturation, 10.0);
  ZelDevelopRequest request;
  request.sequence = kZelProcessSequenceType_RGBClick;
  const auto run = BuildDevelopParameters(*photo, request);
  EXPECT_EQ(run->values.sequenceType, kZelProcessSequenceType_FastPreview);
  EXPECT_EQ(run->values.requestedSequenceType, kZelProcessSequenceType_RGBClick);
  EXPECT_EQ(Value<double>(*run, kZelPropertySaturation), 100.0);
}

TEST(DevelopParameters, MarksAndDamageInTheBitDepthOfLevelsAreRemoved) {
  // Bits above the depth are dropped: 0x3000000C leaves 0xC, which is 12, while 0x20000000 leaves
  // 0 and ends at 14, as 0 itself does. Negative, huge and NaN input ends at 14 too; converting
  // such a double to an unsigned integer is undefined, so it has to be sorted out before any bits
  // are looked at.
  const struct {
    double stored, expected;
  } cases[] = {{14, 14}, {double{0x20000000}, 14}, {double{0x3000000C}, 12}, {-3, 14}, {1e300, 14}, {std::nan(""), 14},
               {0, 14}};
  for (const auto& [stored, expected] : cases) {
    const auto photo = ReadPhoto(JpegPhoto());
    photo->memory = MakeZel<CZelRecipe>();
    Put(*photo->memory, kZelPropertyLevelRecord, stored);  // much shorter than a record
    (void)BuildDevelopParameters(*photo);
    // The repair is made in the photo's own layer and not just in the run, so this reads the layer
    // and ignores the run.
    EXPECT_EQ(Value<double>(*photo->memory, kZelPropertyLevelRecord), expected) << stored;
  }
}

TEST(HdrPresets, LevelsFollowTheModeAndTheCamera) {
  const auto photo = ReadPhoto(Or3Photo());
  // In these cases white is 16383 times 2^bias, but the bias counts only with highlight range 2:
  // bias 1 then gives 32766, and with range 0 white stays at 16383. The hdr mode alone moves
  // middle from 1200 to 2400 and lowers outputHigh from 16383 to 16000.
  const struct {
    uint32_t hdr;
    int32_t highlightRange;
    double bias, white, middle, outputHigh;
  } cases[] = {{0, 0, 0, 16383, 1200, 16383},
               {1, 0, 1, 16383, 2400, 16000},
               {0, 2, 1, 32766, 1200, 16383},
               {1, 2, 1, 32766, 2400, 16000}};
  for (const auto& expected : cases) {
    Put(*photo->parse, kZelPropertyHighlightRangeMode, expected.highlightRange);
    Put(*photo->parse, kZelPropertyWhiteLevelBias, expected.bias);
    CZelCombinedRecipe view(photo->layersWithoutProcess());
    const ZelPresetLevels levels = BuildPresetLevelRecord(*photo, view, expected.hdr).levels;
    EXPECT_EQ(levels.white, expected.white);
    EXPECT_EQ(levels.middle, expected.middle);
    EXPECT_EQ(levels.outputHigh, expected.outputHigh);
  }
}

TEST(HdrPresets, OrdinaryLooksetsGoWithTheMode) {
  const auto photo = ReadPhoto(Or3Photo());
  Put(*photo->memory, kZelPropertyLooksetID, 135u);
  // Mode 1 replaces look 135 by 240 in the host's layer itself and writes the standard block
  // there, with the middle of 2400 that the cases above give for this mode.
  RenewPresetLevels(*photo, 1);
  EXPECT_EQ(Value<uint32_t>(*photo->memory, kZelPropertyLooksetID), 240u);
  EXPECT_EQ(Value<ZelPresetBlock>(*photo->memory, kZelPropertyPresetBlockStandard).levels.middle, 2400);
}

TEST(AtCaptureRecipe, HoldsWhatTheFileSaysAndDefaultsForTheRest) {
  // A temperature outside the accepted range is not moved to the nearest limit but replaced by
  // 5200, so 1500 and 12000 end at the same value while 4000 is kept.
  for (const auto& [recorded, expected] : {std::pair{1500.0, 5200.0}, {12000.0, 5200.0}, {4000.0, 4000.0}}) {
    const auto photo = ReadPhoto(Or3Photo());
    Put(*photo->parse, kZelPropertyColorTemperature, recorded);
    Put(*photo->parse, kZelPropertyLooksetID, 34u);
    Put(*photo->parse, kZelPropertySharpnessStrength, 7.0);
    photo->atCapture = MakeZel<CZelAtCaptureRecipe>();  // with the settings that a lens without data loses
    SetupAtCaptureRecipe(*photo);
    for (const auto& [id, amount] : {std::pair{kZelPropertyVignettingCorrection, 100.0},
                                     {kZelPropertyChromaticAberrationCorrection, 100.0},
                                     {kZelPropertyDistortionCorrection, 100.0},
                                     {kZelPropertyRestorationAmount, 50.0}})
      EXPECT_EQ(Value<double>(*photo->atCapture, id), amount) << std::hex << id;
    EXPECT_EQ(Value<double>(*photo->atCapture, kZelPropertyColorTemperature), expected);
    EXPECT_EQ(Value<ZelPresetBlock>(*photo->atCapture, kZelPropertyPresetBlockUser).sharpnessStrength, 7.0);
    // Filling the recipe must not mark it as changed, or the captured state would look like an
    // edit.
    EXPECT_FALSE(photo->atCapture->IsModified());
  }
  const auto jpeg = ReadPhoto(JpegPhoto());
  EXPECT_FALSE(jpeg->atCapture->HasValue(kZelPropertyPresetBlockStandard));
  jpeg->atCapture = nullptr;
  EXPECT_THROW(SetupAtCaptureRecipe(*jpeg), CZelException);
}

TEST(AtCaptureRecipe, TakesOverTheCorrectionsThatTheCameraWasSetTo) {
  const auto photo = ReadPhoto(Or3Photo());
  ZelLensParam camera{};
  camera.bApplyVignetting = 1;
  camera.vignettingValue = 70;
  camera.DiffractionMaxGain = 1536;
  Put(*photo->parse, kZelPropertyAsShotLensCorrections, camera);
  Put(*photo->parse, kZelPropertyAsShotRestorationOn, 1u);
  Put(*photo->parse, kZelPropertyLensTypeCode, 0u);
  Put(*photo->parse, kZelPropertyAsShotDistortionOn, 1u);
  Put(*photo->parse, kZelPropertyAsShotDistortionAmount, 250u);
  photo->atCapture = MakeZel<CZelAtCaptureRecipe>();  // with the settings that a lens without data loses
  SetupAtCaptureRecipe(*photo);
  CZelRecipe& captured = *photo->atCapture;
  EXPECT_EQ(Value<double>(captured, kZelPropertyVignettingCorrection), 70);
  EXPECT_EQ(State(captured, kZelPropertyVignettingCorrection), 1u);
  EXPECT_EQ(State(captured, kZelPropertyChromaticAberrationCorrection), 0u);
  EXPECT_EQ(Value<double>(captured, kZelPropertyRestorationAmount), 25.5);
  EXPECT_EQ(Value<double>(captured, kZelPropertyDistortionCorrection), 100);
  // With a lens type code of 0 the recipe assumes type 3, while the parse layer reports that there
  // is no lens data.
  EXPECT_EQ(Value<uint32_t>(captured, kZelPropertyAssumedLensType), 3u);
  EXPECT_EQ(Value<uint32_t>(*photo->parse, kZelPropertyHasLensData), 0u);
}
