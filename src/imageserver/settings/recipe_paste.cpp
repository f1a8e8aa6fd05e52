// Pasting settings that were taken from another photo. What this photo cannot have is taken out of a copy first; a
// paste that is refused changes nothing.
#include <algorithm>
#include <optional>

#include "camera/model_groups.h"
#include "camera/raw_levels.h"
#include "colour/looks/lookset_id.h"
#include "core/clone.h"
#include "imageserver/as_shot/lens_data.h"
#include "imageserver/edits/raw_size_change.h"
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

class Paste {
 public:
  // `recipe` is a copy for this paste alone.
  Paste(PhotoState& photo, Retouching& retouching, ZelRef<CZelRecipe> recipe)
      : photo_(photo),
        retouching_(retouching),
        pasted_(std::move(recipe)),
        exposureBase_(pasted_->GetOr(prop::PastedExposureBase, 0)),
        custom_(ZelRef<CZelCustomLKData>::Retain(pasted_->GetObject<CZelCustomLKData>(kZelPropertyCustomLookset))),
        hadCustom_(photo.memory->HasValue(kZelPropertyCustomLookset)) {}
  ZelError Run();

 private:
  template <class... IDs>
  void Reset(IDs... ids) {
    (pasted_->ResetIfHeld(ids), ...);
  }

  ZelError FitHDRMode();
  void FitToPhoto();
  void TakeLookset();
  void DropLensSetting(ZelPropertyID id);
  void DropLensSettings();
  void DropWhatFileLacks();
  void FitTone();
  void DropMissingLookset();
  void MarkLevels();
  void ApplyLookset();
  void DropWhatIsOfOtherPhoto();
  ZelError FitHistories(bool retouchingOnly);
  void FinishInPhoto();
  void CompleteSharpness();

  PhotoState& photo_;
  Retouching& retouching_;
  const ZelRef<CZelRecipe> pasted_;
  const uint32_t exposureBase_;                // of the other photo; 0: the recipe does not tell it
  std::optional<uint32_t> lookset_;            // the pasted Lookset, as this photo can have it
  std::optional<ZelPresetBlock> block_;        // its settings
  std::optional<ZelPresetBlock> customBlock_;  // those of a custom Lookset whose data can be read
  ZelRef<CZelCustomLKData> custom_;            // the data of a custom Lookset
  const bool hadCustom_;                       // the photo had such data before the paste
  bool clearsDust_ = false;
  std::vector<ZelPropertyID> dropFromPhoto_;  // done when nothing can refuse the paste any more
};

ZelError Paste::Run() {
  Reset(kZelPropertyEmbeddedRecipe);  // with which a movie frame was saved
  if (const ZelError error = FitHDRMode(); error != kZelError_None) return error;
  FitToPhoto();
  const bool retouchingOnly = ZelHoldsOnlyRetouching(*pasted_);
  if (const ZelError error = FitHistories(retouchingOnly); error != kZelError_None) return error;
  // Photos of the legacy engine do not take retouching alone: such a paste is passed over.
  if (retouchingOnly && photo_.facts.fileKind == kZelFileKind_OR2 && ZelIsLegacyEngineModel(photo_.facts.modelID))
    return kZelError_None;
  // First, so that single settings of the recipe go into this block.
  if (customBlock_) photo_.memory->SetIfHeld(prop::PresetBlockCustom, *customBlock_);
  if (const ZelError error = SetRecipe(photo_, retouching_, pasted_.get()); error != kZelError_None) return error;
  FinishInPhoto();
  return kZelError_None;
}

// Takes out what this photo cannot have. The Lookset is read first, as the blocks of all Looksets go in the end.
void Paste::FitToPhoto() {
  TakeLookset();
  DropLensSettings();
  DropWhatFileLacks();
  DropMissingLookset();
  FitTone();
  MarkLevels();
  ApplyLookset();
  DropWhatIsOfOtherPhoto();
}

ZelError Paste::FitHDRMode() {
  CZelCombinedRecipe view(photo_.layersWithoutProcess());
  const uint32_t mode = pasted_->GetOr(prop::HDRMode, 0);
  if (mode != view.GetOr(prop::HDRMode, 0)) return kZelError_NotCompatible;
  if (mode != 0) ConvertOlderHdrRecipe(photo_, *pasted_);
  if (!OffersHDRMode(photo_)) Reset(prop::HDRMode);
  return kZelError_None;
}

