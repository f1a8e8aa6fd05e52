// Where a request lies in its source. This is the one place that knows: it measures the request, finds it in whatever
// picture a develop starts from, and tells the steps and the finish through RunValues::sourceArea.
#include <algorithm>
#include <cmath>

#include "base/fpoint.h"
#include "camera/raw_levels.h"
#include "camera/request_names.h"
#include "pipeline/develop_server.h"
#include "proc/lens/distortion.h"
#include "property/image_area_record.h"
#include "retouch/line_walk.h"
#include "run/geometry/output_geometry.h"
#include "run/geometry/reduction.h"

using namespace zel;

namespace {

ZelImageAreaRecord SensorArea(CZelPropertyServer& run) {
  ZelImageAreaRecord area{};
  if (run.Get(prop::ImageArea, &area) != kZelError_None) throw CZelException(kZelError_DataMissing);
  if (run.values.imageSource == kZelImageSrc_Thumbnail) {
    ZelImageAreaRecord reduced{};
    if (run.Get(prop::ReducedImageArea, &reduced) == kZelError_None) area.x = reduced.x, area.y = reduced.y;
  }
  return area;
}

// The finish samples the developed picture between its pixels.
bool IsResampled(CZelPropertyServer& run) {
  const RunValues& values = run.values;
  if (values.sequenceType == kZelProcessSequenceType_Decode || values.sequenceType == kZelProcessSequenceType_CVX ||
      ZelIsFastPreviewFirstLevel(values.sequenceType, values.level))
    return false;
  bool needed = false;
  IfPossible(CZelDistortionCorrectionProc::IsNeeded(run, needed));  // the finish reports a refusal
  return needed;
}

tagZelFRect Around(const tagZelFRect& a, const tagZelFRect& b) {
  const double left = std::min(a.x, b.x), top = std::min(a.y, b.y);
  return {left, top, std::max(a.x + a.width, b.x + b.width) - left, std::max(a.y + a.height, b.y + b.height) - top};
}

// Adds the neighbours that the sampling reads, on a grid that falls on whole pixels at every ratio. Never empty: a part
// that shows nothing but an empty corner still needs a picture.
void GrowForSampling(double& start, double& length, uint32_t whole, double scale) {
  constexpr double kGrid = 8, kReach = 4;
  const double reach = kReach / std::min(scale, 1.0), lastCell = std::floor(std::max(whole - kGrid, 0.0) / kGrid);
  const double first = std::clamp(std::floor((start - reach) / kGrid), 0.0, lastCell) * kGrid;
  const double end = std::max(std::ceil((start + length + reach) / kGrid) * kGrid, first + kGrid);
  start = first;
  length = std::min<double>(end, whole) - first;
}

// The same limits as those of a valid rectangle: too large sides shrink, then the rectangle moves inside.
void FitSide(double start, double length, uint32_t whole, int32_t& first, int32_t& count) {
  const auto most = static_cast<int32_t>(std::max(whole, 1u));
  count = std::isfinite(length) ? std::clamp(ToInt(length + 0.5), 1, most) : most;
  first = std::clamp(ToInt(start + 0.5), 0, most - count);
}

}  // namespace

tagZelSize zel::SourceSizeOf(CZelPropertyServer& run, int32_t sizeIndex) {
  const auto size = ZelSizePropertyOfSource(run.values.imageSource);
  if (size.id == 0) throw CZelException(kZelError_NullPointer);
  return run.Require(size, sizeIndex);
}

CZelDevelopServer::Area CZelDevelopServer::MeasureRequest(const Area* given) const {
  const RunValues& values = run().values;
  Area area = given ? *given : Area{};
  area.scale = stage_.values.requestScale = GetOutputScale();
  const tagZelSize shown = SourceSizeOf(run(), kZelSizeIndex_Full);
  const tagZelSize full = run().Require(prop::TrimmedSize);
  if (full.width == 0) throw CZelException(kZelError_DataMissing);
  area.trimFactor = shown.width * area.scale / full.width;
  if (!given) {
    tagZelFRect& r = area.rect;
    Check(ZelCalcSourceRectForOutputRect(run(), ZelSizePropertyOfSource(values.imageSource), values.sourceRect,
                                         values.outputSize, &r, &area.size));
    if (IsResampled(run())) {
      if (const auto sampled = CZelDistortionCorrectionProc::AreaBehindLens(run())) r = Around(r, *sampled);
      const tagZelSize stored = SourceSizeOf(run(), kZelSizeIndex_Stored);
      GrowForSampling(r.x, r.width, stored.width, area.scale);
      GrowForSampling(r.y, r.height, stored.height, area.scale);
    } else {
      r = {std::round(r.x), std::round(r.y), std::round(r.width), std::round(r.height)};
      // A rectangle that reaches outside the photo is moved inside, and its retouching with it.
      if (!ZelIsFastPreviewFirstLevel(values.sequenceType, values.level)) {
        const tagZelFRect inside = ShownPart(values.sourceRect, shown);
        stage_.values.sourceRect.x = ToInt(inside.x), stage_.values.sourceRect.y = ToInt(inside.y);
      }
    }
  }
  TellSourceArea(area.rect, area);
  return area;
}

