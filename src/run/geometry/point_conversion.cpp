#include "run/geometry/point_conversion.h"

#include <cmath>

#include "lens/distortion_mapping.h"
#include "run/computed_properties.h"

using namespace zel;

namespace {

ZelLensMapping MappingOf(const ZelRecipeGeometry& g) {
  return {g.pitch, g.amount, g.scale, g.lensTable ? reinterpret_cast<const int32_t*>(g.lensTable->data()) : nullptr};
}

}  // namespace

ZelRecipeGeometry ZelGetRecipeGeometry(const ZelLayers& layers) {
  ZelRecipeGeometry g;
  CZelCombinedRecipe view(layers);
  uint32_t orientation = 0;
  double angle = 0;
  view.ReadIfPresent(prop::PixelPitch, &g.pitch);
  view.ReadIfPresent(prop::HasDistortionModes, &g.searchInverse);
  view.ReadIfPresent(prop::Orientation, &orientation);
  view.ReadIfPresent(prop::FineRotation, &angle);
  g.rotation = ZelNormalizeAngle360(static_cast<int32_t>(orientation)) + (std::isfinite(angle) ? angle : 0);
  auto size = [&](int32_t index, tagZelSize* out) {
    IfPossible(ZelGetComputedPropertyData(layers, prop::TrimmedSize, index, sizeof *out, out));
  };
  size(kZelSizeIndex_Stored, &g.captured);
  size(kZelSizeIndex_Full, &g.output);
  size(kZelSizeIndex_LensOnly, &g.corrected);
  IfPossible(ZelGetComputedPropertyData(layers, prop::DistortionScale, 0, sizeof g.scale, &g.scale));
  const auto lens = LensGeometry::Of(view, As<CZelProcessData>(layers.process));
  g.amount = lens.amount;
  g.lensTable = lens.table;
  return g;
}

ZelError ZelTransformPointToRecipe(const ZelRecipeGeometry& g, tagZelFPoint point, tagZelFPoint* result) {
  const ZelError error =
      ZelMapPointByInverseDistortion(MappingOf(g), g.captured, g.corrected, point, result, g.searchInverse == 1);
  if (error != kZelError_None) return error;
  return ZelRotatePointAboutCenter(g.rotation, g.corrected, g.output, tagZelFPoint(*result), result);
}

ZelError ZelTransformPointToAtCapture(const ZelRecipeGeometry& g, tagZelFPoint point, tagZelFPoint* result) {
  const ZelError error = ZelRotatePointAboutCenter(-g.rotation, g.output, g.corrected, point, result);
  if (error != kZelError_None) return error;
  return ZelMapPointByDistortion(MappingOf(g), g.corrected, g.captured, tagZelFPoint(*result), result);
}
