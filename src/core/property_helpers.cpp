/*
 * Moves property values through buffers that the caller owns, reporting failure by return value.
 * The size check in ZelGetPathPropertyData comes before the one for a null buffer.
 */
#include "core/property_helpers.h"

#include <cstring>

bool ZelTryGetPropertyData(CZelObject& object, ZelPropertyID id, uint32_t index, uint32_t size, void* data) {
  uint32_t state = 0;
  // The data is asked for only when the state is not 0, so an absent value leaves the buffer
  // alone.
  return object.GetPropertyState(id, &state) == kZelError_None && state != 0 &&
         object.GetPropertyData(id, index, size, data) == kZelError_None;
}

ZelError ZelGetPathPropertySize(uint32_t* valueType, uint32_t* size) {
  if (valueType) *valueType = 3;
  if (size) *size = 512;
  return kZelError_None;
}

ZelError ZelGetPathPropertyData(const CZelPath* path, uint32_t size, void* data) {
  if (!path) return kZelError_None;
  // A path of 10 units needs 22 bytes with its terminator.
  const uint64_t needed = (path->view().size() + 1) * sizeof(ZelWChar);
  if (size < needed) return kZelError_SizeMismatch;
  if (!data) return kZelError_NullPointer;
  std::memcpy(data, path->GetString(), needed);
  return kZelError_None;
}

ZelError ZelSetPathPropertyData(CZelPath* path, const ZelWChar* text) {
  if (!path) return kZelError_NullOutput;
  // A null text empties the path.
  path->SetString(text);
  return kZelError_None;
}
