// The Lookset of a pasted recipe, which can come from another camera. FitLookset leaves in the recipe what this photo
// takes of it. Once that is merged into the edits, CompleteLookset adds what they lack.
#include "colour/looks/lookset_id.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/settings/recipes.h"
#include "imageserver/state/layer_values.h"
#include "property/custom_preset.h"

using namespace zel;

namespace {

// Another camera has other Looksets in the slots of its owner. One that comes with its colour tables becomes a custom
// Lookset, one without them the built-in Lookset on which it builds, if there is one.
void ReplaceUserLookset(CZelRecipe& recipe) {
  const uint32_t slot = recipe.GetOr(prop::LooksetID, 0);
  if (!IsUserLookset(slot)) return;
  const auto* custom = recipe.GetObject<CZelCustomLKData>(kZelPropertyCustomLookset);
  const bool hasTables = custom && custom->tables[0];
  const auto base = static_cast<uint32_t>(ZelResolveBaseLooksetId(&recipe));
  const uint32_t lookset = !hasTables && IsBuiltInLookset(base) ? base : kLooksetCustom;
  recipe.SetIfHeld(prop::LooksetID, lookset);
  // A host can choose a slot that its photo lacks. The block of that one is empty, so the single settings count.
  if (recipe.GetOr(prop::AsShotLooksetID, slot) != slot) return ResetAll(recipe, kSettingsWith<PresetBlock>);
  if (ZelPresetBlock block{}; recipe.ReadRecord(kZelPropertyPresetBlockUser, &block))
    IfHeld(recipe.WriteRecord(ZelLooksetPropertyId(lookset), block));
}

void DropMissingLookset(const FileFacts& facts, CZelRecipe& recipe) {
  const uint32_t lookset = recipe.GetOr(prop::LooksetID, 0);
  const bool isMissing = (lookset == kLookset135 && (!facts.offersLookset135 || facts.neutralColor)) ||
                         (lookset == kLooksetFine && !facts.offersFineLookset);
  if (isMissing) ResetAll(recipe, kSettingsWith<OfLookset>);
}

void DropLinearTone(CZelRecipe& recipe) {
  recipe.ResetIfHeld(prop::LinearTone);
  ZelPresetBlock block{};
  if (!recipe.ReadRecord(prop::PresetBlockAsShot, &block)) return;
  block.linearTone = kNoValue;
  IfHeld(recipe.WriteRecord(prop::PresetBlockAsShot, block));
}

// Some cameras record tone tables for their Lookset as shot, with a switch. Beside them linear tone has no effect.
void FitToneTables(const PhotoState& photo, CZelRecipe& recipe) {
  CZelCombinedRecipe own(photo.layersWithoutProcess());
  const bool willBeAsShot =
      recipe.GetOr(prop::LooksetID, own.GetOr(prop::LooksetID, kLooksetStandard)) == kLooksetAsShot;
  if (willBeAsShot && photo.facts.hasToneTables) {
    // Linear tone is switched off, or it would show as soon as the host chooses another Lookset.
    if (recipe.HasValue(prop::LinearTone)) recipe.SetIfHeld(prop::LinearTone, 0);
  } else if (recipe.HasValue(prop::CameraToneTables)) {
    recipe.ResetIfHeld(prop::CameraToneTables);
    if (willBeAsShot) DropLinearTone(recipe);  // had no effect beside the tables of the other photo, but would here
  }
}

// Merging goes by single settings. Where the recipe has a block for its Lookset, that tells them.
void TakeSettingsOutOfBlock(CZelRecipe& recipe) {
  const ZelPropertyID place = ZelLooksetPropertyId(recipe.GetOr(prop::LooksetID, 0));
  if (ZelPresetBlock block{}; recipe.ReadRecord(place, &block)) ZelApplyPresetBlockToRecipe(recipe, block);
  ResetAll(recipe, kSettingsWith<PresetBlock>);
}

}  // namespace

void zel::FitLookset(const PhotoState& photo, CZelRecipe& recipe) {
  ReplaceUserLookset(recipe);
  DropMissingLookset(photo.facts, recipe);
  FitToneTables(photo, recipe);
  TakeSettingsOutOfBlock(recipe);
  // Of a damaged custom Lookset only the settings come along: the photo keeps the Lookset that it has.
  const auto* custom = recipe.GetObject<CZelCustomLKData>(kZelPropertyCustomLookset);
  const bool isDamaged = custom && custom->ReadCustomPresetFile() != kZelError_None;
  if (isDamaged && recipe.GetOr(prop::LooksetID, 0) == kLooksetCustom)
    ResetAll(recipe, {kZelPropertyCustomLookset, kZelPropertyLooksetID});
}

namespace {

double UsualSharpness(uint32_t lookset) {
  if (lookset == kLooksetPortrait) return 2;
  if (lookset == kLooksetLandscape) return 4;
  return lookset == kLooksetNeutral || lookset == kLooksetExact ? 0 : 3;
}

// A custom Lookset can have a name and a built-in one on which it builds. Where the recipe lacks sharpness, it gets
// what is usual for the built-in one.
void CompleteCustomLookset(PhotoState& photo, CZelRecipe& recipe, bool hadCustomLookset) {
  CZelRecipe& memory = *photo.memory;
  const auto* custom = recipe.GetObject<CZelCustomLKData>(kZelPropertyCustomLookset);
  if (custom && custom->name)
    IfHeld(memory.SetPropertyData(kZelPropertyCustomLooksetName, 0, static_cast<uint32_t>(custom->name->size()),
                                  custom->name->data()));
  if (custom) memory.SetIfHeld(prop::CustomLooksetBaseID, custom->BaseLookset());

  if (!photo.status.parsed) {
    // As long as the file cannot be read, nobody knows whether a custom Lookset is saved in it. The refresh that reads
    // it takes the sharpness of that one (CompleteCustomPreset).
    photo.pending.pastedPreset = true;
  } else if (hadCustomLookset) {
    return;  // the photo keeps the sharpness of its last one
  }
  const auto complete = [&](Property<double> id, double value) {
    if (!recipe.HasValue(id)) memory.SetIfHeld(id, value);
  };
  const double strength = UsualSharpness(custom ? custom->BaseLookset() : kLooksetStandard);
  complete(prop::SharpnessStrength, strength);
  complete(prop::OutputSharpness, strength);
  for (const Property<double> id : {prop::SharpnessFineness, prop::SharpnessThreshold})
    complete(id, photo.atCapture ? photo.atCapture->GetOr(id, 4.0) : 4.0);
}

}  // namespace

void zel::CompleteLookset(PhotoState& photo, CZelRecipe& recipe, bool hadCustomLookset) {
  if (!recipe.HasValue(prop::LooksetID)) return;  // the photo keeps its own
  if (recipe.GetOr(prop::LooksetID, 0) == kLooksetCustom) CompleteCustomLookset(photo, recipe, hadCustomLookset);
  // Pictures are developed by the photo's block for the Lookset. Merging has written the settings of the recipe there;
  // what was added since follows.
  const ZelPropertyID place = ZelLooksetPropertyId(photo.memory->GetOr(prop::LooksetID, 0));
  ZelPresetBlock block{};
  if (photo.facts.isRaw() && photo.memory->ReadRecord(place, &block) &&
      ZelStorePresetParametersInBlock(*photo.memory, block))
    IfHeld(photo.memory->WriteRecord(place, block));
}
