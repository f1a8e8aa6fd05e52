// Settings that count through another value of the same recipe: the sliders through the tone curve, and those of a
// Lookset through its preset block. A photo brings them there by itself; here recipes do.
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

constexpr ZelPropertyID kCurveSliders[] = {kZelPropertyToneCurveBrightness, kZelPropertyToneCurveContrast};

void ShowSliders(CZelRecipe& recipe, ZelCurveSliders sliders) {
  if (recipe.HasValue(prop::ToneCurveBrightness)) recipe.SetIfHeld(prop::ToneCurveBrightness, sliders.brightness);
  if (recipe.HasValue(prop::ToneCurveContrast)) recipe.SetIfHeld(prop::ToneCurveContrast, sliders.contrast);
}

// The curve goes where the host has put its sliders. `told`: where they stand by the curve alone; `shown`: where the
// recipe had them before.
template <class IsWritten>
void MoveCurve(CZelRecipe& recipe, const HeldBefore& before, IsWritten&& isWritten) {
  ZelToneCurveSet curves{};
  if (!recipe.ReadRecord(prop::ToneCurveSet, &curves)) return;
  const ZelCurveSliders told = ZelCurveOnSliders::Of({}, curves.master);
  ZelCurveSliders shown{before.brightness.value_or(told.brightness), before.contrast.value_or(told.contrast)};
  if (!recipe.curveOnSliders) recipe.curveOnSliders = std::make_shared<ZelCurveOnSliders>();
  const auto move = [&](Property<double> id, double ZelCurveSliders::*slider, bool isNew) {
    if (!isWritten(id)) return;
    const double value = recipe.GetOr(id, 0);
    // A host that restores its settings one by one writes the curve, already moved, and then the sliders. One that is
    // new here and fits the curve to within two steps does not move it again.
    if (isNew && told != ZelCurveSliders{} && std::abs(value - told.*slider) <= 2) {
      shown.*slider = value;
    } else {
      shown = recipe.curveOnSliders->Move(shown, slider, value, curves.master);
    }
  };
  move(prop::ToneCurveBrightness, &ZelCurveSliders::brightness, !before.brightness);
  move(prop::ToneCurveContrast, &ZelCurveSliders::contrast, !before.contrast);
  IfHeld(recipe.WriteRecord(prop::ToneCurveSet, curves));
  ShowSliders(recipe, shown);
}

void FollowCurve(CZelRecipe& recipe) {
  ZelToneCurveSet curves{};
  if (!recipe.ReadRecord(prop::ToneCurveSet, &curves)) return;
  ZelWidenLimitsToPoints(curves);
  IfHeld(recipe.WriteRecord(prop::ToneCurveSet, curves));
  const ZelCurveSliders shown{recipe.GetOr(prop::ToneCurveBrightness, 0), recipe.GetOr(prop::ToneCurveContrast, 0)};
  ShowSliders(recipe, ZelCurveOnSliders::Of(shown, curves.master));
}

void ChangeBlocks(CZelRecipe& recipe, ZelPropertyID id) {
  const std::vector<uint8_t> value = ReadBytes(recipe, id);
  for (const uint32_t lookset : ZelPresetTargetList(recipe.GetOr(prop::LooksetID, kLooksetAsShot))) {
    const ZelPropertyID place = ZelLooksetPropertyId(lookset);
    ZelPresetBlock block{};
    if (!ReadPresetBlock(recipe, place, &block)) continue;
    ZelPresetBlock changed = block;
    IfPossible(ZelSetPresetBlockField(changed, id, static_cast<uint32_t>(value.size()), value.data()));
    changed.levels.bitDepth = block.levels.bitDepth;  // no setting: it carries the marks of a paste
    if (std::memcmp(&changed, &block, sizeof block) != 0) IfHeld(recipe.WriteRecord(place, changed));
  }
}

template <class IsWritten>
void CarryAlong(CZelRecipe& recipe, const HeldBefore& before, IsWritten&& isWritten) {
  if (!isWritten(kZelPropertyToneCurveSet) && std::ranges::any_of(kCurveSliders, isWritten))
    MoveCurve(recipe, before, isWritten);
  // The Lookset that was written into a recipe starts as the photo has it, and not with what the one before had: that
  // is in the block of that one. Without blocks the single values are the host's own.
  const auto held = [&](ZelPropertyID id) { return recipe.HasValue(id); };
  const uint32_t lookset = recipe.GetOr(prop::LooksetID, kLooksetAsShot);
  const bool startsAnew = ZelGetSettingsPerLookset() != 0 && lookset != before.lookset &&
                          !held(ZelLooksetPropertyId(lookset)) && std::ranges::any_of(kSettingsWith<PresetBlock>, held);
  for (const ZelPropertyID id : kSettingsWith<OfLookset>) {
    if (!ZelIsPresetParameterId(id)) continue;
    if (isWritten(id)) {
      ChangeBlocks(recipe, id);
    } else if (startsAnew) {
      recipe.ResetIfHeld(id);
    }
  }
}

