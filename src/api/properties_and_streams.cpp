// Properties of any object, and streams.
#include "api/guard.h"

using namespace zel;

ZelError ZelGetPropertySize(ZelHandle object, ZelPropertyID id, uint32_t index, uint32_t* valueType, uint32_t* size) {
  return Forward(Row("ZelGetPropertySize"), &CZelCore::GetPropertySize, object, id, index, valueType, size);
}

ZelError ZelGetPropertyData(ZelHandle object, ZelPropertyID id, uint32_t index, uint32_t size, void* buffer) {
  return Forward(Row("ZelGetPropertyData"), &CZelCore::GetPropertyData, object, id, index, size, buffer);
}

ZelError ZelSetPropertyData(ZelHandle object, ZelPropertyID id, uint32_t index, uint32_t size, const void* data) {
  return Forward(Row("ZelSetPropertyData"), &CZelCore::SetPropertyData, object, id, index, size, data);
}

ZelError ZelCreateFileStreamA(const char* path, ZelFileCreation creation, ZelFileAccess access, ZelHandle* stream) {
  return Forward(Row("ZelCreateFileStreamA"), &CZelCore::CreateFileStreamA, path, creation, access, stream);
}

ZelError ZelCreateFileStream(const ZelWChar* path, ZelFileCreation creation, ZelFileAccess access, ZelHandle* stream) {
  return Forward(Row("ZelCreateFileStream"), &CZelCore::CreateFileStream, path, creation, access, stream);
}

ZelError ZelCreateMemoryStreamFromPointer(void* buffer, uint32_t size, ZelHandle* stream) {
  return Forward(Row("ZelCreateMemoryStreamFromPointer"), &CZelCore::CreateMemoryStreamFromPointer, buffer, size,
                 stream);
}

ZelError ZelCreateMemoryStream(uint32_t size, ZelHandle* stream) {
  return Forward(Row("ZelCreateMemoryStream"), &CZelCore::CreateMemoryStream, size, stream);
}

ZelError ZelGetPointer(ZelHandle stream, void** pointer) {
  return Forward(Row("ZelGetPointer"), &CZelCore::GetPointer, stream, pointer);
}

ZelError ZelCopyPropertyReference(ZelHandle object, ZelPropertyID id, uint32_t index, ZelHandle destination) {
  return Forward(Row("ZelCopyPropertyReference"), &CZelCore::CopyPropertyReference, object, id, index, destination);
}

ZelError ZelHasPropertyData(ZelHandle object, ZelPropertyID id, uint32_t* flag) {
  return Forward(Row("ZelHasPropertyData"), &CZelCore::HasPropertyData, object, id, flag);
}

ZelError ZelGetRetainedPropertyObject(ZelHandle object, ZelPropertyID id, uint32_t index, ZelHandle* value) {
  return Forward(Row("ZelGetRetainedPropertyObject"), &CZelCore::GetRetainedPropertyObject, object, id, index, value);
}

ZelError ZelRead(ZelHandle stream, uint32_t count, void* buffer, uint32_t* done) {
  return Forward(Row("ZelRead"), &CZelCore::Read, stream, count, buffer, done);
}

ZelError ZelWrite(ZelHandle stream, uint32_t count, const void* buffer, uint32_t* done) {
  return Forward(Row("ZelWrite"), &CZelCore::Write, stream, count, buffer, done);
}

ZelError ZelSeek(ZelHandle stream, int32_t offset, ZelSeekOrigin origin) {
  return Forward(Row("ZelSeek"), &CZelCore::Seek, stream, offset, origin);
}

ZelError ZelGetPosition(ZelHandle stream, uint32_t* position) {
  return Forward(Row("ZelGetPosition"), &CZelCore::GetPosition, stream, position);
}

ZelError ZelGetLength(ZelHandle stream, uint32_t* length) {
  return Forward(Row("ZelGetLength"), &CZelCore::GetLength, stream, length);
}

ZelError ZelOpen(ZelHandle stream) { return Forward(Row("ZelOpen"), &CZelCore::Open, stream); }

ZelError ZelClose(ZelHandle stream) { return Forward(Row("ZelClose"), &CZelCore::Close, stream); }

ZelError ZelGetPropertyState(ZelHandle object, ZelPropertyID id, uint32_t* state) {
  return Forward(Row("ZelGetPropertyState"), &CZelCore::GetPropertyState, object, id, state);
}

ZelError ZelSetPropertyState(ZelHandle object, ZelPropertyID id, uint32_t state) {
  return Forward(Row("ZelSetPropertyState"), &CZelCore::SetPropertyState, object, id, state);
}

ZelError ZelIsPropertyDefaultValue(ZelHandle object, ZelPropertyID id, uint32_t* flag) {
  return Forward(Row("ZelIsPropertyDefaultValue"), &CZelCore::IsPropertyDefaultValue, object, id, flag);
}
