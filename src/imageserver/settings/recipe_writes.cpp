// Recipes that a host changes without a photo. Some settings count through another value of the same recipe: the
// sliders through the tone curve, and those of a Lookset through its preset block. A photo keeps both in step; here
// recipes do, also when a setting is taken out. Photos use some of this for the recipes that they hand out.
#include <algorithm>
#include <cmath>
#include <cstring>

#include "colour/curves/curve_sliders.h"
#include "core/clone.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/settings/recipes.h"
#include "imageserver/state/layer_values.h"
#include "property/looksets.h"
#include "property/process_wide.h"
#include "property/setting_rules.h"
#include "retouch/parts/part_groups.h"
#include "run/geometry/trimming.h"

using namespace zel;

namespace {

void WriteHeldSliders(CZelRecipe& recipe, ZelCurveSliders sliders) {
  if (recipe.HasValue(prop::ToneCurveBrightness)) recipe.SetIfHeld(prop::ToneCurveBrightness, sliders.brightness);
  if (recipe.HasValue(prop::ToneCurveContrast)) recipe.SetIfHeld(prop::ToneCurveContrast, sliders.contrast);
}

// The host has written sliders of the tone curve, and the curve follows. `isWritten` tells for an id whether the host
// has written that setting.
template <class IsWritten>
void MoveCurve(CZelRecipe& recipe, const HeldBefore& before, IsWritten&& isWritten) {
  ZelToneCurveSet curves{};
  if (!recipe.ReadRecord(prop::ToneCurveSet, &curves)) return;
  const ZelCurveSliders ofCurve = ZelCurveOnSliders::Of({}, curves.master);
  const bool standsForSliders = ofCurve != ZelCurveSliders{};
  // Where the sliders stood before. One that the recipe did not hold stood where the curve has it.
  ZelCurveSliders shown{before.brightness.value_or(ofCurve.brightness), before.contrast.value_or(ofCurve.contrast)};
  if (!recipe.curveOnSliders) recipe.curveOnSliders = std::make_shared<ZelCurveOnSliders>();
  const auto move = [&](Property<double> id, double ZelCurveSliders::*slider, bool wasSliderHeld) {
    if (!isWritten(id)) return;
    const double value = recipe.GetOr(id, 0);
    // The first value of a slider does not move a curve that already stands there, to within two steps: a host that
    // restores its settings one by one writes the moved curve first, and then its sliders.
    if (!wasSliderHeld && standsForSliders && std::abs(value - ofCurve.*slider) <= 2) {
      shown.*slider = value;
    } else {
      shown = recipe.curveOnSliders->Move(shown, slider, value, curves.master);
    }
  };
  move(prop::ToneCurveBrightness, &ZelCurveSliders::brightness, before.brightness.has_value());
  move(prop::ToneCurveContrast, &ZelCurveSliders::contrast, before.contrast.has_value());
  IfHeld(recipe.WriteRecord(prop::ToneCurveSet, curves));
  WriteHeldSliders(recipe, shown);
}

// The host has written the tone curve, and its sliders follow.
void MoveSliders(CZelRecipe& recipe) {
  ZelToneCurveSet curves{};
  if (!recipe.ReadRecord(prop::ToneCurveSet, &curves)) return;
  ZelWidenLimitsToPoints(curves);
  IfHeld(recipe.WriteRecord(prop::ToneCurveSet, curves));
  const ZelCurveSliders shown{recipe.GetOr(prop::ToneCurveBrightness, 0), recipe.GetOr(prop::ToneCurveContrast, 0)};
  WriteHeldSliders(recipe, ZelCurveOnSliders::Of(shown, curves.master));
}

void WriteIntoBlocks(CZelRecipe& recipe, ZelPropertyID id) {
  for (const uint32_t lookset : ZelPresetTargetList(recipe.GetOr(prop::LooksetID, kLooksetAsShot))) {
    const ZelPropertyID place = ZelLooksetPropertyId(lookset);
    ZelPresetBlock block;
    if (!ReadPresetBlock(recipe, place, &block)) continue;
    if (const auto changed = ChangedBlock(block, recipe, id)) IfHeld(recipe.WriteRecord(place, *changed));
  }
}

// Whether the single settings are left over from the Lookset that was chosen before. A recipe without any block holds
// only what its host has written, for whatever Lookset.
bool HoldsSettingsOfEarlierLookset(CZelRecipe& recipe, const HeldBefore& before) {
  const uint32_t lookset = recipe.GetOr(prop::LooksetID, kLooksetAsShot);
  if (ZelGetSettingsPerLookset() == 0 || lookset == before.lookset) return false;
  return std::ranges::any_of(kSettingsWith<PresetBlock>, [&](ZelPropertyID id) { return recipe.HasValue(id); });
}

// Brings the recipe in step with the settings that the host has written.
template <class IsWritten>
void FollowWrittenSettings(CZelRecipe& recipe, const HeldBefore& before, IsWritten&& isWritten) {
  const bool hasNewSlider = isWritten(kZelPropertyToneCurveBrightness) || isWritten(kZelPropertyToneCurveContrast);
  // Sliders that come along with a curve have moved it already.
  if (hasNewSlider && !isWritten(kZelPropertyToneCurveSet)) MoveCurve(recipe, before, isWritten);
  // What is left over goes, so that a photo that gets the recipe keeps its own settings for the new Lookset.
  const bool dropsLeftOvers = HoldsSettingsOfEarlierLookset(recipe, before);
  for (const ZelPropertyID id : kSettingsWith<OfLookset>) {
    if (!ZelIsPresetParameterId(id)) continue;  // blocks hold no sharpness mode, and no number of a Lookset
    if (isWritten(id)) {
      WriteIntoBlocks(recipe, id);
    } else if (dropsLeftOvers) {
      recipe.ResetIfHeld(id);
    }
  }
}

// The Lookset in use goes on without its block. Settings that the recipe also holds by themselves get the value of the
// block; the others, which nobody has named, go with it. The blocks of the other Looksets stay only where each keeps
// its own settings.
void TakeApartLooksetBlocks(CZelRecipe& recipe) {
  for (const ZelPropertyID id : kSettingsWith<OfLookset>) TakeFromLooksetBlock(recipe, id, recipe);
  if (ZelGetSettingsPerLookset() == 0) {
    ResetAll(recipe, kSettingsWith<PresetBlock>);
  } else {
    // Unsaved edits name no Lookset while their photo has that of the shot. Its block goes too, but the single settings
    // were left as they are: the choice of another Lookset may have been taken out.
    recipe.ResetIfHeld(ZelLooksetPropertyId(recipe.GetOr(prop::LooksetID, kLooksetAsShot)));
  }
}

}  // namespace

