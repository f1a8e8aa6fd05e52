/*
 * Computes how large a picture becomes after lens correction and rotation, and which part of the
 * captured picture stands behind a region of the output. Sizes go forwards: image area, then
 * distortion, then the bounding box of the turn. Regions go backwards:
 * ZelCalcSourceRectForOutputRect enlarges a request to the full view, ZelTransformRectToSource
 * undoes the rotation and then the lens, and the result is reduced again to the size asked for.
 * Both directions take amount, pitch and table from LensGeometry::Of and skip the size change of
 * the lens when it holds no table.
 */
#include "run/geometry/output_geometry.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "base/rotation.h"
#include "camera/model_groups.h"
#include "camera/request_names.h"
#include "colour/curves/tone_levels.h"
#include "core/property_helpers.h"
#include "lens/coefficients.h"
#include "lens/distortion_mapping.h"
#include "lens/radius_tables.h"
#include "run/property_server.h"
#include "run/tables/lens_tables.h"

using namespace zel;

namespace {

// Expects an angle already brought into 0 to 359; -90 would not be recognised.
bool IsQuarterTurn(int32_t orientation) { return orientation == 90 || orientation == 270; }

// At least 1, as no developed picture is empty.
uint32_t RoundedSide(double side) { return std::max(ToInt<uint32_t>(side + 0.5), 1u); }

ZelError ReadArea(ICZelPropertyContainer& settings, const ZelImageAreaRecord* instead, ZelImageAreaRecord* area) {
  *area = {};
  // The stored area has to be readable even when another one is given to take its place.
  const ZelError error = settings.Get(prop::ImageArea, area);
  if (error == kZelError_None && instead) *area = *instead;
  return error;
}

ZelLensMapping MappingOf(const LensGeometry& lens) {
  return {lens.pitch, lens.amount, 1.0, lens.entries(), lens.curve};
}

tagZelFPoint RotatedSize(const tagZelFPoint& size, double degrees) {
  tagZelFPoint box{};
  GetRotatedBoundingSize(&box.x, &box.y, ToInt(size.x), ToInt(size.y), degrees);
  return box;
}

// The captured area behind a rectangle of the corrected picture, by whatever the file tells about its lens.
ZelError MapThroughLens(ICZelPropertyContainer& settings, const LensGeometry& lens, double scale,
                        const tagZelFPoint& captured, tagZelFRect* r) {
  const bool corrects = lens.amount != 0 && settings.IsOn(prop::DistortionCorrection);
  // A compact lens entry goes before the other two sources. Without correction its first curve
  // still applies, because the camera corrects that part in any case.
  if (ZelCompactLensEntry entry{}; settings.Get(prop::CompactLensEntry, &entry) == kZelError_None) {
    const auto always = BuildRadiusScaleTable(entry, entry.always);
    if (!corrects) return ZelMapRectByRadius(always, ZelRadiusUnit::Pixel, tagZelFRect(*r), captured, r);
    const auto whole = BuildRadiusScaleTable(entry, entry.whole);
    return ZelMapRectByDistortionPair(always, whole, lens.amount / 100, tagZelFRect(*r), captured, r);
  }
  if (!corrects)
    if (const auto curve = RecordedDistortion(settings); !curve.empty())
      return ZelMapRectByRadius(curve, ZelRadiusUnit::TenthOfPixel, tagZelFRect(*r), captured, r);
  if (!lens.table) return kZelError_None;
  ZelLensMapping mapping = MappingOf(lens);
  // The scale found along with the corrected size replaces the 1.0 of MappingOf, so that size and
  // rectangle use the same one.
  mapping.scale = scale;
  return ZelMapRectByDistortion(mapping, tagZelFRect(*r), captured, settings, r);
}

// Moves a rectangle into a frame; one that is larger gets the frame's size.
void KeepInside(tagZelFRect* r, const tagZelFPoint& frame) {
  auto axis = [](double& start, double& length, double limit) {
    start = std::clamp(start, 0.0, std::max(limit - 1, 0.0));
    length = std::min(length, limit);
    // With a limit of 100, a start of 90 and a length of 30 move to start 70; a length of 150
    // becomes 100 at start 0. The length has to be cut first, or limit - length could fall below
    // 0.
    if (start + length > limit) start = limit - length;
    start = std::max(start, 0.0);
    length = std::max(length, 0.0);
  };
  axis(r->x, r->width, frame.x);
  axis(r->y, r->height, frame.y);
}

}  // namespace

