// Handing settings out, ready for use on other photos: values that belong to this file or camera are left out, and the
// state of retouching is summed up.
#include <algorithm>
#include <array>
#include <cstring>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "colour/looks/lookset_id.h"
#include "core/arrays.h"
#include "core/clone.h"
#include "imageserver/edits/set_back.h"
#include "imageserver/open/refresh.h"
#include "imageserver/presets/hdr_presets.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/limited_mode.h"
#include "imageserver/rules/retouch_settings.h"
#include "imageserver/settings/properties.h"
#include "imageserver/settings/recipes.h"
#include "imageserver/state/layer_values.h"
#include "property/custom_preset.h"
#include "property/looksets.h"
#include "property/process_wide.h"
#include "property/setting_rules.h"
#include "run/lens_state.h"

using namespace zel;

namespace {

// What settings count from in this photo travels with them.
void TellWhatTheyCountFrom(PhotoState& photo, CZelRecipe& recipe) {
  const auto held = [&](ZelPropertyID id) { return recipe.HasValue(id); };
  CZelCombinedRecipe view(photo.layersWithoutProcess()), settings(photo.recipes());
  if (photo.parse && (held(kZelPropertyLevelRecord) || std::ranges::any_of(kSettingsWith<PresetBlock>, held)))
    recipe.SetIfHeld(prop::ModelLevelRecord,
                     BuildPresetLevelRecord(photo, view, static_cast<uint32_t>(photo.modes.hdr)));
  // A temperature that was chosen as it was shown is that of this shot, and others would show their own.
  if (recipe.GetOr(prop::WhiteBalanceMode, kZelWhiteBalance_AsShot) == kZelWhiteBalance_Temperature &&
      !held(kZelPropertyColorTemperature))
    view.CopyIfHeld(recipe, kZelPropertyColorTemperature);
  if (!held(kZelPropertyGeometryRecord)) TellShapeAsShown(settings, recipe);  // else that tells how it counts
}

class OutputRecipe {
 public:
  OutputRecipe(PhotoState& photo, CZelRecipe& recipe)
      : photo_(photo),
        recipe(recipe),
        view(&recipe, photo.file.get(), photo.atCapture.get(), photo.parse.get(), nullptr) {}

  // In another camera the slots of the owner hold other Looksets.
  void TellUserLookset() {
    AttachUserLookset();
    TellBases();
  }

  void Prepare() {
    if (IsLimitedModeSet(photo_.modes)) KeepLimitedSettings();
    Reset(kZelPropertyEmbeddedRecipe);
    TellUserLookset();
    TellOfThisPhoto();
    TellWhatTheyCountFrom(photo_, recipe);
    if (IsAsShotPresetSelected(photo_.facts, view)) Reset(prop::LinearTone);
    KeepLensSettings();
    KeepTone();
    SumUpRetouching();
    if (!SupportsReducedRawSizes(photo_.facts)) Reset(prop::RawSizeCode);
    if (recipe.GetOr(prop::HDRMode, 0) == 1)
      recipe.SetIfHeld(prop::HDRMode, 1);  // as a setting, also when it was shot so
    ResetPendingRotation(recipe);
    recipe.SetFileKind(photo_.facts.fileKind);
    recipe.SetModelID(photo_.facts.modelID);
    for (const ZelPropertyID id : photo_.facts.unsupportedIds) recipe.RemoveProperty(id);
  }

 private:
  template <class... IDs>
  void Reset(IDs... ids) {
    (recipe.ResetIfHeld(ids), ...);
  }
  void KeepLimitedSettings();
  void AttachUserLookset();
  void TellBases();
  void TellOfThisPhoto();
  // A setting that has no effect because of another one is taken out or set to 0, unless the recipe holds the other one
  // too: an undo has to bring back both. What the recipe does not hold gets no 0, which would replace the value of
  // another photo.
  void KeepLensSettings();
  void KeepTone();
  void SumUpRetouching();

