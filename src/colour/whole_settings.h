// Settings of older recipes, brought to the whole numbers that this engine works with.
#pragma once

#include "property/property_container.h"

namespace zel {

// Cuts the value towards zero, where there is one.
void TruncatePropertyDouble(ZelPropertyID id, CZelPropertyContainer& container);
// The same for the nine values in each record of preset settings.
void TruncateAdjustmentRecords(CZelPropertyContainer& container);

}  // namespace zel
