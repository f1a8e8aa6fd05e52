/*
 * Answers reads and writes of properties whose value depends on how the picture is turned, rotated
 * or trimmed, and passes the rest on to the combined view of the layers. A read bundles layers,
 * view, process data and index into a Request; helpers take stored areas from it, work out the
 * value, and Answer copies it to the caller. A write goes the other way: regions and aspects given
 * for the turned picture are brought into their stored form first. ZelRotateRectByOrientation
 * serves both directions, with the angle negated for reading.
 */
#include "run/computed_properties.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "base/geometry.h"
#include "base/numbers.h"
#include "base/rotation.h"
#include "run/geometry/output_geometry.h"
#include "run/geometry/trimming.h"
#include "run/lens_state.h"

using namespace zel;

namespace {

// A read with this index goes straight to the memory layer, at index 0 there. Without a memory
// layer it is handled like any other index.
constexpr int32_t kMemoryOnlyIndex = 243;

// A value that is worked out here goes into the caller's buffer whole or not at all.
template <class T>
ZelError Answer(const T& value, uint32_t size, void* data) {
  // Null is reported before a wrong size. A larger buffer is accepted, and only the bytes of the
  // value are written.
  if (!data) return kZelError_NullPointer;
  if (size < sizeof value) return kZelError_SizeMismatch;
  std::memcpy(data, &value, sizeof value);
  return kZelError_None;
}

// Made for one call: it refers to the layers and the view, which have to outlive it.
struct Request {
  const ZelLayers& layers;
  CZelCombinedRecipe& view;
  CZelProcessData* process;
  int32_t index;

