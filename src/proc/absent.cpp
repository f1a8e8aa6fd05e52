// What is not built yet in this room, with the answers of a missing service.
#include "proc/detail/tone_compression.h"

namespace zel {

ZelError CompressTones(CZelImage&, const CZelImage&) { return kZelError_NotSupported; }

}  // namespace zel
