// The host of the GPU module (plugin_api/gpu_module.h). Without one, and while hosts keep kZelPropertyUseGPU off, the
// questions answer 0 and nothing is developed there.
#pragma once

#include "image/image.h"
#include "plugin_api/gpu_module.h"
#include "run/property_server.h"

// The module reads properties through `getData`, because those of the library itself live above this room.
void ZelLoadGpuPlugin(ZelCGGetData getData);
void ZelUnloadGpuPlugin();

// There is a module, and hosts allow it.
bool ZelIsGpuSwitchedOn();

uint32_t ZelIsSupportedGpu();  // asks the module also while it is not allowed
uint32_t ZelCanUseGpuAcceleration();
ZelError ZelSuspendGpuAcceleration();
ZelError ZelResumeGpuAcceleration();

// All of `source` as red, green and blue of 16 bits in `size`. 1 while the GPU is off, 208 for any other picture.
ZelError ZelGpuProcessImage(CZelPropertyServer& run, CZelImage& source, tagZelSize size,
                            zel::ZelRef<CZelImage>& output);
