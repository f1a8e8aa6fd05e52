// Operations whose part of the engine does not exist yet. Whoever builds one takes its line away here.
#include "engine/core.h"

// System settings
ZelError CZelCore::SetDDDLogFileOutputFolderpath(const ZelWChar*) { return kZelError_NotSupported; }

// Focus stacking
ZelError CZelCore::CanFocusStacking(ZelHandle, ZelHandle, ZelProgressCallback, void*) { return kZelError_NotSupported; }
ZelError CZelCore::FSImageRegistration(ZelHandle, ZelHandle, ZelFSHandler*, ZelHandle*, ZelHandle*, ZelProgressCallback,
                                       void*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::FSCreateCompositMask(ZelFSHandler*, ZelHandle, ZelHandle*, ZelHandle, ZelHandle*,
                                        ZelProgressCallback, void*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::FSImageCombine(ZelFSHandler*, ZelHandle, ZelHandle, ZelHandle, ZelHandle*, ZelProgressCallback,
                                  void*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::FSinitHandler(ZelFSHandler*, ZelHandle, uint64_t, uint64_t) { return kZelError_NotSupported; }
ZelError CZelCore::FSterminateHandler(ZelFSHandler*) { return kZelError_NotSupported; }
ZelError CZelCore::FSSetCacheObjectParam(ZelHandle, const ZelFSHandler*) { return kZelError_NotSupported; }
ZelError CZelCore::FSSetHandlerParam(ZelFSHandler*, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::FSAllocCacheObject(ZelHandle*) { return kZelError_NotSupported; }
ZelError CZelCore::FSRetouchRegistration(ZelHandle, ZelHandle, ZelFSHandler*, ZelHandle*, ZelHandle*, uint32_t,
                                         ZelProgressCallback, void*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::FSAdjustRecipe(ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::FSCropActiveArea(const ZelFSHandler*, ZelHandle, ZelHandle*) { return kZelError_NotSupported; }