  PhotoState& photo_;
  CZelRecipe& recipe;
  CZelCombinedRecipe view;
};

void OutputRecipe::KeepLimitedSettings() {
  const bool gamutShot = photo_.parse->GetOr(prop::AsShotUseGamutTable, 0) != 0;
  const bool gamut = gamutShot && recipe.GetOr(prop::UseGamutTable, 0) != 0;
  ResetHeldEdits(recipe, gamut, GetModelIndex(photo_.facts.modelID));
  if (!gamutShot) ResetGamutTableSettings(recipe);
  if (gamut) ResetPresetSettings(recipe);
  Reset(prop::ModelLevelRecord, prop::DistortionMode, prop::FocalLengthOverrideFraction, prop::FocalLengthOverride);
  const uint32_t fringesLocked = recipe.GetOr(prop::ChromaticAberrationLocked, 1);
  if (fringesLocked != 0)
    Reset(prop::ChromaticAberrationCorrection, prop::ChromaticAberrationRed, prop::ChromaticAberrationBlue);
  // Without a lock of its own vignetting goes by that of the fringes.
  if (recipe.GetOr(prop::VignettingLocked, fringesLocked) != 0) Reset(prop::VignettingCorrection);
}

// One of the camera's user Looksets travels with its tables, since other cameras do not have it.
void OutputRecipe::AttachUserLookset() {
  const uint32_t lookset = recipe.GetOr(prop::LooksetID, 0);
  if (!IsUserLookset(lookset)) return;
  const auto blob = [this](ZelPropertyID id) -> CZelCustomLKData::Bytes {
    auto bytes = ReadBytes(*photo_.parse, id);
    return bytes.empty() ? nullptr : std::make_shared<std::vector<uint8_t>>(std::move(bytes));
  };
  const auto name = blob(kZelPropertyUserLooksetName);
  const auto first = blob(kZelPropertyUserLooksetGridSRGB), second = blob(kZelPropertyUserLooksetGridOther);
  uint32_t base = 0;
  if (!name || !first || !second || ZelResolveLooksetId(&view, &base) != kZelError_None) return;
  const auto custom = MakeZel<CZelCustomLKData>();
  custom->version = 1;  // made of the blocks below, without a preset file
  custom->name = name;
  auto baseBytes = std::make_shared<std::vector<uint8_t>>(sizeof base);
  StoreAs(baseBytes->data(), base);
  custom->toneBlock = baseBytes;
  custom->tables[0] = first;
  custom->tables[1] = second;
  recipe.SetObjectIfHeld(kZelPropertyCustomLookset, custom.get());
  ZelPresetBlock block{};
  if (view.ReadRecord(kZelPropertyPresetBlockUser, &block)) recipe.SetIfHeld(prop::PresetBlockCustom, block);
}

void OutputRecipe::TellBases() {
  for (const ZelPropertyID id :
       {kZelPropertyAsShotLooksetID, kZelPropertyUserLooksetBaseID, kZelPropertyNestedLooksetBaseID}) {
    uint32_t value = 0;
    if (photo_.parse->GetPropertyData(id, 0, sizeof value, &value) == kZelError_None) recipe.SetIfHeld(id, value);
  }
}

// What a paste or its reader needs to know of this photo.
void OutputRecipe::TellOfThisPhoto() {
  double fraction = 0;
  if (recipe.HasValue(prop::FocalLengthOverride) &&
      ReadValue(photo_, prop::FocalLengthOverrideFraction, &fraction) == kZelError_None)
    recipe.SetIfHeld(prop::FocalLengthOverrideFraction, fraction);
  recipe.SetIfHeld(prop::PastedExposureBase, photo_.parse->GetOr(prop::ExposureBase, 1200));
  uint32_t step = 0;
  if (photo_.parse->Get(prop::UsesKTOStep, &step) == kZelError_None) recipe.SetIfHeld(prop::PastedUsesKTOStep, step);
  if (ZelIsGen100GroupModel(photo_.facts.modelID)) recipe.SetIfHeld(prop::PastedOffersToneCurveRow, 1);
}

void OutputRecipe::KeepLensSettings() {
  if (!photo_.facts.hasDistortionModes) {
    Reset(prop::DistortionMode, prop::FocalLengthOverrideFraction);
  } else if (view.StateOf(prop::DistortionCorrection) == 0 && !recipe.HasValue(prop::DistortionCorrection)) {
    if (recipe.HasValue(prop::DistortionMode)) recipe.SetIfHeld(prop::DistortionMode, 0);
    Reset(prop::FocalLengthOverrideFraction);
  } else if (view.GetOr(prop::DistortionMode, kNoValue) != 1) {  // the others use no focal length
    Reset(prop::FocalLengthOverrideFraction);
  }
  if (view.StateOf(prop::RestorationAmount) == 1 && !recipe.HasValue(prop::RestorationAmount) &&
      ZelIsCVXEnabled(view, *photo_.parse))
    Reset(prop::ChromaticAberrationCorrection, prop::ChromaticAberrationRed, prop::ChromaticAberrationBlue,
          prop::DiffractionCorrection);
  if (!OffersDiffractionCorrection(photo_)) Reset(prop::DiffractionCorrection);
}

void OutputRecipe::KeepTone() {
  if (view.StateOf(prop::AutoBrightness) == 0 || !HasLiraReference(*photo_.parse)) Reset(prop::UseLiraReference);
  const bool cameraTone = IsAsShotPresetSelected(photo_.facts, view) && view.GetOr(prop::CameraToneTables, 0) == 1;
  const bool isHiddenByLinearTone = view.GetOr(prop::LinearTone, 0) == 1 && !recipe.HasValue(prop::LinearTone);
  const bool isHiddenByCameraTone = cameraTone && !recipe.HasValue(prop::CameraToneTables);
  if (!isHiddenByLinearTone && !isHiddenByCameraTone) return;
  if (recipe.HasValue(prop::AutoBrightness)) recipe.SetStateIfHeld(prop::AutoBrightness, 0);
  for (const Property<double> hidden : {prop::LooksetContrast, prop::Shadow, prop::Highlight})
    if (recipe.HasValue(hidden)) recipe.SetIfHeld(hidden, 0.0);
}

void OutputRecipe::SumUpRetouching() {
  const ZelRetouchSummary summary = ZelSummariseRetouchHistories(view, photo_.parse.get());
  // Beside other settings alone they would switch on what another photo has switched off.
  if (recipe.HasValue(prop::CopyStampActive) || recipe.HasValue(kZelPropertyCopyStampHistory))
    recipe.SetIfHeld(prop::CopyStampActive, summary.copyStampActive);
  if (!summary.dustDeleteAvailable) {
    Reset(prop::DustDeleteActive);
  } else if (recipe.HasValue(prop::DustDeleteActive) || recipe.HasValue(kZelPropertyDustDeleteHistory)) {
    recipe.SetIfHeld(prop::DustDeleteActive, summary.dustDeleteActive);
  }
}

// The settings of the chosen Lookset stand in a recipe of unsaved edits. A host that writes another Lookset into it
// gets the settings of that one only where the recipe knows them. Where each Lookset keeps its own, those that nobody
// has changed stay out, or they would take the edits of another photo away.
void TellOtherLooksets(const PhotoState& photo, CZelRecipe& recipe) {
  const auto held = [&](ZelPropertyID id) { return recipe.HasValue(id); };
  if (!held(kZelPropertyLooksetID) && std::ranges::none_of(kSettingsWith<PresetBlock>, held)) return;
  CZelCombinedRecipe view(photo.recipes());
  const ZelPropertyID inUse = ZelLooksetPropertyId(view.GetOr(prop::LooksetID, kLooksetAsShot));
  for (const ZelPropertyID id : kSettingsWith<PresetBlock>)
    if (!held(id) && (ZelGetSettingsPerLookset() == 0 || id == inUse)) view.CopyIfHeld(recipe, id);
}

// Before anything is added: what a recipe holds would else pass for settings of this photo's kind.
void RefuseOtherKind(const PhotoState& photo, const CZelRecipe& recipe) {
  if (RawClassesDiffer(photo.facts.fileKind, recipe.fileKind())) throw CZelException(kZelError_NotCompatible);
}

// Fills a recipe from layers of the photo, later ones over earlier ones.
ZelError Fill(PhotoState& photo, CZelRecipe& recipe, std::initializer_list<ZelRef<CZelRecipe> PhotoLayers::*> layers) {
  const ReadyScope scope(photo);
  RefuseOtherKind(photo, recipe);
  for (const auto layer : layers)
    if (photo.*layer) Check(recipe.MergeFrom((photo.*layer).get()));
  CZelCombinedRecipe view(&recipe, photo.file.get(), photo.atCapture.get(), nullptr, nullptr);
  for (const ZelPropertyID id : kSettingsWith<OfLookset>) TakeFromLooksetBlock(recipe, id, view);
  OutputRecipe(photo, recipe).Prepare();
  return kZelError_None;
}

}  // namespace

