/*
 * Turns short lists of measured points into dense tables indexed by radius. The builders that
 * return a table check count and divisors, scale the points into a Points, take the length from
 * the last radius and interpolate; the distortion ones finish with ratios to the radius. A count
 * or divisor that fails the check gives an empty table. The maker note builder instead fills a
 * span of the caller and answers false before it has written anything.
 */
#include "lens/radius_tables.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "base/numbers.h"
#include "base/spline.h"
#include "lens/coefficient_tables.h"

namespace zel {
namespace {

constexpr double kLongest = 1 << 20;  // entries; no picture reaches farther

// At least one point, so that front() and back() of the collected points exist in the builders.
bool IsCount(int32_t count) { return count >= 1 && count < kZelCompactPoints; }
// Entry 0 counts too, so a last radius of 99 needs 100 entries. Negative numbers, NaN and anything
// from 1048576 up give 0, which also keeps the cast within its range.
size_t Length(double last) { return last >= 0 && last < kLongest ? static_cast<size_t>(last + 1) : 0; }

struct Points {
  std::vector<double> x, y;
  void Add(double px, double py) { x.push_back(px), y.push_back(py); }
};

enum class Trend { Rising, Falling };

// A spline that never turns back; none where the points have only one radius.
std::vector<double> SplineTable(const Points& points, size_t length, double limit, Trend trend) {
  const Spline spline(points.x, points.y);
  if (spline.size() < 2) return {};
  std::vector<double> table(length);
  spline.Sample(0, 1, table);
  for (size_t i = 0; i < length; ++i) {
    double& value = table[i];
    // NaN fails both comparisons and becomes 0. The next line compares with the neighbour that is
    // already corrected, so a rising 5, 4, 6 becomes 5, 5, 6, and a falling curve that has reached
    // 0 stays there.
    value = value >= limit ? limit - 1 : value > 0 ? value : 0;
    if (i > 0) value = trend == Trend::Rising ? std::max(value, table[i - 1]) : std::min(value, table[i - 1]);
  }
  return table;
}

// Straight ends and parabolas between the middles of neighbouring points, which round the corners of the polyline.
std::vector<double> RoundedTable(const Points& points, size_t length) {
  std::vector<double> table(length);
  const auto fill = [&](double from, double to, auto&& value) {
    // Both ends are included and cut to the table. A segment thus writes the entry it shares with
    // the one before again.
    for (auto i = ToInt<int64_t>(std::max(from, 0.0)); i <= ToInt<int64_t>(to) && i < static_cast<int64_t>(length); ++i)
      table[static_cast<size_t>(i)] = value(static_cast<double>(i));
  };
  const auto line = [&](double x0, double y0, double x1, double y1) {
    fill(x0, x1, [=](double x) { return x0 == x1 ? y0 : (x - x0) * (y1 - y0) / (x1 - x0) + y0; });
  };
  const auto& [x, y] = points;
  const auto middle = [](const std::vector<double>& v, size_t k) { return (v[k] + v[k + 1]) / 2; };
  // Needs at least two points, because middle(x, 0) reads x[1]; the caller comes here only with
  // 17.
  const size_t last = x.size() - 1;
  line(x[0], y[0], middle(x, 0), middle(y, 0));
  for (size_t k = 1; k < last; ++k) {
    const double x0 = middle(x, k - 1), x1 = middle(x, k), y0 = middle(y, k - 1), y1 = middle(y, k);
    const double h = (x1 - x0) / 2, centre = x[k], control = y[k];
    // Radii that do not advance would divide by zero below.
    if (h <= 0) continue;
    // For evenly spaced radii the parabola gives y0 at t = -h and y1 at t = h, so it joins its
    // neighbours. Points (0, 0), (10, 0), (20, 10) have the middles (5, 0) and (15, 5); at 10 the
    // result is (0 + 5 + 0) / 4 = 1.25.
    fill(x0, x1, [=](double at) {
      const double t = at - centre;
      return t * t * (y1 - 2 * control + y0) / (4 * h * h) + t * (y1 - y0) / (2 * h) + (2 * control + y1 + y0) / 4;
    });
  }
  line(middle(x, last - 1), middle(y, last - 1), x[last], y[last]);
  return table;
}

// Makes ratios of radii. Entry 0 would be 0 / 0, so the caller gives its value. `factor` also
// makes up for an index that does not count whole pixels: with tenths, 99 at entry 1000 gives 99 /
// 1000 * 10 = 0.99.
void DivideByRadius(std::vector<double>& table, double centre, double factor) {
  if (table.empty()) return;
  table[0] = centre;
  for (size_t i = 1; i < table.size(); ++i) table[i] = table[i] / static_cast<double>(i) * factor;
}

// Ratios of the radius itself, straight over its square.
std::vector<double> TableOfRatios(const Points& points) {
  // The first value stands wherever no segment writes, as before the first point.
  std::vector<double> table(Length(points.x.back()), points.y.front());
  for (size_t k = 0; k + 1 < points.x.size(); ++k) {
    const double x0 = points.x[k], x1 = points.x[k + 1], y0 = points.y[k], y1 = points.y[k + 1];
    if (!(x1 > x0) || x0 < 0) continue;
    for (auto i = static_cast<size_t>(x0); static_cast<double>(i) <= x1 && i < table.size(); ++i) {
      const auto r = static_cast<double>(i);
      // Linear in r * r: between (0, 1) and (10, 0.9), radius 5 gets 25 * -0.1 / 100 + 1 = 0.975,
      // not 0.95.
      table[i] = (r * r - x0 * x0) * (y1 - y0) / (x1 * x1 - x0 * x0) + y0;
    }
  }
  return table;
}

}  // namespace

// Entries in one range of versions store shifts, which are subtracted from the radius and later
// divided by it. The others store the ratio itself over undivided radii and leave through
// TableOfRatios.
std::vector<double> BuildRadiusScaleTable(const ZelCompactLensEntry& entry,
                                          const ZelCompactLensEntry::Distortion& curve) {
  const bool tellsShifts =
      entry.version >= ZelCompactLensEntry::kLongWords && entry.version <= ZelCompactLensEntry::kTellsDiffraction;
  if (!IsCount(curve.count) || curve.valueDivisor == 0 || (tellsShifts && curve.radiusDivisor == 0)) return {};
  Points points;
  for (int32_t k = 0; k < curve.count; ++k) {
    const double radius = static_cast<double>(curve.points.radii[k]) / (tellsShifts ? curve.radiusDivisor : 1);
    const double value = static_cast<double>(curve.points.values[k]) / curve.valueDivisor;
    points.Add(radius, tellsShifts ? radius - value : value);
  }
  if (!tellsShifts) return TableOfRatios(points);

  constexpr int32_t kRoundedCount = 17;
  const size_t length = Length(std::trunc(points.x.back()));
  const bool bySpline = entry.modelId == 0x3540000 || entry.modelId == 0x3550000;  // two cameras that enlarge nothing
  auto table = bySpline || curve.count != kRoundedCount
                   ? SplineTable(points, length, static_cast<double>(length), Trend::Rising)
                   : RoundedTable(points, length);
  // An enlargement of 1024 gives 0.5 and 0 gives 1; -1024 would divide by zero and counts as none.
  // The centre gets the same factor, so that the table has no jump at entry 0.
  const double factor = bySpline || curve.enlargement == -1024 ? 1.0 : 1024.0 / (curve.enlargement + 1024.0);
  DivideByRadius(table, factor, factor);
  return table;
}

std::vector<double> BuildDistortionTable(const ZelDistortionCurveData& curve) {
  if (!IsCount(curve.count) || curve.valueDivisor == 0 || curve.radiusDivisor == 0) return {};
  Points points;
  for (const auto& point : std::span(curve.points).first(static_cast<size_t>(curve.count))) {
    const double radius = static_cast<double>(point.radius) / curve.radiusDivisor;
    // The spline runs over distorted radii, not ratios: radius 100 with ratio 0.99 becomes 99 at
    // entry 1000, and DivideByRadius makes it 0.99 again.
    points.Add(std::trunc(radius) * 10, radius * (static_cast<double>(point.value) / curve.valueDivisor));
  }
  const size_t length = Length(points.x.back());
  auto table = SplineTable(points, length, static_cast<double>(length), Trend::Rising);
  if (!table.empty()) DivideByRadius(table, table[0], 10);
  return table;
}

// Only the radii follow the scale of the picture. The falling trend keeps ripples of the spline
// from brightening the picture again farther out.
std::vector<double> BuildVignettingTable(const ZelCompactLensEntry::Light& curve, double scale) {
  if (!IsCount(curve.count) || curve.valueDivisor == 0) return {};
  Points points;
  for (int32_t k = 0; k < curve.count; ++k)
    points.Add(curve.points.radii[k] * scale, static_cast<double>(curve.points.values[k]) / curve.valueDivisor);
  const size_t length = Length(points.x.back());
  return SplineTable(points, length, 2.0 * static_cast<double>(length), Trend::Falling);
}

bool BuildVignettingGainTableFromMakerNote(std::span<double, 4096> gains, ByteView radii, ByteView values) {
  const auto word = [](ByteView block, size_t index) {
    uint16_t value = 0;
    // A word that the block does not wholly hold reads as 0, so a short block ends in a count or
    // mark of 0 instead of a read past its end.
    const ByteView part = block.Part(index * 2, 2);
    if (part.size() == 2) std::memcpy(&value, part.data(), 2);
    return value;
  };
  // The values fill words 1 to 115 and the strength follows in word 116, so a larger count would
  // take the strength for a value.
  constexpr size_t kMost = 115, kRadii = 118, kStrength = 116;
  const size_t count = std::min<size_t>(word(radii, 0), kMost);
  if (count == 0 || word(values, 0) != 1) return false;
  std::vector<double> x, y;
  for (size_t k = 0; k < count; ++k) {
    x.push_back(word(radii, kRadii + k));
    y.push_back(word(values, 1 + k) / 8191.0);
  }
  FillPiecewiseLinearTable(x, y, gains);
  const double strength = word(values, kStrength) / 1000.0;
  // Light turns into its inverse, weakened by the strength: 0.5 at strength 500 gives (2 - 1) *
  // 0.5 + 1 = 1.5. No light at all gives 1 instead of a division by zero, and no gain falls below
  // 1.
  for (double& gain : gains) gain = gain > 0 ? std::max(1.0, (1 / gain - 1) * strength + 1) : 1.0;
  return true;
}

}  // namespace zel
