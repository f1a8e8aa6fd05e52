// Streams of files and memory as hosts use them: 64-bit inside, 32-bit at the interface.
#include "core/file_stream.h"
#include "core/memory_stream.h"
#include "core/text.h"
#include "engine/core.h"
#include "engine/handles.h"

using namespace zel;

namespace {

void StoreLow(uint64_t value, uint32_t* out) {
  if (out) *out = static_cast<uint32_t>(value);
}

ZelError MakeFileStream(std::u16string_view path, ZelFileCreation creation, ZelFileAccess access, ZelHandle* out) {
  auto stream = ZelNewFileStream(path, static_cast<CZelFileStream::Creation>(creation),
                                 static_cast<CZelFileStream::Access>(access));
  if (!stream) return kZelError_NullPointer;
  Check(stream->Validate());
  *out = HandleOf(stream.Detach());
  return kZelError_None;
}

ZelError MakeMemoryStream(uint32_t size, void* buffer, ZelHandle* out) {
  auto stream = ZelNewMemoryStream(size, buffer);
  if (!stream) return kZelError_NullPointer;
  *out = HandleOf(stream.Detach());
  return kZelError_None;
}

}  // namespace

ZelError CZelCore::CreateFileStreamA(const char* path, ZelFileCreation creation, ZelFileAccess access,
                                     ZelHandle* stream) {
  return MakeFileStream(Widen(path), creation, access, stream);
}

ZelError CZelCore::CreateFileStream(const ZelWChar* path, ZelFileCreation creation, ZelFileAccess access,
                                    ZelHandle* stream) {
  return MakeFileStream(ViewOf(path), creation, access, stream);
}

ZelError CZelCore::CreateMemoryStreamFromPointer(void* buffer, uint32_t size, ZelHandle* stream) {
  return MakeMemoryStream(size, buffer, stream);
}

ZelError CZelCore::CreateMemoryStream(uint32_t size, ZelHandle* stream) {
  return MakeMemoryStream(size, nullptr, stream);
}

ZelError CZelCore::GetPointer(ZelHandle handle, void** pointer) {
  return On<CZelStream>(handle, [&](CZelStream& stream) {
    if (auto* memory = As<CZelMemoryStream>(&stream)) *pointer = memory->GetBuffer();
    if (auto* file = As<CZelFileStream>(&stream)) *pointer = HandleOf(const_cast<CZelPath*>(&file->GetPath()));
    return kZelError_None;
  });
}

ZelError CZelCore::Read(ZelHandle handle, uint32_t count, void* buffer, uint32_t* done) {
  return On<CZelStream>(handle, [&](CZelStream& stream) {
    uint64_t read = 0;
    const ZelError error = stream.ReadData(count, buffer, &read);
    StoreLow(read, done);
    return error;
  });
}

ZelError CZelCore::Write(ZelHandle handle, uint32_t count, const void* buffer, uint32_t* done) {
  return On<CZelStream>(handle, [&](CZelStream& stream) {
    uint64_t written = 0;
    const ZelError error = stream.WriteData(count, buffer, &written);
    StoreLow(written, done);
    return error;
  });
}

ZelError CZelCore::Seek(ZelHandle handle, int32_t offset, ZelSeekOrigin origin) {
  return On<CZelStream>(
      handle, [&](CZelStream& stream) { return stream.Seek(offset, static_cast<CZelStream::Origin>(origin)); });
}

ZelError CZelCore::GetPosition(ZelHandle handle, uint32_t* position) {
  return On<CZelStream>(handle, [&](CZelStream& stream) {
    uint64_t place = 0;
    const ZelError error = stream.GetPosition(&place);
    if (error == kZelError_None) StoreLow(place, position);
    return error;
  });
}

ZelError CZelCore::GetLength(ZelHandle handle, uint32_t* length) {
  return On<CZelStream>(handle, [&](CZelStream& stream) {
    uint64_t size = 0;
    const ZelError error = stream.GetLength(&size);
    if (error == kZelError_None) StoreLow(size, length);
    return error;
  });
}

ZelError CZelCore::Open(ZelHandle handle) {
  return On<CZelStream>(handle, [](CZelStream& stream) { return stream.Open(); });
}

ZelError CZelCore::Close(ZelHandle handle) {
  return On<CZelStream>(handle, [](CZelStream& stream) { return stream.Close(); });
}
