// What other rooms call here and does not exist yet.
#include "modules/orx_decoder.h"

ZelError ZelDecodeOrxData(const ZelOR3PictureHeader&, zel::ByteView, void*, uint64_t) { return kZelError_NotAnImage; }
