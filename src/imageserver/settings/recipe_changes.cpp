// Taking over a recipe: ReplaceRecipe puts it in the place of a photo's edits, SetRecipe merges it into them.
//
// Both copy its values into the memory recipe. When a host writes a setting, others can follow: a slider moves the tone
// curve, and tone goes into the preset blocks of the Looksets. A copy has no such effect, so after it these settings
// are also written, as by a host.
#include <algorithm>

#include "camera/model_table.h"
#include "colour/looks/lookset_id.h"
#include "core/clone.h"
#include "imageserver/edits/file_at_raw_size.h"
#include "imageserver/edits/hdr_mode.h"
#include "imageserver/edits/raw_size_change.h"
#include "imageserver/edits/set_back.h"
#include "imageserver/open/refresh.h"
#include "imageserver/presets/hdr_presets.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/limited_mode.h"
#include "imageserver/rules/retouch_settings.h"
#include "imageserver/settings/properties.h"
#include "imageserver/settings/recipes.h"
#include "imageserver/state/layer_values.h"
#include "property/setting_rules.h"

using namespace zel;

namespace {

// Whether its levels or Looksets count from those of another shot.
bool TellsOfItsShot(CZelRecipe& recipe) {
  return std::ranges::any_of(std::array{kZelPropertyAsShotLooksetID, kZelPropertyUserLooksetBaseID,
                                        kZelPropertyNestedLooksetBaseID, kZelPropertyModelLevelRecord},
                             [&](ZelPropertyID id) { return recipe.HasValue(id); });
}

ZelError CheckKind(const PhotoState& photo, CZelRecipe& given) {
  if (RawClassesDiffer(photo.facts.fileKind, given.fileKind())) return kZelError_NotCompatible;
  // FitToPhoto has to know this shot too, which it does not while the file was never there to be read.
  const bool isRaw = photo.facts.isRaw() || ZelIsRawFileKind(given.fileKind());
  if (isRaw && !photo.parse && TellsOfItsShot(given)) return kZelError_FileNotRead;
  // A photo that is not developed has no settings, but for its orientation where the host keeps that.
  const bool hasSettings = !photo.status.parsed || photo.status.developable || photo.status.keepOrientation;
  return hasSettings ? kZelError_None : kZelError_NotSupported;
}

// Retouching of a picture of another size would only take the photo's own away.
ZelRef<CZelRecipe> WithoutRetouchingOfOthers(const PhotoState& photo, CZelRecipe& given) {
  const auto isOfOther = [&](ZelPropertyID id) {
    const auto* history = given.GetObject<CZelCopyStampHistoryData>(id);
    return history && !history->IsEmpty() && !IsSizeOfPhoto(photo, history->imageSize());
  };
  const bool stamps = isOfOther(kZelPropertyCopyStampHistory);
  const bool partAdjustments = std::ranges::any_of(kZelPartAdjustmentHistories, isOfOther);
  if (!stamps && !partAdjustments) return ZelRef<CZelRecipe>::Retain(&given);
  auto rest = CloneOf(given);
  if (stamps) ResetAll(*rest, {kZelPropertyCopyStampActive, kZelPropertyCopyStampHistory});
  if (partAdjustments) {
    rest->ResetIfHeld(kZelPropertyPartAdjustmentState);
    ResetAll(*rest, kZelPartAdjustmentHistories);
  }
  return rest;
}

// What a camera recorded about its Looksets belongs to its photo: here that of this photo counts.
ZelRef<CZelRecipe> WithLooksetsOfThisPhoto(const PhotoState& photo, CZelRecipe& given) {
  if (!photo.facts.isRaw() || !photo.parse) return ZelRef<CZelRecipe>::Retain(&given);
  auto fitted = CloneOf(given);
  ResetAll(*fitted, {kZelPropertyAsShotLooksetID, kZelPropertyUserLooksetBaseID, kZelPropertyNestedLooksetBaseID});
  if (!IsUserLookset(given.GetOr(prop::LooksetID, kNoLookset))) return fitted;

  CZelCombinedRecipe here(fitted.get(), nullptr, nullptr, photo.parse.get(), nullptr);
  const auto baseThere = static_cast<uint32_t>(ZelResolveBaseLooksetId(&given));
  const auto baseHere = static_cast<uint32_t>(ZelResolveBaseLooksetId(&here));
  if (baseThere == baseHere || !IsBuiltInLookset(baseThere)) return fitted;
  // The other camera has another Lookset in this slot. The built-in one on which that builds comes along in its place.
  fitted->SetIfHeld(prop::LooksetID, baseThere);
  if (ZelPresetBlock block{}; given.ReadRecord(kZelPropertyPresetBlockUser, &block))
    IfHeld(fitted->WriteRecord(ZelLooksetPropertyId(baseThere), block));
  return fitted;
}

ZelRef<CZelRecipe> FitToPhoto(PhotoState& photo, CZelRecipe& given) {
  return WithLevelsOfThisShot(photo, *WithLooksetsOfThisPhoto(photo, given));
}

void CopyIntoEdits(PhotoState& photo, CZelRecipe& recipe) {
  const auto modeBefore = static_cast<uint32_t>(photo.modes.hdr);
  const uint32_t mode = recipe.GetOr(prop::HDRMode, modeBefore);
  if (mode != modeBefore) ApplyHDRMode(photo, mode);  // before the copy, as it sets edits back
  Check(photo.memory->MergeFrom(&recipe));
  if (photo.modes.hdr == 1 && recipe.HasValue(prop::RawSizeCode))
    photo.memory->SetIfHeld(prop::RawSizeCode, kFullRawSize);  // that mode has no other
  photo.pending.convertGeometry |= recipe.HasValue(prop::GeometryRecord);
}

void WriteAsByHost(PhotoState& photo, CZelRecipe& recipe, ZelPropertyID id) {
  uint32_t type = 0, size = 0;
  const void* value = recipe.GetUnrevertedValuePointer(id);
  if (value && recipe.GetPropertySize(id, 0, &type, &size) == kZelError_None)
    IfPossible(WriteProperty(photo, id, 0, size, value));
}

// Writing a slider moves the curve, writing the curve sets both sliders. When all three come along, the copy is enough.
void WriteCurveOrSliders(PhotoState& photo, CZelRecipe& recipe) {
  constexpr Property<double> kSliders[] = {prop::ToneCurveBrightness, prop::ToneCurveContrast};
  const auto comesAlong = [&](const Property<double>& slider) { return recipe.HasValue(slider); };
  if (!recipe.HasValue(prop::ToneCurveSet)) {
    for (const ZelPropertyID slider : kSliders) WriteAsByHost(photo, recipe, slider);
  } else if (!std::ranges::all_of(kSliders, comesAlong)) {
    WriteAsByHost(photo, recipe, kZelPropertyToneCurveSet);
    for (const Property<double>& slider : kSliders)  // one that comes along counts: what the curve tells can be 1 off
      if (comesAlong(slider)) recipe.CopyIfHeld(*photo.memory, slider);
  }
}

// A shape without its trimming is meant as the photo shows it. Writing it turns it to how the edits hold it.
void WriteShape(PhotoState& photo, CZelRecipe& recipe) {
  if (recipe.HasValue(prop::GeometryRecord)) return;
  for (const ZelPropertyID id : {kZelPropertyAspectSetting, kZelPropertyAspectRatio}) WriteAsByHost(photo, recipe, id);
}

// ---- settings of Looksets ----
// They count through the preset block of the chosen Lookset. Writing one changes the blocks of all Looksets, unless
// each keeps its own.

constexpr bool IsChosenWithLookset(const SettingRule& rule) {
  return rule.Is(OfLookset) || rule.id == kZelPropertyCameraToneTables;
}
constexpr auto& kLooksetSettings = kSettingsWhere<&IsChosenWithLookset>;

// For ReplaceRecipe, where all edits are those of the recipe now. If it has no block for the chosen Lookset, the
// photo's own block counts, and the settings in which the recipe differs are written into it.
void WriteLooksetOfReplacement(PhotoState& photo, CZelRecipe& recipe) {
  CZelCombinedRecipe view(photo.recipes());
  const ZelPropertyID blockId = BlockOfChosenLookset(view);
  ZelPresetBlock block;
  if (recipe.HasValue(blockId) || !ReadPresetBlock(view, blockId, &block)) return;
  for (const ZelPropertyID id : kLooksetSettings)
    if (ChangedBlock(block, recipe, id)) WriteAsByHost(photo, recipe, id);
}

// For SetRecipe. Hosts expect the levels and the sharpness of the recipe in all Looksets. Tone and colour are written
// only where the chosen Lookset has others: else the recipe would change nothing that shows, but take away what was set
// in the camera for the Lookset as shot.
void WriteLooksetOfMerged(PhotoState& photo, CZelRecipe& recipe) {
  CZelCombinedRecipe view(photo.recipes());
  ZelPresetBlock block;
  const bool hasBlock = ReadPresetBlock(view, BlockOfChosenLookset(view), &block);
  for (const ZelPropertyID id : kLooksetSettings) {
    const bool isToneOrColour =
        ZelIsPresetParameterId(id) && id != kZelPropertyLevelRecord && RuleOf(id).group != kZelPropertyGroup_Sharpness;
    if (isToneOrColour && hasBlock && !ChangedBlock(block, recipe, id)) continue;
    WriteAsByHost(photo, recipe, id);
  }
}

}  // namespace

