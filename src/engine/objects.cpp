// References and progress callbacks: what every handle can do.
#include "core/object.h"
#include "engine/core.h"

using namespace zel;

// An object whose type is not accepted gives 0, and its count stays as it was.
uint32_t CZelCore::Retain(ZelHandle handle) {
  CZelObject* object = ObjectOf(handle);
  return IsObjectType(object->type()) ? object->Retain() : 0;
}

uint32_t CZelCore::Release(ZelHandle handle) {
  CZelObject* object = ObjectOf(handle);
  return IsObjectType(object->type()) ? object->Release() : 0;
}

// Callback, option and context are replaced together. The context is kept as a bare pointer, so it
// has to outlive its use by the callback.
ZelError CZelCore::SetProgressCallback(ZelHandle handle, ZelProgressCallback callback, uint32_t option, void* context) {
  ObjectOf(handle)->progress = {callback, option, context};
  return kZelError_None;
}
