// The colours that a user brings along: preset files, presets stored in a photo, and the eight hue axes. Each as a
// profile and as a grid; both read and give the numbers of their colour space. Null for a preset that is damaged or has
// nothing for that space.
#pragma once

#include <array>

#include "colour/profiles/profile.h"
#include "property/custom_preset.h"

namespace zel {

ZelRef<CZelProfile> BuildLooksetProfileFromCustomPreset(uint32_t colourSpace, CZelCustomLKData& preset);
ZelRef<CZelProfile> BuildLooksetGridFromCustomPreset(uint32_t colourSpace, CZelCustomLKData& preset);

// A table block; the grid takes those of 10 and 17 points only.
ZelRef<CZelProfile> WrapPresetProfile(ByteView block);
ZelRef<CZelProfile> ConvertPresetGrid17(ByteView block);

// From red to magenta; null when all are zero. Hues count in whole degrees, the rest in tenths.
using ZelHueAxisChanges = std::array<ZelHueAxisChange, 8>;
ZelRef<CZelProfile> BuildColorAdjustProfile(uint32_t colourSpace, const ZelHueAxisChanges& axes);
ZelRef<CZelProfile> BuildColorAdjustGrid(const ZelHueAxisChanges& axes);

}  // namespace zel