HeldBefore::HeldBefore(CZelRecipe& recipe)
    : lookset(recipe.GetOr(prop::LooksetID, kLooksetAsShot)),
      brightness(recipe.TryGet(prop::ToneCurveBrightness)),
      contrast(recipe.TryGet(prop::ToneCurveContrast)) {}

void zel::CarryAlongInRecipe(CZelRecipe& recipe, ZelPropertyID id, const HeldBefore& before) {
  if (id == kZelPropertyToneCurveSet) MoveSliders(recipe);
  FollowWrittenSettings(recipe, before, [id](ZelPropertyID other) { return other == id; });
}

void zel::CarryAlongInRecipe(CZelRecipe& recipe, CZelRecipe& given, const HeldBefore& before) {
  const bool bringsBothSliders = given.HasValue(prop::ToneCurveBrightness) && given.HasValue(prop::ToneCurveContrast);
  if (given.GetUnrevertedValuePointer(kZelPropertyToneCurveSet) && !bringsBothSliders) {
    MoveSliders(recipe);
    for (const ZelPropertyID slider : {kZelPropertyToneCurveBrightness, kZelPropertyToneCurveContrast})
      if (given.HasValue(slider)) given.CopyIfHeld(recipe, slider);  // as given: what the curve tells can be 1 off
  }
  const bool bringsBlock = given.HasValue(ZelLooksetPropertyId(recipe.GetOr(prop::LooksetID, kLooksetAsShot)));
  FollowWrittenSettings(recipe, before, [&](ZelPropertyID id) {
    const bool isInBlock = bringsBlock && ZelIsPresetParameterId(id);  // the merge has taken over the whole block
    return given.GetUnrevertedValuePointer(id) && !isInBlock;
  });
}

