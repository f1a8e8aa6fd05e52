/*
 * Turns the curve settings of the process data into lookup tables. ZelBuildCurveTable finds the
 * row of the wanted kind, checks point counts and table size, and hands over to one builder. The
 * builders convert points and limits to table units, sample a spline or straight lines through
 * them, and hold the result within the output limits. Kinds with a range then pass through
 * ReshapeShadowHighlight, which bends both ends with a second, never falling lookup.
 * ZelBuildSplineCurveTable works on its own, from a plain list of points.
 */
#include "colour/curves/curve_tables.h"

#include <algorithm>
#include <array>
#include <vector>

#include "base/numbers.h"
#include "base/plane_memory.h"
#include "base/spline.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "colour/curves/spline_sampling.h"
#include "colour/curves/tone_levels.h"

namespace zel {
namespace {

// Filled by position, with the high end before the low one on both axes.
struct Range {
  double inputHigh, inputLow, outputHigh, outputLow;
};

struct Reshape {
  double highlight, shadow;
};

// Points in table units. The arrays are fixed, so the count must have been checked against
// kMaxPoints before.
struct PointList {
  std::array<double, ZelCurvePoints::kMaxPoints> x{}, y{};
  size_t count = 0;

  Spline ToSpline() const { return Spline(std::span(x.data(), count), std::span(y.data(), count)); }
};

int32_t Limited(double value, int32_t limit) { return std::min(ToInt(value), limit); }

// Entries up to `start` hold the lower end, the others the curve.
void FillFromSpline(const PointList& points, int32_t start, int32_t low, int32_t high, int32_t* table,
                    int32_t entries) {
  // At least one entry is left to sample, even where the lower limit lies at or past the end of
  // the table.
  start = std::min(start, entries - 1);
  if (start >= 1) std::fill(table, table + start + 1, low);
  SampleRounded(points.ToSpline(), start, 1.0, low, high,
                std::span(table + start, static_cast<size_t>(entries - start)));
}

// Points on 14 bits, range words on 12.
void BuildCurveTable12Bit(const ZelCurvePoints& points, const Range& range, Reshape reshape, int32_t size,
                          int32_t* table, int32_t entries) {
  const double last = size - 1;
  PointList mapped{.count = points.count};
  for (size_t i = 0; i < mapped.count; ++i) {
    // A stored 16383 stands for the upper limit and 0 for the lower one. With limits 0 and 4095
    // and 1024 entries, 8192 lands at 8192 * 1023 / 16383, about 511.5.
    mapped.x[i] = (points.x[i] * (range.inputHigh - range.inputLow) / 16383 + range.inputLow) * last / 4095;
    mapped.y[i] = (points.y[i] * (range.outputHigh - range.outputLow) / 16383 + range.outputLow) * last / 4095;
  }
  FillFromSpline(mapped, Limited(range.inputLow * last / 4095, size - 1),
                 Limited(range.outputLow * last / 4095, size - 1), Limited(range.outputHigh * last / 4095, size - 1),
                 table, entries);
  // Only the first `size` entries are reshaped, though the sampling above fills the whole table of
  // the caller.
  ReshapeShadowHighlight(table, reshape.highlight, reshape.shadow, size, size);
}

void BuildCurveTableWide(const ZelCurvePoints& points, const Range& range, Reshape reshape, int32_t inputScale,
                         int32_t outputScale, int32_t* table, int32_t entries) {
  PointList mapped{.count = points.count};
  for (size_t i = 0; i < mapped.count; ++i) {
    // The point is first placed within the limits on the 14-bit scale, then stretched to the
    // table: 16383 with limits 0 and 4095 stays 16383 and becomes `inputScale`.
    const double x = points.x[i] * (range.inputHigh - range.inputLow) / 4095 + range.inputLow * 16383 / 4095;
    const double y = points.y[i] * (range.outputHigh - range.outputLow) / 4095 + range.outputLow * 16383 / 4095;
    mapped.x[i] = x * inputScale / 16383;
    mapped.y[i] = y * outputScale / 16383;
  }
  FillFromSpline(mapped, Limited(range.inputLow * inputScale / 4095, inputScale),
                 Limited(range.outputLow * outputScale / 4095, outputScale),
                 Limited(range.outputHigh * outputScale / 4095, outputScale), table, entries);
  // The scales are highest values, while the reshaping takes counts, hence the 1: 32767 stands for
  // 32768 entries.
  ReshapeShadowHighlight(table, reshape.highlight, reshape.shadow, inputScale + 1, outputScale + 1);
}

// The output ends where the last point does.
void BuildCurveTableByRange(const ZelCurvePoints& points, double inputHigh, double inputLow, Reshape reshape,
                            int32_t size, int32_t* table, int32_t entries) {
  const double last = size - 1;
  // Reads the last point, so the count must not be 0. The output limits of the block play no part
  // here.
  const int32_t top = ToInt(points.y[points.count - 1] * last / 16383);
  PointList mapped{.count = points.count};
  for (size_t i = 0; i < mapped.count; ++i) {
    mapped.x[i] = (points.x[i] * (inputHigh - inputLow) / 4095 + inputLow * 16383 / 4095) * last / 16383;
    mapped.y[i] = points.y[i] * last / 16383;
  }
  FillFromSpline(mapped, Limited(last * inputLow / 4095, size - 1), 0, top, table, entries);
  // The lookup covers 0 to `top`, so the highlights bend towards the end of this curve and not of
  // the full scale.
  ReshapeShadowHighlight(table, reshape.highlight, reshape.shadow, size, top + 1);
}

// A curve for signed input: the upper half of the table follows the points, the lower half mirrors it, with the sign
// changed for odd curves. The 1024-entry form holds values of +-1023, the other of +-32767.
void BuildMirroredTable(const ZelCurvePoints& points, bool odd, int32_t denominator, int32_t size, int32_t* table) {
  PointList mapped{.count = points.count};
  for (size_t i = 0; i < mapped.count; ++i) {
    // Points after `storedCount` are already in table units. A stored x of 255 with denominator
    // 256 and 1024 entries a side becomes 255 * 1023 / 255 = 1023, and for odd curves a stored y
    // of 127 becomes 32767.
    const bool stored = i < points.storedCount;
    const int32_t x = points.x[i], y = points.y[i];
    mapped.x[i] = stored ? static_cast<int32_t>(int64_t{x} * (size - 1) / (denominator - 1)) : x;
    mapped.y[i] = stored && odd ? static_cast<int32_t>(int64_t{y} * 32767 / 127) : y;
  }
  SampleRounded(mapped.ToSpline(), 0, 1.0, 0, 32767, std::span(table + size, static_cast<size_t>(size)));
  // Entry `size` is input 0, and entry size - i mirrors entry size + i. Entry 0 would need a
  // partner just past the table, so it copies its neighbour.
  for (int32_t i = 1; i < size; ++i) table[i] = odd ? -table[2 * size - i] : table[2 * size - i];
  table[0] = table[1];
  if (size == 1024) {
    for (int32_t i = 0; i < 2 * size; ++i) {
      // One is added away from zero before the division, so 32767 becomes 32768 / 32 = 1024, which
      // the clamp brings to 1023.
      table[i] = std::clamp((table[i] < 0 ? table[i] - 1 : table[i] + 1) / 32, -1023, 1023);
    }
  }
}

// Unlike std::clamp this is defined for crossed limits too: the upper one then wins.
int32_t Between(int64_t value, int32_t low, int32_t high) {
  return static_cast<int32_t>(std::min<int64_t>(std::max<int64_t>(value, low), high));
}

// Entries up to the first point take `min`, those from the last point on `max`. A single point
// therefore makes a step, and no segment is read.
void BuildPointTableLinear(const ZelCurvePoints& points, int32_t divisor, int32_t low, int32_t high, int32_t min,
                           int32_t max, int32_t* table, int32_t size) {
  const auto x = [&](int32_t i) -> int64_t { return points.x[i] / divisor; };
  const auto y = [&](int32_t i) -> int64_t { return points.y[i] / divisor; };
  const int32_t last = points.count - 1;
  int32_t k = 0;
  for (int32_t e = 0; e < size; ++e) {
    if (e <= x(0)) {
      table[e] = min;
    } else if (e < x(last)) {
      // The entries ascend, so the segment moves on by at most one per entry and stops at the last
      // pair.
      if (k + 2 <= last && e > x(k + 1)) ++k;
      const int64_t width = x(k + 1) - x(k);
      const int64_t rise = (y(k + 1) - y(k)) * (e - x(k));
      // Whole-number interpolation: between (100, 200) and (200, 500), entry 150 gets 200 + 300 *
      // 50 / 100 = 350. Points that share an x after the division have no width to divide by.
      table[e] = Between(y(k) + (width == 0 ? rise : rise / width), min, max);
    } else {
      table[e] = max;
    }
  }
  // The limits overrule the points. The lower one is written last and wins where the two overlap.
  for (int32_t e = std::max(high - 1, 0); e < size; ++e) table[e] = max;
  for (int32_t e = 0; e < std::min(low, size); ++e) table[e] = min;
}

void BuildPointTableSpline(const ZelCurvePoints& points, int32_t divisor, int32_t low, int32_t high, int32_t min,
                           int32_t max, int32_t* table, int32_t size) {
  PointList mapped{.count = points.count};
  for (size_t i = 0; i < mapped.count; ++i) {
    // Here the division keeps its fraction, unlike in the linear form.
    mapped.x[i] = static_cast<double>(points.x[i]) / divisor;
    mapped.y[i] = static_cast<double>(points.y[i]) / divisor;
  }
  const int32_t first = std::min(low, size - 1), end = std::min(high, size);
  // Without room between the limits nothing is sampled, and the two fills below cover the table
  // alone.
  if (end > first) {
    SampleTruncated(mapped.ToSpline(), first, 1.0, min, max,
                    std::span(table + first, static_cast<size_t>(end - first)));
  }
  for (int32_t e = std::max(high - 1, 0); e < size; ++e) table[e] = max;
  for (int32_t e = 0; e < std::min(low, size); ++e) table[e] = min;
}

// What each kind writes and on which scale its range fractions are stored.
struct KindRow {
  // A `rangeScale` of 0 marks the point tables, whose limits are words of the points. `entries` is
  // the least size that the caller's table must have.
  uint32_t kind;
  int32_t entries;
  uint32_t rangeScale;
};
constexpr KindRow kKinds[] = {
    {kZelCurveKind_12Bit, 1024, 4095},        {kZelCurveKind_ByRange, 1024, 16383},
    {kZelCurveKind_Signed, 2 * 1024, 16383},  {kZelCurveKind_Points, 1024, 0},
    {kZelCurveKind_12BitWide, 32768, 4095},   {kZelCurveKind_ByRangeWide, 32768, 16383},
    {kZelCurveKind_SignedWide, 65536, 16383}, {kZelCurveKind_PointsWide, 65536, 0},
    {kZelCurveKind_14Bit, 16384, 4095},
};

// A fraction as a word of the range; not-a-number and negative ones are 0. A white level above the scale is a fraction
// above 1, so nothing is cut there.
double RangeWord(double fraction, uint32_t scale) { return ToInt<uint16_t>(fraction * scale + 0.5); }

// Not-a-number fails the comparison and becomes 0 as well.
double Positive(double value) { return value > 0 ? value : 0; }

bool UsesEvenCurve(uint32_t modelId, bool wide) {
  return HasEvenChromaTables(GetModelIndex(modelId), wide && !ZelIsSystemCameraModel(modelId));
}

}  // namespace
}  // namespace zel

