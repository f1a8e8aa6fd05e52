// The data from which the aberrations of a lens are taken out of a picture, found for the lens that took it.
#pragma once

#include "core/blob.h"

// What a package file of this photo carries along; null when there are no data for the lens.
zel::ZelRef<CZelData> SetupQIPFile(CZelObject& imageServer);
// The number of their file. Focal lengths in mm; the shortest is 0 for a lens that has only one.
bool LookupRestorationLensFileId(uint32_t lensId, uint32_t focalLength, uint32_t shortest, uint32_t longest,
                                 uint32_t* fileId);
