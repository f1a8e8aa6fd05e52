// The shape (aspect) of a trimming, for those who get it without a trimming rectangle.
#pragma once

#include "property/recipe.h"

namespace zel {

// The settings of a photo hold the shape for the orientation in their geometry record: once the photo is turned by 90
// degrees, 3:2 there shows as 2:3. Whoever gets a recipe without a trimming rectangle takes the shape in it as the
// photo showed it. So this turns it in a `recipe` that leaves the photo or is saved.
void TellShapeAsShown(ICZelPropertyContainer& settingsOfPhoto, CZelRecipe& recipe);

}  // namespace zel