  // Asks the parse layer alone and does not check that there is one; ZelGetComputedPropertyData
  // does so before it makes a Request.
  ZelError Area(ZelPropertyID id, ZelImageAreaRecord* area) const {
    *area = {};
    return layers.parse->GetPropertyData(id, 0, sizeof *area, area);
  }
  ZelError FirstArea(ZelPropertyID first, ZelPropertyID second, ZelImageAreaRecord* area) const {
    // Any failure of the first area leads to the second, whose error is then the one returned. An
    // area that was read but is empty is not replaced.
    const ZelError error = Area(first, area);
    return error == kZelError_None ? error : Area(second, area);
  }
  // The size of an area after the steps that the index names; its stored size where that cannot be computed.
  ZelError SizeOf(const ZelImageAreaRecord& area, tagZelSize* size, double* scale = nullptr) const {
    const tagZelSize base{area.validWidth, area.validHeight};
    const ZelError error = ZelCalcIndexedSize(layers, index, base, size, scale);
    // The size is usable even when an error is returned, so each caller can decide whether the
    // error matters.
    if (error != kZelError_None) *size = base;
    return error;
  }
  // False when either value cannot be read; callers then do without the rotation.
  bool Geometry(int32_t* orientation, double* angle) const {
    uint32_t stored = 0;
    if (view.Get(prop::Orientation, &stored) != kZelError_None || view.Get(prop::FineRotation, angle) != kZelError_None)
      return false;
    *orientation = ZelNormalizeAngle360(static_cast<int32_t>(stored));
    // A NaN or an infinity would spread through the sines and cosines of UnrotatedFrame, so it
    // counts as no fine rotation.
    if (!std::isfinite(*angle)) *angle = 0;
    return true;
  }
};

// Without readable geometry, or for the index that asks for the stored turn, the rectangle is the
// whole indexed size from corner 0, 0.
ZelError TrimRect(const Request& request, tagZelRect* rect) {
  int32_t orientation = 0;
  double angle = 0;
  if (request.index != kZelSizeIndex_StoredTurned && request.Geometry(&orientation, &angle))
    return ZelComputeTrimRectForAspect(rect, request.view, request.process, angle, orientation);
  ZelImageAreaRecord area;
  if (const ZelError error = request.FirstArea(prop::ImageArea, prop::PreviewImageArea, &area); error != kZelError_None)
    return error;
  tagZelSize size;
  const ZelError error = request.SizeOf(area, &size);
  *rect = {0, 0, static_cast<int32_t>(size.width), static_cast<int32_t>(size.height)};
  return error;
}

// The frame of the unturned picture inside the finely rotated one, at the size of the reduced image; it always holds
// the trimming rectangle.
ZelError UnrotatedFrame(const Request& request, tagZelRect* rect) {
  ZelImageAreaRecord reduced, main;
  if (const ZelError error = request.FirstArea(prop::ReducedImageArea, prop::ThumbnailImageArea, &reduced);
      error != kZelError_None)
    return error;
  if (const ZelError error = request.Area(prop::ImageArea, &main); error != kZelError_None) return error;
  // Both sides are divisors below.
  if (main.validWidth == 0 || main.validHeight == 0) return kZelError_DataMissing;
  int32_t orientation = 0;
  double angle = 0;
  if (!request.Geometry(&orientation, &angle)) {
    tagZelSize size;
    IfPossible(request.SizeOf(reduced, &size));
    *rect = {0, 0, static_cast<int32_t>(size.width), static_cast<int32_t>(size.height)};
    return kZelError_None;
  }
  // Scales from the main picture to the reduced one, taken along the stored sides. For 160 x 120
  // out of 6000 x 4000 they are about 0.0267 and 0.03.
  double sx = static_cast<double>(reduced.validWidth) / main.validWidth;
  double sy = static_cast<double>(reduced.validHeight) / main.validHeight;
  // The sizes below are those of the turned picture, whose width is the stored height. In the
  // example an upright size of 4000 x 6000 needs 0.03 across and 0.0267 down to become 120 x 160.
  if (orientation == 90 || orientation == 270) std::swap(sx, sy);
  tagZelSize upright, full;
  // Asked for twice: once with the fine angle forced to 0 for the frame itself, once without that
  // for the picture around it.
  if (const ZelError error = ZelCalcRotatedImageSize(&upright, &request.view, request.process, {.fineAngle = 0});
      error != kZelError_None)
    return error;
  if (const ZelError error = ZelCalcRotatedImageSize(&full, &request.view, request.process); error != kZelError_None)
    return error;

  int64_t x = 0, y = 0;
  int64_t w = std::max<int64_t>(ToInt<int64_t>(upright.width * sx + 0.5), 1);
  int64_t h = std::max<int64_t>(ToInt<int64_t>(upright.height * sy + 0.5), 1);
  if (angle != 0) {
    tagZelRect trim;
    if (const ZelError error = ZelComputeTrimRectForAspect(&trim, request.view, request.process, angle, orientation);
        error != kZelError_None)
      return error;
    // The centre of the trimming rectangle, then its distance from the centre of the full picture.
    const double cx = trim.width / 2 + trim.x, cy = trim.height / 2 + trim.y;
    const double dx = cx - full.width / 2, dy = cy - full.height / 2;
    // Turning that distance back by the fine angle tells where the same point lies in the upright
    // picture. The difference between the two positions is the corner of the frame. For a centred
    // trim the distance is 0, so a full width of 1100 around an upright one of 1000 gives x = 550
    // - 500 = 50, before rounding and scaling.
    const double t = DegreesToRadians(-angle), c = std::cos(t), s = std::sin(t);
    x = ToInt<int64_t>(ToInt(cx - (c * dx - s * dy + upright.width / 2) + 0.5) * sx);
    y = ToInt<int64_t>(ToInt(cy - (s * dx + c * dy + upright.height / 2) + 0.5) * sy);
    w = std::max<int64_t>(ToInt<int64_t>(upright.width * sx), 1);
    h = std::max<int64_t>(ToInt<int64_t>(upright.height * sy), 1);
    const int64_t x0 = ToInt<int64_t>(trim.x * sx), y0 = ToInt<int64_t>(trim.y * sy);
    const int64_t w0 = ToInt<int64_t>(trim.width * sx), h0 = ToInt<int64_t>(trim.height * sy);
    // The corner has to move first, as the lengths are then measured from the new one. With x 10,
    // w 100 and a trim from 20 that is 95 wide, x stays 10 and w becomes 10 + 95 = 105, just
    // reaching the trim's far edge.
    x = std::min(x, x0);
    y = std::min(y, y0);
    w = std::max(w, x0 - x + w0);
    h = std::max(h, y0 - y + h0);
  }
  // Moves a span inside 0 to limit before shortening it: start 95 with length 20 and limit 100
  // becomes start 80. Only a length above the limit is cut. The limit must be at least 1, which
  // both calls see to.
  auto keep = [](int64_t& start, int64_t& length, int64_t limit) {
    start = std::min(std::max<int64_t>(start, 0), limit - 1);
    length = std::min(length, limit);
    if (start + length > limit) start = limit - length;
    start = std::max<int64_t>(start, 0);
    length = std::max<int64_t>(length, 1);
  };
  keep(x, w, std::max<int64_t>(ToInt<int64_t>(full.width * sx + 0.5), 1));
  keep(y, h, std::max<int64_t>(ToInt<int64_t>(full.height * sy + 0.5), 1));
  *rect = Rect{x, y, w, h}.Record();
  return kZelError_None;
}

ZelError RegionInDisplayForm(const Request& request, ZelPropertyID id, uint32_t size, void* data) {
  uint32_t orientation = 0;
  ZelImageAreaRecord area;
  tagZelRect region;
  if (const ZelError error = request.view.Get(prop::Orientation, &orientation); error != kZelError_None) return error;
  if (const ZelError error = request.Area(prop::ImageArea, &area); error != kZelError_None) return error;
  // Read into a local rectangle of 16 bytes whatever the caller's size is; Answer checks that one
  // afterwards, so errors of the reads come first.
  if (const ZelError error = request.view.GetPropertyData(id, static_cast<uint32_t>(request.index), 16, &region);
      error != kZelError_None)
    return error;
  const int32_t turn = ZelNormalizeAngle360(static_cast<int32_t>(orientation));
  return Answer(
      ZelRotateRectByOrientation({area.validWidth, area.validHeight}, region, -turn, ZelRegionTurn::DisplayForm), size,
      data);
}

}  // namespace

