#pragma once

#include "property/preset_records.h"

namespace zel {

// False for place 0 and for a block that the settings lack; it then has the default levels and nothing else.
inline bool ReadPresetBlock(ICZelPropertyContainer& settings, ZelPropertyID place, ZelPresetBlock* block) {
  *block = {};
  block->levels = kZelDefaultPresetLevels;
  return place != 0 && ReadRecord(settings, place, block);
}

}  // namespace zel
