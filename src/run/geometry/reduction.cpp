#include "run/geometry/reduction.h"

#include <algorithm>

#include "base/numbers.h"

using zel::ToInt;

namespace {
constexpr int32_t WindowMargin(bool wide) { return wide ? 128 : 48; }
}  // namespace

ZelError ZelSelectProcessRatio(const tagZelRect& source, uint32_t targetWidth, uint32_t* ratio, tagZelFRect* scaled,
                               bool atLeastHalf) {
  const double width = static_cast<uint32_t>(source.width), height = static_cast<uint32_t>(source.height);
  const double r = targetWidth / width;  // an empty source gives infinity or no number: full size, or an eighth
  uint32_t chosen = r > 0.5     ? kZelProcessRatio_Full
                    : r > 0.25  ? kZelProcessRatio_Half
                    : r > 0.125 ? kZelProcessRatio_Quarter
                                : kZelProcessRatio_Eighth;
  if (atLeastHalf && r < 0.5) chosen = kZelProcessRatio_Half;
  const double scale = chosen == kZelProcessRatio_Full      ? 1.0
                       : chosen == kZelProcessRatio_Half    ? 0.5
                       : chosen == kZelProcessRatio_Quarter ? 0.25
                                                            : 0.125;
  if (ratio) *ratio = chosen;
  if (scaled) *scaled = {source.x * scale, source.y * scale, width * scale, height * scale};
  return kZelError_None;
}

uint32_t ZelSelectReductionLevel(const zel::RunValues& run) {
  if (run.ratio != kZelProcessRatio_Unknown) return run.ratio;
  const double s = run.freeScale;
  return s > 6 ? 7 : s > 3 ? 6 : s > 1.5 ? 5 : s > 0.75 ? 1 : s > 0.375 ? 2 : s > 0.1875 ? 3 : 4;
}

tagZelPoint ZelCalcPaddedOrigin(const tagZelPoint& tile, const tagZelFPoint& point, tagZelPoint* clipped, bool even,
                                bool wide) {
  const int32_t margin = WindowMargin(wide);
  auto axis = [&](int32_t origin, double at, int32_t* cut) {
    int64_t start = int64_t{origin} - margin + ToInt(at + 0.5);
    if (even) start = start / 2 * 2;
    *cut = start < 0 ? static_cast<int32_t>(margin - std::min<int64_t>(-start, INT32_MAX)) : 0;
    return static_cast<int32_t>(std::clamp<int64_t>(start, 0, INT32_MAX));
  };
  tagZelPoint cut{};
  const tagZelPoint result{axis(tile.x, point.x, &cut.x), axis(tile.y, point.y, &cut.y)};
  if (clipped) *clipped = cut;
  return result;
}

double ZelMapGainToPercent(int32_t gain, uint32_t modelIndex, uint32_t iso) {
  const double g = gain / 1024.0;
  const double limit = modelIndex >= 100 && iso >= 204800 ? 5 : 10;
  if (g <= 0) return 0;
  if (g <= 1) return 1;
  if (g <= 2) return (g - 1) * 49 + 1;
  return (std::min(g, limit) - 2) / (limit - 2) * 50 + 50;
}
