// The data from which the aberrations of a lens are taken out of a picture, found for the lens that took it.
#pragma once

#include "core/blob.h"

// What a package file of this photo carries along; null when there are no data for the lens.
zel::ZelRef<CZelData> SetupQIPFile(CZelObject& imageServer);