std::vector<double> zel::RecordedDistortion(ICZelPropertyContainer& settings) {
  return BuildDistortionTable(settings.GetOr(prop::CompactDistortionCurve, {}));
}

int32_t ZelNormalizeAngle360(int32_t degrees) {
  // The remainder keeps the sign of its operand, so -90 stays -90 here and becomes 270 below.
  const int32_t rest = degrees % 360;
  return rest < 0 ? rest + 360 : rest;
}

double ZelNormalizeAngle360F(double degrees) {
  if (!std::isfinite(degrees)) return 0;
  const double rest = std::fmod(degrees, 360.0);
  return rest < 0 ? rest + 360 : rest;
}

double zel::TotalRotationOf(ICZelPropertyContainer& settings) {
  const double fine = settings.GetOr(prop::FineRotation, 0);
  // Orientation is stored without a sign; the cast brings an angle such as -90 back from its
  // wrapped form.
  const auto orientation = static_cast<int32_t>(settings.GetOr(prop::Orientation, 0));
  // The fine angle is added after wrapping, so the total can leave 0 to 360: orientation 0 with a
  // fine angle of -2 gives -2.
  return ZelNormalizeAngle360(orientation) + (std::isfinite(fine) ? fine : 0);
}

ZelError ZelGetDistortionAmount(ICZelPropertyContainer* settings, double* amount) {
  if (!settings || !amount) return kZelError_NullPointer;
  const auto model = settings->GetOr(prop::ModelID, 0);
  double value = 0;
  if (!ZelTryGetPropertyData(*settings, prop::DistortionCorrection, 0, sizeof value, &value)) value = 0;
  const auto base = settings->GetOr(prop::AsShotDistortionAmount, 0);
  // A value of 0 is kept out of the blend, so that no correction stays no correction for the
  // legacy engine.
  if (value != 0 && settings->GetOr(prop::IsLegacyEngineModel, 0) == 1)
    value = ZelBlendAmountWithBase(value, base / 100.0);
  const auto countsFromBase = settings->GetOr(prop::HasBaseDistortion, 0);
  // For these the value is converted against the amount as shot before the limit below is applied.
  if (ZelIsRecentCompactModel(model) || countsFromBase == 1) {
    double compressed = 100.0;
    CompressLevelAboveBase(model, value, base, &compressed, countsFromBase);
    value = compressed;
  }
  constexpr double kMost = 200;  // far beyond any slider; the size of the picture grows with the amount
  *amount = std::isfinite(value) ? std::clamp(value, -kMost, kMost) : 0;
  return kZelError_None;
}

zel::LensGeometry zel::LensGeometry::Of(ICZelPropertyContainer& settings, CZelProcessData* process,
                                        uint32_t defaultPitch) {
  LensGeometry lens;
  IfPossible(ZelGetDistortionAmount(&settings, &lens.amount));
  lens.pitch = settings.GetOr(prop::PixelPitch, defaultPitch);
  // Callers take an empty table as no correction by table. Files with a compact lens entry end
  // here too, with amount and pitch filled, since MapThroughLens works from the curves of that
  // entry.
  if (lens.amount == 0 || !process || settings.GetValuePointer(kZelPropertyCompactLensEntry)) return lens;
  // Has to run before the slot is read; when it fails, the caller gets a geometry without a table
  // and no error.
  if (PrepareLensCorrectionData(*process, settings) != kZelError_None) return lens;
  auto* table = process->slot(ZelCacheSlot::DistortionTable).object<CZelData>();
  constexpr uint32_t kTableBytes = ZelLensTableEntries(ZelLensTable::Distortion) * sizeof(int32_t);
  // A shorter table is ignored, as its readers count on the full number of entries.
  if (table && table->size() >= kTableBytes) {
    lens.table = ZelRef<CZelData>::Retain(table);
    lens.curve = RecordedDistortion(settings);
  }
  return lens;
}