void zel::TakeFromLooksetBlock(CZelRecipe& recipe, ZelPropertyID id, ICZelPropertyContainer& settings) {
  ZelPresetBlock block{};
  uint32_t type = 0, size = 0;
  // Where the choice of the Lookset was taken out of a recipe, its single settings stay as they are: kNoLookset.
  if (!ZelIsPresetParameterId(id) || recipe.GetPropertySize(id, 0, &type, &size) != kZelError_None ||
      !ReadPresetBlock(settings, ZelLooksetPropertyId(settings.GetOr(prop::LooksetID, kNoLookset)), &block))
    return;
  IfPossible(ZelGetPresetBlockField(block, id, size, recipe.EditValue(id)));
}

void zel::TellShapeAsShown(ICZelPropertyContainer& settingsOfPhoto, CZelRecipe& recipe) {
  ZelGeometryParam record;
  if (!settingsOfPhoto.ReadRecord(prop::GeometryRecord, &record)) return;
  const auto orientation = static_cast<int32_t>(settingsOfPhoto.GetOr(prop::Orientation, 0));
  ZelAspectRatio ratio{1, 1};
  uint32_t aspect = recipe.GetOr(prop::AspectSetting, 0);
  recipe.ReadRecord(prop::AspectRatio, &ratio);
  if (!ZelSwapAspectForRotation(orientation, static_cast<int32_t>(record.orientation), &aspect, &ratio)) return;
  record.orientation = static_cast<uint32_t>(orientation);
  const auto put = [&](ZelPropertyID id, const auto& value) {
    if (void* place = recipe.EditValue(id)) std::memcpy(place, &value, sizeof value);  // in place: it is no edit
  };
  put(kZelPropertyAspectSetting, aspect);
  put(kZelPropertyAspectRatio, ratio);
  put(kZelPropertyGeometryRecord, record);
}

std::optional<ZelPresetBlock> zel::ChangedBlock(const ZelPresetBlock& block, CZelRecipe& recipe, ZelPropertyID id) {
  const std::vector<uint8_t> value = ReadBytes(recipe, id);
  ZelPresetBlock changed = block;
  IfPossible(ZelSetPresetBlockField(changed, id, static_cast<uint32_t>(value.size()), value.data()));
  changed.levels.bitDepth = block.levels.bitDepth;  // no setting: it carries the marks of a paste
  return std::memcmp(&changed, &block, sizeof block) != 0 ? std::optional(changed) : std::nullopt;
}

std::span<const ZelPropertyID> zel::HeldBeside(ZelPropertyID id) {
  static constexpr struct {
    ZelPropertyID setting;
    size_t count;
    ZelPropertyID beside[3];
  } kRows[] = {
      {kZelPropertyCopyStampActive, 1, {kZelPropertyCopyStampHistory}},
      {kZelPropertyDustDeleteActive, 1, {kZelPropertyDustDeleteHistory}},
      {kZelPropertyWhiteBalanceMode,
       3,
       {kZelPropertyClickWhiteBalanceLevels, kZelPropertyClickWhiteBalanceSample, kZelPropertyClickWhiteBalanceRecord}},
      {kZelPropertyLooksetID,
       3,
       {kZelPropertyCustomLookset, kZelPropertyCustomLooksetName, kZelPropertyCustomLooksetBaseID}},
      {kZelPropertyFocalLengthOverrideFraction, 1, {kZelPropertyFocalLengthOverride}},
      {kZelPropertyRawAutoBrightness, 1, {kZelPropertyLevelRecord}},
  };
  if (id == kZelPropertyPartAdjustmentState) return kZelPartAdjustmentHistories;
  for (const auto& row : kRows)
    if (row.setting == id) return {row.beside, row.count};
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

ZelRef<CZelRecipe> zel::OnlyWhatItNames(CZelRecipe& given) {
  auto named = CloneOf(given);
  if (ZelGetSettingsPerLookset() == 0) TakeApartLooksetBlocks(*named);
  return named;
}

void zel::DropLevelsOfLooks(CZelRecipe& recipe) {
  recipe.ResetIfHeld(prop::LevelRecord);
  ResetAll(recipe, kSettingsWith<PresetBlock>);
}
