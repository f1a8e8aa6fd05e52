// What is not built yet in this room, with the answers of a missing service.
#include "imageserver/file_rules.h"
#include "imageserver/memory_recipe.h"

// ---- memory_recipe.h ----
ZelError ApplyRawSizeChange(CZelImageServer&, CZelRecipe*, CZelRecipe*, ICZelPropertyContainer&, uint32_t, bool) {
  return kZelError_NotSupported;
}

// ---- file_rules.h ----
// Without the table of restoration files no lens has any.
bool HasRestorationLensData(const CZelImageServer&) { return false; }
