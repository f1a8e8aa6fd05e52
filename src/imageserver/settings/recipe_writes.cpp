// A host changes a recipe that no photo has: it writes a setting, merges another recipe, or takes a setting out. Other
// settings follow, as they do in a photo: the tone curve and its sliders (brightness and contrast) follow each other,
// and the preset blocks follow the settings of the Lookset (recipe_looksets.cpp).
#include <algorithm>
#include <cmath>
#include <vector>

#include "colour/curves/curve_sliders.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/settings/recipes.h"
#include "imageserver/state/layer_values.h"
#include "property/process_wide.h"
#include "retouch/parts/part_groups.h"

using namespace zel;

namespace {

struct HeldBefore {  // what a recipe held before the host changed it
  explicit HeldBefore(CZelRecipe& recipe)
      : hdrMode(recipe.GetOr(prop::HDRMode, 0)),
        lookset(recipe.GetOr(prop::LooksetID, kLooksetAsShot)),
        brightness(recipe.TryGet(prop::ToneCurveBrightness)),
        contrast(recipe.TryGet(prop::ToneCurveContrast)) {}
  const uint32_t hdrMode, lookset;
  const std::optional<double> brightness, contrast;  // of the tone curve
};

bool Contains(std::span<const ZelPropertyID> ids, ZelPropertyID id) { return std::ranges::count(ids, id) != 0; }

void WriteHeldSliders(CZelRecipe& recipe, ZelCurveSliders sliders) {
  if (recipe.HasValue(prop::ToneCurveBrightness)) recipe.SetIfHeld(prop::ToneCurveBrightness, sliders.brightness);
  if (recipe.HasValue(prop::ToneCurveContrast)) recipe.SetIfHeld(prop::ToneCurveContrast, sliders.contrast);
}

// After the host has written the curve.
void MoveSliders(CZelRecipe& recipe) {
  ZelToneCurveSet curves{};
  if (!recipe.ReadRecord(prop::ToneCurveSet, &curves)) return;
  ZelWidenLimitsToPoints(curves);
  IfHeld(recipe.WriteRecord(prop::ToneCurveSet, curves));
  const ZelCurveSliders shown{recipe.GetOr(prop::ToneCurveBrightness, 0), recipe.GetOr(prop::ToneCurveContrast, 0)};
  WriteHeldSliders(recipe, ZelCurveOnSliders::Of(shown, curves.master));
}

// After the host has merged a recipe with a curve. A slider that came along with it stays as it is: what the curve
// tells can be 1 off. With both sliders nothing is left to do.
void MoveSlidersLeftBehind(CZelRecipe& recipe, CZelRecipe& merged) {
  const bool bringsBrightness = merged.HasValue(prop::ToneCurveBrightness);
  const bool bringsContrast = merged.HasValue(prop::ToneCurveContrast);
  if (bringsBrightness && bringsContrast) return;
  MoveSliders(recipe);
  if (bringsBrightness) merged.CopyIfHeld(recipe, prop::ToneCurveBrightness);
  if (bringsContrast) merged.CopyIfHeld(recipe, prop::ToneCurveContrast);
}

// After the host has written one of the sliders or both, but no curve.
void MoveCurve(CZelRecipe& recipe, std::span<const ZelPropertyID> written, const HeldBefore& before) {
  ZelToneCurveSet curves{};
  const bool hasNewSlider = Contains(written, prop::ToneCurveBrightness) || Contains(written, prop::ToneCurveContrast);
  if (!hasNewSlider || !recipe.ReadRecord(prop::ToneCurveSet, &curves)) return;
  if (!recipe.curveOnSliders) recipe.curveOnSliders = std::make_shared<ZelCurveOnSliders>();

  // Where the sliders stand, from one move to the next. One that the recipe did not hold begins where the curve has it.
  const ZelCurveSliders ofCurve = ZelCurveOnSliders::Of({}, curves.master);
  const bool wasMoved = ofCurve != ZelCurveSliders{};
  ZelCurveSliders sliders{before.brightness.value_or(ofCurve.brightness), before.contrast.value_or(ofCurve.contrast)};
  const auto follow = [&](Property<double> id, double ZelCurveSliders::*slider, bool isFirstValue) {
    if (!Contains(written, id)) return;
    const double value = recipe.GetOr(id, 0);
    // A host that restores its settings one by one writes the moved curve first, and then the sliders that have moved
    // it: they move it no further. The curve tells their values to within two steps.
    if (isFirstValue && wasMoved && std::abs(value - ofCurve.*slider) <= 2) {
      sliders.*slider = value;
    } else {
      sliders = recipe.curveOnSliders->Move(sliders, slider, value, curves.master);
    }
  };
  follow(prop::ToneCurveBrightness, &ZelCurveSliders::brightness, !before.brightness);
  follow(prop::ToneCurveContrast, &ZelCurveSliders::contrast, !before.contrast);
  IfHeld(recipe.WriteRecord(prop::ToneCurveSet, curves));
  WriteHeldSliders(recipe, sliders);
}

// The levels of a Lookset are for one HDR mode. A recipe that changes to the other gets new ones.
void DropLevelsOfLooks(CZelRecipe& recipe) {
  recipe.ResetIfHeld(prop::LevelRecord);
  ResetAll(recipe, kSettingsWith<PresetBlock>);
}

}  // namespace