ZelError zel::GetFullRecipe(PhotoState& photo, CZelRecipe& recipe) {
  return Fill(photo, recipe, {&PhotoLayers::atCapture, &PhotoLayers::file, &PhotoLayers::memory});
}

ZelError zel::GetFullRecipeWithoutMemoryRecipe(PhotoState& photo, CZelRecipe& recipe) {
  return Fill(photo, recipe, {&PhotoLayers::atCapture, &PhotoLayers::file});
}

ZelError zel::GetMemoryRecipeWithSetup(PhotoState& photo, CZelRecipe& recipe) {
  const LockScope scope(*photo.lock);
  const ZelError error = Fill(photo, recipe, {&PhotoLayers::memory});
  TellOtherLooksets(photo, recipe);
  return error;
}

// Newer cameras choose the noise reduction for each shot: it is no start for other photos, and stays out.
ZelError zel::GetDefaultRecipe(PhotoState& photo, CZelRecipe& recipe) {
  const LockScope scope(*photo.lock);
  const auto before = CloneOf(recipe);
  const ZelError error = Fill(photo, recipe, {&PhotoLayers::defaults});
  if (SupportsReducedRawSizes(photo.facts) || OffersShotSetting(photo))
    for (const ZelPropertyID id : {kZelPropertyLuminanceNoiseReduction, kZelPropertyChrominanceNoiseReduction}) {
      recipe.ResetIfHeld(id);
      before->CopyIfHeld(recipe, id);
    }
  return error;
}

