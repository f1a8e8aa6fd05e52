// The automatic brightness of the newest cameras can go by a reference picture, which nothing here can make.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// For a photo that offers one: throws 7 where its automatic brightness is on.
void RefuseReferencePicture(const PhotoState& photo);

}  // namespace zel