// The settings in the blocks of the Looksets go on one by one. Where each Lookset keeps its own, the single ones are
// those of the Lookset in use.
void TakeApartLooksetBlocks(CZelRecipe& recipe) {
  for (const ZelPropertyID id : kSettingsWith<OfLookset>) TakeFromLooksetBlock(recipe, id, recipe);
  if (ZelGetSettingsPerLookset() == 0) {
    ResetAll(recipe, kSettingsWith<PresetBlock>);
  } else {
    recipe.ResetIfHeld(ZelLooksetPropertyId(recipe.GetOr(prop::LooksetID, kLooksetAsShot)));
  }
}

}  // namespace

HeldBefore::HeldBefore(CZelRecipe& recipe)
    : lookset(recipe.GetOr(prop::LooksetID, kLooksetAsShot)),
      brightness(recipe.TryGet(prop::ToneCurveBrightness)),
      contrast(recipe.TryGet(prop::ToneCurveContrast)) {}

void zel::CarryAlongInRecipe(CZelRecipe& recipe, ZelPropertyID id, const HeldBefore& before) {
  if (id == kZelPropertyToneCurveSet) FollowCurve(recipe);
  CarryAlong(recipe, before, [id](ZelPropertyID other) { return other == id; });
}

void zel::CarryAlongInRecipe(CZelRecipe& recipe, CZelRecipe& given, const HeldBefore& before) {
  const bool hasBlock = given.HasValue(ZelLooksetPropertyId(recipe.GetOr(prop::LooksetID, kLooksetAsShot)));
  CarryAlong(recipe, before, [&](ZelPropertyID id) {
    return given.GetUnrevertedValuePointer(id) && !(hasBlock && ZelIsPresetParameterId(id));
  });
}

void zel::TakeFromLooksetBlock(CZelRecipe& recipe, ZelPropertyID id, ICZelPropertyContainer& settings) {
  ZelPresetBlock block{};
  uint32_t type = 0, size = 0;
  if (!ZelIsPresetParameterId(id) || recipe.GetPropertySize(id, 0, &type, &size) != kZelError_None ||
      !ReadPresetBlock(settings, ZelLooksetPropertyId(settings.GetOr(prop::LooksetID, kNoLookset)), &block))
    return;
  IfPossible(ZelGetPresetBlockField(block, id, size, recipe.EditValue(id)));
}

void zel::TellShapeAsShown(ICZelPropertyContainer& photo, CZelRecipe& recipe) {
  ZelGeometryParam record;
  if (!photo.ReadRecord(prop::GeometryRecord, &record)) return;
  const auto held = static_cast<int32_t>(photo.GetOr(prop::Orientation, 0));
  ZelAspectRatio ratio{1, 1};
  uint32_t aspect = recipe.GetOr(prop::AspectSetting, 0);
  recipe.ReadRecord(prop::AspectRatio, &ratio);
  if (!ZelSwapAspectForRotation(held, static_cast<int32_t>(record.orientation), &aspect, &ratio)) return;
  record.orientation = static_cast<uint32_t>(held);
  const auto put = [&](ZelPropertyID id, const auto& value) {
    if (void* place = recipe.EditValue(id)) std::memcpy(place, &value, sizeof value);  // which makes it no edit
  };
  put(kZelPropertyAspectSetting, aspect);
  put(kZelPropertyAspectRatio, ratio);
  put(kZelPropertyGeometryRecord, record);
}

std::span<const ZelPropertyID> zel::HeldBeside(ZelPropertyID id) {
  static constexpr ZelPropertyID kStamps[] = {kZelPropertyCopyStampHistory}, kDust[] = {kZelPropertyDustDeleteHistory},
                                 kClick[] = {kZelPropertyClickWhiteBalanceLevels, kZelPropertyClickWhiteBalanceSample,
                                             kZelPropertyClickWhiteBalanceRecord},
                                 kLook[] = {kZelPropertyCustomLookset, kZelPropertyCustomLooksetName,
                                            kZelPropertyCustomLooksetBaseID},
                                 kFocalLength[] = {kZelPropertyFocalLengthOverride},
                                 kLevels[] = {kZelPropertyLevelRecord};
  switch (id) {
    case kZelPropertyCopyStampActive:
      return kStamps;
    case kZelPropertyDustDeleteActive:
      return kDust;
    case kZelPropertyPartAdjustmentState:
      return kZelPartAdjustmentHistories;
    case kZelPropertyWhiteBalanceMode:
      return kClick;
    case kZelPropertyLooksetID:
      return kLook;
    case kZelPropertyFocalLengthOverrideFraction:
      return kFocalLength;
    case kZelPropertyRawAutoBrightness:
      return kLevels;
    default:
      return {};
  }
}

ZelError zel::TakeOutOfRecipe(CZelRecipe& recipe, ZelPropertyID id) {
  if (id == kZelPropertyRawAutoBrightness || ZelIsPresetParameterId(id) ||
      (id == kZelPropertyLooksetID && ZelGetSettingsPerLookset() == 0))
    TakeApartLooksetBlocks(recipe);
  // No slider shows the levels that automatic brightness has set, so they also go with the Lookset that they belong to.
  if (id == kZelPropertyLooksetID) recipe.ResetIfHeld(prop::LevelRecord);
  if (id == kZelPropertyAutoBrightness)  // what was measured would take the place of the other photo's own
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
