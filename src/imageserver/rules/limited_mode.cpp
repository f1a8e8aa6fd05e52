#include "imageserver/rules/limited_mode.h"

#include <algorithm>

#include "camera/model_table.h"
#include "imageserver/state/layer_values.h"
#include "lens/lens_records.h"
#include "property/process_wide.h"
#include "property/setting_rules.h"

namespace zel {
namespace {

// Older cameras do not have these two in limited mode.
bool NeedsNewerCamera(ZelPropertyID id, uint32_t modelIndex) {
  constexpr uint32_t kFirstWithBoth = 103;
  return (id == kZelPropertyDistortionCorrection || id == kZelPropertyHDRMode) && modelIndex < kFirstWithBoth;
}

// The camera's own colour tables take the place of these settings, and of the looks.
bool IsReplacedByGamutTable(const SettingRule& rule) {
  return rule.group == kZelPropertyGroup_ColorAdjustment || rule.id == kZelPropertyToneCurveSet ||
         rule.id == kZelPropertyHDRMode;
}

// Looks and the settings of the colour tables are left to ResetLooksOrGamutTable.
bool IsHidden(const SettingRule& rule, bool usesGamutTable, uint32_t modelIndex) {
  // No host sees the distance in this mode, but without one a photo with lens data cannot be developed.
  if (rule.id == kZelPropertySubjectDistance) return false;
  // Histories of retouching lack the mark, as no host reads them as settings.
  return rule.Is(NotInLimitedMode) || rule.group == kZelPropertyGroup_Retouching ||
         rule.group == kZelPropertyGroup_PartAdjustment || NeedsNewerCamera(rule.id, modelIndex) ||
         (usesGamutTable && IsReplacedByGamutTable(rule));
}

}  // namespace

uint32_t LimitedModeOfLibrary(const PhotoModes& modes) {
  if (modes.limitedOfLibrary) return *modes.limitedOfLibrary;
  const auto system = ZelGetSystemRecipeObject();
  return system ? system->GetOr(prop::SystemLimitedMode, 0) : 0;
}

bool IsInLimitedMode(const PhotoState& photo) { return photo.facts.isRaw() && IsLimitedModeSet(photo.modes); }

bool IsLimitedModeSet(const PhotoModes& modes) { return modes.limited != 0 || LimitedModeOfLibrary(modes) != 0; }

bool ZelIsPropertyAllowedInLimitedMode(ZelPropertyID id, const ZelLimitedModeState& state) {
  const SettingRule rule = RuleOf(id);
  if (rule.Is(NotInLimitedMode) || NeedsNewerCamera(id, state.modelIndex)) return false;
  const bool offersTable = state.shotForGamutTable && !state.hdr;  // it and HDR mode exclude each other
  const bool usesTable = offersTable && state.useGamutTable;
  if (rule.Is(GamutTable)) return usesTable || (offersTable && id == kZelPropertyUseGamutTable);
  return !usesTable || !(rule.Is(OfLookset) || IsReplacedByGamutTable(rule));
}

bool ZelIsLensPropertyAvailable(ICZelPropertyContainer& settings, ZelPropertyID id) {
  ZelLensEntry lens{};
  settings.ReadRecord(prop::LensEntry, &lens);
  const bool hasLensData = lens.Vignetting[0] != 0 && lens.lensID != 0;  // no lens is black in the middle
  switch (id) {
    case kZelPropertyDistortionCorrection:
      return hasLensData && (lens.lensID & 0xFFFF) == kLensWithSecondId;  // hosts know it for no other lens
    case kZelPropertyVignettingCorrection:
    case kZelPropertyChromaticAberrationCorrection:
    case kZelPropertyChromaticAberrationRed:
    case kZelPropertyChromaticAberrationBlue:
    case kZelPropertyVignettingLocked:
    case kZelPropertyChromaticAberrationLocked: {
      constexpr uint32_t kLensesWithoutCorrection[] = {10, 13, 80, 81, 82, 94, 95, 124, 490};
      return hasLensData && std::ranges::count(kLensesWithoutCorrection, lens.lensID) == 0 &&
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

void ResetHiddenEdits(CZelPropertyContainer& layer, bool usesGamutTable, uint32_t modelIndex) {
  // Recipes that are made of the layer have to tell that these are 0 or off. Other hidden settings go.
  constexpr ZelPropertyID kZero[] = {kZelPropertyHDRMode, kZelPropertyLinearTone, kZelPropertyPurpleFringeCorrection};
  constexpr ZelPropertyID kOff[] = {kZelPropertyColorMoireReduction, kZelPropertyDistortionCorrection,
                                    kZelPropertyDiffractionCorrection, kZelPropertyRestorationAmount};
  for (const SettingRule& rule : kSettingRules) {
    if (!IsHidden(rule, usesGamutTable, modelIndex)) continue;
    if (std::ranges::count(kZero, rule.id) != 0) {
      layer.SetIfHeld(rule.id, uint32_t{0});
    } else if (rule.id == kZelPropertyToneCurveRow) {
      layer.SetIfHeld(rule.id, int16_t{0});
    } else if (std::ranges::count(kOff, rule.id) != 0) {
      layer.SetStateIfHeld(rule.id, 0);
    } else {
      layer.ResetIfHeld(rule.id);
    }
  }
}

void ResetHiddenEditsThatWereSet(CZelRecipe& recipe, bool usesGamutTable, uint32_t modelIndex) {
  std::vector<ZelPropertyID> neverSet;
  for (const CZelProperty& property : recipe.properties())  // damaged ones can be "never set" and have a value
    if (!property.value && property.WasNeverSet()) neverSet.push_back(property.id);
  ResetHiddenEdits(recipe, usesGamutTable, modelIndex);
  ResetAll(recipe, neverSet);  // some of them are 0 or off now
}

ZelRef<CZelRecipe> WithoutHiddenEdits(CZelRecipe& recipe, uint32_t modelIndex) {
  auto shown = MakeZel<CZelRecipe>();
  Check(shown->MergeFrom(&recipe));
  // None is told as 0 or off: it would stay so in the photo when the mode ends.
  const bool usesGamutTable = recipe.GetOr(prop::UseGamutTable, 0) != 0;
  for (const SettingRule& rule : kSettingRules)
    if (IsHidden(rule, usesGamutTable, modelIndex)) shown->ResetIfHeld(rule.id);
  return shown;
}

void ResetLooksOrGamutTable(CZelPropertyContainer& edits, bool shotForGamutTable, bool usesGamutTable) {
  if (!shotForGamutTable) ResetAll(edits, kSettingsWith<GamutTable>);
  if (!usesGamutTable) return;
  ResetAll(edits, kSettingsWith<PresetBlock>);
  for (const ZelPropertyID id : kSettingsWith<OfLookset>)
    if (id != kZelPropertySharpnessMode) edits.ResetIfHeld(id);  // that mode is no part of a look
}

}  // namespace zel
