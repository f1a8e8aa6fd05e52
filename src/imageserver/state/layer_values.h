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

// For a layer that other layers start from: a value without a state of its own switches its setting on, here and
// wherever the photo's recipe goes.
void KeepStates(CZelPropertyContainer& layer);

}  // namespace zel
