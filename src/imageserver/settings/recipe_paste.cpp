// Pasting settings that were taken from another photo. PasteRecipe, at the end, has three steps:
//  1. What this photo cannot have goes out of a copy, `fitted`. The recipe itself, `given`, tells of the other photo.
//  2. SetRecipe merges the copy into the edits.
//  3. The photo follows where merging is not enough.
#include <vector>

#include "core/clone.h"
#include "imageserver/as_shot/lens_data.h"
#include "imageserver/edits/file_at_raw_size.h"
#include "imageserver/open/refresh.h"
#include "imageserver/presets/hdr_presets.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/retouch_settings.h"
#include "imageserver/settings/recipes.h"
#include "imageserver/state/layer_values.h"
#include "lens/lens_availability.h"
#include "property/setting_rules.h"
#include "run/develop_predicates.h"

using namespace zel;

namespace {

// ---- 1. what this photo cannot have ----

// Levels refer to the exposure of the photo they come from; the next refresh brings them to that of this one.
void MarkLevels(CZelRecipe& fitted) {
  ZelLevelRecord record{};
  if (!fitted.ReadRecord(prop::LevelRecord, &record)) return;
  record.levels.bitDepth = ZelSetBitDepthFlag(record.levels.bitDepth, kZelLevelsOfOtherPhoto);
  IfHeld(fitted.WriteRecord(prop::LevelRecord, record));
}

// The corrections of the recipe that the lens of this photo cannot have.
std::vector<ZelPropertyID> ImpossibleCorrections(const PhotoState& photo, CZelRecipe& given) {
  std::vector<ZelPropertyID> impossible;
  if (!HasRestorationLensData(photo)) impossible.push_back(prop::RestorationAmount);
  const auto hasLensData = photo.parse->TryGet(prop::HasLensData);
  if (!hasLensData) return impossible;  // only developed RAW files tell it, and only their recipes hold corrections
  if (*hasLensData == 0) return {kSettingsWith<LensCorrection>.begin(), kSettingsWith<LensCorrection>.end()};
  // Some lenses cannot be corrected beyond 0 to 100 percent.
  const double distortion = given.GetOr(prop::DistortionCorrection, 0);
  if (given.IsOn(prop::DistortionCorrection) && (distortion < 0 || distortion > 100) &&
      !HasWideDistortionRange(photo.facts.modelID, photo.parse->GetOr(prop::LensID, 0)))
    impossible.push_back(prop::DistortionCorrection);
  return impossible;
}

// Nothing of this is left to the rules of the photo: what stays in the recipe tells whether the paste is about
// retouching alone.
void DropWhatFileLacks(const PhotoState& photo, CZelRecipe& fitted) {
  const FileFacts& facts = photo.facts;
  if (facts.package) {
    ResetAll(fitted, kSettingsWith<FixedByPackage>);
  } else {
    fitted.ResetIfHeld(prop::PackagePlanes);
  }
  if (facts.neutralColor) {
    ResetAll(fitted, kSettingsOfGroup<kZelPropertyGroup_WhiteBalance>);
    ResetAll(fitted, kSettingsWith<LensCorrection>);
    fitted.ResetIfHeld(kZelPropertyClickWhiteBalanceLevels);
  }
  if (facts.neutralColor || !facts.newGeneration) fitted.ResetIfHeld(prop::AutoBrightness);
  if (!facts.offersToneCurveRow) ResetAll(fitted, {prop::AsShotToneCurveRow, prop::ToneCurveRow});
  if (facts.dualPhotodiode == 0) ResetAll(fitted, kSettingsOfGroup<kZelPropertyGroup_DualPhotodiode>);
  if (facts.fileKind != kZelFileKind_JPEG) fitted.ResetIfHeld(prop::DecodeOption);
  if (fitted.GetOr(prop::WhiteBalanceMode, 0) == kZelWhiteBalance_SecondAuto && !facts.offersWhiteBalance23)
    fitted.SetIfHeld(prop::WhiteBalanceMode, kZelWhiteBalance_Auto);
  if (!OffersHDRMode(photo)) fitted.ResetIfHeld(prop::HDRMode);
  if (!OffersShotSetting(photo)) fitted.ResetIfHeld(prop::ShotSetting);
  if (!OffersLiraReference(photo)) fitted.ResetIfHeld(prop::UseLiraReference);
}

// What tells of the other photo itself.
void DropFactsOfOtherPhoto(CZelRecipe& fitted) {
  ResetAll(fitted, kSettingsWith<OfOnePhoto>);
  ResetAll(fitted, {kZelPropertyFrameSelection, kZelPropertyMovieFrameSelection, kZelPropertyFaceInfo});
  fitted.ResetIfHeld(kZelPropertyEmbeddedRecipe);  // with which a movie frame was saved
}

// Of white balance and sharpness only the values of the chosen mode go along.
void DropValuesOfOtherModes(const FileFacts& facts, CZelRecipe& fitted) {
  if (fitted.HasValue(prop::WhiteBalanceMode)) {
    const uint32_t mode = fitted.GetOr(prop::WhiteBalanceMode, 0);
    if (mode != kZelWhiteBalance_Temperature) fitted.ResetIfHeld(prop::ColorTemperature);
    if (mode != kZelWhiteBalance_Clicked)
      ResetAll(fitted, {kZelPropertyClickWhiteBalanceLevels, kZelPropertyClickWhiteBalanceSample,
                        kZelPropertyClickWhiteBalanceRecord});
  }
  const uint32_t mode = fitted.GetOr(prop::SharpnessMode, kNoValue);
  if (mode == kSharpenPicture)
    ResetAll(fitted, {prop::SharpnessStrength, prop::SharpnessFineness, prop::SharpnessThreshold});
  if (mode == kSharpenRawData && facts.isRaw()) fitted.ResetIfHeld(prop::OutputSharpness);  // others have no such mode
}

// Whether the history comes from a picture of another size.
bool IsOfOtherSize(const PhotoState& photo, CZelRecipe& fitted, ZelPropertyID id) {
  // A RAW size that is pasted too is that of the photo by the time retouching shows.
  const tagZelSize size = SizeAtRawSize(photo, fitted.GetOr(prop::RawSizeCode, photo.facts.rawSizeCode));
  const auto* history = fitted.GetObject<CZelCopyStampHistoryData>(id);
  return history && (history->imageSize().width != size.width || history->imageSize().height != size.height);
}

constexpr ZelPropertyID kStamps = kZelPropertyCopyStampHistory;
constexpr ZelPropertyID kAdjustments = kZelPropertyPartAdjustmentHistory1;  // all groups are made on one picture

// For retouching beside other settings: what does not fit stays out, as it would only take the photo's own away.
void FitRetouching(const PhotoState& photo, CZelRecipe& given, CZelRecipe& fitted) {
  // Empty stamps are meant to do that, whatever their size; empty adjustments are not.
  if (IsOfOtherSize(photo, fitted, kStamps) && !fitted.GetObject<CZelCopyStampHistoryData>(kStamps)->IsEmpty())
    fitted.ResetIfHeld(kStamps);
  if (IsOfOtherSize(photo, fitted, kAdjustments)) {
    fitted.ResetIfHeld(prop::PartAdjustmentState);
    ResetAll(fitted, kZelPartAdjustmentHistories);
  }
  // Switches without the retouching that they are for. Of dust only `given` still tells: it belongs to its photo.
  if (!fitted.HasValue(kStamps)) fitted.ResetIfHeld(prop::CopyStampActive);
  if (!given.HasValue(kZelPropertyDustDeleteHistory)) fitted.ResetIfHeld(prop::DustDeleteActive);
}

// ---- 3. where merging is not enough ----

// Hosts rely on this: a recipe that switches an impossible correction on also takes the photo's own value away.
void TakeCorrectionsAway(PhotoState& photo, CZelRecipe& given, const std::vector<ZelPropertyID>& impossible) {
  for (const ZelPropertyID id : impossible) {
    const bool isHeld = photo.memory->HasValue(id) || (photo.file && photo.file->HasValue(id));
    if (!isHeld || !given.IsOn(id)) continue;
    photo.memory->ResetIfHeld(id);
    if (photo.file) photo.file->ResetIfHeld(id);
  }
}

}  // namespace

