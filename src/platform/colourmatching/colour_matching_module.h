// The engine's side of the colour-matching modules: loads Vcm32P.so and Vcm32P316.so from the library's own folder and
// passes calls on to them. Start-up loads them first, shutdown unloads them last.
#pragma once

#include "plugin_api/vcm.h"

namespace zel {

// 0, or -1 when a module or one of its functions is missing; start-up then fails with 10.
int32_t LoadColourMatchingModule();
// Empties both tables first: a late call answers 1200. The modules stay mapped.
void UnloadColourMatchingModule();

uint32_t VCMInitialize(VcmInitRecord* record, uint32_t selector);
uint32_t VCMTerminate(uint32_t selector);
uint32_t VCMOpenProfile(VcmOpenRecord* record, VcmProfileHandle* profile, uint32_t one, uint32_t selector);
uint32_t VCMCloseProfile(VcmProfileHandle profile, uint32_t selector);
uint32_t VCMGetMappingFromProfile(VcmProfileHandle profile, uint32_t use, uint32_t rendering, VcmMappingHandle* mapping,
                                  uint32_t selector);
uint32_t VCMDisposeMapping(VcmMappingHandle mapping, uint32_t selector);
uint32_t VCMCreateXform(const VcmMappingHandle* mappings, uint32_t count, VcmTransformHandle* transform, uint64_t zero1,
                        uint64_t zero2, uint32_t format, uint32_t selector);
uint32_t VCMCreateColorMatchingXform(const VcmOpenRecord* source, const VcmOpenRecord* destination, uint32_t zero,
                                     VcmTransformHandle* transform, uint64_t zero64, uint32_t zero32, uint32_t format,
                                     uint16_t rendering, uint32_t selector);
uint32_t VCMEnableCache(VcmTransformHandle transform, uint32_t mode, uint32_t selector);
uint32_t VCMMatchPixmap(VcmTransformHandle transform, const VcmPixmap* source, const VcmPixmap* destination,
                        uint64_t zero1, uint64_t zero2, uint32_t selector);
uint32_t VCMDisableCache(VcmTransformHandle transform, uint32_t selector);
uint32_t VCMDisposeXform(VcmTransformHandle transform, uint32_t selector);

}  // namespace zel
