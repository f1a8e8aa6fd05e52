// Help for hosts that let their users trim and straighten a picture, and places of the captured picture in the
// developed one.
#include "imageserver/image_server.h"
#include "run/geometry/point_conversion.h"
#include "run/geometry/trimming.h"

using namespace zel;

namespace {

// What all of these do first. `operation` works on a photo that was read, under its lock.
template <class Operation>
ZelError Ask(CZelImageServer& server, Operation&& operation) {
  return Guarded([&] {
    const LockScope scope(*server.lock);
    const ZelError error = server.Refresh();
    return error != kZelError_None ? error : operation();
  });
}

// Nothing moves when a conversion fails.
template <class Place, class Conversion>
ZelError Convert(CZelImageServer& server, const Place& from, Place* to, Conversion&& conversion) {
  *to = from;
  return Ask(server, [&] {
    Place converted = from;
    const ZelError error = conversion(&converted);
    if (error == kZelError_None) *to = converted;
    return error;
  });
}

ZelError FitTrimming(CZelImageServer& s, tagZelRect* rect, bool limit) {
  return Ask(s, [&] {
    ZelImageAreaRecord area{};
    ZelGeometryParam record;
    ZelInitGeometryParam(&record);
    if (!s.parse) return kZelError_DataMissing;
    Check(s.parse->Get(prop::ImageArea, &area));
    Check(s.Get(prop::TrimmedSize, &record.rotatedSize));
    CZelCombinedRecipe view(s.layersWithoutProcess());
    Check(view.Get(prop::Orientation, &record.orientation));
    Check(view.Get(prop::FineRotation, &record.fineAngle));
    record.valid = 1;
    record.rect = *rect;
    record.baseSize = {area.width, area.height};
    tagZelRect fitted{};
    const ZelError error = ZelFitTrimRectToRotatedImage(&view, s.process.get(), record, &fitted, limit);
    if (error == kZelError_None) *rect = fitted;
    return error;
  });
}

}  // namespace

ZelError CZelImageServer::CropRotateCheckPosition(tagZelPoint point, uint32_t* inside) {
  *inside = 0;
  return Ask(*this, [&] {
    CZelCombinedRecipe view(layersWithoutProcess());
    return ZelMapPointThroughRotation(&view, process.get(), &point, inside);
  });
}

ZelError CZelImageServer::CropRotateAdjustPosition(tagZelPoint* point) {
  return Ask(*this, [&] {
    CZelCombinedRecipe view(layersWithoutProcess());
    return ZelMapPointThroughRotation(&view, process.get(), point, nullptr);
  });
}

ZelError CZelImageServer::CropRotateAdjustXY(tagZelRect* rect) { return FitTrimming(*this, rect, false); }
ZelError CZelImageServer::CropRotateAdjustWH(tagZelRect* rect) { return FitTrimming(*this, rect, true); }

// Circular masks are not trimmed.
ZelError CZelImageServer::CropRotateAdjustCircularMask() {
  return Ask(*this, [] { return kZelError_None; });
}

ZelError CZelImageServer::ConvertAtCapturePointToRecipePoint(tagZelFPoint point, tagZelFPoint* converted) {
  return Convert(*this, point, converted, [&](tagZelFPoint* result) {
    return ZelConvertAtCapturePointToRecipePointImpl(layers(), point, result);
  });
}

ZelError CZelImageServer::ConvertRecipePointToAtCapturePoint(tagZelFPoint point, tagZelFPoint* converted) {
  return Convert(*this, point, converted, [&](tagZelFPoint* result) {
    return ZelConvertRecipePointToAtCapturePointImpl(layers(), point, result);
  });
}

ZelError CZelImageServer::ConvertRecipeRectToAtCaptureRect(tagZelFRect rect, tagZelFRect* converted) {
  return Convert(*this, rect, converted, [&](tagZelFRect* result) {
    CZelCombinedRecipe view(layers());
    return ZelTransformRectToSource(&view, process.get(), rect, result);
  });
}