ZelError ZelCalcRotatedImageSize(tagZelSize* size, ICZelPropertyContainer* settings, CZelProcessData* process,
                                 const ZelGeometryOverride& instead, double* scale) {
  if (!size || !settings) return kZelError_NullPointer;
  ZelImageAreaRecord area;
  if (const ZelError error = ReadArea(*settings, instead.area, &area); error != kZelError_None) return error;
  *size = {area.validWidth, area.validHeight};

  tagZelFPoint corrected{static_cast<double>(area.validWidth), static_cast<double>(area.validHeight)};
  // Without a table scale is not written, so a caller that reads it has to set it beforehand.
  if (const auto lens = LensGeometry::Of(*settings, process); lens.table) {
    const ZelError error = ZelCalcDistortionCorrectedSize(MappingOf(lens), corrected, *settings, &corrected, scale);
    if (error != kZelError_None) return error;
  }
  const double fine = instead.fineAngle.value_or(settings->GetOr(prop::FineRotation, 0));
  const auto orientation = instead.orientation.value_or(settings->GetOr(prop::Orientation, 0));
  // The same sum as in TotalRotationOf, but either part may be replaced; an override of 0 takes
  // that part out.
  const double angle = ZelNormalizeAngle360(static_cast<int32_t>(orientation)) + (std::isfinite(fine) ? fine : 0);
  const tagZelFPoint turned = RotatedSize(corrected, angle);
  *size = {ToInt<uint32_t>(turned.x + 0.5), ToInt<uint32_t>(turned.y + 0.5)};
  return kZelError_None;
}

ZelError ZelCalcIndexedSize(const ZelLayers& layers, int32_t index, tagZelSize base, tagZelSize* size, double* scale,
                            const ZelImageAreaRecord* instead) {
  if (!size) return kZelError_NullPointer;
  CZelCombinedRecipe view(layers.memory, layers.file, layers.atCapture, layers.parse, nullptr);
  ZelImageAreaRecord area;
  if (const ZelError error = ReadArea(view, instead, &area); error != kZelError_None) return error;

  uint32_t stored = 0;
  const bool hasOrientation = view.Get(prop::Orientation, &stored) == kZelError_None;
  const bool turned = hasOrientation && IsQuarterTurn(ZelNormalizeAngle360(static_cast<int32_t>(stored)));
  if (index == kZelSizeIndex_Stored || index == kZelSizeIndex_StoredTurned) {
    *size = index == kZelSizeIndex_StoredTurned && turned ? tagZelSize{base.height, base.width} : base;
    return kZelError_None;
  }

  ZelGeometryOverride without{.area = instead};
  // LensOnly drops both turns, the other two indexes named here drop one each, and what remains
  // keeps both.
  if (index == kZelSizeIndex_LensAndFineAngle || index == kZelSizeIndex_LensOnly) without.orientation = 0;
  if (index == kZelSizeIndex_LensAndOrientation || index == kZelSizeIndex_LensOnly) without.fineAngle = 0;
  tagZelSize full;
  if (const ZelError error = ZelCalcRotatedImageSize(&full, &view, As<CZelProcessData>(layers.process), without, scale);
      error != kZelError_None)
    return error;
  if (area.validWidth == 0 || area.validHeight == 0) return kZelError_DataMissing;
  double sx = static_cast<double>(base.width) / area.validWidth;
  double sy = static_cast<double>(base.height) / area.validHeight;
  // The full size is already turned, so the ratios change places: an area of 6000 by 4000, a base
  // of 1500 by 800 and a turn of 90 give 4000 times 0.2 by 6000 times 0.25, which is 800 by 1500.
  if (turned && !without.orientation) std::swap(sx, sy);
  *size = {RoundedSide(full.width * sx), RoundedSide(full.height * sy)};
  return kZelError_None;
}

Property<tagZelSize> ZelSizePropertyOfSource(int32_t source) {
  constexpr Property<tagZelSize> kSizes[] = {prop::TrimmedSize, prop::ThumbnailSize, prop::PreviewSize,
                                             prop::DCFThumbnailSize};
  // The list is indexed by the number of the source, so its order matters; a number outside it
  // gives property 0.
  return source >= 0 && source < 4 ? kSizes[source] : Property<tagZelSize>{0};
}

