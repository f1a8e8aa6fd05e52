// Converts a trimming that was set before the photo was read, or came from one of another size, into one of this photo,
// and the shape of a trimming for those who get the settings of this one.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// Does so if an edit asked for it (PendingWork::convertGeometry). Without a rectangle the mark stays, for one that
// comes later. `stored` answers what holds without the host's changes. A failure changes nothing.
ZelError ConvertTrimming(PhotoState& photo, ICZelPropertyContainer& stored);

// Until somebody draws a rectangle, the edits of a photo hold the shape (aspect) of its trimming for the orientation of
// the shot. A recipe that leaves the photo, or is saved, gets the shape as the turned photo shows it.
void TellShapeAsShown(ICZelPropertyContainer& settingsOfPhoto, CZelRecipe& recipe);

}  // namespace zel
