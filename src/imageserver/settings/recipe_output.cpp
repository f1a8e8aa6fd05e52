// Handing settings out. A host gives such a recipe to other photos, or back to the same one as an undo. What belongs to
// this file or camera is left out, and what others need to understand the rest is added.
#include <algorithm>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "colour/looks/lookset_id.h"
#include "core/clone.h"
#include "imageserver/edits/set_back.h"
#include "imageserver/edits/trim_shape.h"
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
#include "property/setting_rules.h"
#include "run/lens_state.h"

using namespace zel;

namespace {

// Levels, temperatures and shapes count from values of their photo, which travel with them.
void AddReferenceValues(PhotoState& photo, CZelRecipe& recipe) {
  CZelCombinedRecipe view(photo.layersWithoutProcess()), settings(photo.recipes());
  if (photo.parse && (recipe.HasValue(prop::LevelRecord) || HoldsPresetBlock(recipe)))
    recipe.SetIfHeld(prop::ModelLevelRecord,
                     BuildPresetLevelRecord(photo, view, static_cast<uint32_t>(photo.modes.hdr)));
  // A host that chose the mode without a temperature means that of this shot. Other photos would take their own.
  if (recipe.GetOr(prop::WhiteBalanceMode, kZelWhiteBalance_AsShot) == kZelWhiteBalance_Temperature &&
      !recipe.HasValue(prop::ColorTemperature))
    view.CopyIfHeld(recipe, kZelPropertyColorTemperature);
  if (!recipe.HasValue(prop::GeometryRecord)) TellShapeAsShown(settings, recipe);  // else that tells how it counts
}

class OutputRecipe {
 public:
  // The rules ask `withRecipe_`, the saved photo with the recipe over it: its other unsaved edits do not travel.
  OutputRecipe(PhotoState& photo, CZelRecipe& recipe)
      : photo_(photo),
        recipe_(recipe),
        withRecipe_(&recipe, photo.file.get(), photo.atCapture.get(), photo.parse.get(), nullptr) {}

  void AddWhatLooksetsBuildOn();

  // For a recipe that was made of whole layers.
  void TakeFromLooksetBlocks() {
    for (const ZelPropertyID id : kSettingsWith<OfLookset>) TakeFromLooksetBlock(recipe_, id, withRecipe_);
  }

  // Makes the recipe ready for other photos: first it is settled what they get, then added what explains it.
  void Prepare() {
    if (IsLimitedModeSet(photo_.modes)) DropWhatLimitedModeHides();
    FitDistortion();
    FitLensCorrections();
    FitTone();
    if (!SupportsReducedRawSizes(photo_.facts)) Reset(prop::RawSizeCode);
    Reset(kZelPropertyEmbeddedRecipe);  // with which a frame of this movie was saved
    ResetPendingRotation(recipe_);

    AddWhatLooksetsBuildOn();
    AddReferenceValues(photo_, recipe_);
    AddFactsForPaste();
    SumUpRetouching();
    if (recipe_.GetOr(prop::HDRMode, 0) == 1) recipe_.SetIfHeld(prop::HDRMode, 1);  // as if a host had chosen it
    recipe_.SetFileKind(photo_.facts.fileKind);
    recipe_.SetModelID(photo_.facts.modelID);
    for (const ZelPropertyID id : photo_.facts.unsupportedIds) recipe_.RemoveProperty(id);
  }

 private:
  template <class... IDs>
  void Reset(IDs... ids) {
    (recipe_.ResetIfHeld(ids), ...);
  }
  void DropWhatLimitedModeHides();
  bool StaysBehind(ZelPropertyID id) { return !recipe_.HasValue(id); }
  void FitDistortion();
  void FitLensCorrections();
  void FitTone();
  void AddTablesOfUserLookset();
  void AddFactsForPaste();
  void SumUpRetouching();

