// Finds the data from which the blur of a lens is taken out of a picture. In this order count: what the host handed
// over, a file named by the lens list (with lens diagnostics on), the store of lens data, the host's folder.
#pragma once

#include "core/blob.h"
#include "core/path.h"
#include "property/property_container.h"

namespace zel {

// For the lens that the parse data of a photo name; null when there are none. Never empty.
ZelRef<CZelData> SetupRestorationDataFile(ICZelPropertyContainer& parseData);

// Null unless the host has handed over some bytes.
ZelRef<CZelData> HostRestorationData();
// Where the host's folder would have the data of that lens; null without a folder.
ZelRef<CZelPath> RestorationDataPath(ICZelPropertyContainer& parseData);

}  // namespace zel
