// Whether a file still holds the photo that was read from it, and all of it. Cameras and programs that shoot tethered
// use their file names again, and photos are opened while they are still being written.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// Whether a read failed only because the file is out of reach for now. What it holds is unknown then.
bool IsOutOfReach(ZelError error);

// For whoever reads the file. `file` is its stamp from before that.
void NotePicture(PhotoState& photo, const os::FileStamp& file);

// False once the file holds another picture; true also while it cannot be opened. Throws where it can be opened and not
// read. Settings and other metadata may have changed; where these have moved the images, the photo finds them again.
bool HoldsSeenPicture(PhotoState& photo);
// For whoever is going to read the metadata again. The new ones tell where the images lie by now, so a move that is
// found only later would count twice. Throws as HoldsSeenPicture.
void FollowMovedImages(PhotoState& photo);
// As HoldsSeenPicture, but false also once the file is gone: then nothing can replace the settings that are known.
bool StillHasItsFile(PhotoState& photo);
// For whoever is going to read a picture: throws kZelError_NotAnImage when the file holds another.
void RequireSeenPicture(PhotoState& photo);
// As RequireSeenPicture, for whoever has read a picture. True when it is to be read once more, as another program has
// moved it meanwhile.
bool PictureHasMoved(PhotoState& photo);

// False while a part of the picture is missing: whoever is writing it would write over new settings.
bool HoldsWholePicture(PhotoState& photo);

}  // namespace zel
