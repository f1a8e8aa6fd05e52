// Which lens corrections a picture can have.
#pragma once

#include "property/property_container.h"

// Whether the lens-aberration restoration is switched on, has its data and applies to the RAW size in use.
bool ZelIsCVXEnabled(ICZelPropertyContainer& settings, ICZelPropertyContainer& parseData);

// Whether there are restoration data for the photo's lens (1) or not (0); 7 for photos that cannot have any.
ZelError ZelCheckCVXLensData(ICZelPropertyContainer* parseData, uint32_t* available);
