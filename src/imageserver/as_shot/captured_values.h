// Writing into the settings as shot: nothing counts as an edit, and what the file does not have is passed over.
#pragma once

#include "property/recipe.h"

namespace zel {

template <class T>
void SetCapturedRecord(CZelRecipe& recipe, ZelPropertyID id, const T& record) {
  IfHeld(recipe.SetDefaultPropertyData(id, 0, sizeof record, &record));
}

inline void SetCapturedState(CZelPropertyContainer& recipe, ZelPropertyID id, uint32_t state) {
  IfHeld(recipe.SetPropertyValue(
      id, {.state = state, .state2 = CZelProperty::kCaptured, .state3 = CZelProperty::kCaptured}, 0, nullptr));
}

}  // namespace zel
