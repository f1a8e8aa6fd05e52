/*
 * Copies the settings of a request and passes property writes on to its recipe, which has to exist
 * before a write can succeed.
 */
#include "run/request_settings.h"

zel::ZelRef<CZelObject> CZelProcessImageInfo::Clone() const {
  auto clone = zel::MakeZel<CZelProcessImageInfo>();
  clone->progress = progress;
  clone->values = values;
  clone->recipe = recipe;
  clone->attachedInput = attachedInput;
  return clone;
}

ZelError CZelProcessImageInfo::SetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data) {
  return recipe ? recipe->SetPropertyData(id, index, size, data) : kZelError_DataMissing;
}

ZelError CZelProcessImageInfo::ReplaceRecipe(const CZelRecipe* other) {
  auto fresh = zel::MakeZel<CZelRecipe>();
  const ZelError error = other ? fresh->MergeFrom(other) : kZelError_None;
  // Swaps the pointer, not the content, so clones made earlier keep the former recipe.
  if (error == kZelError_None) recipe = std::move(fresh);
  return error;
}
