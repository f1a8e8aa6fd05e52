// Points between the captured picture and the developed one, as the host sees it.
#pragma once

#include "run/geometry/output_geometry.h"

// What a conversion needs, fetched once for many points.
struct ZelRecipeGeometry {
  uint32_t pitch = 0;
  uint32_t searchInverse = 0;
  double rotation = 0;  // orientation and fine angle
  tagZelSize captured{}, output{}, corrected{};
  double amount = 0;
  double scale = 1.0;
  zel::ZelRef<CZelData> lensTable;
};
ZelRecipeGeometry ZelGetRecipeGeometry(const ZelLayers& layers);

ZelError ZelTransformPointToRecipe(const ZelRecipeGeometry& geometry, tagZelFPoint point, tagZelFPoint* result);
ZelError ZelTransformPointToAtCapture(const ZelRecipeGeometry& geometry, tagZelFPoint point, tagZelFPoint* result);

inline ZelError ZelConvertAtCapturePointToRecipePointImpl(const ZelLayers& layers, tagZelFPoint point,
                                                          tagZelFPoint* result) {
  return ZelTransformPointToRecipe(ZelGetRecipeGeometry(layers), point, result);
}
inline ZelError ZelConvertRecipePointToAtCapturePointImpl(const ZelLayers& layers, tagZelFPoint point,
                                                          tagZelFPoint* result) {
  return ZelTransformPointToAtCapture(ZelGetRecipeGeometry(layers), point, result);
}