void Paste::TakeLookset() {
  if (!pasted_->HasValue(prop::LooksetID)) return;
  lookset_ = pasted_->GetOr(prop::LooksetID, 0);
  ZelPresetBlock block{};
  if (pasted_->ReadRecord(ZelLooksetPropertyId(*lookset_), &block)) block_ = block;
  if (!IsUserLookset(*lookset_)) return;
  // Another camera has other Looksets in the slots of its owner. One that comes with its tables becomes a custom
  // Lookset. One without them goes along as the built-in Lookset on which it builds, if there is one.
  const auto base = static_cast<uint32_t>(ZelResolveBaseLooksetId(pasted_.get()));
  const bool hasTables = custom_ && custom_->tables[0];
  if (!hasTables && IsBuiltInLookset(base)) {
    lookset_ = base;
  } else {
    lookset_ = kLooksetCustom;
    block_.reset();  // the recipe has another block for custom ones
  }
  pasted_->SetIfHeld(prop::LooksetID, *lookset_);
  Reset(kZelPropertyPresetBlockUser);
}

// For a correction that this lens cannot have. Hosts rely on this: a recipe that switches it on also takes the photo's
// own value away.
void Paste::DropLensSetting(ZelPropertyID id) {
  const bool isHeld = photo_.memory->HasValue(id) || (photo_.file && photo_.file->HasValue(id));
  if (isHeld && pasted_->StateOf(id) == 1) dropFromPhoto_.push_back(id);
  Reset(id);
}

void Paste::DropLensSettings() {
  if (!HasRestorationLensData(photo_)) DropLensSetting(prop::RestorationAmount);
  const auto hasLensData = photo_.parse->TryGet(prop::HasLensData);
  if (!hasLensData) return;  // only developed RAW files tell it; the recipes of other photos hold no corrections
  if (*hasLensData == 0) {
    for (const ZelPropertyID id : kSettingsWith<LensCorrection>) DropLensSetting(id);
    return;
  }
  // Some lenses cannot be corrected beyond 0 to 100 percent.
  const double distortion = pasted_->GetOr(prop::DistortionCorrection, 0);
  if (pasted_->IsOn(prop::DistortionCorrection) && (distortion < 0 || distortion > 100) &&
      !HasWideDistortionRange(photo_.facts.modelID, photo_.parse->GetOr(prop::LensID, 0)))
    DropLensSetting(prop::DistortionCorrection);
}

// Nothing of this is left to the rules of the photo: what stays in the recipe tells whether the paste is about
// retouching alone.
void Paste::DropWhatFileLacks() {
  if (photo_.facts.package) {
    ResetAll(*pasted_, kSettingsWith<FixedByPackage>);
  } else {
    Reset(prop::PackagePlanes);
  }
  if (photo_.facts.neutralColor) {
    ResetAll(*pasted_, kSettingsOfGroup<kZelPropertyGroup_WhiteBalance>);
    ResetAll(*pasted_, kSettingsWith<LensCorrection>);
    Reset(kZelPropertyClickWhiteBalanceLevels, prop::AutoBrightness);
  }
  if (!photo_.facts.newGeneration) Reset(prop::AutoBrightness);
  if (!photo_.facts.offersToneCurveRow) Reset(prop::AsShotToneCurveRow, prop::ToneCurveRow);
  if (photo_.facts.dualPhotodiode == 0) ResetAll(*pasted_, kSettingsOfGroup<kZelPropertyGroup_DualPhotodiode>);
  if (photo_.facts.fileKind != kZelFileKind_JPEG) Reset(prop::DecodeOption);
  if (pasted_->GetOr(prop::WhiteBalanceMode, 0) == kZelWhiteBalance_SecondAuto && !photo_.facts.offersWhiteBalance23)
    pasted_->SetIfHeld(prop::WhiteBalanceMode, kZelWhiteBalance_Auto);
  if (!OffersShotSetting(photo_)) Reset(prop::ShotSetting);
  if (!OffersLiraReference(photo_)) Reset(prop::UseLiraReference);
}

