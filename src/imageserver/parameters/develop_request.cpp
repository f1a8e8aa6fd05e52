#include "imageserver/parameters/develop_request.h"

#include "run/computed_properties.h"

namespace zel {

ZelLayers LayersOf(const PhotoLayers& photo, const ZelDevelopRequest& request) {
  ZelLayers layers = photo.layers();
  if (request.info && request.info->recipe) layers.memory = request.info->recipe.get();
  if (request.recipe) layers.memory = request.recipe;
  return layers;
}

tagZelSize FullViewSize(const ZelLayers& layers) {
  tagZelSize size{};
  Check(ZelGetComputedPropertyData(layers, prop::TrimmedSize, 0, sizeof size, &size));
  if (size.width == 0 || size.height == 0) throw CZelException(kZelError_DataMissing);
  return size;
}

int32_t ThreadCountOf(const CZelProcessImageInfo& info) {
  return info.values.threadCount >> 28 == 0xF ? -1 : static_cast<int32_t>(info.values.threadCount);
}

}  // namespace zel
