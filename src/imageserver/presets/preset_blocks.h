// Where the settings of each Lookset lie.
#pragma once

#include "property/preset_records.h"

namespace zel {

// The property that holds the preset block of a Lookset; 0 for ids without one.
ZelPropertyID ZelLooksetPropertyId(uint32_t lookset);

// False for place 0 and for a block that the settings lack; it then has the default levels and nothing else.
bool ReadPresetBlock(ICZelPropertyContainer& settings, ZelPropertyID place, ZelPresetBlock* block);

// Levels of pasted records can still carry marks. Whatever is no bit depth counts as the usual one.
double PlainBitDepth(double bitDepth);

}  // namespace zel
