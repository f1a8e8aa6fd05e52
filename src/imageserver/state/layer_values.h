// Small things that all folders of this room do with one layer of settings.
#pragma once

#include <initializer_list>
#include <vector>
#include "property/property_container.h"

namespace zel {

// A value whose length only the settings know; empty where there is none.
std::vector<uint8_t> ReadBytes(ICZelPropertyContainer& settings, ZelPropertyID id);

// Ids that the layer does not hold are passed over.
template <class Ids = std::initializer_list<ZelPropertyID>>
void ResetAll(CZelPropertyContainer& layer, const Ids& ids) {
  for (const ZelPropertyID id : ids) layer.ResetIfHeld(id);
}

// For the settings as shot and those of the file. A value that was written without a state is marked as one whose state
// is that of another layer (CZelProperty::IsReverted). These two take none from elsewhere, so the mark goes and the
// state beside the value counts.
void MakeOwnStatesCount(CZelPropertyContainer& layer);

}  // namespace zel