// Some cameras record tone tables for their Lookset as shot; beside them linear tone has no effect. Only a photo that
// will have such a Lookset takes the choice of the tables.
void Paste::FitTone() {
  CZelCombinedRecipe view(photo_.layersWithoutProcess());
  const bool willBeAsShot = lookset_.value_or(view.GetOr(prop::LooksetID, kLooksetStandard)) == kLooksetAsShot;
  const bool willHaveTables = willBeAsShot && photo_.facts.asShotPreset;
  const bool otherHadTables = pasted_->HasValue(prop::CameraToneTables);
  if (willHaveTables) {
    // Without effect now, linear tone would show as soon as the host chooses another Lookset.
    if (pasted_->HasValue(prop::LinearTone)) pasted_->SetIfHeld(prop::LinearTone, 0);
  } else if (otherHadTables) {
    Reset(prop::CameraToneTables);
    if (!willBeAsShot) return;
    Reset(prop::LinearTone);  // beside the tables of the other photo it had no effect, and here it would have one
    if (block_) block_->linearTone = kNoValue;
  }
}

void Paste::DropMissingLookset() {
  const bool isMissing = (lookset_ == kLookset135 && (!photo_.facts.offersLookset135 || photo_.facts.neutralColor)) ||
                         (lookset_ == kLooksetFine && !photo_.facts.offersFineLookset);
  if (!isMissing) return;
  ResetAll(*pasted_, kSettingsWith<OfLookset>);
  lookset_.reset();
  block_.reset();
}

// Levels refer to the exposure of the photo they come from; the next refresh brings them to that of this one.
void Paste::MarkLevels() {
  ZelLevelRecord record{};
  if (exposureBase_ == 0 || !pasted_->ReadRecord(prop::LevelRecord, &record)) return;
  record.levels.bitDepth = ZelSetBitDepthFlag(record.levels.bitDepth, kZelLevelsOfOtherPhoto);
  IfHeld(pasted_->WriteRecord(prop::LevelRecord, record));
}

// What the block of the Lookset holds becomes the single settings of the recipe, which are what a photo takes.
void Paste::ApplyLookset() {
  if (block_) ZelApplyPresetBlockToRecipe(*pasted_, *block_);
  if (lookset_ != kLooksetCustom || !custom_) return;
  if (custom_->ReadCustomPresetFile() == kZelError_None) {
    ZelPresetBlock block{};
    if (pasted_->ReadRecord(prop::PresetBlockCustom, &block)) customBlock_ = block;
  } else {  // damaged: the photo keeps the Lookset that it has, but takes the usual sharpness (CompleteSharpness)
    Reset(kZelPropertyCustomLookset, prop::LooksetID);
    custom_ = nullptr;
  }
}

void Paste::DropWhatIsOfOtherPhoto() {
  // Switches without the retouching that they are for.
  if (!pasted_->HasValue(kZelPropertyCopyStampHistory)) Reset(prop::CopyStampActive);
  if (!pasted_->HasValue(kZelPropertyDustDeleteHistory)) Reset(prop::DustDeleteActive);
  // Dust deletion belongs to its photo, but a history without any takes that of this photo away.
  clearsDust_ = ZelTakesDustDeletionAway(photo_.parse.get(), *pasted_);
  ResetAll(*pasted_, kSettingsWith<PresetBlock>);
  ResetAll(*pasted_, kSettingsWith<OfOnePhoto>);
  Reset(kZelPropertyFrameSelection, kZelPropertyMovieFrameSelection, kZelPropertyFaceInfo);
  if (pasted_->HasValue(prop::WhiteBalanceMode)) {
    const uint32_t mode = pasted_->GetOr(prop::WhiteBalanceMode, 0);
    if (mode != kZelWhiteBalance_Temperature) Reset(prop::ColorTemperature);
    if (mode != kZelWhiteBalance_Clicked)
      Reset(kZelPropertyClickWhiteBalanceLevels, kZelPropertyClickWhiteBalanceSample,
            kZelPropertyClickWhiteBalanceRecord);
  }
  const uint32_t mode = pasted_->GetOr(prop::SharpnessMode, kNoValue);  // only the amounts of that mode go along
  if (mode == kSharpenPicture) Reset(prop::SharpnessStrength, prop::SharpnessFineness, prop::SharpnessThreshold);
  if (mode == kSharpenRawData && photo_.facts.isRaw()) Reset(prop::OutputSharpness);  // others sharpen pictures only
}

