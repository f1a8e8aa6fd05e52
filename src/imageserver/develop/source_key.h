// What a decoded source depends on beside the bytes of its file. Nothing can be forgotten here: the key holds all
// values that the file tells about itself, and a decode sees no other setting of the host than those in the key.
#pragma once

#include <vector>

#include "property/combined_recipe.h"
#include "property/recipe.h"

namespace zel {

// The few settings that decoders read, as a recipe. A decode runs with these in the place of the memory recipe and of
// the file recipe.
ZelRef<CZelRecipe> SettingsForDecoding(const ZelLayers& layers);

std::vector<uint8_t> SourceKeyOf(const CZelPropertyContainer& settingsForDecoding, const CZelPropertyContainer& parse);

}  // namespace zel
