/*
 * Presses the range of a picture's luma into that of a display, by a curve that depends on the
 * picture's peak, and scales the colour differences along with it. CurveFor turns the curve points
 * for the peak into a table on 14-bit codes, and CompressRow applies it to one row in place.
 * HdrCompressionOperation enlarges a small copy to serve as the surroundings, while
 * ApplyFixedCurve hands over the luma itself. Both take the peak from the picture they change, so
 * it has to be set beforehand.
 */
#include "proc/colour/hdr_compression.h"

#include <cmath>
#include <vector>

#include "base/levels.h"
#include "base/vectorised.h"
#include "colour/curves/curve_tables.h"
#include "image/resample.h"
#include "proc/colour/hdr_tables.h"
#include "proc/detail/lighting/stops.h"
#include "proc/detail/work_planes.h"
#include "proc/reported_rows.h"

namespace zel {
namespace {

constexpr int32_t kHighest = 16383;

// The curve points are linear light while luma is coded, so both axes go through the sRGB curve
// first: light 0.18 gives 0.4614 and so code 7558.
std::vector<uint32_t> CurveFor(const CZelImage& picture) {
  ZelHdrToneCurve curve;
  ZelGetHdrToneCurvePoints(HdrPeakOf(picture), &curve);
  const auto coded = [](double v) {
    const double code = v < 0.0031308 ? 12.92 * v : 1.055 * std::pow(v, 1 / 2.4) - 0.055;
    return static_cast<int32_t>(std::clamp(code * kHighest, 0.0, 1.0 * kHighest) + 0.5);
  };
  ZelCurvePoint32 points[18];
  for (int i = 0; i < 18; ++i) points[i] = {coded(curve.x[i]), coded(curve.y[i])};
  std::vector<uint32_t> table(kHighest + 1);
  ZelBuildSplineCurveTable(points, 18, table.data(), kHighest + 1, kHighest + 1, true);
  return table;
}

// Each pixel changes by the factor that the curve has for its base: its surroundings where it differs from them by
// texture only, else the pixel itself.
ZEL_VECTORISED void CompressRow(const CZelImage& picture, int32_t y, const uint16_t* surroundings,
                                const uint32_t* curve) {
  constexpr float kTexture = 0.08f;  // of the code
  uint16_t* luma = picture.Samples<uint16_t>(0)[y];
  int16_t *blue = picture.Samples<int16_t>(1)[y], *red = picture.Samples<int16_t>(2)[y];
  const auto width = static_cast<int32_t>(picture.width);
#pragma GCC ivdep
  for (int32_t x = 0; x < width; ++x) {
    const int32_t own = std::min<int32_t>(luma[x], kHighest);
    const auto apart = static_cast<float>(std::min<int32_t>(surroundings[x], kHighest) - own);
    // A distance of 8 % of the pixel's code gives 1: for code 9999 that is 800. The 1 added to the
    // code keeps black from dividing by zero.
    const float texture = apart / (kTexture * static_cast<float>(own + 1));
    const int32_t base = own + static_cast<int32_t>(apart * Likeness(texture * texture));
    const double mapped = static_cast<int32_t>(curve[base]), divisor = std::max(base, 1);
    // The differences change by 7/8 of the luma's factor: where base 8000 maps to 6000, luma is
    // multiplied by 0.75 and the differences by 0.65625.
    const double factor = own == 0 ? 1 : mapped / divisor * 896 / 1024;
    luma[x] = static_cast<uint16_t>(std::min(static_cast<int32_t>(mapped * std::max(own, 1) / divisor), kHighest));
    blue[x] = static_cast<int16_t>(std::clamp(static_cast<int32_t>(blue[x] * factor), INT16_MIN, INT16_MAX));
    red[x] = static_cast<int16_t>(std::clamp(static_cast<int32_t>(red[x] * factor), INT16_MIN, INT16_MAX));
  }
}

}  // namespace

uint32_t HdrPeakCodeOf(const CZelImage& picture) {
  constexpr uint32_t kOfCameras = 769 << 6;
  return picture.hdrPeakCode != 0 ? std::min(picture.hdrPeakCode, 65535u) : kOfCameras;
}

double HdrPeakOf(const CZelImage& picture) {
  return std::clamp(PqToLinear(static_cast<int32_t>(HdrPeakCodeOf(picture))), 100.0, 2000.0);
}

void ApplyFixedCurve(CZelImage& differences) {
  const std::vector<uint32_t> curve = CurveFor(differences);
  const Plane<const uint16_t> luma = differences.Samples<const uint16_t>(0);
  // With the luma as its own surroundings the distance is 0, so the base is the pixel itself. One
  // row may serve as both, as each place is read before it is written.
  ForEachRow(luma.height(), [&](int32_t y) { CompressRow(differences, y, luma[y], curve.data()); });
}

ZelError HdrCompressionOperation(const OperationCall& call) {
  const CZelImage &picture = call.output, *small = call.sources[1];
  if (call.sources[0] != &picture || !IsPlanar16(picture) || picture.planeCount != 3 || !small || !IsPlanar16(*small))
    return kZelError_NullPointer;
  const auto surroundings = MakeWorkPlane(picture);
  Check(ResamplePlane(kResample_Linear, 1, 16, small->planes[0], {small->width, small->height}, small->rowBytes,
                      surroundings->planes[0], {picture.width, picture.height}, surroundings->rowBytes));
  const std::vector<uint32_t> curve = CurveFor(picture);
  return ReportedRows(call, static_cast<int32_t>(picture.height), 32, [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) CompressRow(picture, y, LuminancePlane(*surroundings)[y], curve.data());
  });
}

}  // namespace zel
