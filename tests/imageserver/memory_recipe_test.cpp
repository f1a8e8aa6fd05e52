/*
 * Checks how the recipe in memory is put in order once a photo is there: settings marked for going
 * back are fetched from their layer, older records are converted, and edits that do not suit the
 * photo are dropped. The tests read a small photo, plant values in its layers, raise the pending
 * flags and the modified flag, and call NormalizeMemoryRecipe or Refresh. They then look at the
 * recipe and, in several cases, at whether the pending work was cleared, since work left pending
 * would be done again. One test calls the trimming arithmetic directly.
 */
#include "imageserver/edits/memory_recipe.h"

#include <array>
#include <optional>

#include "colour/curves/curve_records.h"
#include "imageserver/edits/raw_size_change.h"
#include "imageserver/open/refresh.h"
#include "imageserver/parameters/develop_parameters.h"
#include "imageserver/presets/pasted_levels.h"
#include "retouch/parts/part_groups.h"
#include "run/computed_properties.h"
#include "run/geometry/trimming.h"
#include "tests/imageserver/read_photo.h"

using namespace zel;
using namespace zel::test;

// Values: the host's 10, the file's 20, the one as shot 30. States: 1, 0 and 1, unless a case says otherwise.
TEST(MemoryRecipe, SettingsThatWereSetBackTakeValueAndStateFromTheirLayer) {
  constexpr ZelPropertyID kId = kZelPropertySaturation;
  // The marks 0 and 1 are settled and tell where something came from; 2 and 3 are requests that
  // normalizing answers. Going back to the saved value gives 20 with mark 0. Without a file recipe
  // it falls through to the value as shot, 30 with mark 1.
  constexpr uint32_t kEdited = 0, kCaptured = 1, kToCapture = 2, kToSaved = 3;
  const struct {
    // Value and state are settled independently: with marks 2 and 0 the value becomes 30 while the
    // state stays the host's 1. A layer without the setting leaves things as they are, so marks 2
    // and 0 without a captured value keep 10. A state request that neither layer can answer keeps
    // its mark 3.
    uint32_t valueMark, stateMark;
    bool inFile, inCapture;
    double value;
    uint32_t state, valueAfter, stateAfter;
  } cases[] = {
      {kEdited, kEdited, true, true, 10, 1, kEdited, kEdited},
      {kToCapture, kEdited, true, true, 30, 1, kCaptured, kEdited},
      {kToCapture, kEdited, true, false, 10, 1, kCaptured, kEdited},
      {kToCapture, kToCapture, true, true, 30, 0, kCaptured, kCaptured},
      {kToSaved, kToSaved, true, true, 20, 0, kEdited, kEdited},
      {kToSaved, kEdited, true, true, 20, 1, kEdited, kEdited},
      {kToSaved, kEdited, false, true, 30, 1, kCaptured, kEdited},
      {kEdited, kToSaved, true, true, 10, 0, kEdited, kEdited},
      {kEdited, kToSaved, false, true, 10, 0, kEdited, kCaptured},
      {kEdited, kToSaved, false, false, 10, 1, kEdited, kToSaved},
  };
  for (const auto& c : cases) {
    const auto photo = ReadPhoto(JpegPhoto());
    const auto fill = [&](CZelPropertyContainer& layer, double value, uint32_t state, uint32_t marks) {
      (void)layer.SetPropertyValue(kId, {.state = state, .valueMark = marks, .stateMark = marks}, sizeof value, &value);
    };
    // A null file recipe is the normal form of a photo without saved settings, so normalizing has
    // to cope with it.
    photo->file = c.inFile ? CreateMemoryRecipe(photo->facts) : nullptr;
    if (c.inFile) fill(*photo->file, 20, 0, kEdited);
    (void)photo->atCapture->ResetProperty(kId);
    if (c.inCapture) fill(*photo->atCapture, 30, 0, kCaptured);
    fill(*photo->memory, 10, 1, kEdited);
    // Set after the fill, which writes the same mark for value and state and would overwrite
    // these.
    ASSERT_EQ(photo->memory->SetValueMark(kId, c.valueMark), kZelError_None);
    ASSERT_EQ(photo->memory->SetStateMark(kId, c.stateMark), kZelError_None);
    photo->memory->SetModified(true);
    ASSERT_EQ(NormalizeMemoryRecipe(*photo), kZelError_None);

    // Four digits name the case in a failure: 2011 is value mark 2, state mark 0, in the file and
    // in the capture.
    const std::string name = std::to_string(c.valueMark) + std::to_string(c.stateMark) + std::to_string(c.inFile) +
                             std::to_string(c.inCapture);
    // 99 is no mark, so a getter that fails, its result being ignored, shows up as a mismatch
    // below.
    uint32_t valueAfter = 99, stateAfter = 99;
    (void)photo->memory->GetValueMark(kId, &valueAfter);
    (void)photo->memory->GetStateMark(kId, &stateAfter);
    EXPECT_EQ(Value<double>(*photo->memory, kId), c.value) << name;
    EXPECT_EQ(State(*photo->memory, kId), c.state) << name;
    EXPECT_EQ(valueAfter, c.valueAfter) << name;
    EXPECT_EQ(stateAfter, c.stateAfter) << name;
    EXPECT_FALSE(photo->memory->IsModified());
  }
}

