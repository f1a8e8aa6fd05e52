// The automatic brightness of the newest cameras can go by a reference picture, which nothing here can make.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// For a photo whose settings ask for one: throws 7 where its automatic brightness is on, which would go by it.
void RefuseIfReferencePictureIsNeeded(const PhotoState& photo);

}  // namespace zel