// The size is that of the stored picture in both modes. A negative x or y stands for the whole
// picture; in stored form that is returned without turning.
tagZelRect ZelRotateRectByOrientation(tagZelSize size, const tagZelRect& region, int32_t degrees, ZelRegionTurn mode) {
  const int32_t turn = ZelNormalizeAngle360(degrees);
  // Taken before the sides are swapped, because the whole stored picture then goes through the
  // same turn as any other region.
  const tagZelRect whole{0, 0, static_cast<int32_t>(size.width), static_cast<int32_t>(size.height)};
  const bool all = region.x < 0 || region.y < 0;
  if (mode == ZelRegionTurn::StoredForm && all) return whole;
  // The display form is that of the turned picture, so its sides are the other way round.
  if (mode == ZelRegionTurn::DisplayForm && (turn == 90 || turn == 270)) std::swap(size.width, size.height);
  const tagZelRect in = all ? whole : region;
  // In 64 bits, as differences of three 32-bit values could overflow.
  const int64_t x = in.x, y = in.y, w = in.width, h = in.height, sw = size.width, sh = size.height;
  // Reading and writing undo each other. In a picture of 600 x 400 with orientation 90, the stored
  // region 100, 50, 30 x 20 is read with turn 270 and swapped sides as 400 - 20 - 50 = 330, 100,
  // 20 x 30. Writing that with turn 90 gives 100, 400 - 20 - 330 = 50, 30 x 20 again.
  switch (turn) {
    case 90:
      return Rect{y, sh - w - x, h, w}.Record();
    case 180:
      return Rect{sw - w - x, sh - h - y, w, h}.Record();
    case 270:
      return Rect{sw - h - y, x, h, w}.Record();
    default:
      return in;
  }
}

