// Where the settings of each Lookset lie.
#pragma once

#include "property/preset_records.h"
#include "property/setting_rules.h"

namespace zel {

// The id of the preset block of a Lookset, one for all user Looksets: a shot has at most one of them. 0 for numbers
// that are none, and for nested Looksets, which have no block.
ZelPropertyID ZelLooksetPropertyId(uint32_t lookset);
// That of the chosen Lookset; without a choice, of the one as shot.
ZelPropertyID BlockOfChosenLookset(ICZelPropertyContainer& settings);
// Those that take a setting of the chosen Lookset: all, unless each Lookset keeps its own settings.
std::vector<ZelPropertyID> BlocksToWrite(ICZelPropertyContainer& settings);
bool HoldsPresetBlock(ICZelPropertyContainer& settings);

// `id` is that of the block. False for 0 and for one that the settings lack: `block` is then 0 but for the default
// levels. Where a stored record is shorter than a block, the rest is filled up in the same way.
bool ReadPresetBlock(ICZelPropertyContainer& settings, ZelPropertyID id, ZelPresetBlock* block);

// Changes all levels that a recipe holds: those in use, and those in the block of each Lookset.
template <class Change>
void ChangeLevels(CZelPropertyContainer& recipe, Change&& change) {
  const auto changeIn = [&](ZelPropertyID id, auto record) {
    record.levels = kZelDefaultPresetLevels;
    if (!recipe.ReadRecord(id, &record)) return;
    change(record.levels);
    IfHeld(recipe.WriteRecord(id, record));
  };
  changeIn(kZelPropertyLevelRecord, ZelLevelRecord{});
  for (const ZelPropertyID id : kSettingsWith<PresetBlock>) changeIn(id, ZelPresetBlock{});
}

// Levels of pasted records can still carry marks. Whatever is no bit depth counts as the usual one.
double PlainBitDepth(double bitDepth);

}  // namespace zel