void CZelDevelopServer::TellSourceArea(const tagZelFRect& rect, const Area& area) const {
  stage_.values.sourceArea = rect;
  const ZelImageAreaRecord sensor = SensorArea(run());
  const double f = area.trimFactor;
  CZelProcessData* process = run().processData();
  if (!process) return;
  Check(process->Set(prop::RunOrigin, {sensor.x * f + area.scale * rect.x, sensor.y * f + area.scale * rect.y}));
  Check(process->Set(prop::RunCenter, {((sensor.validWidth - 1.0) * 0.5 + sensor.x) * f,
                                       ((sensor.validHeight - 1.0) * 0.5 + sensor.y) * f}));
  const bool mosaic = IsRawDevelop(run()) && run().GetOr(prop::IsSmallRaw, 0) != 1;
  const bool uncut = rect.width >= sensor.validWidth && rect.height >= sensor.validHeight;
  tagZelPoint clipped{};
  const tagZelPoint padded = ZelCalcPaddedOrigin({sensor.x, sensor.y}, {rect.x, rect.y}, &clipped, mosaic, false);
  const auto number = [](const tagZelPoint& p) {
    return tagZelFPoint{static_cast<double>(p.x), static_cast<double>(p.y)};
  };
  Check(process->Set(prop::RunPaddedOrigin, number(uncut ? tagZelPoint{} : padded)));
  Check(process->Set(prop::RunClippedAmount, number(clipped)));
}

void CZelDevelopServer::WorkAtScale(double scale) const {
  stage_.values.freeScale = scale;
  stage_.values.ratio = kZelProcessRatio_Unknown;
}

tagZelFRect CZelDevelopServer::ShownPart(const tagZelRect& asked, tagZelSize photo) {
  tagZelRect shown{};
  FitSide(asked.x, static_cast<uint32_t>(asked.width), photo.width, shown.x, shown.width);
  FitSide(asked.y, static_cast<uint32_t>(asked.height), photo.height, shown.y, shown.height);
  return ToFRect(shown);
}

bool CZelDevelopServer::HoldsRequest(const CZelImage& input, double scale) const {
  if (!ZelIsFastPreviewFirstLevel(input.processSequenceType, input.processLevel)) return true;
  const RunValues& values = run().values;
  tagZelFRect needed{};
  Check(ZelCalcSourceRectForOutputRect(run(), ZelSizePropertyOfSource(values.imageSource), values.sourceRect,
                                       values.outputSize, &needed, nullptr));
  const auto whole = [](const tagZelFRect& r) { return Rect{ToInt(r.x), ToInt(r.y), ToInt(r.width), ToInt(r.height)}; };
  const Rect part =
      whole(needed).Intersect(Rect::Of({input.develop.sourceSize.width, input.develop.sourceSize.height}));
  // Hosts may round rectangles to the pixels of a reduced picture.
  const int64_t reach = ToInt(2 / std::clamp(std::min(input.scale, scale), 0.01, 1.0));
  return part.empty() || Grown(whole(input.develop.requestedRect), reach).Contains(part);
}

tagZelRect CZelDevelopServer::FindArea(const CZelImage& image, const Area& area, double imageScale) const {
  tagZelSize size{image.ValidWidth(), image.ValidHeight()};
  if (image.colorModel == kZelColorModel_Mosaic) {
    const double shrunk = ZelGetRawSizeScale(run().GetOr(prop::RawSizeCode, 1));
    size = {ToInt<uint32_t>(size.width * shrunk), ToInt<uint32_t>(size.height * shrunk)};
  }
  // The first level of a preview says which part of the source it shows.
  const bool placed = ZelIsFastPreviewFirstLevel(image.processSequenceType, image.processLevel);
  const tagZelFRect shown = placed ? image.develop.requestedRect : tagZelFRect{};
  const double s = imageScale;
  tagZelRect part{};
  FitSide((area.rect.x - shown.x) * s, area.rect.width * s, size.width, part.x, part.width);
  FitSide((area.rect.y - shown.y) * s, area.rect.height * s, size.height, part.y, part.height);

  // Any other picture that is no larger than the area is the area: an earlier stage has cut it.
  const bool all = static_cast<uint32_t>(part.width) == size.width && static_cast<uint32_t>(part.height) == size.height;
  if (!all) {
    TellSourceArea({shown.x + part.x / s, shown.y + part.y / s, part.width / s, part.height / s}, area);
  } else if (placed) {
    TellSourceArea(shown, area);
  }
  return part;
}
