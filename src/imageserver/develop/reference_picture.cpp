#include "imageserver/develop/reference_picture.h"

#include "imageserver/rules/limited_mode.h"
#include "property/process_wide.h"

void zel::RefuseIfReferencePictureIsNeeded(const PhotoState& photo) {
  if (IsLimitedModeSet(photo.modes)) return;  // that mode does without reference pictures
  // A host can switch automatic brightness on for one photo or, in the settings of the library, for all, also for those
  // that were opened before.
  const auto library = ZelGetSystemRecipeObject();
  if (CZelCombinedRecipe(photo.layers()).StateOf(prop::AutoBrightness) != 0 ||
      (library && library->HasValue(prop::AutoBrightness) && library->StateOf(prop::AutoBrightness) != 0))
    throw CZelException(kZelError_NotSupported);
}
