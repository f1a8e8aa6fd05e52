// Which lens corrections a picture can have.
#pragma once

#include "property/property_container.h"

// Whether the lens-aberration restoration is switched on, has its data and applies to the RAW size in use.
bool ZelIsCVXEnabled(ICZelPropertyContainer& settings, ICZelPropertyContainer& parseData);