ZelError ZelMapPointThroughRotation(ICZelPropertyContainer* settings, CZelProcessData* process, tagZelPoint* point,
                                    uint32_t* inside) {
  if (!point || !settings) return kZelError_NullPointer;
  if (inside) *inside = 0;
  tagZelSize upright, rotated;
  double angle = 0;
  // Upright means without the fine angle; the orientation stays in both sizes.
  if (const ZelError error = ZelCalcRotatedImageSize(&upright, settings, process, {.fineAngle = 0});
      error != kZelError_None)
    return error;
  if (const ZelError error = ZelCalcRotatedImageSize(&rotated, settings, process); error != kZelError_None)
    return error;
  if (const ZelError error = settings->Get(prop::FineRotation, &angle); error != kZelError_None) return error;

  // Results count from whole halves, so that a point comes back to its pixel.
  auto turn = [](double x, double y, tagZelSize from, tagZelSize to, double degrees) {
    const double t = DegreesToRadians(degrees), c = std::cos(t), s = std::sin(t);
    const double dx = x - from.width * 0.5, dy = y - from.height * 0.5;
    return std::pair{ToInt<int64_t>(c * dx - s * dy + 0.5) + to.width / 2,
                     ToInt<int64_t>(c * dy + s * dx + 0.5) + to.height / 2};
  };
  const auto [qx, qy] = turn(point->x, point->y, rotated, upright, -angle);
  // A point that comes from inside the upright picture is left as it is. Others are pulled to the
  // nearest edge pixel there, -5 becoming 0, and turned forward again.
  if (qx >= 0 && qy >= 0 && qx < upright.width && qy < upright.height) {
    if (inside) *inside = 1;
    return kZelError_None;
  }
  const auto edgeX = std::clamp<int64_t>(qx, 0, std::max<int64_t>(int64_t{upright.width} - 1, 0));
  const auto edgeY = std::clamp<int64_t>(qy, 0, std::max<int64_t>(int64_t{upright.height} - 1, 0));
  const auto [x, y] = turn(static_cast<double>(edgeX), static_cast<double>(edgeY), upright, rotated, angle);
  *point = {static_cast<int32_t>(x), static_cast<int32_t>(y)};
  return kZelError_None;
}

ZelError ZelRotatePointAboutCenter(double degrees, tagZelSize from, tagZelSize to, const tagZelFPoint& point,
                                   tagZelFPoint* result) {
  if (!result) return kZelError_NullPointer;
  const double dx = point.x - from.width * 0.5, dy = point.y - from.height * 0.5;
  // Turns clockwise, with y downwards, from the middle of one picture to that of the other: by 90
  // degrees from 6000 by 4000 to 4000 by 6000, the point (6000, 2000) goes to (2000, 6000).
  const double t = DegreesToRadians(degrees), c = std::cos(t), s = std::sin(t);
  *result = {c * dx - s * dy + to.width * 0.5, c * dy + s * dx + to.height * 0.5};
  return kZelError_None;
}

ZelError ZelTransformRectToSource(ICZelPropertyContainer* settings, CZelProcessData* process, const tagZelFRect& rect,
                                  tagZelFRect* result, const ZelImageAreaRecord* instead) {
  if (!settings) return kZelError_PartMissing;
  if (!result) return kZelError_NullPointer;
  ZelImageAreaRecord area;
  if (const ZelError error = ReadArea(*settings, instead, &area); error != kZelError_None) return error;
  const tagZelFPoint captured{static_cast<double>(area.validWidth), static_cast<double>(area.validHeight)};
  tagZelFPoint corrected = captured;
  double scale = 1.0;
  const auto lens = LensGeometry::Of(*settings, process, 6400);
  if (lens.table) {
    const ZelError error = ZelCalcDistortionCorrectedSize(MappingOf(lens), captured, *settings, &corrected, &scale);
    if (error != kZelError_None) return error;
  }

  const double angle = TotalRotationOf(*settings);
  // Works on a copy, so the caller may pass one rectangle as both input and result, as
  // ZelCalcSourceRectForOutputRect does; on an error the result is untouched.
  tagZelFRect r = rect;
  if (angle != 0) {
    const tagZelFPoint rotated = RotatedSize(corrected, angle);
    const tagZelFPoint box = RotatedSize({r.width, r.height}, -angle);
    const double t = DegreesToRadians(-angle), c = std::cos(t), s = std::sin(t);
    // Turns the middle of the rectangle back and sets the box of the turned rectangle around it.
    // At 90 degrees and a corrected size of 6000 by 4000, {0, 0, 1000, 2000} becomes {0, 3000,
    // 2000, 1000}.
    const double dx = r.x + r.width / 2 - rotated.x / 2, dy = r.y + r.height / 2 - rotated.y / 2;
    r = {c * dx - s * dy + corrected.x / 2 - box.x / 2, c * dy + s * dx + corrected.y / 2 - box.y / 2, box.x, box.y};
    // What hangs over on the left or top is cut off, -50 with width 300 becoming 0 with 250;
    // KeepInside alone would shift it inwards at full width. The width has to change before x is
    // cleared.
    if (r.x < 0) r.width += r.x, r.x = 0;
    if (r.y < 0) r.height += r.y, r.y = 0;
    KeepInside(&r, corrected);
  }
  const bool hasLens = lens.table || settings->GetValuePointer(kZelPropertyCompactLensEntry) ||
                       settings->GetValuePointer(kZelPropertyCompactDistortionCurve);
  if (hasLens) {
    // Also needed without a turn, when nothing has brought the rectangle into the corrected
    // picture yet.
    KeepInside(&r, corrected);
    if (const ZelError error = MapThroughLens(*settings, lens, scale, captured, &r); error != kZelError_None)
      return error;
  }
  *result = r;
  return kZelError_None;
}

