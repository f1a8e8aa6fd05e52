// Pasting settings that were taken from another photo. PasteRecipe, at the end, has three steps:
//  1. What this photo cannot have goes out of a copy, `fitted`. The recipe itself, `given`, tells of the other photo.
//  2. SetRecipe merges the copy into the edits.
//  3. The photo follows where merging is not enough.
#include <algorithm>
#include <optional>
#include <vector>

#include "camera/model_groups.h"
#include "camera/raw_levels.h"
#include "colour/looks/lookset_id.h"
#include "core/clone.h"
#include "imageserver/as_shot/lens_data.h"
#include "imageserver/edits/file_at_raw_size.h"
#include "imageserver/open/refresh.h"
#include "imageserver/presets/hdr_presets.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/retouch_settings.h"
#include "imageserver/settings/recipes.h"
#include "imageserver/state/layer_values.h"
#include "lens/lens_availability.h"
#include "property/custom_preset.h"
#include "property/looksets.h"
#include "property/process_wide.h"
#include "property/setting_rules.h"
#include "run/develop_predicates.h"

using namespace zel;

namespace {

// ---- 1. what this photo cannot have ----

// Another camera has other Looksets in the slots of its owner. One that comes with its tables becomes a custom Lookset.
// One without them goes along as the built-in Lookset on which it builds, if there is one.
uint32_t LooksetOfSlot(CZelRecipe& given) {
  const auto* custom = given.GetObject<CZelCustomLKData>(kZelPropertyCustomLookset);
  const bool hasTables = custom && custom->tables[0];
  const auto base = static_cast<uint32_t>(ZelResolveBaseLooksetId(&given));
  return !hasTables && IsBuiltInLookset(base) ? base : kLooksetCustom;
}

// The Lookset that comes along. None where the recipe names none, or one that this photo does not have.
std::optional<uint32_t> LooksetFor(const FileFacts& facts, CZelRecipe& given) {
  if (!given.HasValue(prop::LooksetID)) return std::nullopt;
  const uint32_t named = given.GetOr(prop::LooksetID, 0);
  const uint32_t lookset = IsUserLookset(named) ? LooksetOfSlot(given) : named;
  const bool isMissing = (lookset == kLookset135 && (!facts.offersLookset135 || facts.neutralColor)) ||
                         (lookset == kLooksetFine && !facts.offersFineLookset);
  return isMissing ? std::nullopt : std::optional(lookset);
}

// Levels refer to the exposure of the photo they come from; the next refresh brings them to that of this one.
void MarkLevels(CZelRecipe& fitted) {
  ZelLevelRecord record{};
  if (!fitted.ReadRecord(prop::LevelRecord, &record)) return;
  record.levels.bitDepth = ZelSetBitDepthFlag(record.levels.bitDepth, kZelLevelsOfOtherPhoto);
  IfHeld(fitted.WriteRecord(prop::LevelRecord, record));
}

// Photos take the single settings of a recipe, but what counts for its Lookset stands in the block of that.
void TakeSettingsOutOfBlock(CZelRecipe& fitted, uint32_t lookset) {
  const uint32_t named = fitted.GetOr(prop::LooksetID, 0);
  ZelPresetBlock block{};
  // A recipe that brings only the choice of a slot has its settings in the block for custom Looksets.
  if (fitted.ReadRecord(ZelLooksetPropertyId(named), &block) ||
      fitted.ReadRecord(ZelLooksetPropertyId(lookset), &block))
    ZelApplyPresetBlockToRecipe(fitted, block);
  if (lookset != named) fitted.SetIfHeld(prop::LooksetID, lookset);
}

void FitLookset(const PhotoState& photo, std::optional<uint32_t> lookset, CZelRecipe& fitted) {
  const bool isMissingHere = !lookset && fitted.HasValue(prop::LooksetID);
  if (isMissingHere) ResetAll(fitted, kSettingsWith<OfLookset>);

  // Some cameras record tone tables for their Lookset as shot; beside them linear tone has no effect.
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  const bool willBeAsShot = lookset.value_or(view.GetOr(prop::LooksetID, kLooksetStandard)) == kLooksetAsShot;
  const bool willHaveTables = willBeAsShot && photo.facts.asShotPreset;
  // So it is switched off, or it would show as soon as the host chooses another Lookset. A block may bring its own.
  if (willHaveTables && fitted.HasValue(prop::LinearTone)) fitted.SetIfHeld(prop::LinearTone, 0);
  if (lookset) TakeSettingsOutOfBlock(fitted, *lookset);
  ResetAll(fitted, kSettingsWith<PresetBlock>);
  if (!willHaveTables && fitted.HasValue(prop::CameraToneTables)) {
    fitted.ResetIfHeld(prop::CameraToneTables);
    if (willBeAsShot) fitted.ResetIfHeld(prop::LinearTone);  // had no effect in the other photo, but would have here
  }

  // Of a damaged custom Lookset only the settings come along: the photo keeps the Lookset that it has.
  const auto* custom = fitted.GetObject<CZelCustomLKData>(kZelPropertyCustomLookset);
  if (lookset == kLooksetCustom && custom && custom->ReadCustomPresetFile() != kZelError_None)
    ResetAll(fitted, {kZelPropertyCustomLookset, kZelPropertyLooksetID});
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
  // Switches without the retouching that they are for.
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

double DefaultSharpnessOf(uint32_t lookset) {
  if (lookset == kLooksetPortrait) return 2;
  if (lookset == kLooksetLandscape) return 4;
  return lookset == kLooksetNeutral || lookset == kLooksetExact ? 0 : 3;
}

// A custom Lookset has a name, and another one on which it builds. Where it lacks sharpness it takes that of the other.
void CompleteCustomLookset(PhotoState& photo, CZelRecipe& fitted, bool hadCustomLookset) {
  CZelRecipe& memory = *photo.memory;
  // None where they were damaged, or the Lookset comes from a slot of the other camera's owner.
  const auto* data = fitted.GetObject<CZelCustomLKData>(kZelPropertyCustomLookset);
  if (data && data->name)
    IfHeld(memory.SetPropertyData(kZelPropertyCustomLooksetName, 0, static_cast<uint32_t>(data->name->size()),
                                  data->name->data()));
  if (data) memory.SetIfHeld(prop::CustomLooksetBaseID, data->BaseLookset());

  if (photo.status.parsed && hadCustomLookset) return;  // the photo keeps the sharpness of its last one
  // A file that the engine does not know can be one that is still being copied. If a custom Lookset turns out to be
  // saved in it, that keeps its sharpness (CompleteCustomPreset).
  photo.pending.pastedPreset |= !photo.status.parsed;
  const auto complete = [&](Property<double> id, double value) {
    if (!fitted.HasValue(id.id)) memory.SetIfHeld(id, value);
  };
  const double strength = DefaultSharpnessOf(data ? data->BaseLookset() : kLooksetStandard);
  complete(prop::SharpnessStrength, strength);
  complete(prop::OutputSharpness, strength);
  for (const Property<double> id : {prop::SharpnessFineness, prop::SharpnessThreshold})
    complete(id, photo.atCapture ? photo.atCapture->GetOr(id, 4.0) : 4.0);
}

// Single settings count through the block of their Lookset.
void UpdateLooksetBlock(CZelRecipe& memory) {
  const ZelPropertyID place = ZelLooksetPropertyId(memory.GetOr(prop::LooksetID, 0));
  ZelPresetBlock block{};
  if (memory.ReadRecord(place, &block) && ZelStorePresetParametersInBlock(memory, block))
    IfHeld(memory.WriteRecord(place, block));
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
  const std::optional<uint32_t> lookset = LooksetFor(photo.facts, given);
  FitLookset(photo, lookset, *fitted);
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
  if (fitted->GetOr(prop::LooksetID, 0) == kLooksetCustom) CompleteCustomLookset(photo, *fitted, hadCustomLookset);
  if (fitted->HasValue(prop::LooksetID) && photo.facts.isRaw()) UpdateLooksetBlock(*photo.memory);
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