TEST(MemoryRecipe, StoredRecordsCanBeShorterThanTheyShouldBe) {
  for (const auto& file : {JpegPhoto(), Or3Photo()}) {
    const auto photo = ReadPhoto(file);
    photo->memory = MakeZel<CZelRecipe>();
    // A reader that copies a whole record without asking for the stored size would run past the
    // end of these few bytes.
    for (const auto& [id, size] : {std::pair{kZelPropertyGeometryRecord, 4u},
                                   {kZelPropertyChannelToneCurves, 1u},
                                   {kZelPropertyPresetBlockCustom, 8u},
                                   {kZelPropertyPresetBlockStandard, 9u},
                                   {kZelPropertyLevelRecord, 3u},
                                   {kZelPropertyToneCurveSet, 100u}}) {
      const std::vector<uint8_t> bytes(size, 1);
      ASSERT_EQ(photo->memory->SetPropertyData(id, 0, size, bytes.data()), kZelError_None);
    }
    // All the conversions are requested at once, so the short records are met by the code that
    // converts them and not just by the code that develops.
    photo->pending.convertGeometry = photo->pending.convertToneCurve = photo->pending.pastedPreset = true;
    photo->pending.pastedExposureBase = 600;
    photo->pending.revertedPresets = {129, 0xFFFFFFFF};
    EXPECT_EQ(Refresh(*photo), kZelError_None);
    ZelDevelopRequest request;
    request.prepare = false;
    EXPECT_NO_THROW((void)BuildDevelopParameters(*photo, request));
  }
}

TEST(MemoryRecipe, OlderToneCurveSettingsBecomeOneSet) {
  const auto photo = ReadPhoto(JpegPhoto());
  ZelToneCurveSet set;
  InitToneCurveSet(&set);
  // The older form is an array in the order red, green, blue. Index 1 is therefore green, and its
  // 200 must turn up there while red keeps 255.
  std::array<ZelToneCurve, 3> channels{set.red, set.green, set.blue};
  channels[1].points[1].y = 200;
  Put(*photo->memory, kZelPropertyChannelToneCurves, channels);
  Put(*photo->memory, kZelPropertyToneCurveBrightness, 50.0);
  photo->pending.convertToneCurve = true;
  photo->memory->SetModified(true);
  ASSERT_EQ(NormalizeMemoryRecipe(*photo), kZelError_None);
  const auto converted = Value<ZelToneCurveSet>(*photo->memory, kZelPropertyToneCurveSet);
  EXPECT_EQ(converted.green.points[1].y, 200u);
  EXPECT_EQ(converted.red.points[1].y, 255u);
  // Brightness has to move the master curve, but it may do so at either end: by raising the lowest
  // output above 0 or by lowering the highest input below 255.
  EXPECT_GT(converted.master.outputMin + (converted.master.inputMax < 255), 0u);
  // The old setting goes once it has been taken over, so the recipe does not hold two descriptions
  // of the same curves.
  EXPECT_FALSE(photo->memory->HasValue(kZelPropertyChannelToneCurves));
  EXPECT_FALSE(photo->pending.convertToneCurve);
}

TEST(MemoryRecipe, LooksetsThatTheCameraLacksGoWithTheirSettings) {
  const auto photo = ReadPhoto(Or3Photo());
  // Overrides what reading found out, so the photo counts as one from a camera without this
  // lookset. Both the choice of 136 and the block with its settings must then go.
  photo->facts.offersFineLookset = false;
  Put(*photo->memory, kZelPropertyLooksetID, 136u);
  Put(*photo->memory, kZelPropertyPresetBlockFine, ZelPresetBlock{});
  photo->memory->SetModified(true);
  ASSERT_EQ(NormalizeMemoryRecipe(*photo), kZelError_None);
  EXPECT_FALSE(photo->memory->HasValue(kZelPropertyLooksetID));
  EXPECT_FALSE(photo->memory->HasValue(kZelPropertyPresetBlockFine));
}