ZelError Paste::FitHistories(bool retouchingOnly) {
  // A RAW size that is pasted too is that of the photo by the time retouching shows.
  const tagZelSize size = SizeAtRawSize(photo_, pasted_->GetOr(prop::RawSizeCode, photo_.facts.rawSizeCode));
  const auto isOfOtherSize = [&](ZelPropertyID id) {
    const auto* history = pasted_->GetObject<CZelCopyStampHistoryData>(id);
    return history && (history->imageSize().width != size.width || history->imageSize().height != size.height);
  };
  const bool stamps = isOfOtherSize(kZelPropertyCopyStampHistory);
  const bool adjustments = isOfOtherSize(kZelPropertyPartAdjustmentHistory1);  // all groups are made on one picture
  // Hosts know that retouching alone has to fit, even where its histories are empty.
  if (retouchingOnly && (stamps || adjustments)) return kZelError_NotCompatible;
  // Beside other settings, stamps that do not fit stay out: they would only take the photo's own away. An empty history
  // is meant to do that, whatever its size; hosts do not know this of local adjustments.
  if (stamps && !pasted_->GetObject<CZelCopyStampHistoryData>(kZelPropertyCopyStampHistory)->IsEmpty())
    Reset(prop::CopyStampActive, kZelPropertyCopyStampHistory);
  if (adjustments) {
    Reset(prop::PartAdjustmentState);
    ResetAll(*pasted_, kZelPartAdjustmentHistories);
  }
  return kZelError_None;
}

double DefaultSharpnessOf(uint32_t lookset) {
  if (lookset == kLooksetPortrait) return 2;
  if (lookset == kLooksetLandscape) return 4;
  return lookset == kLooksetNeutral || lookset == kLooksetExact ? 0 : 3;
}

// A custom Lookset without sharpness takes that of the Lookset on which it builds.
void Paste::CompleteSharpness() {
  if (photo_.status.parsed && hadCustom_) return;  // the photo keeps that of its last custom Lookset
  // A file that the engine does not know can be one that is still being copied. If a custom Lookset turns out to be
  // saved in it, that keeps its sharpness (CompleteCustomPreset).
  photo_.pending.pastedPreset |= !photo_.status.parsed;
  const auto complete = [this](Property<double> id, double value) {
    if (!pasted_->HasValue(id.id)) photo_.memory->SetIfHeld(id, value);
  };
  // A custom Lookset without data was damaged, or comes from a slot of the other camera's owner.
  const double strength = DefaultSharpnessOf(custom_ ? custom_->BaseLookset() : kLooksetStandard);
  complete(prop::SharpnessStrength, strength);
  complete(prop::OutputSharpness, strength);
  for (const Property<double> id : {prop::SharpnessFineness, prop::SharpnessThreshold})
    complete(id, photo_.atCapture ? photo_.atCapture->GetOr(id, 4.0) : 4.0);
}

// What a paste does beyond merging a recipe.
void Paste::FinishInPhoto() {
  CZelRecipe& memory = *photo_.memory;
  for (const ZelPropertyID id : dropFromPhoto_) {
    memory.ResetIfHeld(id);
    if (photo_.file) photo_.file->ResetIfHeld(id);
  }
  if (clearsDust_) ZelStoreEmptyHistory(photo_.parse.get(), memory, kZelPropertyDustDeleteHistory);
  if (exposureBase_ != 0) photo_.pending.pastedExposureBase = exposureBase_;
  if (lookset_ == kLooksetCustom && custom_) {
    if (custom_->name)
      IfHeld(memory.SetPropertyData(kZelPropertyCustomLooksetName, 0, static_cast<uint32_t>(custom_->name->size()),
                                    custom_->name->data()));
    memory.SetIfHeld(prop::CustomLooksetBaseID, custom_->BaseLookset());
  }
  if (lookset_ == kLooksetCustom) CompleteSharpness();
  // Single settings count through the block of their Lookset, which does not have that sharpness yet.
  if (photo_.facts.isRaw() && lookset_) {
    const ZelPropertyID place = ZelLooksetPropertyId(memory.GetOr(prop::LooksetID, 0));
    ZelPresetBlock block{};
    if (memory.ReadRecord(place, &block) && ZelStorePresetParametersInBlock(memory, block))
      IfHeld(memory.WriteRecord(place, block));
  }
  memory.SetModified(true);
}

}  // namespace

ZelError zel::PasteRecipe(PhotoState& photo, Retouching& retouching, CZelRecipe& recipe) {
  const ReadyScope scope(photo);
  const ChangeScope change(photo);
  if (RawClassesDiffer(photo.facts.fileKind, recipe.fileKind())) return kZelError_NotCompatible;
  auto pasted = CloneOf(recipe);
  pasted->SetNeedsConversion(recipe.needsConversion());  // an HDR recipe in the older form, which clones do not tell
  return Paste(photo, retouching, std::move(pasted)).Run();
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
