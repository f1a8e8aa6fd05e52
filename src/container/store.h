// Short forms for writing what was read into the parse data.
#pragma once

#include "base/bytes.h"
#include "property/image_area_record.h"
#include "property/property_container.h"

namespace zel {

// A set that does not know the id does without the value; only missing memory is a failure.
inline void StoreBytes(CZelPropertyContainer& data, ZelPropertyID id, const void* bytes, size_t size) {
  if (data.SetPropertyData(id, 0, static_cast<uint32_t>(size), bytes) == kZelError_OutOfMemory)
    throw CZelException(kZelError_OutOfMemory);
}
inline void StoreBytes(CZelPropertyContainer& data, ZelPropertyID id, ByteView bytes) {
  if (!bytes.empty()) StoreBytes(data, id, bytes.data(), bytes.size());
}
template <class T>
void Store(CZelPropertyContainer& data, Property<T> property, const std::type_identity_t<T>& value) {
  StoreBytes(data, property.id, &value, sizeof value);
}

}  // namespace zel
