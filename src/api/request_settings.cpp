// Settings of one request, caches and the GPU.
#include "api/guard.h"

using namespace zel;

// Passes the settings of a request, and calls about caches and the GPU, on to CZelCore, one
// Forward call for each function. The settings hang on an info handle, which
// ZelCreateProcessImageInfo is given a place to store and the setters then take by value. Numbers
// such as priorities, qualities and modes are not checked for range here.
ZelError ZelCreateProcessImageInfo(ZelHandle* info) {
  return Forward(Row("ZelCreateProcessImageInfo"), &CZelCore::CreateProcessImageInfo, info);
}

ZelError ZelReleaseCache(ZelHandle imageServer, uint32_t mode) {
  return Forward(Row("ZelReleaseCache"), &CZelCore::ReleaseCache, imageServer, mode);
}

ZelError ZelSetDevelopThreadPriority(ZelHandle info, uint32_t priority) {
  return Forward(Row("ZelSetDevelopThreadPriority"), &CZelCore::SetDevelopThreadPriority, info, priority);
}

ZelError ZelSetDevelopQuality(ZelHandle info, uint32_t quality) {
  return Forward(Row("ZelSetDevelopQuality"), &CZelCore::SetDevelopQuality, info, quality);
}

ZelError ZelSetPreviewRatio(ZelHandle info, uint32_t ratio) {
  return Forward(Row("ZelSetPreviewRatio"), &CZelCore::SetPreviewRatio, info, ratio);
}

ZelError ZelSetDevelopThreadCount(ZelHandle info, uint32_t count) {
  return Forward(Row("ZelSetDevelopThreadCount"), &CZelCore::SetDevelopThreadCount, info, count);
}

ZelError ZelSetImageMemoryMode(ZelHandle info, uint32_t mode) {
  return Forward(Row("ZelSetImageMemoryMode"), &CZelCore::SetImageMemoryMode, info, mode);
}

ZelError ZelSetImageReductionMode(ZelHandle info, uint32_t mode) {
  return Forward(Row("ZelSetImageReductionMode"), &CZelCore::SetImageReductionMode, info, mode);
}

// Takes an image server, as ZelReleaseCache does, and not the info handle that the setters around
// it take. Both are ZelHandle, so the compiler accepts the wrong one.
ZelError ZelSetMemoryCacheLevel(ZelHandle imageServer, uint32_t level) {
  return Forward(Row("ZelSetMemoryCacheLevel"), &CZelCore::SetMemoryCacheLevel, imageServer, level);
}

ZelError ZelSetSIMDPriority(ZelHandle info, uint32_t priority) {
  return Forward(Row("ZelSetSIMDPriority"), &CZelCore::SetSIMDPriority, info, priority);
}

ZelError ZelSetHDRQuality(ZelHandle info, uint32_t quality) {
  return Forward(Row("ZelSetHDRQuality"), &CZelCore::SetHDRQuality, info, quality);
}

// Has no handle, so the question cannot depend on one info or image server;
// ZelSetGPUAccelerationMode, in contrast, is bound to an info.
ZelError ZelCanUseGPUAcceleration(uint32_t* flag) {
  return Forward(Row("ZelCanUseGPUAcceleration"), &CZelCore::CanUseGPUAcceleration, flag);
}

ZelError ZelSetGPUAccelerationMode(ZelHandle info, uint32_t mode) {
  return Forward(Row("ZelSetGPUAccelerationMode"), &CZelCore::SetGPUAccelerationMode, info, mode);
}

ZelError ZelIsSupportedGPU(uint32_t* flag) {
  return Forward(Row("ZelIsSupportedGPU"), &CZelCore::IsSupportedGPU, flag);
}

// Takes no argument, like ZelResumeGPUAcceleration: neither call can be limited to one image
// server or request.
ZelError ZelSuspendGPUAcceleration() {
  return Forward(Row("ZelSuspendGPUAcceleration"), &CZelCore::SuspendGPUAcceleration);
}

ZelError ZelResumeGPUAcceleration() {
  return Forward(Row("ZelResumeGPUAcceleration"), &CZelCore::ResumeGPUAcceleration);
}