ZelError ZelCalcSourceRectForOutputRect(CZelPropertyServer& server, ZelPropertyID sizeId, const tagZelRect& request,
                                        tagZelSize outputSize, tagZelFRect* source, tagZelFPoint* sourceSize) {
  const double x = request.x, y = request.y;
  const double width = static_cast<uint32_t>(request.width), height = static_cast<uint32_t>(request.height);
  // This level takes its region straight from the request, without lens or rotation.
  if (ZelIsFastPreviewFirstLevel(server.values.sequenceType, server.values.level)) {
    if (source) *source = {x, y, width, height};
    if (sourceSize) *sourceSize = {static_cast<double>(outputSize.width), static_cast<double>(outputSize.height)};
    return kZelError_None;
  }
  constexpr auto kLensOnly = static_cast<uint32_t>(kZelSizeIndex_LensOnly);
  tagZelSize main{}, wanted{};
  if (const ZelError error = server.Get(prop::TrimmedSize, &main, kLensOnly); error != kZelError_None) return error;
  if (const ZelError error = server.GetPropertyData(sizeId, kLensOnly, sizeof wanted, &wanted); error != kZelError_None)
    return error;
  if (!main.width || !main.height || !wanted.width || !wanted.height) return kZelError_NullPointer;
  const double sx = static_cast<double>(wanted.width) / main.width;
  const double sy = static_cast<double>(wanted.height) / main.height;
  // The request counts in the turned picture.
  const int32_t turn = ZelNormalizeAngle360(static_cast<int32_t>(server.GetOr(prop::Orientation, 0)));
  const bool lying = turn % 180 != 0;
  // The width of a picture on its side runs along the height of the unturned one, so the ratios
  // swap for quarter turns.
  const double across = lying ? sy : sx, down = lying ? sx : sy;
  tagZelFRect r{x / across, y / down, width / across, height / down};
  // What reaches outside is moved inside, as in an upright photo; straightened ones show it black.
  if (turn != 0 && server.GetOr(prop::FineRotation, 0) == 0)
    KeepInside(&r, {1.0 * (lying ? main.height : main.width), 1.0 * (lying ? main.width : main.height)});
  const auto asked = server.values.requestedSequenceType;
  // Histograms cover the whole picture, whatever region was asked for.
  if (asked == kZelProcessSequenceType_RGBHistogram || asked == kZelProcessSequenceType_RAWHistogram) {
    tagZelSize whole{};
    if (const ZelError error = server.Get(prop::TrimmedSize, &whole); error != kZelError_None) return error;
    r = {0, 0, static_cast<double>(whole.width), static_cast<double>(whole.height)};
  }
  const ZelLayers layers = server.layers();
  CZelCombinedRecipe view(layers.memory, layers.file, layers.atCapture, layers.parse, nullptr);
  if (const ZelError error = ZelTransformRectToSource(&view, server.processData(), r, &r); error != kZelError_None)
    return error;
  // Both are divisors below.
  if (width == 0 || height == 0) return kZelError_NullPointer;
  // The region is back in the unturned picture, so sx and sy apply unswapped.
  r = {r.x * sx, r.y * sy, r.width * sx, r.height * sy};
  if (source) *source = r;
  // Keeps the number of output pixels for each requested one: an output 800 wide for a request of
  // 400 and a source of 440 gives 880.
  if (sourceSize) *sourceSize = {outputSize.width * r.width / width, outputSize.height * r.height / height};
  return kZelError_None;
}
