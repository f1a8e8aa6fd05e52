#include "imageserver/rules/limited_mode.h"

#include <algorithm>

#include "camera/model_table.h"
#include "imageserver/state/layer_values.h"
#include "lens/lens_records.h"
#include "property/process_wide.h"
#include "property/setting_rules.h"

namespace zel {

// Limited mode has distortion correction and HDR from this model index on.
constexpr uint32_t kFirstWithDistortionAndHDR = 103;

uint32_t LimitedModeOfLibrary(const PhotoModes& modes) {
  if (modes.limitedOfLibrary) return *modes.limitedOfLibrary;
  const auto system = ZelGetSystemRecipeObject();
  return system ? system->GetOr(prop::SystemLimitedMode, 0) : 0;
}

bool IsInLimitedMode(const PhotoState& photo) { return photo.facts.isRaw() && IsLimitedModeSet(photo.modes); }

bool IsLimitedModeSet(const PhotoModes& modes) { return modes.limited != 0 || LimitedModeOfLibrary(modes) != 0; }

bool ZelIsPropertyAllowedInLimitedMode(ZelPropertyID id, const ZelLimitedModeState& state) {
  const SettingRule rule = RuleOf(id);
  if (rule.Is(NotLimited)) return false;
  if (state.modelIndex < kFirstWithDistortionAndHDR &&
      (id == kZelPropertyDistortionCorrection || id == kZelPropertyHDRMode))
    return false;
  const bool ofTable = rule.Is(GamutTable);
  if (!state.shotForGamutTable || state.hdr) return !ofTable;
  if (!state.useGamutTable) return !ofTable || id == kZelPropertyUseGamutTable;
  // The tables take the place of looks, curves and colours.
  return !rule.Is(OfLookset) && rule.group != kZelPropertyGroup_ColorAdjustment && id != kZelPropertyToneCurveSet &&
         id != kZelPropertyHDRMode;
}

bool ZelIsLensPropertyAvailable(ICZelPropertyContainer& settings, ZelPropertyID id) {
  ZelLensEntry lens{};
  settings.ReadRecord(prop::LensEntry, &lens);
  const bool known = lens.Vignetting[0] != 0 && lens.lensID != 0;
  switch (id) {
    case kZelPropertyDistortionCorrection:
      return known && (lens.lensID & 0xFFFF) == kLensWithSecondId;  // the mode corrects no other lens
    case kZelPropertyVignettingCorrection:
    case kZelPropertyChromaticAberrationCorrection:
    case kZelPropertyChromaticAberrationRed:
    case kZelPropertyChromaticAberrationBlue:
    case kZelPropertyVignettingLocked:
    case kZelPropertyChromaticAberrationLocked: {
      constexpr uint32_t kWithoutData[] = {10, 13, 80, 81, 82, 94, 95, 124, 490};
      return known && std::ranges::count(kWithoutData, lens.lensID) == 0 &&
             settings.GetOr(prop::IsTiltShiftLens, 0) == 0;
    }
    default:
      return true;
  }
}

ZelLimitedModeState LimitedModeStateOf(const PhotoState& photo) {
  CZelCombinedRecipe view(photo.layers());
  return {view.GetOr(prop::UseGamutTable, 0) != 0, view.GetOr(prop::AsShotUseGamutTable, 0) != 0,
          view.GetOr(prop::HDRMode, 0) != 0, GetModelIndex(photo.facts.modelID)};
}

// Recipes that are made of the layer tell what is 0 or off here; all other settings are taken out.
void ResetHiddenEdits(CZelPropertyContainer& layer, bool usesGamutTable, uint32_t modelIndex) {
  layer.SetStateIfHeld(prop::ColorMoireReduction, 0);
  layer.SetIfHeld(prop::ToneCurveRow, 0);
  layer.SetIfHeld(prop::LinearTone, 0);
  layer.SetStateIfHeld(prop::DiffractionCorrection, 0);
  layer.SetStateIfHeld(prop::RestorationAmount, 0);
  layer.SetIfHeld(prop::PurpleFringeCorrection, 0);
  if (modelIndex < kFirstWithDistortionAndHDR) {
    layer.SetIfHeld(prop::HDRMode, 0);
    layer.SetStateIfHeld(prop::DistortionCorrection, 0);
  }
  ResetAll(layer, kSettingsOfGroup<kZelPropertyGroup_Retouching>);
  ResetAll(layer, kSettingsOfGroup<kZelPropertyGroup_PartAdjustment>);
  ResetAll(layer, {kZelPropertyUseLiraReference, kZelPropertyShotSetting});
  if (!usesGamutTable) return;
  layer.SetIfHeld(prop::HDRMode, 0);
  layer.ResetIfHeld(prop::ToneCurveSet);
  ResetAll(layer, kSettingsOfGroup<kZelPropertyGroup_ColorAdjustment>);
}

void ResetHeldEdits(CZelRecipe& recipe, bool usesGamutTable, uint32_t modelIndex) {
  std::vector<ZelPropertyID> notHeld;
  for (const CZelProperty& property : recipe.properties())
    if (!property.value && property.WasNeverSet()) notHeld.push_back(property.id);
  ResetHiddenEdits(recipe, usesGamutTable, modelIndex);
  ResetAll(recipe, notHeld);
}

ZelRef<CZelRecipe> WithoutHiddenEdits(CZelRecipe& recipe, uint32_t modelIndex) {
  const bool usesGamutTable = recipe.GetOr(prop::UseGamutTable, 0) != 0;
  auto shown = MakeZel<CZelRecipe>();
  Check(shown->MergeFrom(&recipe));
  ResetHiddenEdits(*shown, usesGamutTable, modelIndex);
  // Some settings are 0 or off now, and would be so in the photo too when the mode ends. An empty recipe shows which.
  auto zeros = MakeZel<CZelRecipe>();
  ResetHiddenEdits(*zeros, usesGamutTable, modelIndex);
  ResetAll(*shown, zeros->GetEditedIDs());
  return shown;
}

void ResetGamutTableSettings(CZelPropertyContainer& layer) { ResetAll(layer, kSettingsWith<GamutTable>); }

void ResetPresetSettings(CZelPropertyContainer& layer) {
  ResetAll(layer, kSettingsWith<PresetBlock>);
  for (const ZelPropertyID id : kSettingsWith<OfLookset>)
    if (id != kZelPropertySharpnessMode) layer.ResetIfHeld(id);  // which no preset block holds
}

}  // namespace zel
