// The codec module of HEIF pictures: loaded once, at the first picture.
#pragma once

#include "plugin_api/heif_codec.h"

namespace zel {

// Null when there is no such module.
const ZelHeifCodec* HeifDecoder();
const ZelHeifCodec* HeifEncoder();

}  // namespace zel