ZelError zel::WriteIntoRecipe(CZelRecipe& recipe, ZelPropertyID id, uint32_t size, const void* data) {
  const HeldBefore before(recipe);
  if (const ZelError error = recipe.SetPropertyData(id, 0, size, data); error != kZelError_None) return error;
  if (recipe.GetOr(prop::HDRMode, 0) != before.hdrMode) DropLevelsOfLooks(recipe);
  if (id == kZelPropertyToneCurveSet) MoveSliders(recipe);
  MoveCurve(recipe, {&id, 1}, before);
  KeepBlocksInStep(recipe, {&id, 1}, before.lookset);
  return kZelError_None;
}

ZelError zel::MergeIntoRecipe(CZelRecipe& recipe, CZelRecipe& other) {
  if (RawClassesDiffer(recipe.fileKind(), other.fileKind())) return kZelError_NotCompatible;
  const HeldBefore before(recipe);
  if (other.GetOr(prop::HDRMode, before.hdrMode) != before.hdrMode) DropLevelsOfLooks(recipe);
  // A recipe without blocks gets those of the other. One with blocks gets them only where each Lookset keeps its own
  // settings; else its own blocks take the settings that the other names.
  const auto merged = HoldsPresetBlock(recipe) ? OnlyWhatItNames(other) : ZelRef<CZelRecipe>::Retain(&other);
  if (const ZelError error = recipe.MergeFrom(merged.get()); error != kZelError_None) return error;

  std::vector<ZelPropertyID> written = merged->GetIDsWithValue();  // but for settings that were set back
  std::erase_if(written, [&](ZelPropertyID id) { return !merged->GetUnrevertedValuePointer(id); });
  if (Contains(written, kZelPropertyToneCurveSet)) {
    MoveSlidersLeftBehind(recipe, *merged);
  } else {
    MoveCurve(recipe, written, before);
  }
  // Where the block of the chosen Lookset came along, it counts as it is: no single setting goes into it.
  const bool bringsBlock = merged->HasValue(BlockOfChosenLookset(recipe));
  KeepBlocksInStep(recipe, bringsBlock ? std::span<const ZelPropertyID>() : written, before.lookset);
  return kZelError_None;
}

// The strokes of retouching, the click of a white balance, the look from a file: hosts know them by the setting alone.
std::vector<ZelPropertyID> zel::HeldBeside(ZelPropertyID id) {
  if (id == kZelPropertyCopyStampActive) return {kZelPropertyCopyStampHistory};
  if (id == kZelPropertyDustDeleteActive) return {kZelPropertyDustDeleteHistory};
  if (id == kZelPropertyPartAdjustmentState)
    return {std::begin(kZelPartAdjustmentHistories), std::end(kZelPartAdjustmentHistories)};
  if (id == kZelPropertyWhiteBalanceMode)
    return {kZelPropertyClickWhiteBalanceLevels, kZelPropertyClickWhiteBalanceSample,
            kZelPropertyClickWhiteBalanceRecord};
  if (id == kZelPropertyLooksetID)
    return {kZelPropertyCustomLookset, kZelPropertyCustomLooksetName, kZelPropertyCustomLooksetBaseID};
  if (id == kZelPropertyFocalLengthOverrideFraction) return {kZelPropertyFocalLengthOverride};
  if (id == kZelPropertyRawAutoBrightness) return {kZelPropertyLevelRecord};
  return {};
}

ZelError zel::TakeOutOfRecipe(CZelRecipe& recipe, ZelPropertyID id) {
  // The block of a Lookset would bring back what is taken out: one of its settings, or the levels of automatic
  // brightness. The choice of a Lookset takes all blocks along, unless each Lookset keeps its own settings.
  const bool comesBackFromBlock = ZelIsPresetParameterId(id) || id == kZelPropertyRawAutoBrightness;
  const bool takesBlocksAlong = id == kZelPropertyLooksetID && ZelGetSettingsPerLookset() == 0;
  if (comesBackFromBlock || takesBlocksAlong) TakeApartLooksetBlocks(recipe);
  // The levels go with the Lookset that they were made for. Its other settings have sliders, and stay until a host
  // takes them out too.
  if (id == kZelPropertyLooksetID) recipe.ResetIfHeld(prop::LevelRecord);
  if (id == kZelPropertyAutoBrightness)  // curves that were measured here, and would replace those of another photo
    ResetAll(recipe, {kZelPropertyAutoBrightnessCurveWeak, kZelPropertyAutoBrightnessCurveNormal,
                      kZelPropertyAutoBrightnessCurveStrong});
  ResetAll(recipe, HeldBeside(id));
  return recipe.ResetProperty(id);
}