TEST(MemoryRecipe, RetouchingOfAnotherSizeIsDropped) {
  const auto photo = ReadPhoto(JpegPhoto());
  const auto history = MakeZel<CZelPartAdjustmentHistoryData>(tagZelSize{10, 10});
  history->AddPartAdjustmentRecord({{10, 10}, 0, 0, 0, -1, 0}, {5, 5}, 4, 100, 1);
  // Objects are handed over with size 0 and the object itself in place of the bytes.
  ASSERT_EQ(photo->memory->SetPropertyData(kZelPropertyPartAdjustmentHistory3, 0, 0, history.get()), kZelError_None);
  ZelPartAdjustmentState groups{};
  // A group is marked as in use. When the history made at 10 x 10 is dropped from the 64 x 48
  // photo, this state has to be reset too, or it would speak of strokes that are gone.
  groups[2] = 1;
  Put(*photo->memory, kZelPropertyPartAdjustmentState, groups);
  photo->memory->SetModified(true);
  ASSERT_EQ(NormalizeMemoryRecipe(*photo), kZelError_None);
  EXPECT_FALSE(photo->memory->HasValue(kZelPropertyPartAdjustmentHistory3));
  EXPECT_EQ(Value<ZelPartAdjustmentState>(*photo->memory, kZelPropertyPartAdjustmentState), kZelNoPartAdjustments);
}

// Older files do not tell the size: 0 x 0.
TEST(MemoryRecipe, DustDeletedAtAnUnknownSizeStays) {
  // The photo is 64 x 48: a history made at 10 x 10 goes, one made at the same size stays, and 0 x
  // 0 gets the benefit of the doubt.
  for (const auto& [madeAt, stays] : {std::pair{tagZelSize{10, 10}, false}, {{0, 0}, true}, {{64, 48}, true}}) {
    const auto photo = ReadPhoto(JpegPhoto());
    const auto history = MakeZel<CZelCopyStampHistoryData>(madeAt);
    history->AddCopyStampRecord({}, 0, 4, {1, 1}, {5, 5}, {}, true);
    ASSERT_EQ(photo->memory->SetPropertyData(kZelPropertyDustDeleteHistory, 0, 0, history.get()), kZelError_None);
    photo->memory->SetModified(true);
    ASSERT_EQ(NormalizeMemoryRecipe(*photo), kZelError_None);
    EXPECT_EQ(photo->memory->HasValue(kZelPropertyDustDeleteHistory), stays) << madeAt.width;
  }
}

TEST(MemoryRecipe, TrimmingOfATurnedPictureKeepsItsRecordAndFollowsTheTurn) {
  const auto photo = ReadPhoto(JpegPhoto());  // 64 x 48
  ZelGeometryParam record;
  ZelInitGeometryParam(&record);
  record.valid = 1;
  record.rotatedSize = {48, 64};
  record.rect = {8, 4, 20, 40};
  record.baseSize = {64, 48};
  // The record was made on the picture turned by 90 degrees, while the photo's orientation is set
  // to 0 below, so the rect is measured on a picture of 48 x 64.
  record.orientation = 90;
  record.fineAngle = 0;
  Put(*photo->memory, kZelPropertyGeometryRecord, record);
  Put(*photo->memory, kZelPropertyOrientation, 0u);
  photo->pending.convertGeometry = true;
  photo->memory->SetModified(true);
  ASSERT_EQ(NormalizeMemoryRecipe(*photo), kZelError_None);
  EXPECT_FALSE(photo->pending.convertGeometry);
  const auto kept = Value<ZelGeometryParam>(*photo->memory, kZelPropertyGeometryRecord);
  EXPECT_TRUE(ZelIsSameGeometryParam(&kept, &record));
  tagZelRect rect{};
  // The turn is applied when the rect is asked for, not in the stored record. The turned y of 4
  // becomes x, y is 48 - 8 - 20 = 20, and the sides swap from 20 x 40 to 40 x 20.
  ASSERT_EQ(ZelGetComputedPropertyData(photo->layers(), kZelPropertyTrimRect, 0, sizeof rect, &rect), kZelError_None);
  EXPECT_EQ((std::array{rect.x, rect.y, rect.width, rect.height}), (std::array{4, 20, 40, 20}));
}

