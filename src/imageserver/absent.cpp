// What is not built yet in this room, with the answers of a missing service.
#include "imageserver/at_capture_recipe.h"
#include "imageserver/develop_parameters.h"
#include "imageserver/file_rules.h"
#include "imageserver/memory_recipe.h"

namespace {
[[noreturn]] void Missing() { throw CZelException(kZelError_NotSupported); }
}  // namespace

// ---- develop_parameters.h ----
zel::ZelRef<CZelPropertyServer> BuildDevelopParameters(CZelImageServer&, const ZelDevelopRequest&) { Missing(); }
zel::ZelRef<CZelPropertyServer> BuildDefaultDevelopParameters(CZelImageServer&) { Missing(); }
bool HasDevelopEdits(CZelPropertyServer&) { Missing(); }
ZelPropertyID ZelLooksetPropertyId(int32_t) { return 0; }
bool SupportsReducedRawSizes(const CZelImageServer&) { return false; }
bool ZelAllowsWideColourSpaceModel(uint32_t) { return false; }
void ResetEditsForDevelopMode(CZelPropertyContainer&, bool, uint32_t) { Missing(); }
void ResetFeatureC4Settings(CZelPropertyContainer&) { Missing(); }
void ResetPresetSettings(CZelPropertyContainer&) { Missing(); }

// ---- at_capture_recipe.h ----
ZelError SetupAtCaptureRecipe(CZelImageServer&) { return kZelError_NotSupported; }
void WriteDefaultLensSettings(CZelImageServer&, CZelRecipe&) { Missing(); }
void SetEmptyPartAdjustmentHistory(ZelPropertyID, CZelParseData*, CZelRecipe&) { Missing(); }
void ApplyHdrModeToAtCaptureRecipe(CZelImageServer&, uint32_t) { Missing(); }
void ApplyHdrModeToMemoryRecipe(CZelImageServer&, uint32_t) { Missing(); }
void RevertPresetsToCaptured(CZelImageServer&, uint32_t) { Missing(); }
ZelLevelRecord BuildPresetLevelRecord(CZelImageServer&, ICZelPropertyContainer&, uint32_t) { Missing(); }

// ---- memory_recipe.h ----
ZelError NormalizeMemoryRecipe(CZelImageServer&) { return kZelError_NotSupported; }
ZelError EnsureProcessData(CZelImageServer&) { return kZelError_NotSupported; }
bool HasValidLensEntry(CZelPropertyContainer*) { return false; }
ZelError ApplyRawSizeChange(CZelImageServer&, CZelRecipe*, CZelRecipe*, ICZelPropertyContainer&, uint32_t, bool) {
  return kZelError_NotSupported;
}

// ---- file_rules.h ----
// Without the table of restoration files no lens has any.
bool HasRestorationLensData(const CZelImageServer&) { return false; }