  PhotoState& photo_;
  CZelRecipe& recipe_;
  CZelCombinedRecipe withRecipe_;
};

void OutputRecipe::DropWhatLimitedModeHides() {
  const bool shotForGamutTable = photo_.parse->GetOr(prop::AsShotUseGamutTable, 0) != 0;
  const bool usesGamutTable = shotForGamutTable && recipe_.GetOr(prop::UseGamutTable, 0) != 0;
  HideEditsInRecipe(recipe_, {shotForGamutTable, usesGamutTable, GetModelIndex(photo_.facts.modelID)});
  Reset(prop::ModelLevelRecord, prop::DistortionMode, prop::FocalLengthOverrideFraction, prop::FocalLengthOverride);
  // These corrections stay in the mode where a host has unlocked them.
  const uint32_t fringesLocked = recipe_.GetOr(prop::ChromaticAberrationLocked, 1);
  if (fringesLocked != 0)
    Reset(prop::ChromaticAberrationCorrection, prop::ChromaticAberrationRed, prop::ChromaticAberrationBlue);
  // Without a lock of its own vignetting goes by that of the fringes.
  if (recipe_.GetOr(prop::VignettingLocked, fringesLocked) != 0) Reset(prop::VignettingCorrection);
}

// ---- hidden settings: another setting, such as linear tone, leaves them without effect ----
// If that other setting is in the recipe, hidden ones are kept as they are: they stay hidden wherever the recipe goes,
// and an undo needs them. If it stays behind, other photos would show them. Then the recipe tells them as they show
// here, as 0 or off, or leaves them out.

// One mode corrects distortion for a focal length that the host has chosen. The recipe tells it twice: as a length, for
// an undo, and as a fraction of the range of this lens, for photos with another one.
void OutputRecipe::FitDistortion() {
  if (!photo_.facts.hasDistortionModes) return Reset(prop::DistortionMode, prop::FocalLengthOverrideFraction);
  const bool isHidden = StaysBehind(prop::DistortionCorrection) && withRecipe_.StateOf(prop::DistortionCorrection) == 0;
  if (isHidden && recipe_.HasValue(prop::DistortionMode)) recipe_.SetIfHeld(prop::DistortionMode, 0);
  constexpr uint32_t kModeWithFocalLength = 1;
  double fraction = 0;
  if (isHidden || withRecipe_.GetOr(prop::DistortionMode, kNoValue) != kModeWithFocalLength) {
    Reset(prop::FocalLengthOverrideFraction);
  } else if (recipe_.HasValue(prop::FocalLengthOverride) &&
             ReadValue(photo_, prop::FocalLengthOverrideFraction, &fraction) == kZelError_None) {
    recipe_.SetIfHeld(prop::FocalLengthOverrideFraction, fraction);
  }
}

void OutputRecipe::FitLensCorrections() {
  if (!OffersDiffractionCorrection(photo_)) Reset(prop::DiffractionCorrection);
  if (StaysBehind(prop::RestorationAmount) && ZelIsCVXEnabled(withRecipe_, *photo_.parse))  // does their work
    Reset(prop::ChromaticAberrationCorrection, prop::ChromaticAberrationRed, prop::ChromaticAberrationBlue,
          prop::DiffractionCorrection);
}

void OutputRecipe::FitTone() {
  // A reference picture is one for automatic brightness. Where that is off, other photos keep their own choice.
  const bool hasNoAutoBrightness = StaysBehind(prop::AutoBrightness) && withRecipe_.StateOf(prop::AutoBrightness) == 0;
  if (hasNoAutoBrightness || !HasLiraReference(*photo_.parse)) Reset(prop::UseLiraReference);

  // Some cameras record tone tables for their Lookset as shot, which take the place of linear tone.
  const bool hasCameraTables = IsAsShotPresetSelected(photo_.facts, withRecipe_);
  if (hasCameraTables) Reset(prop::LinearTone);
  const Property<uint32_t> tone = hasCameraTables ? prop::CameraToneTables : prop::LinearTone;
  if (StaysBehind(tone) && withRecipe_.GetOr(tone, 0) == 1) {
    if (recipe_.HasValue(prop::AutoBrightness)) recipe_.SetStateIfHeld(prop::AutoBrightness, 0);
    for (const Property<double> hidden : {prop::LooksetContrast, prop::Shadow, prop::Highlight})
      if (recipe_.HasValue(hidden)) recipe_.SetIfHeld(hidden, 0);
  }
}

// A camera's owner fills its user Looksets. Other cameras have others, so these travel as custom ones.
void OutputRecipe::AddTablesOfUserLookset() {
  const uint32_t lookset = recipe_.GetOr(prop::LooksetID, 0);
  if (!IsUserLookset(lookset)) return;
  const auto blob = [this](ZelPropertyID id) -> CZelCustomLKData::Bytes {
    auto bytes = ReadBytes(*photo_.parse, id);
    return bytes.empty() ? nullptr : std::make_shared<std::vector<uint8_t>>(std::move(bytes));
  };
  const auto name = blob(kZelPropertyUserLooksetName);
  const auto first = blob(kZelPropertyUserLooksetGridSRGB), second = blob(kZelPropertyUserLooksetGridOther);
  uint32_t base = 0;  // the built-in Lookset on which it builds
  if (!name || !first || !second || ZelResolveLooksetId(&withRecipe_, &base) != kZelError_None) return;
  const auto custom = MakeZel<CZelCustomLKData>();
  custom->version = 1;  // made of the blocks below, without a preset file; the tone block holds the base Lookset
  custom->name = name;
  auto baseBytes = std::make_shared<std::vector<uint8_t>>(sizeof base);
  StoreAs(baseBytes->data(), base);
  custom->toneBlock = baseBytes;
  custom->tables[0] = first;
  custom->tables[1] = second;
  recipe_.SetObjectIfHeld(kZelPropertyCustomLookset, custom.get());
  ZelPresetBlock block{};
  if (withRecipe_.ReadRecord(kZelPropertyPresetBlockUser, &block)) recipe_.SetIfHeld(prop::PresetBlockCustom, block);
}

void OutputRecipe::AddWhatLooksetsBuildOn() {
  AddTablesOfUserLookset();
  for (const ZelPropertyID id :
       {kZelPropertyAsShotLooksetID, kZelPropertyUserLooksetBaseID, kZelPropertyNestedLooksetBaseID}) {
    uint32_t value = 0;
    if (photo_.parse->GetPropertyData(id, 0, sizeof value, &value) == kZelError_None) recipe_.SetIfHeld(id, value);
  }
}

void OutputRecipe::AddFactsForPaste() {
  recipe_.SetIfHeld(prop::PastedExposureBase, photo_.parse->GetOr(prop::ExposureBase, 1200));
  if (const auto step = photo_.parse->TryGet(prop::UsesKTOStep)) recipe_.SetIfHeld(prop::PastedUsesKTOStep, *step);
  if (ZelIsGen100GroupModel(photo_.facts.modelID)) recipe_.SetIfHeld(prop::PastedOffersToneCurveRow, 1);
}

void OutputRecipe::SumUpRetouching() {
  const ZelRetouchSummary summary = ZelSummariseRetouchHistories(withRecipe_, photo_.parse.get());
  // Only a recipe with retouching tells whether that is on. Others would switch on what a photo has switched off.
  if (recipe_.HasValue(prop::CopyStampActive) || recipe_.HasValue(kZelPropertyCopyStampHistory))
    recipe_.SetIfHeld(prop::CopyStampActive, summary.hasStamps);
  if (!summary.hasDustList) {
    Reset(prop::DustDeleteActive);
  } else if (recipe_.HasValue(prop::DustDeleteActive) || recipe_.HasValue(kZelPropertyDustDeleteHistory)) {
    recipe_.SetIfHeld(prop::DustDeleteActive, summary.triedDustDeletion);
  }
}

// A recipe of unsaved edits that names a Lookset, or holds the block of one, gets the blocks of the others too, so that
// a host can write another Lookset into it. Where each Lookset keeps its own settings it gets only the block of the one
// in use: blocks that nobody has changed would take the edits of another photo away.
void AddOtherLooksets(const PhotoState& photo, CZelRecipe& recipe) {
  if (!recipe.HasValue(prop::LooksetID) && !HoldsPresetBlock(recipe)) return;
  CZelCombinedRecipe view(photo.recipes());
  for (const ZelPropertyID id : BlocksToWrite(view))
    if (!recipe.HasValue(id)) view.CopyIfHeld(recipe, id);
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
  OutputRecipe output(photo, recipe);
  output.TakeFromLooksetBlocks();
  output.Prepare();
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
  Check(Fill(photo, recipe, {&PhotoLayers::memory}));
  AddOtherLooksets(photo, recipe);
  return kZelError_None;
}

ZelError zel::GetDefaultRecipe(PhotoState& photo, CZelRecipe& recipe) {
  const LockScope scope(*photo.lock);
  const auto before = CloneOf(recipe);
  Check(Fill(photo, recipe, {&PhotoLayers::defaults}));
  // Newer cameras, known by their reduced RAW sizes or the shot setting, choose the noise reduction for each shot: it
  // is no start for other photos, and stays out.
  if (SupportsReducedRawSizes(photo.facts) || OffersShotSetting(photo))
    for (const ZelPropertyID id : {kZelPropertyLuminanceNoiseReduction, kZelPropertyChrominanceNoiseReduction}) {
      recipe.ResetIfHeld(id);
      before->CopyIfHeld(recipe, id);  // what the host's recipe had already stays
    }
  return kZelError_None;
}

ZelError zel::GetFileRecipe(PhotoState& photo, CZelRecipe& recipe) { return Fill(photo, recipe, {&PhotoLayers::file}); }

// The unsaved edits as they are, also before the file was read. Only the Looksets, and the values from which settings
// count, are added for other photos.
ZelError zel::GetMemoryRecipe(PhotoState& photo, CZelRecipe& recipe) {
  const LockScope scope(*photo.lock);
  RefuseOtherKind(photo, recipe);
  Check(recipe.MergeFrom(photo.memory.get()));
  AddOtherLooksets(photo, recipe);
  AddReferenceValues(photo, recipe);
  if (photo.parse && IsUserLookset(recipe.GetOr(prop::LooksetID, kNoLookset)))
    OutputRecipe(photo, recipe).AddWhatLooksetsBuildOn();
  recipe.SetFileKind(photo.facts.fileKind);
  return kZelError_None;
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
    view.CopyIfHeld(recipe, id);
    TakeFromLooksetBlock(recipe, id, view);
  };
  for (const uint32_t id : ids) {
    if (id & kZelPropertyIDSystemFlag) continue;  // what the camera recorded is no setting
    const auto plain = HeldAs(static_cast<ZelPropertyID>(id & ~kZelPropertyIDAtCaptureFlag));
    if (id & kZelPropertyIDAtCaptureFlag) {
      photo.atCapture->CopyIfHeld(recipe, plain);
    } else {
      take(plain);
      std::ranges::for_each(HeldBeside(plain), take);
    }
  }
  OutputRecipe(photo, recipe).Prepare();
  return kZelError_None;
}
