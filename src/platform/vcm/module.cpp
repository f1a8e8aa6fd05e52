// The colour-matching module: start and end. Profiles and transforms are refused until there is code for them.
#include "ZelCore.h"
#include "platform/colourmatching/vcm.h"

namespace {
// Differs from the 0 that stands for success in VCMInitialize and VCMTerminate.
constexpr uint32_t kCannot = 1;
}

extern "C" {

// The record is tested for null but neither read nor filled.
ZEL_API uint32_t VCMInitialize(VcmInitRecord* record, uint32_t) { return record ? 0 : kVcmNullRecord; }
// VCMInitialize acquires nothing, so there is nothing to release, and the order or number of calls
// does not matter.
ZEL_API uint32_t VCMTerminate(uint32_t) { return 0; }

// The handle is not written, so after this answer the caller's variable still holds what it held
// before.
ZEL_API uint32_t VCMOpenProfile(VcmOpenRecord*, VcmProfileHandle*, uint32_t, uint32_t) { return kCannot; }
ZEL_API uint32_t VCMCloseProfile(VcmProfileHandle, uint32_t) { return kCannot; }
ZEL_API uint32_t VCMGetMappingFromProfile(VcmProfileHandle, uint32_t, uint32_t, VcmMappingHandle*, uint32_t) {
  return kCannot;
}
ZEL_API uint32_t VCMDisposeMapping(VcmMappingHandle, uint32_t) { return kCannot; }
ZEL_API uint32_t VCMCreateXform(const VcmMappingHandle*, uint32_t, VcmTransformHandle*, uint64_t, uint64_t, uint32_t,
                                uint32_t) {
  return kCannot;
}
ZEL_API uint32_t VCMCreateColorMatchingXform(const VcmOpenRecord*, const VcmOpenRecord*, uint32_t, VcmTransformHandle*,
                                             uint64_t, uint32_t, uint32_t, uint16_t, uint32_t) {
  return kCannot;
}
ZEL_API uint32_t VCMEnableCache(VcmTransformHandle, uint32_t, uint32_t) { return kCannot; }
// Neither picture is touched, so the destination keeps its old pixels.
ZEL_API uint32_t VCMMatchPixmap(VcmTransformHandle, const VcmPixmap*, const VcmPixmap*, uint64_t, uint64_t, uint32_t) {
  return kCannot;
}
ZEL_API uint32_t VCMDisableCache(VcmTransformHandle, uint32_t) { return kCannot; }
ZEL_API uint32_t VCMDisposeXform(VcmTransformHandle, uint32_t) { return kCannot; }

}  // extern "C"
