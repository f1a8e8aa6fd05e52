// What is known about the lens of a shot: whether there are data to correct it, and what the camera corrected itself.
#pragma once

#include "imageserver/state/photo_state.h"

// What is written: also the settings as shot, or only the parse data.
enum class ZelLensDataParts { All, ParseData };

namespace zel {

void PrepareLensData(PhotoState& photo, ZelLensDataParts parts);

// The number of the file that would hold restoration data for the lens of a photo.
std::optional<uint32_t> RestorationFileIdOf(CZelParseData& parse);
// The lens is one for which such data are made, whether or not they are at hand.
bool HasRestorationLensData(const PhotoState& photo);

}  // namespace zel
