// Opening photos and asking them for pictures. Whatever goes wrong below, a host gets a code and no picture.
#include "engine/core.h"
#include "engine/handles.h"
#include "imageserver/services/services.h"

using namespace zel;

namespace {

// Calls an operation on a photo whose kind is known by now, and hands out what it made. 44 for all that is no photo.
template <class Result, class Server = ICZelImageServer, class Operation>
ZelError Process(ZelHandle handle, ZelHandle* out, Operation&& operation) {
  // The template parameter decides which objects are accepted. The default takes any object with
  // the ICZelImageServer interface; calls that need more name CZelImageServer.
  const Given<Server> given(handle);
  Server* server = given.object;
  // The start value matters: without a server nothing changes it, and the test against
  // kZelFileKind_Unknown below then has to end the call before the null pointer is dereferenced.
  // So 0 must remain the value of that constant.
  uint32_t kind = 0;
  // Only lack of memory is reported as itself. After other errors the value of kind decides.
  if (server && server->Get(prop::FileKind, &kind) == kZelError_OutOfMemory) return kZelError_OutOfMemory;
  if (kind == kZelFileKind_Unknown) return kZelError_NotAnImage;
  ZelRef<Result> result;
  const ZelError error = operation(*server, result);
  // The operation's reference moves to the host on success; otherwise it is dropped with the local
  // variable and the host's handle stays unwritten.
  if (error == kZelError_None) HandOut(std::move(result), out);
  return error;
}

}  // namespace

// The new server is built on the host's stream, and the host receives the reference to it.
ZelError CZelCore::CreateImageServer(ZelHandle handle, ZelHandle* imageServer) {
  return On<CZelStream>(handle, [&](CZelStream& stream) {
    HandOut(MakeZel<CZelImageServer>(&stream), imageServer);
    return kZelError_None;
  });
}

ZelError CZelCore::GetImageSourceList(ZelHandle, ZelHandle*) { return kZelError_NotSupported; }

// The same as the extended call with the normal sequence and no info object, so both share one
// path.
ZelError CZelCore::ProcessImage(ZelHandle imageServer, kZelImageSrc source, kZelProcessLV level, tagZelRect rect,
                                tagZelSize size, ZelHandle* image) {
  return ProcessImageEx(imageServer, source, kZelProcessSequenceType_Normal, level, rect, size, nullptr, image);
}

ZelError CZelCore::ProcessImageWithImage(ZelHandle imageServer, ZelHandle inputHandle, kZelProcessLV level,
                                         tagZelRect rect, tagZelSize size, ZelHandle* image) {
  // This test has to stand before the call below, because ProcessImageWithImageEx takes a missing
  // input as a wish to process without one.
  if (!inputHandle) return kZelError_NotAnImage;
  return ProcessImageWithImageEx(imageServer, inputHandle, kZelProcessSequenceType_Normal, level, rect, size, nullptr,
                                 image);
}

ZelError CZelCore::ProcessImageEx(ZelHandle imageServer, kZelImageSrc source, kZelProcessSequenceType sequence,
                                  kZelProcessLV level, tagZelRect rect, tagZelSize size, ZelHandle infoHandle,
                                  ZelHandle* image) {
  // A null info handle is accepted and goes on as a null pointer; only an object of another type
  // is refused.
  const Given<CZelProcessImageInfo> info(infoHandle);
  if (info.wrong) return kZelError_NotAnImage;
  return Process<CZelImage>(imageServer, image, [&](ICZelImageServer& server, ICZelImageServer::Image& made) {
    return server.ProcessImageEx(source, sequence, level, rect, size, info.object, made);
  });
}

ZelError CZelCore::ProcessImageWithImageEx(ZelHandle imageServer, ZelHandle inputHandle,
                                           kZelProcessSequenceType sequence, kZelProcessLV level, tagZelRect rect,
                                           tagZelSize size, ZelHandle infoHandle, ZelHandle* image) {
  const Given<CZelImage> input(inputHandle);
  const Given<CZelProcessImageInfo> info(infoHandle);
  if (input.wrong || info.wrong) return kZelError_NotAnImage;
  // Without an input the request becomes one for the photo itself, with the source given as
  // unknown. The info handle is passed on as it came, since ProcessImageEx resolves it again.
  if (!input.object)
    return ProcessImageEx(imageServer, kZelImageSrc_Unknown, sequence, level, rect, size, infoHandle, image);
  return Process<CZelImage>(imageServer, image, [&](ICZelImageServer& server, ICZelImageServer::Image& made) {
    return server.ProcessImageWithImageEx(*input.object, sequence, level, rect, size, info.object, made);
  });
}