ZelError zel::PasteRecipe(PhotoState& photo, Retouching& retouching, CZelRecipe& given) {
  const ReadyScope scope(photo);
  const ChangeScope change(photo);
  const uint32_t hdrMode = given.GetOr(prop::HDRMode, 0);
  if (RawClassesDiffer(photo.facts.fileKind, given.fileKind()) ||
      hdrMode != CZelCombinedRecipe(photo.layersWithoutProcess()).GetOr(prop::HDRMode, 0))
    return kZelError_NotCompatible;

  // 1. What this photo cannot have goes.
  const auto fitted = CloneOf(given);
  fitted->SetNeedsConversion(given.needsConversion());  // an HDR recipe in the older form, which clones do not tell
  if (hdrMode != 0) ConvertOlderHdrRecipe(photo, *fitted);
  const uint32_t exposureBase = given.GetOr(prop::PastedExposureBase, 0);
  if (exposureBase != 0) MarkLevels(*fitted);
  FitLookset(photo, *fitted);  // pasted_lookset.cpp
  const std::vector<ZelPropertyID> impossible = ImpossibleCorrections(photo, given);
  ResetAll(*fitted, impossible);
  DropWhatFileLacks(photo, *fitted);
  DropFactsOfOtherPhoto(*fitted);
  DropValuesOfOtherModes(photo.facts, *fitted);  // after FitLookset, which can bring the sharpness of both modes
  if (ZelHoldsOnlyRetouching(*fitted)) {
    // Hosts know that retouching alone has to fit, even where its histories are empty.
    if (IsOfOtherSize(photo, *fitted, kStamps) || IsOfOtherSize(photo, *fitted, kAdjustments))
      return kZelError_NotCompatible;
    // Photos of the legacy engine do not take it: such a paste is passed over.
    if (photo.facts.fileKind == kZelFileKind_OR2 && ZelIsLegacyEngineModel(photo.facts.modelID)) return kZelError_None;
  }
  FitRetouching(photo, given, *fitted);

  // 2. Merging.
  const bool hadCustomLookset = photo.memory->HasValue(kZelPropertyCustomLookset);
  if (const ZelError error = SetRecipe(photo, retouching, fitted.get()); error != kZelError_None) return error;

  // 3. The photo follows.
  TakeCorrectionsAway(photo, given, impossible);
  // Dust deletion belongs to its photo, but a history without any takes that of this photo away.
  if (ZelTakesDustDeletionAway(photo.parse.get(), given))
    ZelStoreEmptyHistory(photo.parse.get(), *photo.memory, kZelPropertyDustDeleteHistory);
  if (exposureBase != 0) photo.pending.pastedExposureBase = exposureBase;
  CompleteLookset(photo, *fitted, hadCustomLookset);
  photo.memory->SetModified(true);
  return kZelError_None;
}

// Only copy stamps can be asked about: they fit when they were made on a picture of the same size.
ZelError zel::CanPasteRecipe(PhotoState& photo, CZelRecipe& recipe, uint32_t id, uint32_t* flag) {
  if (id != kZelPropertyCopyStampHistory) return kZelError_NotSupported;
  const LockScope scope(*photo.lock);
  if (!photo.status.parsed) return kZelError_FileNotRead;
  const auto* history = recipe.GetObject<CZelCopyStampHistoryData>(kZelPropertyCopyStampHistory);
  *flag = !history || ZelHistoryFits(photo.parse.get(), *history);
  return kZelError_None;
}
