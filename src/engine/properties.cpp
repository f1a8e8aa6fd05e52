// Properties of any object.
#include "engine/core.h"
#include "engine/handles.h"
#include "engine/property_access.h"

using namespace zel;

// Goes through the same layer as the data, so computed properties have a size too. Unlike
// GetPropertyData, this has no answer for a null object.
ZelError CZelCore::GetPropertySize(ZelHandle object, ZelPropertyID id, uint32_t index, uint32_t* valueType,
                                   uint32_t* size) {
  return ZelGetPropertySizeImpl(*ObjectOf(object), id, index, valueType, size);
}

// Modules of the engine may ask without an object; they mean the settings of the whole library.
ZelError CZelCore::GetPropertyData(ZelHandle object, ZelPropertyID id, uint32_t index, uint32_t size, void* buffer) {
  return object ? ZelGetPropertyDataImpl(*ObjectOf(object), id, index, size, buffer)
                : GetSystemPropertyData(id, index, size, buffer);
}

// The value may be changed on the way: orientations are normalised, and the white-balance shift is
// stored as two properties.
ZelError CZelCore::SetPropertyData(ZelHandle object, ZelPropertyID id, uint32_t index, uint32_t size,
                                   const void* data) {
  return ZelSetPropertyDataImpl(*ObjectOf(object), id, index, size, data);
}

// Both handles are dereferenced at once, so both must belong to live objects.
ZelError CZelCore::CopyPropertyReference(ZelHandle object, ZelPropertyID id, uint32_t index, ZelHandle destination) {
  return ZelCopyPropertyReferenceImpl(*ObjectOf(object), id, index, *ObjectOf(destination));
}

ZelError CZelCore::HasPropertyData(ZelHandle object, ZelPropertyID id, uint32_t* flag) {
  return ZelHasPropertyDataImpl(*ObjectOf(object), id, flag);
}

// Asks the object directly, so the special cases of property_access.cpp do not apply here.
ZelError CZelCore::GetRetainedPropertyObject(ZelHandle object, ZelPropertyID id, uint32_t index, ZelHandle* value) {
  // Owns the reference until it is known whether the call succeeded. Success moves it to the host,
  // which then has to release it; an error drops it here and leaves the host's handle unwritten.
  ZelRef<CZelObject> held;
  const ZelError error = ObjectOf(object)->GetRetainedPropertyObject(id, index, held);
  if (error == kZelError_None) HandOut(std::move(held), value);
  return error;
}

ZelError CZelCore::GetPropertyState(ZelHandle object, ZelPropertyID id, uint32_t* state) {
  return ZelGetPropertyStateImpl(*ObjectOf(object), id, state);
}

ZelError CZelCore::SetPropertyState(ZelHandle object, ZelPropertyID id, uint32_t state) {
  return ZelSetPropertyStateImpl(*ObjectOf(object), id, state);
}

ZelError CZelCore::IsPropertyDefaultValue(ZelHandle object, ZelPropertyID id, uint32_t* flag) {
  return ZelIsPropertyDefaultValueImpl(*ObjectOf(object), id, flag);
}
