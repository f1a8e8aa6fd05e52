// Settings of one request, caches, and the GPU.
#include "run/request_settings.h"

#include "engine/core.h"
#include "engine/handles.h"
#include "imageserver/state/memory_cache.h"
#include "modules/gpu_module.h"

using namespace zel;

namespace {

// The field is chosen by a pointer to member, so one function serves all the setters below. Member
// is deduced for each field, and the number is converted to that type when assigned. No range is
// checked here.
template <class Member>
ZelError SetValue(ZelHandle info, Member CZelProcessImageInfo::Values::*member, uint32_t value) {
  return On<CZelProcessImageInfo>(info, [&](CZelProcessImageInfo& settings) {
    // Only the info changes: no photo is looked up or told.
    settings.values.*member = value;
    return kZelError_None;
  });
}

// Turns a plain value into the form that hosts expect, an answer in the flag and an error code
// beside it. A "no" is an answer too, so the code is still kZelError_None.
ZelError Answer(uint32_t* flag, uint32_t value) {
  *flag = value;
  return kZelError_None;
}

}  // namespace

ZelError CZelCore::CreateProcessImageInfo(ZelHandle* info) {
  HandOut(MakeZel<CZelProcessImageInfo>(), info);
  return kZelError_None;
}

ZelError CZelCore::ReleaseCache(ZelHandle imageServer, uint32_t mode) {
  // The prefix zel:: picks the free function; without it, the member would be found first and
  // would not fit these arguments.
  return OnServer(imageServer, [&](CZelImageServer& server) { return zel::ReleaseCache(server, mode); });
}

ZelError CZelCore::SetMemoryCacheLevel(ZelHandle imageServer, uint32_t level) {
  return OnServer(imageServer, [&](CZelImageServer& server) { return zel::SetMemoryCacheLevel(server, level); });
}

ZelError CZelCore::SetDevelopThreadPriority(ZelHandle info, uint32_t priority) {
  return SetValue(info, &CZelProcessImageInfo::Values::threadPriority, priority);
}
ZelError CZelCore::SetDevelopQuality(ZelHandle info, uint32_t quality) {
  return SetValue(info, &CZelProcessImageInfo::Values::developQuality, quality);
}
ZelError CZelCore::SetPreviewRatio(ZelHandle info, uint32_t ratio) {
  return SetValue(info, &CZelProcessImageInfo::Values::previewRatio, ratio);
}
ZelError CZelCore::SetDevelopThreadCount(ZelHandle info, uint32_t count) {
  return SetValue(info, &CZelProcessImageInfo::Values::threadCount, count);
}
ZelError CZelCore::SetImageMemoryMode(ZelHandle info, uint32_t mode) {
  return SetValue(info, &CZelProcessImageInfo::Values::imageMemoryMode, mode);
}
ZelError CZelCore::SetImageReductionMode(ZelHandle info, uint32_t mode) {
  return SetValue(info, &CZelProcessImageInfo::Values::imageReductionMode, mode);
}
ZelError CZelCore::SetSIMDPriority(ZelHandle info, uint32_t priority) {
  return SetValue(info, &CZelProcessImageInfo::Values::simdPriority, priority);
}
ZelError CZelCore::SetHDRQuality(ZelHandle info, uint32_t quality) {
  return SetValue(info, &CZelProcessImageInfo::Values::hdrQuality, quality);
}
// Applies to the one info given, whereas SuspendGPUAcceleration and ResumeGPUAcceleration below
// take no handle and so are not tied to any request.
ZelError CZelCore::SetGPUAccelerationMode(ZelHandle info, uint32_t mode) {
  return SetValue(info, &CZelProcessImageInfo::Values::gpuAccelerationMode, mode);
}
ZelError CZelCore::SetCloudImageMode(ZelHandle info, uint32_t mode) {
  return SetValue(info, &CZelProcessImageInfo::Values::cloudImageMode, mode);
}

// Takes no photo and no info, so the answer cannot depend on the settings of a request.
ZelError CZelCore::CanUseGPUAcceleration(uint32_t* flag) { return Answer(flag, ZelCanUseGpuAcceleration()); }
ZelError CZelCore::IsSupportedGPU(uint32_t* flag) { return Answer(flag, ZelIsSupportedGpu()); }
ZelError CZelCore::SuspendGPUAcceleration() { return ZelSuspendGpuAcceleration(); }
ZelError CZelCore::ResumeGPUAcceleration() { return ZelResumeGpuAcceleration(); }