ZelError ZelGetComputedPropertyData(const ZelLayers& layers, ZelPropertyID id, int32_t index, uint32_t size,
                                    void* data) {
  if (index == kMemoryOnlyIndex && layers.memory) return layers.memory->GetPropertyData(id, 0, size, data);
  if (!layers.parse) return kZelError_PartMissing;
  CZelCombinedRecipe view(layers);
  const Request request{layers, view, As<CZelProcessData>(layers.process), index};

  ZelImageAreaRecord area;
  tagZelSize answer{};
  switch (id) {
    case kZelPropertyTrimmedSize:
      if (const ZelError error = request.FirstArea(prop::ImageArea, prop::PreviewImageArea, &area);
          error != kZelError_None)
        return error;
      // A size that cannot be computed still leaves the stored one in the answer.
      IfPossible(request.SizeOf(area, &answer));
      return Answer(answer, size, data);
    case kZelPropertyThumbnailSize: {
      if (const ZelError error = request.FirstArea(prop::ReducedImageArea, prop::ThumbnailImageArea, &area);
          error != kZelError_None)
        return error;
      // The stored size is written even if the computation failed, and that failure is then
      // reported. A problem with the buffer takes precedence.
      const ZelError computed = request.SizeOf(area, &answer);
      const ZelError written = Answer(answer, size, data);
      return written != kZelError_None ? written : computed;
    }
    case kZelPropertyPreviewSize: {
      uint32_t kind = 0;
      layers.parse->ReadIfPresent(prop::FileKind, &kind);
      if (kind == kZelFileKind_RAWMovie) return kZelError_NotSupported;
      // The preview area comes first here and the main one stands in, the reverse of the trimmed
      // size.
      if (const ZelError error = request.FirstArea(prop::PreviewImageArea, prop::ImageArea, &area);
          error != kZelError_None)
        return error;
      if (area.validWidth == 0 || area.validHeight == 0) return kZelError_NotSupported;
      IfPossible(request.SizeOf(area, &answer));
      return Answer(answer, size, data);
    }
    case kZelPropertyDCFThumbnailSize:
      // No other area stands in for this one.
      if (const ZelError error = request.Area(prop::ThumbnailImageArea, &area); error != kZelError_None) return error;
      IfPossible(request.SizeOf(area, &answer));
      return Answer(answer, size, data);
    case kZelPropertyDistortionScale: {
      if (const ZelError error = request.FirstArea(prop::ImageArea, prop::PreviewImageArea, &area);
          error != kZelError_None)
        return error;
      double scale = 1.0;
      IfPossible(request.SizeOf(area, &answer, &scale));
      return Answer(scale, size, data);
    }
    case kZelPropertyTrimRect: {
      tagZelRect rect{};
      const ZelError error = TrimRect(request, &rect);
      return error != kZelError_None ? error : Answer(rect, size, data);
    }
    case kZelPropertyUnrotatedFrame: {
      tagZelRect rect{};
      const ZelError error = UnrotatedFrame(request, &rect);
      return error != kZelError_None ? error : Answer(rect, size, data);
    }
    case kZelPropertyOrientation: {
      int32_t orientation = 0;
      const ZelError error = view.GetPropertyData(id, static_cast<uint32_t>(index), sizeof orientation, &orientation);
      return error != kZelError_None ? error : Answer(ZelNormalizeAngle360(orientation), size, data);
    }
    case kZelPropertyRestorationDataMissing: {
      // All three have to hold for a 1; a size code that is absent counts as 1.
      const uint32_t missing = view.GetOr(prop::RawSizeCode, 1) == 1 && view.IsOn(prop::RestorationAmount) &&
                               !ZelIsCVXEnabled(view, *layers.parse);
      return Answer(missing, size, data);
    }
    case kZelPropertyDualPhotodiodeLevelRegion:
    case kZelPropertyDualPhotodiodeRegion:
      return RegionInDisplayForm(request, id, size, data);
    default:
      // The caller's buffer goes to the view as it is, without the checks of Answer.
      return view.GetPropertyData(id, static_cast<uint32_t>(index), size, data);
  }
}

