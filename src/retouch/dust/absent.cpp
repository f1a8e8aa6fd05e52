// The engine does not repair dust. A picture without a stored repair would be wrong, so there is none.
#include "retouch/dust/dust_reduction.h"

std::optional<CCopyStampPositionInfo> CreateDustReductionPosition(CZelImage&, tagZelPoint, uint32_t, uint32_t) {
  throw CZelException(kZelError_NotSupported);
}

bool ReplayDustReductionPosition(const ZelDustCanvas&, const CCopyStampPositionInfo&, uint32_t) {
  throw CZelException(kZelError_NotSupported);
}
