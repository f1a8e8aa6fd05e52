#include "imageserver/rules/limited_mode.h"

#include <algorithm>

#include "camera/model_table.h"
#include "imageserver/state/layer_values.h"
#include "lens/lens_records.h"
#include "property/process_wide.h"
#include "property/setting_rules.h"

namespace zel {

uint32_t LimitedModeOfLibrary(const PhotoModes& modes) {
  if (modes.limitedOfLibrary) return *modes.limitedOfLibrary;
  const auto system = ZelGetSystemRecipeObject();
  return system ? system->GetOr(prop::SystemLimitedMode, 0) : 0;
}

bool IsLimitedModeSet(const PhotoModes& modes) { return modes.limited != 0 || LimitedModeOfLibrary(modes) != 0; }

bool IsInLimitedMode(const PhotoState& photo) { return photo.facts.isRaw() && IsLimitedModeSet(photo.modes); }

namespace {

// Limited mode does without this setting.
bool IsLeftOut(const SettingRule& rule, const ZelLimitedModeState& mode) {
  constexpr uint32_t kFirstNewerCamera = 103;
  const bool needsNewerCamera = rule.id == kZelPropertyDistortionCorrection || rule.id == kZelPropertyHDRMode;
  const bool isReplacedByGamutTable = IsCurveOrColour(rule) || rule.id == kZelPropertyHDRMode;
  return rule.Is(NotInLimitedMode) || (needsNewerCamera && mode.modelIndex < kFirstNewerCamera) ||
         (isReplacedByGamutTable && mode.usesGamutTable);
}

// Edits of this setting do not count in pictures and recipes.
bool IsHiddenEdit(const SettingRule& rule, const ZelLimitedModeState& mode) {
  if (rule.id == kZelPropertySubjectDistance) return false;  // a photo with lens data cannot be developed without it
  // The histories of retouching are not left out above, as hosts do not read them like settings.
  return IsLeftOut(rule, mode) || rule.group == kZelPropertyGroup_Retouching ||
         rule.group == kZelPropertyGroup_PartAdjustment;
}

}  // namespace

ZelLimitedModeState LimitedModeStateOf(const PhotoState& photo) {
  CZelCombinedRecipe view(photo.layers());
  const bool hdr = view.GetOr(prop::HDRMode, 0) != 0;  // hosts are offered either this or the tables
  const bool offersTable = !hdr && view.GetOr(prop::AsShotUseGamutTable, 0) != 0;
  return {offersTable, offersTable && view.GetOr(prop::UseGamutTable, 0) != 0, GetModelIndex(photo.facts.modelID)};
}

bool ZelIsPropertyAllowedInLimitedMode(ZelPropertyID id, const ZelLimitedModeState& mode) {
  const SettingRule rule = RuleOf(id);
  if (IsLeftOut(rule, mode)) return false;
  if (id == kZelPropertyUseGamutTable) return mode.offersGamutTable;
  if (rule.Is(GamutTable)) return mode.usesGamutTable;
  return !rule.Is(OfLookset) || !mode.usesGamutTable;  // a table in use takes the place of looks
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

namespace {

// These are told as off in recipes of this mode. Of other hidden edits, as retouching, curves and colours, such a
// recipe tells nothing: a photo that takes it over keeps its own.
constexpr ZelPropertyID kSwitchedOff[] = {kZelPropertyColorMoireReduction, kZelPropertyDistortionCorrection,
                                          kZelPropertyDiffractionCorrection, kZelPropertyRestorationAmount};
constexpr ZelPropertyID kZeroed[] = {kZelPropertyHDRMode, kZelPropertyLinearTone, kZelPropertyPurpleFringeCorrection};

void Hide(CZelPropertyContainer& layer, ZelPropertyID id) {
  if (std::ranges::count(kSwitchedOff, id) != 0) return layer.SetStateIfHeld(id, 0);
  if (std::ranges::count(kZeroed, id) != 0) return layer.SetIfHeld(id, uint32_t{0});
  if (id == kZelPropertyToneCurveRow) return layer.SetIfHeld(id, int16_t{0});  // the same, in 16 bits
  layer.ResetIfHeld(id);
}

// The tables are only for photos that were shot for them, and take the place of looks.
void HideLooksOrGamutTable(CZelPropertyContainer& edits, const ZelLimitedModeState& mode) {
  if (!mode.offersGamutTable) ResetAll(edits, kSettingsWith<GamutTable>);
  if (!mode.usesGamutTable) return;
  ResetAll(edits, kSettingsWith<PresetBlock>);
  for (const ZelPropertyID id : kSettingsWith<OfLookset>)
    if (id != kZelPropertySharpnessMode) edits.ResetIfHeld(id);  // that mode is no part of a look
}

}  // namespace

void HideEditsInRun(const ZelLayers& run, const ZelLimitedModeState& mode) {
  for (CZelPropertyContainer* layer : {run.memory, run.file, run.atCapture})
    for (const SettingRule& rule : kSettingRules)
      if (layer && IsHiddenEdit(rule, mode)) Hide(*layer, rule.id);
  for (CZelPropertyContainer* edits : {run.memory, run.file})  // as shot, looks and tables stay
    if (edits) HideLooksOrGamutTable(*edits, mode);
}

void HideEditsInRecipe(CZelRecipe& recipe, const ZelLimitedModeState& mode) {
  for (const CZelProperty& setting : recipe.properties()) {
    if (!IsHiddenEdit(RuleOf(setting.id), mode)) continue;
    const bool wasNeverSet = !setting.value && setting.WasNeverSet();
    if (!wasNeverSet) {
      Hide(recipe, setting.id);
    } else if (std::ranges::count(kSwitchedOff, setting.id) != 0) {  // stays never set, but off if a host sets it later
      IfHeld(recipe.SetPropertyValue(setting.id, {.state = 0, .valueMark = {}, .stateMark = {}}, 0, nullptr));
    }
  }
  HideLooksOrGamutTable(recipe, mode);
}

ZelRef<CZelRecipe> WithoutHiddenEdits(CZelRecipe& recipe, uint32_t modelIndex) {
  const ZelLimitedModeState mode{.usesGamutTable = recipe.GetOr(prop::UseGamutTable, 0) != 0, .modelIndex = modelIndex};
  auto shown = MakeZel<CZelRecipe>();
  Check(shown->MergeFrom(&recipe));
  // None is told as off, or the photo would lose its own, which count again after the mode. Looks and tables come
  // along: hosts can choose them in the mode.
  for (const SettingRule& rule : kSettingRules)
    if (IsHiddenEdit(rule, mode)) shown->ResetIfHeld(rule.id);
  return shown;
}

}  // namespace zel