ZelError zel::GetFileRecipe(PhotoState& photo, CZelRecipe& recipe) { return Fill(photo, recipe, {&PhotoLayers::file}); }

// As it is, also before the file was read, but for the Looksets and what their levels count from.
ZelError zel::GetMemoryRecipe(PhotoState& photo, CZelRecipe& recipe) {
  const LockScope scope(*photo.lock);
  RefuseOtherKind(photo, recipe);
  const ZelError error = recipe.MergeFrom(photo.memory.get());
  TellOtherLooksets(photo, recipe);
  TellWhatTheyCountFrom(photo, recipe);
  if (photo.parse && IsUserLookset(recipe.GetOr(prop::LooksetID, kNoLookset)))
    OutputRecipe(photo, recipe).TellUserLookset();
  recipe.SetFileKind(photo.facts.fileKind);
  return error;
}

ZelError zel::GetGroupRecipe(PhotoState& photo, CZelNumberArray& groups, CZelRecipe& recipe) {
  const ReadyScope scope(photo);
  RefuseOtherKind(photo, recipe);
  CZelCombinedRecipe view(photo.recipes());
  Check(CopyListedPropertiesTo(view, groups.items(), recipe));
  for (const SettingRule& rule : kSettingRules)
    if (rule.group != 0 && std::ranges::count(groups, rule.group) != 0) TakeFromLooksetBlock(recipe, rule.id, view);
  OutputRecipe(photo, recipe).Prepare();
  return kZelError_None;
}

ZelError zel::GetPartialRecipe(PhotoState& photo, const CZelNumberArray& ids, CZelRecipe& recipe) {
  const ReadyScope scope(photo);
  RefuseOtherKind(photo, recipe);
  CZelCombinedRecipe view(photo.recipes());
  const auto take = [&](ZelPropertyID id) {
    for (CZelRecipe* layer : {photo.memory.get(), photo.file.get(), photo.atCapture.get()})
      if (layer && layer->HasValue(id)) return layer->CopyIfHeld(recipe, id);
  };
  for (const uint32_t id : ids) {
    if (id & kZelPropertyIDSystemFlag) continue;  // what the camera recorded is no setting
    const auto plain = HeldAs(static_cast<ZelPropertyID>(id & ~kZelPropertyIDAtCaptureFlag));
    if (id & kZelPropertyIDAtCaptureFlag) {
      if (photo.atCapture) photo.atCapture->CopyIfHeld(recipe, plain);
      continue;
    }
    take(plain);
    for (const ZelPropertyID beside : HeldBeside(plain)) {
      take(beside);
      TakeFromLooksetBlock(recipe, beside, view);
    }
    TakeFromLooksetBlock(recipe, plain, view);
  }
  OutputRecipe(photo, recipe).Prepare();
  return kZelError_None;
}
