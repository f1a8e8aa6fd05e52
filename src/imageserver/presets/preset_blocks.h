#pragma once

#include "property/preset_records.h"

// False for place 0 and for a block that the settings lack; it then has the default levels and nothing else.
inline bool ReadPresetBlock(ICZelPropertyContainer& settings, ZelPropertyID place, ZelPresetBlock* block) {
  *block = {};
  block->levels = kZelDefaultPresetLevels;
  return place != 0 && zel::ReadRecord(settings, place, block);
}
