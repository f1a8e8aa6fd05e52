// Writing into the settings as shot: nothing counts as an edit, and what the file does not have is passed over.
#pragma once

#include "property/recipe.h"

namespace zel {

template <class T>
void SetCapturedRecord(CZelRecipe& recipe, ZelPropertyID id, const T& record) {
  IfHeld(recipe.SetDefaultPropertyData(id, 0, sizeof record, &record));
}

constexpr ZelStateWords CapturedWords(uint32_t state) {
  return {.state = state, .valueMark = CZelProperty::kCaptured, .stateMark = CZelProperty::kCaptured};
}
// The state of a setting tells whether it is switched on.
inline void SetCapturedState(CZelRecipe& recipe, ZelPropertyID id, uint32_t state) {
  IfHeld(recipe.SetPropertyValue(id, CapturedWords(state), 0, nullptr));
}
template <class T>
void SetCapturedValue(CZelRecipe& recipe, Property<T> property, const std::type_identity_t<T>& value, uint32_t state) {
  IfHeld(recipe.SetPropertyValue(property.id, CapturedWords(state), sizeof value, &value));
}

}  // namespace zel
