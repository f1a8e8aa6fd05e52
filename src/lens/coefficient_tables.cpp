/*
 * Turns the few points of a lens entry into dense integer tables whose index is a radius: light,
 * colour shift and distortion. An entry either brings its own number of points, joined mainly by
 * straight lines, or has six, through which splines go. Each builder works in doubles and converts
 * at the end, so a table stays untouched when the result is false. A distortion table has two
 * parts: the forward one holds the relative change at each undistorted radius, the inverse one
 * behind it the undistorted radius for each distorted one.
 */
#include "lens/coefficient_tables.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/spline.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "lens/lens_description.h"
#include "lens/radial_distortion.h"

namespace zel {
namespace {

constexpr size_t kFirstGeneration = 6;  // points of a spline
// Stretches the stored radii a little: 4095 becomes 4096.
constexpr double kUnit = 4096.0 / 4095;
constexpr double kInverseEnd = kInverseEntries;

// Such an entry counts its own points. For the others the count fields are not read, and
// kFirstGeneration holds.
bool BringsPoints(const ZelLensEntry& entry) { return entry.isUseLensEntry2 == 1; }

struct Points {
  std::vector<double> x, y;

  void Add(double px, double py) { x.push_back(px), y.push_back(py); }
  size_t size() const { return x.size(); }
  Spline ToSpline() const { return Spline(x, y); }
};

// The straight line through two points; where their radii coincide, the value of the second holds.
struct Line {
  double slope, offset;
  static Line Through(double x0, double y0, double x1, double y1) {
    if (x0 == x1) return {0, y1};
    const double slope = (y1 - y0) / (x1 - x0);
    return {slope, y0 - x0 * slope};
  }
  double At(double x) const { return slope * x + offset; }
};

void StoreMillionths(std::span<const double> values, std::span<int32_t> table) {
  for (size_t i = 0; i < values.size(); ++i) table[i] = ToInt(values[i] * 1e6 + 0.5);
}
int32_t Rounded(double value) { return ToInt(value < 0 ? value - 0.5 : value + 0.5); }

Points VignettingPoints(const ZelLensEntry& entry, size_t count) {
  Points points;
  for (size_t k = 0; k < count; ++k) points.Add(entry.VignettingBase[k], entry.Vignetting[k] / 8191.0);
  return points;
}

// 16384 means no change and 32767 means 0.8.
double DistortionOf(int16_t value) { return (value - 16384) * 0.8 / 16383; }
// 4096 also counts as no shift; by the formula it would be -0.15.
double ShiftOf(int16_t value) { return value == 4096 ? 0 : (value - 16384) * 0.2 / 16384; }

// For each distorted radius the undistorted one, by walking outwards through the forward part.
void InvertForwardPart(std::span<double> work) {
  const auto distorted = [&](int32_t j) { return (1 + work[static_cast<size_t>(j)]) * j; };
  // Not set back for the next `t`, which may fall into the same interval again. With distorted
  // radii 98.5 at 100 and 99.5 at 101, `t` = 99 gives 100.5. Once a `t` finds no interval, `j` is
  // at the end, and all later ones get kForwardEntries too.
  int32_t j = 0;
  for (int32_t t = 0; t < kInverseEntries; ++t) {
    double found = kForwardEntries;
    for (; j + 1 < kForwardEntries; ++j) {
      // The braces matter: with a list minmax returns values, with two arguments references to
      // temporaries that are gone. The test below also ensures that `upper` exceeds `lower`, so
      // the division is never by zero.
      const auto [lower, upper] = std::minmax({distorted(j), distorted(j + 1)});
      if (t < lower || t >= upper) continue;
      found = j + (t - lower) / (upper - lower);
      break;
    }
    work[static_cast<size_t>(kForwardEntries + t)] = found;
  }
}

void DistortionOfWideLens(const ZelLensEntry& entry, std::span<double> work) {
  Points points;
  for (size_t k = 0; k < kFirstGeneration; ++k) points.Add(entry.DistortionBase[k], DistortionOf(entry.Distortion[k]));
  // A seventh point, as far beyond the sixth as that is from the fifth, guides the spline
  // outwards. It continues the distorted radius, not the change: 0.1 at 3000 and 0.2 at 4000 are
  // radii 3300 and 4800, hence 6300 at 5000, a change of 0.26.
  const double x5 = points.x[4], x6 = points.x[5], x7 = 2 * x6 - x5;
  const double radius = x5 == x6 ? 0 : Line::Through(x5, x5 * (1 + points.y[4]), x6, x6 * (1 + points.y[5])).At(x7);
  points.Add(x7, x7 == 0 ? 0 : (radius - x7) / x7);
  points.ToSpline().Sample(0, 1, work.first(kForwardEntries));
  InvertForwardPart(work);
}

void DistortionOfSixPoints(const ZelLensEntry& entry, std::span<double> work) {
  Points forward, inverse;
  for (size_t k = 0; k < kFirstGeneration; ++k) {
    const double base = entry.DistortionBase[k], d = DistortionOf(entry.Distortion[k]);
    forward.Add(base * kUnit, base < kForwardEntries ? d : 0);
    // The same point with its axes swapped: base 4095 with a change of 0.1 goes from 4504.5 back
    // to 4096. The change counts here even where the forward part takes 0.
    inverse.Add(std::min((1 + d) * base, kInverseEnd), base * kUnit);
  }
  const auto end = static_cast<size_t>(std::clamp(ToInt(forward.x[5]), 4096, kForwardEntries));
  forward.ToSpline().Sample(0, 1, work.first(end));
  // Beyond the last point, but not before entry 4096, a straight line replaces the spline.
  const Line tail = Line::Through(forward.x[4], forward.y[4], forward.x[5], forward.y[5]);
  for (size_t i = end; i < kForwardEntries; ++i) work[i] = tail.At(static_cast<double>(i));
  inverse.ToSpline().Sample(0, 1, work.subspan(kForwardEntries, kInverseEntries));
}

// Newest cameras: a smooth curve of the relative change, which stays what it is beyond the last point.
void SmoothForwardPart(const Points& points, std::span<double> forward) {
  points.ToSpline().Sample(0, 1, forward);
  const auto end = static_cast<size_t>(std::clamp(ToInt(points.x.back()), 0, kForwardEntries));
  std::fill(forward.begin() + static_cast<std::ptrdiff_t>(end), forward.end(), points.y.back());
}

void DistortionFromPoints(const ZelLensEntry& entry, size_t count, uint32_t modelIndex, std::span<double> work) {
  const bool smooth = ZelIsGen100GroupGeneration(modelIndex);
  const bool byRadius = modelIndex == 94 || modelIndex >= 97;  // the points give the distorted radius itself
  Points forward, inverse;
  for (size_t k = 0; k < count; ++k) {
    const double base = entry.DistortionBase[k], x = base * kUnit;
    const double d = base < kForwardEntries ? DistortionOf(entry.Distortion[k]) : 0;
    // With `byRadius` the lines join distorted radii, which the end of the forward part turns back
    // into changes: 0.1 at 4096 is stored as 4505.6, and 4505.6 / 4096 - 1 is 0.1 again.
    forward.Add(x, byRadius && !smooth ? (1 + d) * x : d);
    inverse.Add(std::min((1 + DistortionOf(entry.Distortion[k])) * base, kInverseEnd), x);
  }
  const std::span<double> table = work.first(kForwardEntries);
  if (smooth) {
    SmoothForwardPart(forward, table);
  } else {
    FillPiecewiseLinearTable(forward.x, forward.y, table, byRadius);
    const size_t n = count - 1;
    // For distorted radii, a line from the origin means that the change stays constant beyond the
    // last point. Needs two points, which BuildDistortionCoefficients ensures.
    const Line tail = modelIndex < 94 ? Line::Through(forward.x[n - 1], forward.y[n - 1], forward.x[n], forward.y[n])
                                      : Line::Through(0, 0, forward.x[n], forward.y[n]);
    const double last = entry.DistortionBase[n];
    // Replaces what FillPiecewiseLinearTable wrote from here on. When the last point lies further
    // in, the entries between it and 4095 keep that function's own extension.
    for (auto i = static_cast<size_t>(last > 4096 ? last : 4095); i < table.size(); ++i)
      table[i] = tail.At(static_cast<double>(i));
    if (byRadius) {
      table[0] = 0;
      for (size_t i = 1; i < table.size(); ++i) table[i] = table[i] / static_cast<double>(i) - 1;
    }
  }
  FillPiecewiseLinearTable(inverse.x, inverse.y, work.subspan(kForwardEntries, kInverseEntries), true);
}

}  // namespace

void FillPiecewiseLinearTable(std::span<const double> x, std::span<const double> y, std::span<double> table,
                              bool fromOrigin) {
  if (x.empty() || table.empty()) return;
  const auto length = static_cast<int32_t>(table.size());
  const auto place = [&](double radius) { return std::clamp(ToInt(radius), 0, length); };
  const Line start = fromOrigin && x[0] > 0 ? Line::Through(0, 0, x[0], y[0]) : Line{0, y[0]};
  for (int32_t j = 0; j < place(x[0]); ++j) table[static_cast<size_t>(j)] = start.At(j);

  // One past the last entry that a segment wrote. A segment whose end does not lie beyond its
  // start writes nothing.
  int32_t written = place(x[0]);
  for (size_t k = 1; k < x.size(); ++k) {
    const Line line = Line::Through(x[k - 1], y[k - 1], x[k], y[k]);
    for (int32_t j = place(x[k - 1]); j < length && j < x[k]; ++j) {
      table[static_cast<size_t>(j)] = line.At(j);
      written = j + 1;
    }
  }
  const size_t n = x.size() - 1;
  // Carries the last segment on: points (0, 0) and (10, 1) give 1.4 at entry 14. If the last two
  // radii coincide, or there is one point only, the tail is level.
  const Line tail = n == 0 ? Line{0, y[0]} : Line::Through(x[n - 1], y[n - 1], x[n], y[n]);
  for (int32_t j = std::min(written, place(x[n])); j < length; ++j) table[static_cast<size_t>(j)] = tail.At(j);
}

bool BuildVignettingCoefficients(const ZelLensEntry& entry, std::span<int32_t> table) {
  std::vector<double> light(table.size());
  if (BringsPoints(entry)) {
    // Has to come before the conversion to size_t, where a negative count would become huge and
    // pass as kMaxVignetting.
    if (entry.VignettingNum <= 0) return false;
    const Points points = VignettingPoints(entry, std::min<size_t>(entry.VignettingNum, ZelLensEntry::kMaxVignetting));
    FillPiecewiseLinearTable(points.x, points.y, light);
    StoreMillionths(light, table);
    return true;
  }
  // The mean of a spline and of straight lines, which hold the spline's end down.
  const Points six = VignettingPoints(entry, kFirstGeneration), five = VignettingPoints(entry, kFirstGeneration - 1);
  five.ToSpline().Sample(0, 1, light);
  // The lines start with full light in the centre and stay level after the sixth point. With a
  // first point of 0.9 at 1000, the line gives 0.95 at 500; a spline value of 0.97 there makes the
  // mean 0.96.
  double x0 = 0, y0 = 1;
  size_t next = 0;
  for (size_t i = 0; i < light.size(); ++i) {
    const auto x = static_cast<double>(i);
    while (next < six.size() && six.x[next] <= x) x0 = six.x[next], y0 = six.y[next], ++next;
    const double line = next == six.size() ? six.y.back() : Line::Through(x0, y0, six.x[next], six.y[next]).At(x);
    light[i] = (light[i] + line) / 2;
    if (entry.lensID == 490) light[i] = std::max(light[i], 0.3);
  }
  StoreMillionths(light, table);
  return true;
}

bool BuildChromaticAberrationCoefficients(const ZelLensEntry& entry, ZelAberrationColour colour,
                                          std::span<int32_t> table) {
  const bool red = colour == ZelAberrationColour::Red;
  const int16_t* const shifts = red ? entry.ChromaticAberrationR : entry.ChromaticAberrationB;
  if (BringsPoints(entry) && entry.ChromaticAberrationNum <= 0) return false;
  const size_t count =
      BringsPoints(entry) ? std::min<size_t>(entry.ChromaticAberrationNum, ZelLensEntry::kMaxOthers) : kFirstGeneration;
  Points points;
  for (size_t k = 0; k < count; ++k) points.Add(entry.ChromaticAberrationBase[k], ShiftOf(shifts[k]));
  std::vector<double> shift(table.size() / 2);
  if (BringsPoints(entry)) {
    FillPiecewiseLinearTable(points.x, points.y, shift);
  } else {
    points.ToSpline().Sample(0, 1, shift);
    // A spline can swing beyond its points; the limits are about what ShiftOf gives for stored
    // values from 0 to 32767.
    for (double& s : shift) s = std::clamp(s, -0.2, 0.2);
  }
  // Red and blue share the table, so a full one takes a call for each colour; neither touches the
  // other's half.
  StoreMillionths(shift, red ? table.first(shift.size()) : table.last(shift.size()));
  return true;
}

bool BuildDistortionCoefficients(const ZelLensEntry& entry, uint32_t modelId, std::span<int32_t> table) {
  // `table` must have room for kForwardEntries and kInverseEntries together, since the helpers cut
  // `work` at these lengths.
  std::vector<double> work(table.size());
  if (BringsPoints(entry)) {
    if (entry.DistortionNum < 2) return false;
    DistortionFromPoints(entry, std::min<size_t>(entry.DistortionNum, ZelLensEntry::kMaxOthers), GetModelIndex(modelId),
                         work);
  } else if (IsLens13Or490(entry.lensID)) {
    DistortionOfWideLens(entry, work);
  } else {
    DistortionOfSixPoints(entry, work);
  }
  // Overrides the last inverse radius whatever was worked out, so the table always ends with
  // 100000.
  work.back() = 1.0;
  // Inverse entries are whole radii, not small changes: 4096 times 1e6 would overflow an int32_t,
  // while times 1e5 it fits.
  for (size_t i = 0; i < table.size(); ++i) table[i] = Rounded(work[i] * (i < kForwardEntries ? 1e6 : 1e5));
  return true;
}

}  // namespace zel
