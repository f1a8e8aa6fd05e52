// The settings of a photo one by one, as a host reads and writes them. Refusals are answered as codes.
// Each function takes the lock of the photo.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// ---- property_reads.cpp ----
ZelError ReadPropertySize(PhotoState& photo, ZelPropertyID id, uint32_t index, uint32_t* valueType, uint32_t* size);
ZelError ReadProperty(PhotoState& photo, ZelPropertyID id, uint32_t index, uint32_t size, void* data);
ZelError ReadPropertyState(PhotoState& photo, ZelPropertyID id, uint32_t* state);

// ---- property_writes.cpp ----
ZelError WriteProperty(PhotoState& photo, ZelPropertyID id, uint32_t index, uint32_t size, const void* data);
ZelError WritePropertyState(PhotoState& photo, ZelPropertyID id, uint32_t state);

// The same by the names in prop::, which know their types.
template <class T>
ZelError ReadValue(PhotoState& photo, Property<T> property, T* value, int32_t index = 0) {
  return ReadProperty(photo, property.id, static_cast<uint32_t>(index), sizeof *value, value);
}
template <class T>
ZelError WriteValue(PhotoState& photo, Property<T> property, const std::type_identity_t<T>& value) {
  return WriteProperty(photo, property.id, 0, sizeof value, &value);
}

}  // namespace zel
