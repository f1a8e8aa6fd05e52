// What is not built yet in this room, with the answers of a missing service.
#include "lens/cvx_lens_params.h"
#include "lens/debug_config.h"
#include "lens/extenders.h"
#include "lens/restoration_files.h"

ZelError ReadCvxLensParams(std::string_view, std::span<uint8_t>) { return kZelError_NotSupported; }
ZelCvxLensParams FindCvxLensParams(std::span<const uint8_t>, uint32_t lensId) {
  return {.lensId = lensId, .restorationLensId = lensId};  // as for a lens that no table names
}
zel::ZelRef<CZelData> SetupQIPFile(CZelObject&) { throw CZelException(kZelError_NotSupported); }
bool LookupRestorationLensFileId(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t*) { return false; }
bool DetectExtender(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t*) { return false; }
bool LoadLensDebugConfig(ZelLensDebugSettings*) { return false; }
