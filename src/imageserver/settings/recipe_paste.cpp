// Pasting settings that were taken from another photo. Everything is tried on a copy first; a paste that is refused
// changes nothing.
#include <algorithm>
#include <array>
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
  Paste(PhotoState& photo, Retouching& retouching, ZelRef<CZelRecipe> recipe)
      : photo_(photo), retouching_(retouching), pasted(std::move(recipe)) {}
  ZelError Run();

 private:
  template <class... IDs>
  void Reset(IDs... ids) {
    (pasted->ResetIfHeld(ids), ...);
  }

  ZelError CheckHDRMode();
  ZelError CheckHistories(bool retouchingOnly);
  void TakeLookset();
  void DropLensSetting(ZelPropertyID id);
  void DropLensSettings();
  void DropWhatFileLacks();
  void FitLookset();
  void MarkLevels();
  void ReadCustomLookset();
  void ResetOwnOfOtherPhoto();
  void CompleteSharpness();

  PhotoState& photo_;
  Retouching& retouching_;
  const ZelRef<CZelRecipe> pasted;
  std::optional<uint32_t> lookset_;  // the pasted one, as this photo can have it
  std::optional<ZelPresetBlock> block_;
  std::optional<ZelPresetBlock> customBlock_;  // of a pasted custom Lookset
  ZelRef<CZelCustomLKData> custom_;
  bool hadCustom_ = false;
  std::vector<ZelPropertyID> dropFromPhoto_;  // done when nothing can refuse the paste any more
};

ZelError Paste::CheckHDRMode() {
  CZelCombinedRecipe view(photo_.layersWithoutProcess());
  const uint32_t mode = pasted->GetOr(prop::HDRMode, 0);
  if (mode != view.GetOr(prop::HDRMode, 0)) return kZelError_NotCompatible;
  if (mode != 0) ConvertOlderHdrRecipe(photo_, *pasted);
  if (!OffersHDRMode(photo_)) Reset(prop::HDRMode);
  return kZelError_None;
}

ZelError Paste::CheckHistories(bool retouchingOnly) {
  // A RAW size that is pasted too is that of the photo by the time retouching shows.
  const tagZelSize size = SizeAtRawSize(photo_, pasted->GetOr(prop::RawSizeCode, photo_.facts.rawSizeCode));
  const auto fits = [&](ZelPropertyID id) {
    const auto* history = pasted->GetObject<CZelCopyStampHistoryData>(id);
    return !history || (history->imageSize().width == size.width && history->imageSize().height == size.height);
  };
  if (retouchingOnly && !(fits(kZelPropertyCopyStampHistory) && fits(kZelPropertyPartAdjustmentHistory1)))
    return kZelError_NotCompatible;
  // Stamps that do not fit would only take the photo's own away. A history without any is meant to do that.
  if (!fits(kZelPropertyCopyStampHistory) &&
      !pasted->GetObject<CZelCopyStampHistoryData>(kZelPropertyCopyStampHistory)->IsEmpty())
    Reset(prop::CopyStampActive, kZelPropertyCopyStampHistory);
  if (!fits(kZelPropertyPartAdjustmentHistory1)) {
    Reset(prop::PartAdjustmentState);
    for (const ZelPropertyID id : kZelPartAdjustmentHistories) Reset(id);
  }
  return kZelError_None;
}