TEST(TrimConversion, RecordsAreScaledAndStayInsideThePicture) {
  ZelGeometryParam record{};
  record.rotatedSize = record.baseSize = {6000, 4000};
  record.rect = {100, 100, 6000, 4000};
  // A target without width is refused before anything is scaled; the next call still starts from
  // 6000 x 4000 and halves it.
  EXPECT_EQ(ZelRescaleGeometryParam({0, 10}, &record), kZelError_NullPointer);
  ASSERT_EQ(ZelRescaleGeometryParam({3000, 2000}, &record), kZelError_None);
  const auto sides = [&] { return std::array{record.rect.x, record.rect.y, record.rect.width, record.rect.height}; };
  EXPECT_EQ(sides(), (std::array{50, 50, 3000, 2000}));
  // Starting at 50, a width of 3000 would end at 3050. The rect is moved back to 0 and keeps its
  // size.
  ClampTrimRect(record.rect, record.rotatedSize);
  EXPECT_EQ(sides(), (std::array{0, 0, 3000, 2000}));
  // A negative width becomes the full 30, and x and y are brought back to 0. Adding a width to
  // INT32_MAX would overflow, so the limits have to be worked out without that sum.
  record.rect = {INT32_MAX, INT32_MIN, -1, 5};
  ClampTrimRect(record.rect, {30, 20});
  EXPECT_EQ(sides(), (std::array{0, 0, 30, 5}));
  ClampTrimRect(record.rect, {0, 0});
  EXPECT_EQ(sides(), (std::array{0, 0, 0, 0}));
}

TEST(PresetRefresh, SettingsWrittenBeforeTheFileWasReadLandInTheirPreset) {
  const auto photo = ReadPhoto(Or3Photo());
  const double contrast = 3.0;
  const auto* bytes = reinterpret_cast<const uint8_t*>(&contrast);
  // An early setting is kept as preset id, property id and raw bytes, the last built from a pair
  // of pointers. Normalizing writes it into the block of preset 130 and empties the list, so it
  // cannot be applied over later edits.
  photo->pending.earlyPresets = {{130, kZelPropertyLooksetContrast, {bytes, bytes + sizeof contrast}}};
  photo->memory->SetModified(true);
  ASSERT_EQ(NormalizeMemoryRecipe(*photo), kZelError_None);
  EXPECT_EQ(Value<ZelPresetBlock>(*photo->memory, kZelPropertyPresetBlockPortrait).contrast, 3.0);
  EXPECT_TRUE(photo->pending.earlyPresets.empty());
}

TEST(PresetRefresh, PastedLevelsCountFromTheExposureBaseOfThisPhoto) {
  // The lower end lies 8.5 stops under the base, 1200 / 2^8.5 or about 3.31; the upper end lies
  // half a stop under the maximum, about 11584.5.
  const auto [lower, upper] = ZelHalfStopLevelRange(1200, 0, 16383);
  EXPECT_NEAR(lower, 1200 * std::exp2(-8.5), 1e-9);
  EXPECT_NEAR(upper, 16383 / std::sqrt(2.0), 1e-9);
  const auto photo = ReadPhoto(Or3Photo());
  ZelLevelRecord record{};
  record.levels = kZelDefaultPresetLevels;
  // The bit depth also carries the flag that these levels were counted from another photo.
  // Afterwards it is a plain 14, which keeps the levels from being converted twice.
  record.levels.bitDepth = ZelSetBitDepthFlag(14, kZelLevelsOfOtherPhoto);
  record.levels.middle = 500;
  ZelPresetBlock block{};  // that of the look in use tells the levels
  block.levels = record.levels;
  Put(*photo->memory, kZelPropertyLevelRecord, record);
  Put(*photo->memory, kZelPropertyPresetBlockAsShot, block);
  photo->pending.pastedExposureBase = 600;
  photo->memory->SetModified(true);
  ASSERT_EQ(NormalizeMemoryRecipe(*photo), kZelError_None);
  const auto rebased = Value<ZelLevelRecord>(*photo->memory, kZelPropertyLevelRecord).levels;
  // The distance from the exposure base is kept: 500 at a base of 600 is the same ratio as 1000 at
  // 1200.
  EXPECT_EQ(rebased.middle, 1000);
  EXPECT_EQ(rebased.bitDepth, 14);
}
