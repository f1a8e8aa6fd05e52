/*
 * Wraps operations of the core object in plain functions and hands six of them to the legacy
 * engine, which can then read and write properties and reach image buffers by handle. Each wrapper
 * finds the core at the time of the call and answers with an error code. GetPlainPropertyData
 * takes a shorter way for a real object: it asks the object itself and so bypasses the computed
 * answers that the core's path adds.
 */
#include "engine/module_callbacks.h"

#include "core/object.h"
#include "engine/core.h"
#include "modules/legacy_engine.h"

namespace zel {
namespace {

// No exception may travel through a module.
template <class... Parameters, class... Arguments>
uint32_t AskCore(ZelError (CZelCore::*operation)(Parameters...), Arguments... arguments) {
  // Looked up anew on each call, so a module that calls while there is no core gets an error code
  // and not a call through a null pointer.
  CZelCore* core = ZelGetCoreObject();
  if (!core) return kZelError_ModuleMissing;
  // The casts turn the plain integers of a callback into the parameter types of the operation,
  // such as uint32_t into ZelPropertyID.
  return Guarded([&] { return (core->*operation)(static_cast<Parameters>(arguments)...); });
}

// A null object may pass here, unlike in GetSize, GetState and SetData, because the core answers
// it with settings of the whole library.
uint32_t GetData(ZelHandle object, uint32_t id, uint32_t index, uint32_t size, void* data) {
  return data ? AskCore(&CZelCore::GetPropertyData, object, id, index, size, data) : kZelError_NullPointer;
}

uint32_t GetSize(ZelHandle object, uint32_t id, uint32_t index, uint32_t* valueType, uint32_t* size) {
  if (!object || !valueType || !size) return kZelError_NullPointer;
  return AskCore(&CZelCore::GetPropertySize, object, id, index, valueType, size);
}

uint32_t GetState(ZelHandle object, uint32_t id, uint32_t* state) {
  return object && state ? AskCore(&CZelCore::GetPropertyState, object, id, state) : kZelError_NullPointer;
}

uint32_t GetDetail(ZelHandle image, ZelImageDetail* detail) {
  return AskCore(&CZelCore::GetImageDetailInformation, image, detail);
}

uint32_t GetPointer(ZelHandle image, uint32_t channel, void** pointer) {
  return AskCore(&CZelCore::GetImageBufferPointer, image, channel, pointer);
}

uint32_t SetData(ZelHandle object, uint32_t id, uint32_t index, uint32_t size, const void* data) {
  return object && data ? AskCore(&CZelCore::SetPropertyData, object, id, index, size, data) : kZelError_NullPointer;
}

}  // namespace

void GiveCallbacksToLegacyEngine() {
  ZelZ3ESetImageHandler(&GetData, &GetSize, &GetState, &GetDetail, &GetPointer, &SetData);
}

uint32_t GetPlainPropertyData(ZelHandle object, uint32_t id, uint32_t index, uint32_t size, void* data) {
  if (!object) return GetData(nullptr, id, index, size, data);
  return Guarded([=] { return ObjectOf(object)->GetPropertyData(id, index, size, data); });
}

}  // namespace zel
