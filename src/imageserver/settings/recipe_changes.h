// Small changes of recipes that several operations make.
// All functions want the lock of the photo to be held.
#pragma once

#include "imageserver/image_server.h"

namespace zel {

// A quarter turn that was not applied yet counts no more once the orientation itself is set.
void ResetPendingRotation(CZelPropertyContainer& recipe);
// The colour space that 0 stands for: that of the file.
uint32_t DefaultColourSpace(const PhotoLayers& server, uint32_t space);
// Makes a recipe of this photo ready for others.
void PrepareOutputRecipe(CZelImageServer& server, CZelRecipe& recipe);
// Forgets all changes of the host.
void ResetMemoryRecipe(CZelImageServer& server);
// Marks a setting as set back to its value as shot.
ZelError RevertItem(CZelImageServer& server, ZelPropertyID id);
// The RAW size that a photo has as long as nobody chose another.
uint32_t DefaultRawSizeCode(const CZelImageServer& server);
// What the parse data say differently in HDR mode: the levels of the sensor, and the Lookset as shot.
void DescribeFileInHDRMode(PhotoLayers& server, uint32_t mode);
// After the host's changes went: the photo takes the HDR mode of the layers that remain. Unlike ApplyHDRMode it changes
// no setting.
void FollowStoredHDRMode(CZelImageServer& server);

}  // namespace zel
