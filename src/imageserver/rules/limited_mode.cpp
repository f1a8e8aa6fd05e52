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
  const uint32_t code = lens.lensID;
  const bool known = lens.Vignetting[0] != 0 && code != 0;
  switch (id) {
    case kZelPropertyDistortionCorrection: {
      constexpr uint32_t kLensWithoutChip = 0xEEFE;
      return known && (code & 0xFFFF) == kLensWithoutChip;
    }
    case kZelPropertyVignettingCorrection:
    case kZelPropertyChromaticAberrationCorrection:
    case kZelPropertyChromaticAberrationRed:
    case kZelPropertyChromaticAberrationBlue:
    case kZelPropertyVignettingLocked:
    case kZelPropertyChromaticAberrationLocked: {
      constexpr uint32_t kWithoutData[] = {10, 13, 80, 81, 82, 94, 95, 124, 490};
      return known && std::find(std::begin(kWithoutData), std::end(kWithoutData), code) == std::end(kWithoutData) &&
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

void ResetEditsForDevelopMode(CZelPropertyContainer& layer, bool usesGamutTable, uint32_t modelIndex) {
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
  std::vector<ZelPropertyID> missing;
  for (const CZelProperty& property : recipe.properties())
    if (!property.value && property.WasNeverSet()) missing.push_back(property.id);
  ResetEditsForDevelopMode(recipe, usesGamutTable, modelIndex);
  for (const ZelPropertyID id : missing) recipe.ResetIfHeld(id);
}

ZelRef<CZelRecipe> WithoutHiddenEdits(CZelRecipe& recipe, uint32_t modelIndex) {
  const bool usesGamutTable = recipe.GetOr(prop::UseGamutTable, 0) != 0;
  auto shown = MakeZel<CZelRecipe>(), hidden = MakeZel<CZelRecipe>();
  Check(shown->MergeFrom(&recipe));
  ResetEditsForDevelopMode(*shown, usesGamutTable, modelIndex);
  // In an empty recipe this marks each setting that it takes back: those are taken out of `shown`.
  ResetEditsForDevelopMode(*hidden, usesGamutTable, modelIndex);
  for (const CZelProperty& property : hidden->properties())
    if (property.value || !property.WasNeverSet()) shown->ResetIfHeld(property.id);
  return shown;
}

void ResetGamutTableSettings(CZelPropertyContainer& layer) { ResetAll(layer, kSettingsWith<GamutTable>); }

void ResetPresetSettings(CZelPropertyContainer& layer) {
  ResetAll(layer, kSettingsWith<PresetBlock>);
  for (const ZelPropertyID id : kSettingsWith<OfLookset>)
    if (id != kZelPropertySharpnessMode) layer.ResetIfHeld(id);  // no preset block holds it
}

}  // namespace zel
