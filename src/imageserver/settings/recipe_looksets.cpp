// The preset blocks in recipes. A recipe can hold a setting of a Lookset twice: by itself, as hosts write it, and in
// the block of each Lookset. What a host writes goes into the blocks at once. From then on the block of the chosen
// Lookset is right, with which photos are developed: the setting by itself can still be that of another Lookset.
#include <algorithm>
#include <cstring>

#include "core/clone.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/settings/recipes.h"
#include "imageserver/state/layer_values.h"
#include "property/process_wide.h"

using namespace zel;

namespace {

// Where each Lookset keeps its own settings, and a host has just chosen another one, those that the recipe holds by
// themselves belong to the Lookset before, but for what was written with the choice. Where the recipe has the block of
// the new one, its settings take their place: they have to outlast the block, which goes when a setting is taken out.
void FollowLookset(CZelRecipe& recipe, std::span<const ZelPropertyID> written, uint32_t lastLookset) {
  if (ZelGetSettingsPerLookset() == 0 || recipe.GetOr(prop::LooksetID, kLooksetAsShot) == lastLookset) return;
  if (!HoldsPresetBlock(recipe)) return;  // it comes from no photo: the host has written all, for any Lookset
  if (ZelPresetBlock block{}; ReadPresetBlock(recipe, BlockOfChosenLookset(recipe), &block))
    return ZelApplyPresetBlockToRecipe(recipe, block);
  for (const ZelPropertyID id : kSettingsWith<OfLookset>)
    if (ZelIsPresetParameterId(id) && std::ranges::count(written, id) == 0) recipe.ResetIfHeld(id);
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
  FollowLookset(recipe, written, looksetBefore);
}

void zel::TakeFromLooksetBlock(CZelRecipe& recipe, ZelPropertyID id, ICZelPropertyContainer& settings) {
  // A host can take the choice of a Lookset out of a recipe. The setting keeps the value that it had with that one: the
  // block would now be that of the Lookset as shot.
  if (!settings.HasValue(prop::LooksetID)) return;
  ZelPresetBlock block{};
  uint32_t type = 0, size = 0;
  if (ZelIsPresetParameterId(id) && recipe.GetPropertySize(id, 0, &type, &size) == kZelError_None &&
      ReadPresetBlock(settings, BlockOfChosenLookset(settings), &block))
    IfPossible(ZelGetPresetBlockField(block, id, size, recipe.EditValue(id)));
}

void zel::TakeApartLooksetBlocks(CZelRecipe& recipe) {
  for (const ZelPropertyID id : kSettingsWith<OfLookset>) TakeFromLooksetBlock(recipe, id, recipe);  // its own block
  ResetAll(recipe, BlocksToWrite(recipe));  // and with them the settings that only they hold: no host has named these
}

ZelRef<CZelRecipe> zel::OnlyWhatItNames(CZelRecipe& given) {
  auto named = CloneOf(given);
  // Where each Lookset keeps its own settings, the blocks stay: only they tell for which one a setting is meant.
  if (ZelGetSettingsPerLookset() == 0) TakeApartLooksetBlocks(*named);
  return named;
}
