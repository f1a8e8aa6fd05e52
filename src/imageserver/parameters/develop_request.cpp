#include "imageserver/parameters/develop_request.h"

#include "run/computed_properties.h"
#include "run/develop_predicates.h"
#include "run/geometry/output_geometry.h"

namespace zel {

ZelLayers LayersOf(const PhotoLayers& photo, const ZelDevelopRequest& request) {
  ZelLayers layers = photo.layers();
  if (request.info && request.info->recipe) layers.memory = request.info->recipe.get();
  if (request.recipe) layers.memory = request.recipe;
  return layers;
}

tagZelSize ShownSize(const ZelLayers& layers, kZelImageSrc source) {
  const ZelPropertyID id = ZelTrimIndexToPropertyId(source == kZelImageSrc_Unknown ? kZelImageSrc_FullView : source);
  // Pictures that lie ready in the file are turned, but neither corrected nor straightened.
  const ZelSizeIndex index = ZelIsEmbeddedImageSource(source) ? kZelSizeIndex_StoredTurned : kZelSizeIndex_Full;
  tagZelSize size{};
  Check(ZelGetComputedPropertyData(layers, id, index, sizeof size, &size));
  if (size.width == 0 || size.height == 0) throw CZelException(kZelError_DataMissing);
  return size;
}

int32_t ThreadCountOf(const CZelProcessImageInfo& info) {
  return info.values.threadCount >> 28 == 0xF ? -1 : static_cast<int32_t>(info.values.threadCount);
}

}  // namespace zel