using namespace zel;

bool zel::ZelBuildCurveTable(uint32_t modelId, uint32_t kind, const ZelCurveBlock* block, int32_t* table,
                             uint32_t tableBytes) {
  if (!block || !table) return false;
  const auto row = std::find_if(std::begin(kKinds), std::end(kKinds), [&](const KindRow& r) { return r.kind == kind; });
  if (row == std::end(kKinds)) return false;

  const ZelCurvePoints& points = block->points;
  const auto entries = static_cast<int32_t>(tableBytes >> 2);
  const bool isPointTable = row->rangeScale == 0;
  // Straight lines can do with one point, a spline needs two.
  const uint32_t fewest = isPointTable && block->interpolation != 0 ? 1 : 2;
  const uint32_t most = isPointTable ? 10 : ZelCurvePoints::kMaxPoints;
  if (points.count < fewest || points.count > most || points.storedCount > ZelCurvePoints::kMaxPoints) return false;
  // The caller may pass a larger table, but not a smaller one.
  if (entries < row->entries) return false;

  if (isPointTable) {
    const int32_t divisor = kind == kZelCurveKind_Points ? 64 : 1;
    // Limits are rounded while points are cut: with divisor 64, 65535 is 1024 as a limit but 1023
    // as a point. As an input limit, 1024 is the end just past the last entry.
    const auto word = [&](uint16_t value) { return (value + divisor / 2) / divisor; };
    const auto build = block->interpolation == 0 ? BuildPointTableSpline : BuildPointTableLinear;
    const int32_t low = word(points.outputLow), high = word(points.outputHigh);
    build(points, divisor, word(points.inputLow), word(points.inputHigh), low, high, table, row->entries);
    // Hosts may move the end points and leave the range as it was: the curve then ends at those points.
    const size_t last = points.count - 1u;
    const auto end = [&](size_t point) { return Between(points.y[point] / divisor, low, high); };
    // With one point, or ends that do not ascend, the builder's result stands.
    if (last == 0 || points.x[0] >= points.x[last]) return true;
    // A first point at x 640 with divisor 64 sets entries 0 to 10 to its height, limited to the
    // output range.
    if (points.x[0] >= points.inputLow) std::fill_n(table, points.x[0] / divisor + 1, end(0));
    // The fill starts no later than the last entry but one, so a point at the far right still sets
    // the end of the table.
    if (points.x[last] <= points.inputHigh)
      std::fill(table + std::min(points.x[last] / divisor, row->entries - 2), table + row->entries, end(last));
    return true;
  }

  Range range{static_cast<double>(points.inputHigh), static_cast<double>(points.inputLow),
              static_cast<double>(points.outputHigh), static_cast<double>(points.outputLow)};
  // Stays neutral when the range comes from the words of the points; shadow and highlight count
  // only together with the fractions.
  Reshape reshape{0, 0};
  if (block->rangeSource == 0) {
    range = {RangeWord(block->inputHigh, row->rangeScale), RangeWord(block->inputLow, row->rangeScale),
             RangeWord(block->outputHigh, row->rangeScale), RangeWord(block->outputLow, row->rangeScale)};
    // Each value keeps just its own side of 0: a shadow of -3 stays -3, and one of 2 becomes 0.
    reshape = {Positive(block->highlight), -Positive(-block->shadow)};
  }
  // The by-range kinds take their input limits on 12 bits from the fractions, whatever
  // `rangeSource` says and whatever scale their row has.
  const double inputHigh12 = RangeWord(block->inputHigh, 4095), inputLow12 = RangeWord(block->inputLow, 4095);

  switch (kind) {
    case kZelCurveKind_12Bit:
      BuildCurveTable12Bit(points, range, reshape, 1024, table, entries);
      break;
    case kZelCurveKind_12BitWide:
      BuildCurveTableWide(points, range, reshape, 32767, 65535, table, entries);
      break;
    case kZelCurveKind_14Bit:
      BuildCurveTableWide(points, range, reshape, 16383, 16383, table, entries);
      break;
    case kZelCurveKind_ByRange:
    case kZelCurveKind_ByRangeWide:
      BuildCurveTableByRange(points, inputHigh12, inputLow12, reshape, row->entries, table, entries);
      break;
    // The point tables have returned above, so just the two signed kinds arrive here. Their
    // builder takes the size of one half.
    default: {
      const bool even = UsesEvenCurve(modelId, kind == kZelCurveKind_SignedWide);
      const bool newest = even && ZelIsGen100GroupModel(modelId);
      BuildMirroredTable(points, !even, newest ? 1024 : 256, row->entries / 2, table);
    }
  }
  return true;
}

