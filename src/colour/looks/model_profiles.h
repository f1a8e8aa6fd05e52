// The Looksets of one camera from its archive. The engine comes without any; whoever has them puts them into the folder
// icc/bin. Profiles that were merged from an archive are kept in "icc" in the temporary folder, where any number of
// programs may read and write them.
#pragma once

#include <optional>
#include <string_view>

#include "colour/looks/preset_file_names.h"
#include "colour/profiles/profile.h"
#include "platform/profiledata/colour_formula.h"

namespace zel {

// What a record with two tables does to colours; nothing for any other, or without one.
std::optional<ColourFormula> ReadPresetArchive(const ZelLooksetQuery& query, std::u16string_view folder);

// The tables of a built-in style act in front of `base`, those of a user's alone. Null without a sound record.
ZelRef<CZelProfile> LoadModelProfile(const ZelLooksetQuery& query, std::u16string_view folder, CZelProfile* base);

}  // namespace zel