void Paste::TakeLookset() {
  hadCustom_ = photo_.memory->HasValue(kZelPropertyCustomLookset);
  custom_ = ZelRef<CZelCustomLKData>::Retain(pasted->GetObject<CZelCustomLKData>(kZelPropertyCustomLookset));
  if (!pasted->HasValue(prop::LooksetID)) return;
  lookset_ = pasted->GetOr(prop::LooksetID, 0);
  ZelPresetBlock block{};
  if (pasted->ReadRecord(ZelLooksetPropertyId(*lookset_), &block)) block_ = block;
  if (!IsUserLookset(*lookset_)) return;
  // Another camera has other Looksets in the slots of its owner. One goes along with its tables, or as its base.
  const auto base = static_cast<uint32_t>(ZelResolveBaseLooksetId(pasted.get()));
  const bool hasTables = custom_ && custom_->tables[0];
  lookset_ = hasTables || !IsBuiltInLookset(base) ? uint32_t{kLooksetCustom} : base;
  if (*lookset_ == kLooksetCustom) block_.reset();  // it comes with a block of its own
  pasted->SetIfHeld(prop::LooksetID, *lookset_);
  Reset(kZelPropertyPresetBlockUser);
}

// Keeps a correction that the lens has no data for from showing a state that the photo cannot have. One that the recipe
// does not tell counts as switched on.
void Paste::DropLensSetting(ZelPropertyID id) {
  uint32_t state = 1;
  const ZelError error = pasted->GetPropertyState(id, &state);
  if (error != kZelError_None && error != kZelError_NotSupported) return;
  if (state == 1 && (photo_.memory->HasValue(id) || (photo_.file && photo_.file->HasValue(id))))
    dropFromPhoto_.push_back(id);
  Reset(id);
}

void Paste::DropLensSettings() {
  if (!HasRestorationLensData(photo_)) DropLensSetting(prop::RestorationAmount);
  if (!photo_.parse->HasValue(prop::HasLensData)) return;
  if (photo_.parse->GetOr(prop::HasLensData, 0) == 0) {
    for (const ZelPropertyID id : kSettingsWith<LensCorrection>) DropLensSetting(id);
    return;
  }
  // Few lenses can be corrected beyond 0 to 100 percent.
  const double distortion = pasted->GetOr(prop::DistortionCorrection, 0);
  const uint32_t state = pasted->StateOf(prop::DistortionCorrection);
  if (state == 1 && (distortion < 0 || distortion > 100) &&
      !IsLensCorrectionAvailable(photo_.facts.modelID, photo_.parse->GetOr(prop::LensID, 0)))
    DropLensSetting(prop::DistortionCorrection);
}

void Paste::DropWhatFileLacks() {
  if (photo_.facts.package) {
    ResetAll(*pasted, kSettingsWith<FixedByPackage>);
  } else {
    Reset(prop::PackagePlanes);
  }
  if (photo_.facts.neutralColor) {
    ResetAll(*pasted, kSettingsOfGroup<kZelPropertyGroup_WhiteBalance>);
    ResetAll(*pasted, kSettingsWith<LensCorrection>);
    Reset(kZelPropertyClickWhiteBalanceLevels, prop::AutoBrightness);
  }
  Reset(kZelPropertyRestorationAnalysis, kZelPropertyRestorationFilter, kZelPropertyFrameSelection,
        kZelPropertyMovieFrameSelection, kZelPropertyFaceInfo);
  if (!photo_.facts.newGeneration) Reset(prop::AutoBrightness);
  if (!photo_.facts.offersToneCurveRow) Reset(prop::AsShotToneCurveRow, prop::ToneCurveRow);
  if (photo_.facts.dualPhotodiode == 0) ResetAll(*pasted, kSettingsOfGroup<kZelPropertyGroup_DualPhotodiode>);
  if (photo_.facts.fileKind != kZelFileKind_JPEG) Reset(prop::DecodeOption);
  if (pasted->GetOr(prop::WhiteBalanceMode, 0) == kZelWhiteBalance_SecondAuto && !photo_.facts.offersWhiteBalance23)
    pasted->SetIfHeld(prop::WhiteBalanceMode, 0);
  if (!OffersShotSetting(photo_)) Reset(prop::ShotSetting);
  if (!OffersLiraReference(photo_)) Reset(prop::UseLiraReference);
}

