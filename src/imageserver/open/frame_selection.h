// Files with several frames are read one frame at a time; a setting selects which.
#pragma once

#include "imageserver/as_shot/captured_raw_settings.h"

namespace zel {

// Null unless the settings select another frame than the one that was read; else a recipe with that selection and
// nothing more, since other settings of the photo do not change while it reads another frame.
ZelRef<CZelRecipe> SelectionOfOtherFrame(const PhotoLayers& photo);
// The same with these settings.
ZelRef<CZelRecipe> SelectionOfOtherFrame(ICZelPropertyContainer& settings, CZelParseData& parse);

// Has the next refresh read the selected frame again, after a player has told about others.
void LeavePlayedFrame(PhotoState& photo);

}  // namespace zel
