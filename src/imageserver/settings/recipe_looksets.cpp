// The preset blocks in recipes. A photo is developed with the block of its Lookset, and hosts know the settings in it
// one by one. A recipe can hold a setting in both ways: here they are kept in step, or the blocks are taken apart.
#include <algorithm>
#include <cstring>

#include "core/clone.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/settings/recipes.h"
#include "imageserver/state/layer_values.h"
#include "property/process_wide.h"

using namespace zel;

namespace {

// Where each Lookset keeps its own settings, and the host has just chosen another one, the single settings are still
// those of the last. A photo that gets the recipe would take them for the new one.
bool HoldsSettingsOfLastLookset(CZelRecipe& recipe, uint32_t lastLookset) {
  if (ZelGetSettingsPerLookset() == 0 || recipe.GetOr(prop::LooksetID, kLooksetAsShot) == lastLookset) return false;
  // Only a recipe that came from a photo has blocks. In any other the host has written all settings, for any Lookset.
  return std::ranges::any_of(kSettingsWith<PresetBlock>, [&](ZelPropertyID id) { return recipe.HasValue(id); });
}

}  // namespace

std::optional<ZelPresetBlock> zel::ChangedBlock(const ZelPresetBlock& block, CZelRecipe& recipe, ZelPropertyID id) {
  const std::vector<uint8_t> value = ReadBytes(recipe, id);
  ZelPresetBlock changed = block;
  IfPossible(ZelSetPresetBlockField(changed, id, static_cast<uint32_t>(value.size()), value.data()));
  changed.levels.bitDepth = block.levels.bitDepth;  // no setting: it carries the marks of a paste
  return std::memcmp(&changed, &block, sizeof block) != 0 ? std::optional(changed) : std::nullopt;
}

void zel::KeepBlocksInStep(CZelRecipe& recipe, std::span<const ZelPropertyID> written, uint32_t looksetBefore) {
  for (const ZelPropertyID id : written) {
    if (!ZelIsPresetParameterId(id)) continue;
    for (const ZelPropertyID place : BlocksToWrite(recipe)) {
      ZelPresetBlock block;
      if (!ReadPresetBlock(recipe, place, &block)) continue;
      if (const auto changed = ChangedBlock(block, recipe, id)) IfHeld(recipe.WriteRecord(place, *changed));
    }
  }
  if (!HoldsSettingsOfLastLookset(recipe, looksetBefore)) return;
  for (const ZelPropertyID id : kSettingsWith<OfLookset>)
    if (ZelIsPresetParameterId(id) && std::ranges::count(written, id) == 0) recipe.ResetIfHeld(id);
}

// The single value may be that of another Lookset, and whoever gets the recipe would write it into the block.
void zel::TakeFromLooksetBlock(CZelRecipe& recipe, ZelPropertyID id, ICZelPropertyContainer& settings) {
  // Where the choice of a Lookset was taken out of a recipe, the single settings are still those of that one.
  if (!settings.HasValue(prop::LooksetID)) return;
  ZelPresetBlock block{};
  uint32_t type = 0, size = 0;
  if (ZelIsPresetParameterId(id) && recipe.GetPropertySize(id, 0, &type, &size) == kZelError_None &&
      ReadPresetBlock(settings, BlockOfChosenLookset(settings), &block))
    IfPossible(ZelGetPresetBlockField(block, id, size, recipe.EditValue(id)));
}

// Settings that the recipe also holds by themselves get the value of the block. The others, which nobody has named, go
// with it.
void zel::TakeApartLooksetBlocks(CZelRecipe& recipe) {
  for (const ZelPropertyID id : kSettingsWith<OfLookset>) TakeFromLooksetBlock(recipe, id, recipe);
  ResetAll(recipe, BlocksToWrite(recipe));
}

// A block has all settings of its Lookset, also those that nobody has changed. So it comes along only where each
// Lookset keeps its own.
ZelRef<CZelRecipe> zel::OnlyWhatItNames(CZelRecipe& given) {
  auto named = CloneOf(given);
  if (ZelGetSettingsPerLookset() == 0) TakeApartLooksetBlocks(*named);
  return named;
}