ZelError CZelCore::ProcessImageArrayWithImageArrayEx(ZelHandle imageServer, ZelHandle inputsHandle,
                                                     kZelProcessSequenceType sequence, kZelProcessLV level,
                                                     tagZelRect rect, tagZelSize size, ZelHandle infoHandle,
                                                     ZelHandle* images) {
  const Given<CZelImageArray> inputs(inputsHandle);
  const Given<CZelProcessImageInfo> info(infoHandle);
  if (inputs.wrong || info.wrong) return kZelError_NotAnImage;
  // The server takes the array by reference, so a missing one becomes an empty array. The
  // reference in given keeps either kind alive until the call is over.
  const auto given = inputs.object ? ZelRef<CZelImageArray>::Retain(inputs.object) : MakeZel<CZelImageArray>();
  return Process<CZelImageArray, CZelImageServer>(
      imageServer, images, [&](CZelImageServer& server, ICZelImageServer::Images& made) {
        return server.ProcessImageArrayWithImageArrayEx(*given, sequence, level, rect, size, info.object, made);
      });
}

// Process serves here only for its check of the file kind. The lambda writes into the host's
// stream and leaves the image reference empty, so none receives no picture that would have to be
// released.
ZelError CZelCore::GetEmbeddedImage(ZelHandle imageServer, uint32_t index, ZelHandle streamHandle) {
  ZelHandle none = nullptr;
  return Process<CZelImage, CZelImageServer>(imageServer, &none, [&](PhotoState& photo, ICZelImageServer::Image&) {
    return On<CZelStream>(streamHandle,
                          [&](CZelStream& stream) { return zel::GetEmbeddedImage(photo, index, stream); });
  });
}

ZelError CZelCore::SetObjectEventHandler(ZelHandle imageServer, ZelFunction callback, void* context) {
  // Since null is refused, this method can replace a handler but not remove one.
  if (!callback) return kZelError_NullPointer;
  return OnServer(imageServer, [&](CZelImageServer& server) {
    // Callback and context change under one lock, so a reader that takes the same lock never gets
    // the callback of one call with the context of another.
    const LockScope scope(*server.lock);
    server.eventHandler = callback;
    server.eventContext = context;
    return kZelError_None;
  });
}

ZelError CZelCore::GetObjectEventHandler(ZelHandle imageServer, ZelFunction* callback, void** context) {
  return OnServer(imageServer, [&](CZelImageServer& server) {
    const LockScope scope(*server.lock);
    // Either pointer may be null when the host wants only the other value.
    if (callback) *callback = server.eventHandler;
    if (context) *context = server.eventContext;
    return kZelError_None;
  });
}

// Steps of the host's own have no place among those of the engine.
ZelError CZelCore::RegisterUserProc(ZelHandle, uint32_t, ZelFunction, void*) { return kZelError_NotSupported; }
ZelError CZelCore::UnRegisterUserProc(ZelHandle, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::SetFirstProc(ZelHandle, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::SetNextProc(ZelHandle, uint32_t, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::GetImageFromProc(ZelHandle, ZelHandle*) { return kZelError_NotSupported; }

// The lock is still held when this returns, so each successful call needs an Unlock to match, or
// other threads wait forever.
ZelError CZelCore::Lock(ZelHandle handle) {
  return On<CZelLockObject>(handle, [](CZelLockObject& lock) {
    lock.Lock();
    return kZelError_None;
  });
}

ZelError CZelCore::Unlock(ZelHandle handle) {
  return On<CZelLockObject>(handle, [](CZelLockObject& lock) {
    lock.Unlock();
    return kZelError_None;
  });
}

// This is the lock that the event handler methods and IsFileAnalysisCompleted take, so a host that
// holds it keeps other threads out of them. The handle must not be used once the server is gone.
ZelError CZelCore::GetLockObjectFromImageServer(ZelHandle imageServer, ZelHandle* lock) {
  return OnServer(imageServer, [&](PhotoState& photo) {
    *lock = HandleOf(photo.lock.get());  // lives in the server, so the host gets no reference
    return kZelError_None;
  });
}

ZelError CZelCore::IsFileAnalysisCompleted(ZelHandle imageServer, uint32_t* flag) {
  return OnServer(imageServer, [&](PhotoState& photo) {
    // The flag is a snapshot: the analysis may finish as soon as the lock is released, so 0 only
    // means not yet.
    const LockScope scope(*photo.lock);
    *flag = photo.status.parsed;
    return kZelError_None;
  });
}
