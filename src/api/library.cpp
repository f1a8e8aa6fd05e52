// Start and end of the library, references, and the functions that are not provided.
#include "api/guard.h"
#include "core/object.h"
#include "engine/start_up.h"

using namespace zel;

ZelError ZelInitializeSDK() { return Serve(Row("ZelInitializeSDK"), StartLibrary); }

ZelError ZelInitializeSDK2(uint32_t flags) {
  return Serve(
      Row("ZelInitializeSDK2"),
      [](uint32_t bits) {
        if (bits & 1) ZelHookObjectRegistry();
        return StartLibrary();
      },
      flags);
}

ZelError ZelTerminateSDK() { return Serve(Row("ZelTerminateSDK"), StopLibrary); }

uint32_t ZelRetain(ZelHandle object) { return Forward(Row("ZelRetain"), &CZelCore::Retain, object); }

uint32_t ZelRelease(ZelHandle object) { return Forward(Row("ZelRelease"), &CZelCore::Release, object); }

ZelError ZelSetProgressCallback(ZelHandle object, ZelProgressCallback callback, uint32_t option, void* context) {
  return Forward(Row("ZelSetProgressCallback"), &CZelCore::SetProgressCallback, object, callback, option, context);
}

ZelError ZelCopyObject(ZelHandle object, ZelHandle* copy) {
  return Serve(
      Row("ZelCopyObject"),
      [](ZelHandle original, ZelHandle* out) {
        ZelRef<CZelObject> clone = ObjectOf(original)->Clone();
        if (!clone) return kZelError_NotSupported;
        *out = HandleOf(clone.Detach());
        return kZelError_None;
      },
      object, copy);
}

ZelError ZelCalculateAutoWhiteBalance() { return kZelError_NotProvided; }
ZelError ZelCalculateAutoRawGamma() { return kZelError_NotProvided; }
ZelError ZelCalculateLightingAssist() { return kZelError_NotProvided; }
