// What is known about the lens of a shot: whether there are data to correct it, and what the camera corrected itself.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// Finds out whether there are data to correct the lens, and tells the parse data. Answers the distance with which
// kZelPropertySubjectDistance starts; nothing without data.
std::optional<double> FindLensData(PhotoState& photo);
// Does the same, and takes the corrections that the camera was set to into the settings as shot.
void SetCapturedLensSettings(PhotoState& photo);

// The number of the file that would hold restoration data for the lens of a photo.
std::optional<uint32_t> RestorationFileIdOf(CZelParseData& parse);
// The lens is one for which such data are made, whether or not they are at hand.
bool HasRestorationLensData(const PhotoState& photo);

}  // namespace zel