// Seven nodes on a scale of 256 make the lookup, and two of them move. At 0 they are 7 + 25 = 32
// and 198 + 25 = 223, equal to their inputs, so nothing changes. A shadow of -5 takes 32 down to
// 7, and a highlight of 5 takes 223 up to 248.
void zel::ReshapeShadowHighlight(int32_t* table, double highlight, double shadow, int32_t length, int32_t lookupSize) {
  // Both rows rise by 5 a step around a middle that changes nothing.
  const auto row = [](double value, int32_t first) {
    // Not-a-number counts as the neutral middle, and values beyond 5 to either side are cut.
    const double index = std::clamp(value == value ? value + 5 : 5.0, 0.0, 10.0);
    return static_cast<int64_t>(first + 5 * index);
  };
  const int64_t size = lookupSize, s = row(shadow, 7), h = row(highlight, 198);
  const int64_t xs[] = {0, 32, 102, 128, 153, 223, 255}, ys[] = {0, s, 102, 128, 153, h, 255};
  double x[7], y[7];
  for (int i = 0; i < 7; ++i) {
    // Whole-number scaling: with 1024 levels, node 32 lands at 128 and node 255 at 1020.
    x[i] = static_cast<double>(size * xs[i] / 256);
    y[i] = static_cast<double>(size * ys[i] / 256);
  }
  const auto entries = static_cast<size_t>(std::max(lookupSize, 0));
  const auto lut = MakePlaneBuffer<uint16_t>(entries);
  // For very small sizes several nodes fall on the same x; the lookup is then refused and the
  // table stays as it was.
  if (BuildMonotoneSplineLut(x, y, 7, lookupSize, lut.get())) ApplyLut({lut.get(), entries}, table, length);
}

