#include "imageserver/develop/reference_picture.h"

#include "imageserver/rules/limited_mode.h"
#include "property/process_wide.h"

void zel::RefuseReferencePicture(const PhotoState& photo) {
  // A host can switch automatic brightness on for one photo or, in the settings of the library, for all.
  const auto library = ZelGetSystemRecipeObject();
  const bool brightens = CZelCombinedRecipe(photo.layers()).StateOf(prop::AutoBrightness) != 0 ||
                         (library && library->HasValue(prop::AutoBrightness) && library->StateOf(prop::AutoBrightness));
  if (brightens && !IsLimitedModeSet(photo.modes)) throw CZelException(kZelError_NotSupported);
}
