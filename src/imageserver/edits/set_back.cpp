#include "imageserver/edits/set_back.h"

#include <algorithm>
#include <cstring>

#include "imageserver/edits/raw_size_change.h"
#include "imageserver/presets/hdr_presets.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/rules/file_rules.h"
#include "property/looksets.h"
#include "property/process_wide.h"
#include "property/setting_rules.h"
#include "retouch/parts/part_groups.h"
#include "run/geometry/trimming.h"

namespace zel {
namespace {

// What was written while the file could not be read waits for the first refresh, which would bring it back.
void ForgetEarlyValue(PhotoState& photo, ZelPropertyID id) {
  const bool inAllLooksets = ZelGetSettingsPerLookset() == 0;
  const auto chosen = static_cast<int32_t>(photo.memory->GetOr(prop::LooksetID, kNoLookset));
  std::erase_if(photo.pending.earlyPresets, [&](const ZelEarlyPresetValue& early) {
    return early.id == id && (inAllLooksets || early.lookset == chosen);
  });
}

ZelError MarkAsReverted(PhotoState& photo, ZelPropertyID id) {
  ForgetEarlyValue(photo, id);
  CZelRecipe& memory = *photo.memory;
  ZelError error = memory.ResetProperty(id);
  if (error == kZelError_None) error = memory.SetStateMark(id, CZelProperty::kRevertedToCapture);
  if (error == kZelError_None) error = memory.SetValueMark(id, CZelProperty::kRevertedToCapture);
  // Other settings follow at the next refresh, but the photo changes its size at once.
  if (id == kZelPropertyRawSizeCode) TryRawSizeChange(photo, DefaultRawSizeCode(photo.facts));
  return error;
}

// All values of sharpness go back together, and the rest of the Lookset stays.
void RevertSharpness(PhotoState& photo) {
  for (const ZelPropertyID id : kSettingsOfGroup<kZelPropertyGroup_Sharpness>)
    if (id != kZelPropertySharpnessMode) IfPossible(MarkAsReverted(photo, id));  // the mode only when asked for
  // Their blocks hold more than sharpness, so they do not go back: the next refresh changes only the sharpness in them.
  // Where the host chose no Lookset, kNoLookset stands for the one that the file names.
  const std::vector<uint32_t> looksets = ZelPresetTargetList(photo.memory->GetOr(prop::LooksetID, kNoLookset));
  photo.pending.revertedPresets.insert(photo.pending.revertedPresets.end(), looksets.begin(), looksets.end());
}

// Any other setting of a Lookset takes all of them along, sharpness too, as the block goes back as a whole.
void RevertLookset(PhotoState& photo) {
  for (const SettingRule& rule : kSettingRules)
    if (ZelIsPresetParameterId(rule.id)) IfPossible(MarkAsReverted(photo, rule.id));
  const std::vector<uint32_t> looksets =
      ZelPresetTargetList(CZelCombinedRecipe(photo.recipes()).GetOr(prop::LooksetID, kLooksetAsShot));
  for (const uint32_t lookset : looksets) IfPossible(MarkAsReverted(photo, ZelLooksetPropertyId(lookset)));
  // The blocks as shot have the levels of the mode that the photo was shot in.
  const uint32_t mode = CZelCombinedRecipe(photo.layersWithoutProcess()).GetOr(prop::HDRMode, 0);
  if (photo.status.parsed && photo.atCapture && mode != photo.atCapture->GetOr(prop::HDRMode, kNoValue))
    RevertPresetsToCaptured(photo, mode, looksets);
}

// The shape of a trimming counts in the orientation that is stored with the rectangle. Where that goes back to another
// one, the shape is turned, so that it looks the same.
void KeepShape(PhotoState& photo) {
  CZelCombinedRecipe view(photo.recipes());
  ZelGeometryParam used, captured;
  ZelAspectRatio ratio;
  auto aspect = view.GetOr(prop::AspectSetting, 0);
  if (!photo.atCapture || !photo.atCapture->ReadRecord(prop::GeometryRecord, &captured) ||
      !view.ReadRecord(prop::GeometryRecord, &used) || !view.ReadRecord(prop::AspectRatio, &ratio))
    return;
  const auto before = static_cast<int32_t>(used.orientation), after = static_cast<int32_t>(captured.orientation);
  if (!ZelSwapAspectForRotation(after, before, &aspect, &ratio)) return;
  photo.memory->SetIfHeld(prop::AspectSetting, aspect);
  photo.memory->SetIfHeld(prop::AspectRatio, ratio);
}

}  // namespace

void ResetMemoryRecipe(PhotoState& photo) {
  auto recipe = CreateMemoryRecipe(photo.facts);  // first, so that a failure leaves the old one
  if (photo.status.parsed)
    for (const ZelPropertyID id : photo.facts.unsupportedIds) recipe->RemoveProperty(id);
  photo.memory = std::move(recipe);
  photo.pending = {};
  if (photo.status.parsed && !photo.status.developable) DropAllSettings(photo);
}

ZelError RevertSetting(PhotoState& photo, ZelPropertyID id) {
  id = HeldAs(id);  // the trimming rectangle lies in the geometry record
  if (id == kZelPropertyGeometryRecord) KeepShape(photo);
  if (id == kZelPropertyFocalLengthOverrideFraction)
    id = kZelPropertyFocalLengthOverride;  // a refresh has turned the fraction into this length
  if (IsFixedByPackage(photo.facts, id)) return kZelError_None;
  if (photo.facts.package && id == kZelPropertyPackagePlanes) {
    constexpr double kNone = 0;  // hosts see an edit that switches them off, not a value as shot
    return photo.memory->SetPropertyValue(id, {.state = 0, .valueMark = 0, .stateMark = 0}, sizeof kNone, &kNone);
  }
  // A switch of retouching goes back together with the retouching.
  if (id == kZelPropertyCopyStampActive || id == kZelPropertyDustDeleteActive) {
    IfPossible(MarkAsReverted(photo, id));
    id = id == kZelPropertyCopyStampActive ? kZelPropertyCopyStampHistory : kZelPropertyDustDeleteHistory;
  } else if (id == kZelPropertyPartAdjustmentState) {
    for (const ZelPropertyID group : kZelPartAdjustmentHistories) IfPossible(MarkAsReverted(photo, group));
  } else if (photo.facts.isRaw() && RuleOf(id).group == kZelPropertyGroup_Sharpness) {
    RevertSharpness(photo);
  } else if (photo.facts.isRaw() && ZelIsPresetParameterId(id)) {
    RevertLookset(photo);
  }
  return MarkAsReverted(photo, id);
}

void ResetPendingRotation(CZelPropertyContainer& recipe) {
  // In place, so that it does not become an edit.
  if (void* turn = recipe.EditValue(prop::PendingRotation)) std::memset(turn, 0, sizeof(int32_t));
}

}  // namespace zel