bool zel::BuildMonotoneSplineLut(const double* x, const double* y, int32_t pointCount, int32_t size, uint16_t* lut) {
  for (int32_t i = 1; i < pointCount; ++i) {
    // Written as a negation so that not-a-number is refused too. The spline needs strictly
    // ascending inputs.
    if (!(x[i] > x[i - 1])) return false;
  }
  if (pointCount < 2 || size < 1) return false;
  const auto count = static_cast<size_t>(pointCount);
  const Spline spline(std::span(x, count), std::span(y, count));
  const auto values = MakePlaneBuffer<int32_t>(static_cast<size_t>(size));
  // The results are capped at the last index, so a looked-up value is again a valid index, and at
  // what 16 bits hold.
  SampleTruncated(spline, 0, 1.0, 0, std::min(size - 1, 65535), {values.get(), static_cast<size_t>(size)});
  int32_t highest = 0;
  for (int32_t e = 0; e < size; ++e) {
    // A spline can dip between its points; the running maximum turns a dip into a level stretch,
    // so the order of tones is kept.
    highest = std::max(highest, values[static_cast<size_t>(e)]);
    lut[e] = static_cast<uint16_t>(highest);
  }
  return true;
}

void ZelBuildSplineCurveTable(const ZelCurvePoint32* points, uint32_t pointCount, uint32_t* table, uint32_t entries,
                              uint32_t maximum, bool rounding) {
  std::vector<double> x(pointCount), y(pointCount);
  for (uint32_t i = 0; i < pointCount; ++i) {
    x[i] = points[i].x;
    y[i] = points[i].y;
  }
  std::vector<double> values(entries);
  // Entry e is the curve at input e, so the points must be given in units of table entries.
  Spline(x, y).Sample(0, 1, values);
  uint32_t highest = 0;
  for (uint32_t e = 0; e < entries; ++e) {
    // `maximum` itself is excluded: with 1024, a value of 1024 or more becomes 1023 before the
    // conversion.
    const double limited = values[e] < 0 ? 0 : values[e] >= maximum ? maximum - 1.0 : values[e];
    // As above, the running maximum keeps the table from falling.
    highest = std::max(highest, uint32_t{ToInt<uint16_t>(limited + (rounding ? 0.5 : 0))});
    table[e] = highest;
  }
}