ZelError ZelLayersSetPropertyData(const ZelLayers& layers, ZelPropertyID id, int32_t index, uint32_t size,
                                  const void* data) {
  CZelCombinedRecipe view(layers);
  // Has to pass before data is copied from; larger buffers are accepted.
  auto wrongSize = [&](uint32_t needed) {
    return !data ? kZelError_NullPointer : size < needed ? kZelError_SizeMismatch : kZelError_None;
  };
  switch (id) {
    case kZelPropertyTrimRect: {
      if (const ZelError error = wrongSize(sizeof(tagZelRect)); error != kZelError_None) return error;
      tagZelRect rect;
      std::memcpy(&rect, data, sizeof rect);
      return ZelCommitTrimRect(layers, rect);
    }
    case kZelPropertyAspectSetting:
    case kZelPropertyAspectRatio: {
      const bool setting = id == kZelPropertyAspectSetting;
      if (const ZelError error = wrongSize(setting ? 4 : 16); error != kZelError_None) return error;
      ZelGeometryParam record;
      ZelInitGeometryParam(&record);
      uint32_t orientation = 0;
      view.ReadIfPresent(prop::GeometryRecord, &record);
      view.ReadIfPresent(prop::Orientation, &orientation);
      // An aspect is kept relative to the orientation in the geometry record. If the current
      // orientation is a quarter turn away from that, as 90 is from 0, width and height change
      // places and a ratio of 3 to 2 is stored as 2 to 3. At half turns, or with no orientation in
      // the record, it is stored as given.
      const int64_t turn = int64_t{static_cast<int32_t>(orientation)} - static_cast<int32_t>(record.orientation);
      if (record.orientation == kNoValue || turn % 180 == 0)
        return view.SetPropertyData(id, static_cast<uint32_t>(index), size, data);
      if (setting) {
        uint32_t aspect;
        std::memcpy(&aspect, data, sizeof aspect);
        aspect = ZelTransposedAspect(aspect);
        return view.SetPropertyData(id, 0, sizeof aspect, &aspect);
      }
      double ratio[2];
      std::memcpy(ratio, data, sizeof ratio);
      std::swap(ratio[0], ratio[1]);
      return view.SetPropertyData(id, 0, sizeof ratio, ratio);
    }
    case kZelPropertyDualPhotodiodeLevelRegion:
    case kZelPropertyDualPhotodiodeRegion: {
      if (const ZelError error = wrongSize(sizeof(tagZelRect)); error != kZelError_None) return error;
      uint32_t orientation = 0;
      ZelImageAreaRecord area{};
      // The region cannot be turned without orientation and area, so the write fails if either is
      // unreadable.
      if (const ZelError error = view.Get(prop::Orientation, &orientation); error != kZelError_None) return error;
      if (const ZelError error = view.Get(prop::ImageArea, &area); error != kZelError_None) return error;
      tagZelRect region;
      std::memcpy(&region, data, sizeof region);
      // A region with a negative x or y is stored as the full rectangle, not with its negative
      // corner.
      region = ZelRotateRectByOrientation({area.validWidth, area.validHeight}, region,
                                          static_cast<int32_t>(orientation), ZelRegionTurn::StoredForm);
      return view.SetPropertyData(id, 0, sizeof region, &region);
    }
    case kZelPropertyRawBlackLevels:
    case kZelPropertyWhiteBalanceRecord:
      // Written to the parse layer as well, so that reads which ask only that layer can find the
      // new value; the caller gets the result of the view.
      if (layers.parse) IfHeld(layers.parse->SetPropertyData(id, 0, size, data));
      return view.SetPropertyData(id, static_cast<uint32_t>(index), size, data);
    default:
      return view.SetPropertyData(id, static_cast<uint32_t>(index), size, data);
  }
}
