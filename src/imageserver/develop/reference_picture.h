// The automatic brightness of the newest cameras can go by a reference picture, which nothing here can make.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// Throws 7 where a photo that offers one needs it.
void RefuseReferencePicture(const PhotoState& photo);

}  // namespace zel