void Paste::FitLookset() {
  CZelCombinedRecipe view(photo_.layersWithoutProcess());
  if (IsAsShotPresetSelected(photo_.facts, view)) {
    if (pasted->HasValue(prop::LinearTone)) pasted->SetIfHeld(prop::LinearTone, 0);
  } else if (pasted->HasValue(prop::CameraToneTables)) {
    Reset(prop::CameraToneTables, prop::LinearTone);
    if (block_) block_->linearTone = kNoValue;
  }
  const bool drop =
      lookset_ && ((*lookset_ == kLookset135 && (!photo_.facts.offersLookset135 || photo_.facts.neutralColor)) ||
                   (*lookset_ == kLooksetFine && !photo_.facts.offersFineLookset));
  if (!drop) return;
  ResetAll(*pasted, kSettingsWith<OfLookset>);
  lookset_.reset();
  block_.reset();
}

// Levels refer to the exposure of the photo they come from; the next refresh brings them to that of this one.
void Paste::MarkLevels() {
  if (pasted->GetOr(prop::PastedExposureBase, 0) == 0) return;
  ZelLevelRecord record{};
  if (pasted->ReadRecord(prop::LevelRecord, &record)) {
    record.levels.bitDepth = ZelSetBitDepthFlag(record.levels.bitDepth, kZelLevelsOfOtherPhoto);
    IfHeld(pasted->WriteRecord(prop::LevelRecord, record));
  }
  if (block_) block_->levels.bitDepth = ZelSetBitDepthFlag(block_->levels.bitDepth, kZelLevelsOfOtherPhoto);
}

void Paste::ReadCustomLookset() {
  if (!lookset_) return;
  if (block_) ZelApplyPresetBlockToRecipe(*pasted, *block_);
  if (*lookset_ != kLooksetCustom || !custom_) return;
  if (custom_->ReadCustomPresetFile() == kZelError_None) {
    ZelPresetBlock block{};
    if (pasted->ReadRecord(prop::PresetBlockCustom, &block)) customBlock_ = block;
    return;
  }
  Reset(kZelPropertyCustomLookset, prop::LooksetID);
  custom_ = nullptr;
}

void Paste::ResetOwnOfOtherPhoto() {
  ResetAll(*pasted, kSettingsWith<PresetBlock>);
  ResetAll(*pasted, kSettingsWith<OfOnePhoto>);
  if (pasted->HasValue(prop::WhiteBalanceMode)) {
    const uint32_t mode = pasted->GetOr(prop::WhiteBalanceMode, 0);
    if (mode != kZelWhiteBalance_Temperature) Reset(prop::ColorTemperature);
    if (mode != kZelWhiteBalance_Clicked)
      Reset(kZelPropertyClickWhiteBalanceLevels, kZelPropertyClickWhiteBalanceSample,
            kZelPropertyClickWhiteBalanceRecord);
  }
  switch (pasted->GetOr(prop::SharpnessMode, kNoValue)) {  // only the amounts of that mode go along
    case kSharpenPicture:
      Reset(prop::SharpnessStrength, prop::SharpnessFineness, prop::SharpnessThreshold);
      break;
    case kSharpenRawData:
      if (photo_.facts.isRaw()) Reset(prop::OutputSharpness);  // others have no such mode
      break;
    default:
      break;
  }
}

// A custom Lookset without sharpness takes that of the preset it was made from.
void Paste::CompleteSharpness() {
  if (lookset_ != kLooksetCustom) return;
  const uint32_t base = custom_ ? custom_->BaseLookset() : kLooksetStandard;
  const double strength = base == kLooksetPortrait                           ? 2.0
                          : base == kLooksetLandscape                        ? 4.0
                          : base == kLooksetNeutral || base == kLooksetExact ? 0.0
                                                                             : 3.0;
  if (!photo_.status.parsed) photo_.pending.pastedPreset = true;
  if (hadCustom_ && photo_.status.parsed) return;  // the photo keeps that of the one before
  const auto complete = [this](Property<double> id, double value) {
    if (!pasted->HasValue(id.id)) photo_.memory->SetIfHeld(id, value);
  };
  complete(prop::SharpnessStrength, strength);
  complete(prop::OutputSharpness, strength);
  for (const Property<double> id : {prop::SharpnessFineness, prop::SharpnessThreshold})
    complete(id, photo_.atCapture ? photo_.atCapture->GetOr(id, 4.0) : 4.0);
}

