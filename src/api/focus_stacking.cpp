// Focus stacking.
#include "api/guard.h"

using namespace zel;

ZelError ZelCanFocusStacking(ZelHandle imageServer, ZelHandle other, ZelProgressCallback callback, void* context) {
  return Forward(Row("ZelCanFocusStacking"), &CZelCore::CanFocusStacking, imageServer, other, callback, context);
}

ZelError ZelFSImageRegistration(ZelHandle reference, ZelHandle image, ZelFSHandler* handler, ZelHandle* adjusted,
                                ZelHandle* aligned, ZelProgressCallback callback, void* context) {
  return Forward(Row("ZelFSImageRegistration"), &CZelCore::FSImageRegistration, reference, image, handler, adjusted,
                 aligned, callback, context);
}

ZelError ZelFSCreateCompositMask(ZelFSHandler* handler, ZelHandle image, ZelHandle* mask, ZelHandle best,
                                 ZelHandle* newBest, ZelProgressCallback callback, void* context) {
  return Forward(Row("ZelFSCreateCompositMask"), &CZelCore::FSCreateCompositMask, handler, image, mask, best, newBest,
                 callback, context);
}

ZelError ZelFSImageCombine(ZelFSHandler* handler, ZelHandle mask, ZelHandle stack, ZelHandle aligned,
                           ZelHandle* combined, ZelProgressCallback callback, void* context) {
  return Forward(Row("ZelFSImageCombine"), &CZelCore::FSImageCombine, handler, mask, stack, aligned, combined, callback,
                 context);
}

ZelError ZelFSinitHandler(ZelFSHandler* handler, ZelHandle imageServers, uint64_t value, uint64_t reserved) {
  return Forward(Row("ZelFSinitHandler"), &CZelCore::FSinitHandler, handler, imageServers, value, reserved);
}

ZelError ZelFSterminateHandler(ZelFSHandler* handler) {
  return Forward(Row("ZelFSterminateHandler"), &CZelCore::FSterminateHandler, handler);
}

ZelError ZelFSSetCacheObjectParam(ZelHandle cache, const ZelFSHandler* handler) {
  return Forward(Row("ZelFSSetCacheObjectParam"), &CZelCore::FSSetCacheObjectParam, cache, handler);
}

ZelError ZelFSSetHandlerParam(ZelFSHandler* handler, ZelHandle cache) {
  return Forward(Row("ZelFSSetHandlerParam"), &CZelCore::FSSetHandlerParam, handler, cache);
}

ZelError ZelFSAllocCacheObject(ZelHandle* cache) {
  return Forward(Row("ZelFSAllocCacheObject"), &CZelCore::FSAllocCacheObject, cache);
}

ZelError ZelFSRetouchRegistration(ZelHandle image, ZelHandle other, ZelFSHandler* handler, ZelHandle* adjusted,
                                  ZelHandle* aligned, uint32_t index, ZelProgressCallback callback, void* context) {
  return Forward(Row("ZelFSRetouchRegistration"), &CZelCore::FSRetouchRegistration, image, other, handler, adjusted,
                 aligned, index, callback, context);
}

ZelError ZelFSAdjustRecipe(ZelHandle imageServer) {
  return Forward(Row("ZelFSAdjustRecipe"), &CZelCore::FSAdjustRecipe, imageServer);
}

ZelError ZelFSCropActiveArea(const ZelFSHandler* handler, ZelHandle image, ZelHandle* cropped) {
  return Forward(Row("ZelFSCropActiveArea"), &CZelCore::FSCropActiveArea, handler, image, cropped);
}
