// The functions through which modules read and write objects of the engine as a host would. Start-up hands them over.
#pragma once

#include "ZelCore.h"

namespace zel {

void GiveCallbacksToLegacyEngine();

// For the GPU module: a property as the object itself holds it; with a null object one of the library.
uint32_t GetPlainPropertyData(ZelHandle object, uint32_t id, uint32_t index, uint32_t size, void* data);

}  // namespace zel