ZelError Paste::Run() {
  Reset(kZelPropertyEmbeddedRecipe);
  if (const ZelError error = CheckHDRMode(); error != kZelError_None) return error;
  const uint32_t exposureBase = pasted->GetOr(prop::PastedExposureBase, 0);
  TakeLookset();
  DropLensSettings();
  DropWhatFileLacks();
  FitLookset();
  MarkLevels();
  ReadCustomLookset();
  // A switch without the retouching that it is for tells only of the other photo.
  if (!pasted->HasValue(kZelPropertyCopyStampHistory)) Reset(prop::CopyStampActive);
  if (!pasted->HasValue(kZelPropertyDustDeleteHistory)) Reset(prop::DustDeleteActive);
  // Dust deletion belongs to its photo, but a recipe without any takes it away.
  const bool clearsDust = pasted->HasValue(kZelPropertyDustDeleteHistory) && pasted->HasValue(prop::DustDeleteActive) &&
                          !ZelSummariseRetouchHistories(*pasted, photo_.parse.get()).dustDeleteActive;
  ResetOwnOfOtherPhoto();

  const bool retouchingOnly = ZelHoldsOnlyRetouching(*pasted);
  if (const ZelError error = CheckHistories(retouchingOnly); error != kZelError_None) return error;
  // Photos of the legacy engine take no retouching by itself: such a paste is passed over.
  if (retouchingOnly && photo_.facts.fileKind == kZelFileKind_OR2 && ZelIsLegacyEngineModel(photo_.facts.modelID))
    return kZelError_None;
  if (const ZelError error = SetRecipe(photo_, retouching_, pasted.get()); error != kZelError_None) return error;
  for (const ZelPropertyID id : dropFromPhoto_) {
    photo_.memory->ResetIfHeld(id);
    if (photo_.file) photo_.file->ResetIfHeld(id);
  }
  if (clearsDust) ZelStoreEmptyRetouchHistories(photo_.parse.get(), *photo_.memory, {.dustDelete = true});
  if (exposureBase != 0) photo_.pending.pastedExposureBase = exposureBase;
  if (lookset_ == kLooksetCustom && custom_) {
    if (custom_->name)
      IfHeld(photo_.memory->SetPropertyData(kZelPropertyCustomLooksetName, 0,
                                            static_cast<uint32_t>(custom_->name->size()), custom_->name->data()));
    photo_.memory->SetIfHeld(prop::CustomLooksetBaseID, custom_->BaseLookset());
    if (customBlock_) photo_.memory->SetIfHeld(prop::PresetBlockCustom, *customBlock_);
  }
  CompleteSharpness();
  if (photo_.facts.isRaw() && lookset_) {
    const ZelPropertyID place = ZelLooksetPropertyId(photo_.memory->GetOr(prop::LooksetID, 0));
    ZelPresetBlock block{};
    if (photo_.memory->ReadRecord(place, &block) && ZelStorePresetParametersInBlock(*photo_.memory, block))
      IfHeld(photo_.memory->WriteRecord(place, block));
  }
  photo_.memory->SetModified(true);
  return kZelError_None;
}

}  // namespace

ZelError zel::PasteRecipe(PhotoState& photo, Retouching& retouching, CZelRecipe& recipe) {
  const ReadyScope scope(photo);
  const ChangeScope change(photo);
  if (RawClassesDiffer(photo.facts.fileKind, recipe.fileKind())) return kZelError_NotCompatible;
  auto pasted = CloneOf(recipe);
  pasted->SetNeedsConversion(recipe.needsConversion());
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
