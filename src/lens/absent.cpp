// What is not built yet in this room, with the answers of a missing service.
#include "lens/cvx_lens_params.h"
#include "lens/restoration_files.h"

ZelError ReadCvxLensParams(std::string_view, std::span<uint8_t>) { return kZelError_NotSupported; }
zel::ZelRef<CZelData> SetupQIPFile(CZelObject&) { throw CZelException(kZelError_NotSupported); }