ZelError zel::ReplaceRecipe(PhotoState& photo, CZelRecipe* given) {
  const ChangeScope scope(photo);
  if (given)
    if (const ZelError error = CheckKind(photo, *given); error != kZelError_None) return error;
  ResetMemoryRecipe(photo);
  FollowStoredHDRMode(photo);  // not ApplyHDRMode, which would set the stored edits back
  if (given) {
    const auto recipe = FitToPhoto(photo, *given);  // whole, as the photo keeps nothing of its own
    CopyIntoEdits(photo, *recipe);
    WriteCurveOrSliders(photo, *recipe);
    WriteShape(photo, *recipe);
    WriteLooksetOfReplacement(photo, *recipe);
  }
  if (auto* tables = ProcessDataToChange(photo)) tables->ClearCustomLooksetCaches();
  return kZelError_None;
}

ZelError zel::SetRecipe(PhotoState& photo, Retouching& retouching, CZelRecipe* given) {
  if (!given) return ReplaceRecipe(photo, nullptr);
  const ChangeScope scope(photo);
  if (const ZelError error = CheckKind(photo, *given); error != kZelError_None) return error;
  // The photo keeps what the recipe does not name, and what the recipe could only take away.
  const auto visible = IsLimitedModeSet(photo.modes) ? WithoutHiddenEdits(*given, GetModelIndex(photo.facts.modelID))
                                                     : ZelRef<CZelRecipe>::Retain(given);
  const bool isSizeKnown = photo.status.parsed;
  const auto usable = isSizeKnown ? WithoutRetouchingOfOthers(photo, *visible) : visible;
  if (usable.get() != visible.get() && ZelHoldsOnlyRetouching(*visible)) return kZelError_NotCompatible;

  const auto recipe = FitToPhoto(photo, *OnlyWhatItNames(*usable));
  CopyIntoEdits(photo, *recipe);
  WriteCurveOrSliders(photo, *recipe);
  WriteShape(photo, *recipe);
  WriteLooksetOfMerged(photo, *recipe);

  // Some of the edits that the photo keeps follow these.
  if (recipe->HasValue(prop::Orientation)) ResetPendingRotation(*photo.memory);
  photo.pending.convertToneCurve |= recipe->HasValue(kZelPropertyChannelToneCurves);
  photo.pending.convertGeometry |= recipe->HasValue(prop::FineRotation);  // turns the photo's own trimming
  if (recipe->HasValue(prop::RawSizeCode))
    TryRawSizeChange(photo, photo.memory->GetOr(prop::RawSizeCode, kFullRawSize));
  ZelClearEmptyPastedHistories(photo.parse.get(), *recipe, *photo.memory);
  retouching.FollowSetRecipe(*recipe);
  if (auto* tables = ProcessDataToChange(photo)) tables->ClearCustomLooksetCaches();
  return kZelError_None;
}
