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

// A place that cannot be converted is answered as it was.
template <class Place, class Conversion>
ZelError Convert(PhotoState& photo, const Place& from, Place* to, Conversion&& conversion) {
  *to = from;
  const ReadyScope scope(photo);
  Place converted = from;
  Check(conversion(&converted));
  *to = converted;
  return kZelError_None;
}

// Brings the rectangle into the straightened photo: cut where it reaches too far, or else moved.
ZelError FitTrimming(PhotoState& photo, tagZelRect* rect, bool cut) {
  const ReadyScope scope(photo);
  if (!photo.parse->HasValue(prop::ImageArea)) return kZelError_DataMissing;  // no picture
  ZelGeometryParam record;
  ZelInitGeometryParam(&record);
  Check(ReadValue(photo, prop::TrimmedSize, &record.rotatedSize));  // of the whole photo, despite the name
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  Check(view.Get(prop::Orientation, &record.orientation));
  Check(view.Get(prop::FineRotation, &record.fineAngle));
  record.rect = *rect;
  tagZelRect fitted{};
  Check(ZelFitTrimRectToRotatedImage(&view, photo.process.get(), record, &fitted, cut));
  *rect = fitted;
  return kZelError_None;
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
  return ZelMapPointThroughRotation(&view, photo.process.get(), point, /*inside=*/nullptr);  // moves it to the edge
}

ZelError zel::CropRotateAdjustXY(PhotoState& photo, tagZelRect* rect) {
  return FitTrimming(photo, rect, /*cut=*/false);
}
ZelError zel::CropRotateAdjustWH(PhotoState& photo, tagZelRect* rect) { return FitTrimming(photo, rect, /*cut=*/true); }

// The circle stays as it is. The answer only tells whether the file can be read.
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
    CZelCombinedRecipe view(photo.layersWithoutProcess());
    return ZelTransformRectToSource(&view, photo.process.get(), rect, result);
  });
}
