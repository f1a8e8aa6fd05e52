/*
 * Builds the table in two shared halves, geometry first and sampling second. The input levels are
 * put in order, a knee is derived from them, and the control points become a dense curve whose x
 * values are moved to table positions while their y values become output levels. A spline through
 * these pairs then fills the entries, and shadows and highlights are reshaped last, on finished
 * values. Both builders take this path and differ in the output scale and in the lookup used for
 * reshaping. No state outlives a call.
 */
#include "colour/curves/tone_tables.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/numbers.h"
#include "base/spline.h"
#include "colour/curves/curve_tables.h"
#include "colour/curves/spline_sampling.h"
#include "property/looksets.h"

namespace zel {
namespace {

constexpr double k12 = 4095, k14 = 16383;

// For divisors: 0 and NaN both become 1, so a degenerate range gives a finite quotient.
double NonZero(double value) { return value == 0 || value != value ? 1 : value; }

// Everything that tells where a point of the curve lies in the table.
struct Knee {
  double top;                             // the highest position, 32767 or 65535
  double low14, high14;                   // the input range on 14 bits
  double pivot;                           // on the scale of the curve's points
  double lowWidth, highWidth, highStart;  // the pieces below and above the knee, on 12 bits
  double midStart, midWidth;
  double above, below;  // exponents of the passage from the middle piece to the outer ones
  double kneePosition, pivotPosition, limit;

  // Low, High and Mid take x on the 14-bit scale of the points and answer a table position. With
  // low 0 and lowWidth 4095, x = 16383 gives 16383 on 14 bits and so exactly top.
  double Low(double x) const { return (x * lowWidth / k12 + low14) * top / k14; }
  double High(double x) const { return (x * highWidth / k12 + highStart * k14 / k12) * top / k14; }
  double Mid(double x) const { return (x * midWidth / k12 + midStart * k14 / k12) * top / k14; }

