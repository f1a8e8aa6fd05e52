// The host of the mask engine (plugin_api/mask_engine.h), which is loaded at the first picture that wants a mask.
#pragma once

#include "image/image.h"
#include "plugin_api/mask_engine.h"

namespace zel {

// Loads the engine unless it is there already. Each call after a failure looks again.
bool EnsureMaskEngine();
void ZelUnloadMaskEngine();

// Has the engine fill `mask`. The three maps hold one channel of 8 bits, in the size of the valid rectangle of
// `developed`, which has planes of 16 bits; else 96. `shift` comes signed and is left with 128 added. `hdr` may be
// null. 10 without an engine, 2 when it fails.
ZelError ZelCalculateMaskEngineMap(CZelImage& mask, const CZelImage& developed, CZelImage& shift,
                                   const CZelImage& certainty, const RMXShot& shot, const void* hdr);

}  // namespace zel
