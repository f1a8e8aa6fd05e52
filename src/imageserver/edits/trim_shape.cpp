#include "imageserver/edits/trim_shape.h"

#include <cstring>

#include "run/geometry/trimming.h"

namespace zel {

void TellShapeAsShown(ICZelPropertyContainer& settingsOfPhoto, CZelRecipe& recipe) {
  ZelGeometryParam record;
  if (!settingsOfPhoto.ReadRecord(prop::GeometryRecord, &record)) return;
  const auto meantFor = static_cast<int32_t>(record.orientation);
  const auto shownAt = static_cast<int32_t>(settingsOfPhoto.GetOr(prop::Orientation, 0));
  uint32_t aspect = recipe.GetOr(prop::AspectSetting, 0);
  ZelAspectRatio ratio{1, 1};
  recipe.ReadRecord(prop::AspectRatio, &ratio);
  if (!ZelSwapAspectForRotation(shownAt, meantFor, &aspect, &ratio)) return;

  const auto change = [&](ZelPropertyID id, const auto& value) {
    if (void* place = recipe.EditValue(id)) std::memcpy(place, &value, sizeof value);  // in place: it is no edit
  };
  change(kZelPropertyAspectSetting, aspect);
  change(kZelPropertyAspectRatio, ratio);
  // Also without a rectangle the recipe can have a geometry record, which tells for which orientation its shape is.
  if (!recipe.ReadRecord(prop::GeometryRecord, &record)) return;
  record.orientation = static_cast<uint32_t>(shownAt);
  change(kZelPropertyGeometryRecord, record);
}

}  // namespace zel
