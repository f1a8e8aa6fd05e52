// Help for hosts that let their users trim and straighten a picture, and places of the captured picture in the
// developed one.
#include "imageserver/open/refresh.h"
#include "imageserver/parameters/develop_parameters.h"
#include "imageserver/services/services.h"
#include "imageserver/settings/properties.h"
#include "run/geometry/output_geometry.h"
#include "run/geometry/trimming.h"

using namespace zel;

namespace {

// Nothing moves when a conversion fails.
template <class Place, class Conversion>
ZelError Convert(PhotoState& photo, const Place& from, Place* to, Conversion&& conversion) {
  *to = from;
  const ReadyScope scope(photo);
  Place converted = from;
  Check(conversion(&converted));
  *to = converted;
  return kZelError_None;
}

// `limit` cuts the rectangle where it would else be moved.
ZelError FitTrimming(PhotoState& photo, tagZelRect* rect, bool limit) {
  const ReadyScope scope(photo);
  ZelImageAreaRecord area{};
  ZelGeometryParam record;
  ZelInitGeometryParam(&record);
  if (!photo.parse) return kZelError_DataMissing;
  Check(photo.parse->Get(prop::ImageArea, &area));
  Check(ReadValue(photo, prop::TrimmedSize, &record.rotatedSize));
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  Check(view.Get(prop::Orientation, &record.orientation));
  Check(view.Get(prop::FineRotation, &record.fineAngle));
  record.valid = 1;
  record.rect = *rect;
  record.baseSize = {area.width, area.height};
  tagZelRect fitted{};
  const ZelError error = ZelFitTrimRectToRotatedImage(&view, photo.process.get(), record, &fitted, limit);
  if (error == kZelError_None) *rect = fitted;
  return error;
}

}  // namespace

ZelError zel::CropRotateCheckPosition(PhotoState& photo, tagZelPoint point, uint32_t* inside) {
  *inside = 0;
  const ReadyScope scope(photo);
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  return ZelMapPointThroughRotation(&view, photo.process.get(), &point, inside);
}

ZelError zel::CropRotateAdjustPosition(PhotoState& photo, tagZelPoint* point) {
  const ReadyScope scope(photo);
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  return ZelMapPointThroughRotation(&view, photo.process.get(), point, nullptr);
}

ZelError zel::CropRotateAdjustXY(PhotoState& photo, tagZelRect* rect) { return FitTrimming(photo, rect, false); }
ZelError zel::CropRotateAdjustWH(PhotoState& photo, tagZelRect* rect) { return FitTrimming(photo, rect, true); }

// Circular masks are not trimmed.
ZelError zel::CropRotateAdjustCircularMask(PhotoState& photo) { return Refresh(photo); }

ZelError zel::ConvertAtCapturePointToRecipePoint(PhotoState& photo, tagZelFPoint point, tagZelFPoint* converted) {
  return Convert(photo, point, converted, [&](tagZelFPoint* result) {
    return BuildDevelopParameters(photo, {.prepare = false})->ConvertAtCapturePointToRecipePoint(point, result);
  });
}

ZelError zel::ConvertRecipePointToAtCapturePoint(PhotoState& photo, tagZelFPoint point, tagZelFPoint* converted) {
  return Convert(photo, point, converted, [&](tagZelFPoint* result) {
    return BuildDevelopParameters(photo, {.prepare = false})->ConvertRecipePointToAtCapturePoint(point, result);
  });
}

ZelError zel::ConvertRecipeRectToAtCaptureRect(PhotoState& photo, tagZelFRect rect, tagZelFRect* converted) {
  return Convert(photo, rect, converted, [&](tagZelFRect* result) {
    CZelCombinedRecipe view(photo.layers());
    return ZelTransformRectToSource(&view, photo.process.get(), rect, result);
  });
}
