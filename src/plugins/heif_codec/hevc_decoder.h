// Decodes the pictures of HEIF files. libheif would hand them out in colours of its own choice, so its decoder is asked
// directly.
#pragma once

#include "plugin_api/heif_codec.h"

namespace zel {

uint32_t DecodeHevc(const void* configuration, uint64_t configurationSize, const void* data, uint64_t size,
                    ZelHeifTakePicture take, void* context);

}  // namespace zel