  // Low and High meet at the pivot, at kneePosition, and Mid passes there too, apart from
  // truncated fractions. Comparing Low(x) with kneePosition therefore tells the side of the pivot.
  // Going outwards, t runs from 0 at the pivot to 1 at the end of the curve, so the result leaves
  // Mid and arrives on Low or High.
  double Position(double x, double firstX, double lastRisingX) const {
    const double low = Low(x);
    if (low == kneePosition) return low;
    if (low > kneePosition) {
      const double t = lastRisingX == pivot ? 0 : std::clamp((x - pivot) / (lastRisingX - pivot), 0.0, 1.0);
      const double high = High(x);
      // Where the knee does not lie above the pivot's plain position, a linear blend from Low to
      // High does without the middle piece and its exponent.
      if (kneePosition <= pivotPosition) return low + (high - low) * t;
      const double mid = Mid(x);
      return mid + (1 - std::pow(1 - t, above)) * (high - mid);
    }
    const double t = firstX == pivot ? 0 : std::clamp((pivot - x) / (pivot - firstX), 0.0, 1.0);
    const double mid = Mid(x);
    return mid + (1 - std::pow(1 - t, below)) * (low - mid);
  }
  double TwoPiecePosition(double x) const { return Low(x) < kneePosition ? Low(x) : High(x); }
};

struct Input {
  double low, mid, high;  // rising
  double exposure;        // the factor
  double pivot;
};

// Levels far above the scale only come from damaged records; the limit keeps all later products small.
Input OrderedInput(const ZelToneHeader& header, uint32_t mid, uint32_t high, uint32_t low, int32_t pivot) {
  constexpr uint32_t kMost = 1 << 20;
  // Each level is at least one above the level before it, so the range that MakeKnee divides by is
  // at least 2. Low 500, mid 300 and high 200 become 500, 501 and 502.
  const double l = std::min(low, kMost), m = std::max<double>(std::min(mid, kMost), l + 1);
  // A NaN exposure counts as 0, and the limits keep the factor between 1/65536 and 65536.
  const double ev = header.exposure == header.exposure ? std::clamp(header.exposure, -16.0, 16.0) : 0;
  const double exposure = std::exp2(ev);
  // The pivot moves with the exposure and stays off both ends of the scale, so that a piece of
  // some width remains on either side of it.
  return {l, m, std::max<double>(std::min(high, kMost), m + 1), exposure,
          std::clamp(std::trunc(pivot * exposure), 1.0, k14 - 1)};
}

// Finds the lines through the knee. With low 0, mid 300, high 4095, exposure 0 and pivot 1200, q
// is 1200 and equals pivot14; both widths come out as 4095, the ratio is 1 and positions equal the
// inputs. With mid 600, q is 2400: lowWidth grows to 8190, highStart to 323, and highWidth shrinks
// to 3772.
Knee MakeKnee(const ZelToneHeader& header, const Input& in, double top) {
  Knee k{};
  const double range = in.high - in.low, q = std::trunc(in.mid * in.exposure) * 4;
  k.top = top;
  k.pivot = in.pivot;
  k.low14 = in.low * k14 / k12;
  k.high14 = in.high * k14 / k12;
  const double pivot14 = in.pivot * range / k12 + k.low14;
  const double a = std::trunc((q - k.low14) * range / NonZero(pivot14 - k.low14) + in.low);
  k.highStart = std::trunc(in.high - (k.high14 - q) * range / NonZero(k.high14 - pivot14));
  k.highWidth = in.high - k.highStart;
  k.lowWidth = a - in.low;
  const double ratio = k.highWidth == 0 ? 1 : k.lowWidth / k.highWidth;
  k.midStart = in.low;
  k.midWidth = k.lowWidth;
  // A low piece too steep against the high one gets a middle piece of limited slope. midStart is
  // chosen so that this flatter line still passes through the knee at the pivot; changing the
  // width alone would tear the curve there.
  if (header.kneeLimit < ratio) {
    k.midStart = in.pivot * k.lowWidth / k14 + in.low - in.pivot * k.highWidth * header.kneeLimit / k14;
    k.midWidth = k.highWidth * header.kneeLimit;
  }
  double strength = header.strength;
  // From easeFrom on, the strength falls in a straight line and reaches 1 at easeTo. Strength 3
  // with easeFrom 2 and easeTo 6 gives 2 at a ratio of 4. Past easeTo the line drops below 1,
  // which the next step lifts to 1 again, as it does a NaN.
  if (header.easeFrom <= ratio) {
    strength = (header.easeTo - ratio) * (header.strength - 1) / NonZero(header.easeTo - header.easeFrom) + 1;
  }
  strength = strength > 1 ? std::min(strength, 100.0) : 1;
  k.above = k.below = std::max(k.midWidth * strength / NonZero(k.highWidth), 1.0);
  // Where the low piece is flatter than the middle one even after strengthening, the passage below
  // the knee becomes linear.
  if (k.lowWidth * strength / NonZero(k.midWidth) < 1) k.below = 1;
  k.kneePosition = top * q / k14;
  k.limit = k.high14 * top / k14;
  k.pivotPosition = top * pivot14 / k14;
  return k;
}

struct Curve {
  std::vector<double> x, y;
};

// The control points with the pivot among them, and up to 255 points of the spline through them.
Curve Densified(const ZelCurvePoints& points, double pivot) {
  Curve given;
  for (int i = 0; i < std::min<int>(points.count, ZelCurvePoints::kMaxPoints); ++i) {
    // Keeps x strictly rising, as the search and the spline below need. A point that steps back is
    // dropped, and of several at the same x the last y wins: x values 0, 100, 100, 50, 200 leave
    // 0, 100 and 200.
    if (!given.x.empty() && points.x[i] <= given.x.back()) {
      if (points.x[i] == given.x.back()) given.y.back() = points.y[i];
      continue;
    }
    given.x.push_back(points.x[i]);
    given.y.push_back(points.y[i]);
  }
  // Fewer than two usable points count as the straight line that changes nothing.
  if (given.x.size() < 2) given = {{0, k14}, {0, k14}};

  const auto place = std::lower_bound(given.x.begin(), given.x.end(), pivot);
  if (place == given.x.end() || *place != pivot) {
    const double y = Spline(given.x, given.y).At(pivot);
    // y goes in first, because its index is computed from `place`, which the insertion into x
    // invalidates.
    given.y.insert(given.y.begin() + (place - given.x.begin()), y);
    given.x.insert(place, pivot);
  }

  const Spline spline(given.x, given.y);
  const double highest = *std::max_element(given.y.begin(), given.y.end());
  // Each gap is split into `parts` steps, so the total is (count - 1) * parts + 1: six points give
  // 41 parts and 206 points.
  const size_t count = given.x.size(), parts = 251 / count;
  Curve dense;
  for (size_t i = 0; i < count; ++i) {
    dense.x.push_back(given.x[i]);
    dense.y.push_back(given.y[i]);
    for (size_t j = 1; j < parts && i + 1 < count; ++j) {
      const double x = given.x[i] + static_cast<double>(j) * (given.x[i + 1] - given.x[i]) / static_cast<double>(parts);
      dense.x.push_back(x);
      // The spline may swing above its control points; the cap keeps it from exceeding the highest
      // of them.
      dense.y.push_back(std::min(spline.At(x), highest));
    }
  }
  return dense;
}

// Where the points lie in the table. When the passage around the knee folds back, two straight pieces take its place.
std::vector<double> Positions(const Knee& knee, const Curve& curve) {
  // Walks back over a flat or falling tail, so that the passage above the knee is complete where
  // the curve stops rising, not at its last point.
  size_t top = curve.x.size() - 1;
  while (top > 0 && curve.y[top] <= curve.y[top - 1]) --top;
  std::vector<double> positions(curve.x.size());
  for (size_t i = 0; i < positions.size(); ++i) {
    positions[i] = knee.Position(curve.x[i], curve.x.front(), curve.x[top]);
  }
  for (size_t i = 1; i + 1 < positions.size(); ++i) {
    // The first inner point that fails to rise or lies past the end of the input replaces all
    // positions, not just its own; a mix of both formulas could fold again.
    if (positions[i] > positions[i - 1] && positions[i] <= knee.limit) continue;
    for (size_t k = 0; k < positions.size(); ++k) positions[k] = knee.TwoPiecePosition(curve.x[k]);
    break;
  }
  return positions;
}

struct PlacedCurve {
  std::vector<double> position, value, origin;  // origin: where the point lay before, on the table's scale
};

PlacedCurve Placed(const Knee& knee, const Curve& curve, const std::vector<double>& values) {
  const std::vector<double> positions = Positions(knee, curve);
  PlacedCurve placed;
  for (size_t i = 0; i < positions.size(); ++i) {
    // The spline and the division in FillInverse need strictly rising positions, so points that
    // are not finite or do not advance are left out with their value and origin.
    if (!std::isfinite(positions[i]) || (!placed.position.empty() && positions[i] <= placed.position.back())) continue;
    placed.position.push_back(positions[i]);
    placed.value.push_back(values[i]);
    placed.origin.push_back(curve.x[i] * knee.top / k14);
  }
  // Too few points remain for a spline: a straight line from the first to the last value takes
  // over, at least one position long.
  if (placed.position.size() < 2) {
    placed = {{0, std::max(knee.limit, 1.0)}, {values.front(), values.back()}, {0, knee.top}};
  }
  return placed;
}

void FillInverse(const PlacedCurve& curve, double high, int shift, uint32_t* table, int32_t n) {
  const auto& x = curve.position;
  const double unit = 1 << shift;
  // Positions rise with j, so k only moves forward and one pass over the points serves the whole
  // table.
  size_t k = 1;
  for (int32_t j = 0; j < n; ++j) {
    const double position = j * unit;
    while (k < x.size() && x[k] <= position) ++k;
    if (k == x.size()) {
      // Beyond the curve the map goes on as a straight line.
      const double first = table[0];
      // Runs on with the outer j. With high 8190 the slope is one half: entry 30000 receives 15000
      // plus the first entry.
      for (; j < n; ++j) table[j] = ToInt<uint32_t>(j * k12 / high + (j == 0 ? 0 : first));
      return;
    }
    const double t = std::max((position - x[k - 1]) / (x[k] - x[k - 1]), 0.0);
    table[j] = ToInt<uint32_t>((curve.origin[k - 1] + (curve.origin[k] - curve.origin[k - 1]) * t) / unit);
  }
}

struct Output {
  int32_t low, high;
  bool cutHigh;
  int shift;
};

// Fills the table and answers how many entries belong to the curve; the rest repeats the last of them.
int32_t FillTable(const PlacedCurve& curve, const Input& in, double top, Output out, uint32_t* table, int32_t n) {
  auto* entries = reinterpret_cast<int32_t*>(table);
  const double raw = top * in.high / k12;
  const int32_t unit = 1 << out.shift;
  // Converts the input's end points to entry numbers inside the table. On 15 bits with shift 6,
  // high 4095 gives 32767 / 64 = 511, the last of 512 entries.
  const int32_t first = std::min(ToInt(std::min(top * in.low / k12, top)) / unit, n - 1);
  const int32_t within = ToInt(std::min(raw, top)) / unit;
  const int32_t end = std::min(std::max(within, ToInt(raw) / unit), n - 1);
  // An input range of so few entries is not worth a spline; the whole table takes the high output
  // level.
  if (within < (out.shift == 0 ? 17 : 3)) {
    std::fill(entries, entries + n, out.high);
    return end;
  }
  std::fill(entries, entries + first, out.low);
  const Spline spline(curve.position, curve.value);
  if (end >= first) {
    SampleTable(spline, static_cast<double>(first) * unit, unit, 1.0 / unit, 0.5, out.low,
                out.cutHigh ? out.high : 65535, std::span(entries + first, static_cast<size_t>(end - first) + 1), true);
  }
  // Overwrites entry `end` too, although it was just sampled, so the tail repeats the entry before
  // it.
  std::fill(entries + end, entries + n, entries[std::max(end - 1, 0)]);
  return end;
}

std::pair<double, double> Shaping(const ZelToneRequest& r) {
  // The pair is highlight first, then shadow. In one-way mode a NaN fails the comparison and
  // becomes 0 as well.
  if (!r.oneWay) return {r.highlight, r.shadow};
  return {r.highlight > 0 ? r.highlight : 0, r.shadow < 0 ? r.shadow : 0};
}

}  // namespace

void ZelBuildToneTable(const ZelToneRequest& request, std::span<uint32_t> entries, uint32_t* inverse) {
  const ZelCurvePoints& points = request.points;
  uint32_t* const table = entries.data();
  const auto n = static_cast<int32_t>(entries.size());
  if (n < 1) return;
  const bool sixteenBits = request.style.has_value();
  const double top = sixteenBits ? 65535 : 32767;
  const int shift = request.outputMax == 511 ? 6 : 0;
  const Input in = OrderedInput(request.header, request.mid, request.high, request.low, request.pivot);
  const Knee knee = MakeKnee(request.header, in, top);
  const Curve curve = Densified(points, in.pivot);

  // The output words are on 12 bits and y is on 14, while the values are on 16 bits even where
  // positions have 15. y = 0 gives outputLow and y = 16383 gives outputHigh, so 4095 becomes
  // 65535.
  const double outLow = points.outputLow, outRange = static_cast<double>(points.outputHigh) - outLow;
  std::vector<double> values(curve.y.size());
  std::transform(curve.y.begin(), curve.y.end(), values.begin(),
                 [&](double y) { return (outRange * y / k12 + outLow * k14 / k12) * 65535 / k14; });

  const PlacedCurve placed = Placed(knee, curve, values);
  if (inverse) FillInverse(placed, in.high, shift, inverse, n);
  // Brings a 12-bit word to the scale of the finished entries: 4095 becomes 65535, or 1023 with
  // shift 6.
  const auto outputWord = [&](uint16_t word) { return ToInt(std::min(word * 65535.0 / k12, 65535.0)) >> shift; };
  const Output out{outputWord(points.outputLow), outputWord(points.outputHigh), !sixteenBits, shift};
  const int32_t length = FillTable(placed, in, top, out, table, n);

  const auto [highlight, shadow] = Shaping(request);
  const auto lookupSize = static_cast<int32_t>(std::min(request.lookupMax, 65535u)) + 1;
  if (sixteenBits) {
    ReshapeShadowHighlightByTables(table, highlight, shadow, length, lookupSize, request.style->id,
                                   request.style->extendedRange, request.style->modelIndex);
  } else {
    ReshapeShadowHighlight(reinterpret_cast<int32_t*>(table), highlight, shadow, length, lookupSize);
  }
}

void ZelBuildToneTable12To14(const ZelToneRequest& request, std::span<uint32_t> entries, uint32_t outputLow,
                             uint32_t outputHigh) {
  const ZelCurvePoints& points = request.points;
  uint32_t* const table = entries.data();
  const auto n = static_cast<int32_t>(entries.size());
  if (n < 1) return;
  constexpr double kTop = 32767;
  const Input in = OrderedInput(request.header, request.mid, request.high, request.low, request.pivot);
  const Knee knee = MakeKnee(request.header, in, kTop);
  const Curve curve = Densified(points, in.pivot);

  // Output words are fractions of the last point here: y = last yields outputHigh * last / 4095,
  // brought to 15 bits. With last 16383 and outputHigh 4095 that is 32767, and the lookup for the
  // reshaping gets 32768 entries.
  const double last = curve.y.back(), lowest = outputLow, range = static_cast<double>(outputHigh) - lowest;
  std::vector<double> values(curve.y.size());
  std::transform(curve.y.begin(), curve.y.end(), values.begin(),
                 [&](double y) { return (lowest * last + range * y) / k12 * kTop / k14; });

  const double end = last * kTop / k14;
  const auto limit = [&](double word) { return std::clamp(ToInt(word * end / k12), 0, 65535); };
  const int32_t length =
      FillTable(Placed(knee, curve, values), in, kTop, {limit(outputLow), limit(outputHigh), true, 0}, table, n);
  const auto [highlight, shadow] = Shaping(request);
  ReshapeShadowHighlight(reinterpret_cast<int32_t*>(table), highlight, shadow, length,
                         std::clamp(ToInt(end), 0, 65535) + 1);
}

void ReshapeShadowHighlightByTables(uint32_t* table, double highlight, double shadow, int32_t length,
                                    int32_t lookupSize, uint32_t styleId, uint32_t styleFlag, uint32_t level) {
  // Seventeen points on a line; the nine lower ones move with the shadows, the upper ones with the highlights, by the
  // same distances mirrored and scaled to the upper span.
  constexpr double kMiddle = 32892;
  constexpr double kDistances[9] = {0, 4112, 8223, 10409, 8704, 5166, 1706, 88, 0};
  const bool calmStyle = styleId == kLooksetNeutral || styleId == kLooksetExact || styleId == kLooksetFine;
  constexpr double kEnds[2][2] = {{46172, 44076}, {40516, 38936}};
  const double end = styleFlag == 0 ? 65535 : kEnds[level < 100 ? 0 : 1][calmStyle ? 1 : 0];

  // Maps -5 to 5 onto -1 to 1; values beyond are clamped and NaN changes nothing.
  const auto amount = [](double value) { return value == value ? std::clamp(value, -5.0, 5.0) / 5 : 0; };
  double x[17], y[17];
  for (int i = 0; i <= 16; ++i) {
    // Distance 0 at both ends and in the middle keeps these three points fixed, so shadows and
    // highlights do not disturb each other. A shadow of -5 pulls the points at 4112 and 8223 down
    // to 0; 5 doubles them.
    if (i <= 8) {
      x[i] = std::ceil(kMiddle * i / 8);
      y[i] = std::trunc(x[i] + amount(shadow) * kDistances[i]);
    } else {
      const double span = end - kMiddle;
      x[i] = std::trunc(kMiddle + span * (i - 8) / 8);
      y[i] = std::trunc(x[i] + amount(highlight) * kDistances[16 - i] * span / kMiddle);
    }
  }
  std::vector<uint16_t> lut(static_cast<size_t>(std::max(lookupSize, 0)));
  // Without a usable lookup the table stays as it was before the shaping.
  if (!BuildMonotoneSplineLut(x, y, 17, lookupSize, lut.data())) return;
  ApplyLut(lut, reinterpret_cast<int32_t*>(table), length);
}

}  // namespace zel
