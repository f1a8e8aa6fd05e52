// The shift of finished levels along the camera's temperature locus and across it.
#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>

#include "base/numbers.h"
#include "camera/model_table.h"
#include "colour/integer_division.h"
#include "colour/white_balance/white_balance.h"
#include "colour/white_balance/white_balance_levels.h"

namespace zel {
namespace {

using Column = int32_t ZelWbTempRow::*;

// The value of one column where another has `at`: a straight line between the rows around it, or through the two
// outermost rows beyond the ends. 1024 when no two rows enclose it.
int32_t LookUp(const ZelWbTempTable& rows, Column key, Column value, int64_t at) {
  constexpr int kLast = kZelWbTempRows - 1;
  // Ratios may rise or fall along the rows, so the direction is taken from the two ends and one
  // search serves both.
  const bool rising = rows[kLast].*key >= rows[0].*key;
  const auto isBefore = [&](int64_t a, int64_t b) { return rising ? a < b : a > b; };
  int k = 0;
  if (!isBefore(at, rows[kLast].*key)) {
    k = kLast - 1;
  } else if (isBefore(rows[0].*key, at)) {
    while (k < kLast && (isBefore(at, rows[k].*key) || !isBefore(at, rows[k + 1].*key))) ++k;
    if (k == kLast) return 1024;
  }
  // In a falling column both weights are negative and their quotient still holds. Keys 2000 and
  // 1800 with values 20000 and 25000 give 23750 at 1850. Beyond the ends one weight changes sign,
  // which extends the line.
  return ZelBlendByWeights(rows[k].*value, rows[k + 1].*value, Narrow(rows[k + 1].*key - at),
                           Narrow(at - rows[k].*key));
}

// The ratio of a channel after a step of `miredShift` away from where it has `gain`. Ratios run nearly straight along
// the reciprocal temperature, so that they stay sensible beyond the ends of the table too.
int32_t AlongLocus(const ZelWbTempTable& rows, Column ratio, int32_t gain, double miredShift) {
  if (std::ranges::all_of(rows, [ratio](const ZelWbTempRow& row) { return row.*ratio == 0; })) return gain;  // no table
  ZelWbTempTable byMired;
  std::ranges::copy(rows, byMired);
  constexpr Column kMired = &ZelWbTempRow::temperature;
  for (ZelWbTempRow& row : byMired) row.*kMired = Narrow(ReciprocalTemperature(row.*kMired));
  // The gain is turned into a reciprocal temperature, moved, and turned back. With ratios 2000 at
  // 20000 and 1800 at 25000, gain 1850 stands at 23750; a shift of 1250 leads to 22500 and so to
  // 1900. A positive shift therefore moves towards higher kelvin.
  const double moved = LookUp(byMired, ratio, kMired, gain) - miredShift;
  return std::max(LookUp(byMired, kMired, ratio, ToInt<int64_t>(moved)), 1);
}

// One whole step after the other, as the camera does it; each rounds.
int32_t TintSteps(int32_t gain, int64_t factor, int steps) {
  // A factor of 0 means no tint data; it would also be a divisor for negative steps.
  if (factor == 0) return gain;
  for (int i = 0; i < std::abs(steps); ++i) {
    const int64_t product = gain * factor;
    // Positive steps multiply by factor / 2048, negative ones divide by it. With factor 2068, a
    // gain of 1024 becomes 1034 and then 1044.
    const int64_t next = steps > 0 ? (product / 2048 >= 1 ? product + 1024 : product - 1024) / 2048
                                   : DivideRounded(int64_t{gain} * 2048, factor);
    const int32_t limited = std::max(Narrow(next), 1);
    // Rounding can hold a small gain in place, 20 at factor 2068 for instance; further steps would
    // then change nothing.
    if (limited == gain) break;
    gain = limited;
  }
  return gain;
}

int32_t Tinted(int32_t gain, int64_t factor, double tint) {
  // A NaN is unequal to itself and becomes 0. The limits also bound the number of rounds in
  // TintSteps.
  tint = std::clamp(tint == tint ? tint : 0.0, -100.0, 100.0);
  const double lower = std::floor(tint), upper = std::ceil(tint);
  const int32_t atLower = TintSteps(gain, factor, static_cast<int>(lower));
  // For a whole tint both weights below would be 0 and the result would collapse to 1.
  if (lower == upper) return atLower;
  const int32_t atUpper = TintSteps(gain, factor, static_cast<int>(upper));
  // A fractional tint lies between its neighbouring whole steps: 1034 after one step and 1044
  // after two give 1039 for 1.5.
  return std::max(ToInt(atUpper * (tint - lower) + atLower * (upper - tint)), 1);
}

// ---- The form for older models -------------------------------------------------------------------------------------

// Gains in the order G1, R, B, G2, and what each channel weighs in 1/256.
using InnerGains = std::array<int64_t, 4>;
// 511/256 is the 1.99609375 that WbGainsToAB applies to red and blue. The two must agree, or
// chroma would not survive the way to gains and back.
constexpr int64_t kChannelFactors[4] = {256, 511, 511, 256};

int32_t LimitChroma(int64_t value) { return static_cast<int32_t>(std::clamp<int64_t>(value, -2048, 2047)); }
WbChroma Limited(WbChroma c) { return {LimitChroma(c.a), LimitChroma(c.b)}; }

WbChroma ChromaOf(const int16_t levels[4]) {
  int32_t gains[4];
  WbReciprocalGains(levels, gains);
  return Limited(WbGainsToAB(gains));
}

using Frame = std::array<WbChroma, 3>;

// Takes the three points of one frame onto those of another; coefficients in 1/1024 around the second point.
class AffineMap {
 public:
  AffineMap(const Frame& from, const Frame& to) : from_(from[1]), to_(to[1]) {
    const auto difference = [](const Frame& f, int i) {
      return std::pair<int64_t, int64_t>{f[i].a - f[1].a, f[i].b - f[1].b};
    };
    const auto [fa1, fb1] = difference(from, 0);
    const auto [fa3, fb3] = difference(from, 2);
    const auto [ta1, tb1] = difference(to, 0);
    const auto [ta3, tb3] = difference(to, 2);
    // The coefficients solve the two equations for the outer points by determinants. Points on one
    // line have determinant 0, for which 1 stands in. If a is doubled and b halved between the
    // frames, aa_ becomes 2048 and bb_ 512.
    const int64_t d = NonZero(fa1 * fb3 - fa3 * fb1, 1);
    const auto coefficient = [&](int64_t products) { return (products * 1024 + d / 2) / d; };
    aa_ = coefficient(ta1 * fb3 - ta3 * fb1);
    ab_ = coefficient(ta3 * fa1 - ta1 * fa3);
    ba_ = coefficient(tb1 * fb3 - tb3 * fb1);
    bb_ = coefficient(tb3 * fa1 - tb1 * fa3);
  }
  WbChroma operator()(WbChroma c) const {
    const int64_t a = c.a - from_.a, b = c.b - from_.b;
    // Adding 512 before the shift rounds to nearest for negative sums too.
    return {LimitChroma(((aa_ * a + ab_ * b + 512) >> 10) + to_.a),
            LimitChroma(((ba_ * a + bb_ * b + 512) >> 10) + to_.b)};
  }

 private:
  WbChroma from_, to_;
  int64_t aa_, ab_, ba_, bb_;
};

// Inverse of ChromaFromGains. Chroma (0, 0) gives greens of 1024 and red and blue of 513, since
// 513 * 511 / 256 is nearly 1024. With a = 400, red is 613 and blue 413, and ChromaFromGains
// returns 400 again.
InnerGains GainsFromChroma(WbChroma c) {
  const auto multiplier = [](int64_t sum) { return (sum * 1024 + 2048) / 4096; };
  const int64_t green = multiplier(4096 - c.b);
  InnerGains gains{green, multiplier(4096 + c.b + 2 * c.a), multiplier(4096 + c.b - 2 * c.a), green};
  for (int i = 0; i < 4; ++i) gains[i] = (gains[i] * 256 + kChannelFactors[i] / 2) / kChannelFactors[i];
  return gains;
}

// Keeps the products of the following steps small without changing the relation of the channels.
void HalveTogether(InnerGains& gains) {
  while (*std::max_element(gains.begin(), gains.end()) >= 1 << 20) {
    for (int64_t& gain : gains) gain /= 2;
  }
}

WbChroma ChromaFromGains(InnerGains gains) {
  HalveTogether(gains);
  for (int i = 0; i < 4; ++i) gains[i] = (gains[i] * kChannelFactors[i] + 128) >> 8;
  const auto [g1, r, b, g2] = gains;
  const int64_t p = (g1 + 1 + g2) >> 1, q = (r + 1 + b) >> 1, u = (r + 1 + g2) >> 1, v = (g1 + 1 + b) >> 1;
  const int64_t s = u + 4 + p + q + v;
  // Below 8 the divisor s >> 3 would be 0.
  if (s < 8) return {0, 0};
  return Limited({Narrow(((u - v) * 1024 + s / 16) / (s >> 3)), Narrow(((q - p) * 1024 + s / 16) / (s >> 3))});
}

// Levels with a mean of 1024, in the inner order.
InnerGains LevelsFromChroma(WbChroma chroma) {
  InnerGains x = GainsFromChroma(chroma);
  // Extreme chroma can bring a channel to 0 or below, and the gains are divisors further down.
  for (int64_t& gain : x) gain = std::max<int64_t>(gain, 1);
  HalveTogether(x);
  const int64_t mean = (x[0] + x[1] + x[2] + x[3] + 2) / 4;
  InnerGains levels;
  for (int i = 0; i < 4; ++i) levels[i] = x[i] < 1 ? 0 : (mean * 1024 + x[i] / 2) / x[i];
  const int64_t level = NonZero((levels[0] + levels[1] + levels[2] + levels[3] + 2) / 4, 1);
  // Scales the four levels to a mean of 1024. Chroma (0, 0) ends as greens of 684 and red and blue
  // of 1364. The lower limit of 1 lets callers divide by the greens.
  for (int64_t& l : levels) l = std::clamp<int64_t>((l * 1024 + level / 2) / level, 1, 8191);
  return levels;
}

InnerGains ShiftByRecordTable(const ZelWbRecord& record, WbChroma chroma, const Frame& source, const Frame& target,
                              double tint, double temperatureShift) {
  // The colour is taken into the target frame, shifted there, and brought back by the reverse map
  // at the end.
  InnerGains gains = GainsFromChroma(AffineMap(source, target)(chroma));
  if (temperatureShift != 0) {
    const int64_t green = NonZero((gains[0] + gains[3]) / 2, 1024);
    // The table's ratios are relative to a green of 1024, so the gains must be too before the
    // lookup. Tint alone merely multiplies and needs no such scaling.
    for (int64_t& gain : gains) gain = gain * 1024 / green;
    const double step = record.shiftSteps[0] * temperatureShift;
    gains[1] = AlongLocus(record.temperatures, &ZelWbTempRow::redRatio, Narrow(gains[1]), step);
    gains[2] = AlongLocus(record.temperatures, &ZelWbTempRow::blueRatio, Narrow(gains[2]), step);
  }
  if (tint != 0) {
    gains[1] = Tinted(Narrow(gains[1]), record.shiftSteps[1], tint);
    gains[2] = Tinted(Narrow(gains[2]), record.shiftSteps[2], tint);
  }
  return LevelsFromChroma(AffineMap(target, source)(ChromaFromGains(gains)));
}

// ---- The form for the oldest models: a built-in locus --------------------------------------------------------------

constexpr std::array<WbChroma, 5> kLocus{{{-891, 240}, {-205, 99}, {459, 66}, {873, 168}, {1477, 495}}};
// Change of a for one step of tint at the five locus points, for positive and negative tint.
// Values between the points are interpolated.
constexpr double kTintStepsUp[5] = {-12, -12, 0, 12, 12}, kTintStepsDown[5] = {0, 0, 0, -10, -10};
// The first is in units of reciprocal temperature: a shift of 1 takes 20000 (5000 K) to 19300,
// about 5181 K. The second is the change of b for one step of tint.
constexpr double kTemperatureStep = 700, kTintStepB = 46;
// Pairs with kRowMireds index by index. Both must fall from row to row, because AlongRows searches
// either of them as keys.
constexpr int32_t kRowKeys[15] = {1223, 755, 596, 456, 276, 125, -43, -212, -349, -441, -521, -681, -830, -968, -1023};
constexpr int32_t kRowMireds[15] = {42699, 35714, 33333, 31250, 28571, 26315, 23809, 21276,
                                    19230, 17857, 16666, 14285, 12048, 10000, 9174};

// b on the straight pieces between the locus points; the outer pieces go on beyond them.
int32_t LocusAt(const std::array<WbChroma, 5>& points, int64_t a) {
  size_t k = 0;
  while (k + 2 < points.size() && a > points[k + 1].a) ++k;
  const WbChroma &p = points[k], &q = points[k + 1];
  const int64_t width = q.a - p.a;
  // Slope in 1/1024. On kLocus, a = 127 lies on the second piece with slope -50 and intercept 89,
  // which gives b = 84.
  const int64_t slope = width == 0 ? 2047 : (int64_t{q.b - p.b} * 1024 + width / 2) / width;
  const int64_t intercept = (int64_t{p.b} * q.a - int64_t{q.b} * p.a + width / 2) / NonZero(width, 1);
  return Narrow((slope * a + 512) / 1024 + intercept);
}

// A straight line through two neighbouring rows, found from the cold end; `keys` falls from row to row.
int64_t AlongRows(const int32_t keys[15], const int32_t values[15], int64_t at) {
  // Starting at 13 keeps k + 1 inside the table, and the outermost pairs extend beyond the ends.
  // With kRowKeys and kRowMireds, 0 falls between 125 and -43 and gives 24451.
  int k = 13;
  while (k > 0 && keys[k] < at) --k;
  const int64_t distance = NonZero(int64_t{keys[k + 1]} - keys[k], 1);
  return values[k] + (int64_t{values[k + 1]} - values[k]) * (at - keys[k]) / distance;
}

double TintStepAt(const std::array<WbChroma, 5>& points, const double steps[5], int32_t a) {
  if (a <= points[0].a) return steps[0];
  for (size_t k = 0; k + 1 < points.size(); ++k) {
    const double width = points[k + 1].a - points[k].a;
    // Pieces without positive width, which mapping and limiting can produce, are passed over. On
    // kLocus, kTintStepsUp gives -6 at a = 127, halfway between -12 and 0.
    if (a < points[k + 1].a && width > 0) return steps[k] + (steps[k + 1] - steps[k]) * (a - points[k].a) / width;
  }
  return steps[4];
}

InnerGains ComputeWhiteBalanceGains(WbChroma chroma, const Frame& source, const Frame& target, double tint,
                                    double temperatureShift) {
  // Here the locus is brought into the source frame and the colour stays where it is, the reverse
  // of ShiftByRecordTable.
  const AffineMap toImage(target, source);
  std::array<WbChroma, 5> locus;
  std::transform(kLocus.begin(), kLocus.end(), locus.begin(), toImage);

  WbChroma moved = chroma;
  if (temperatureShift != 0) {
    int32_t keys[15];
    // The row keys lie on the locus and are mapped with their b, since the map mixes both axes.
    for (int i = 0; i < 15; ++i) keys[i] = toImage({kRowKeys[i], LocusAt(kLocus, kRowKeys[i])}).a;
    const int64_t mired = std::max<int64_t>(AlongRows(keys, kRowMireds, chroma.a), 0);
    moved.a = LimitChroma(AlongRows(kRowMireds, keys, mired - ToInt(kTemperatureStep * temperatureShift)));
    // Keeps the colour's distance from the locus: 5 above it before the shift is 5 above it
    // afterwards.
    moved.b = chroma.b - LocusAt(locus, chroma.a) + LocusAt(locus, moved.a);
  }
  if (tint != 0) {
    moved.b = ToInt(kTintStepB * tint + moved.b);
    // The step depends on a after the temperature shift, so tint comes second. The tables already
    // carry the direction, hence the absolute tint.
    moved.a = ToInt(moved.a + TintStepAt(locus, tint > 0 ? kTintStepsUp : kTintStepsDown, moved.a) * std::abs(tint));
  }
  // The result is levels, not gains, in the inner order, just as from ShiftByRecordTable.
  return LevelsFromChroma(Limited(moved));
}

}  // namespace
}  // namespace zel

using namespace zel;

uint32_t ZelShiftWbLevels(int32_t out[4], const int32_t in[4], const ZelWbRecord* record, double tint,
                          double temperatureShift) {
  if (!out || !in || !record) return 0;
  const uint32_t mired = record->shiftSteps[0], red = record->shiftSteps[1], blue = record->shiftSteps[2];
  int32_t levels[4], gains[4];
  // A copy, because ZelLevelsToGains raises values below 1 in its input.
  std::copy(in, in + 4, levels);
  ZelLevelsToGains(levels, gains, 1024);
  ZelNormalizeLevels(gains, gains, 1024);
  if (temperatureShift != 0) {
    const double step = ToInt<int64_t>(mired * temperatureShift + 0.5);
    gains[0] = AlongLocus(record->temperatures, &ZelWbTempRow::redRatio, gains[0], step);
    gains[3] = AlongLocus(record->temperatures, &ZelWbTempRow::blueRatio, gains[3], step);
  }
  // No test for 0 is needed, as zero steps return the gain unchanged.
  gains[0] = Tinted(gains[0], red, tint);
  gains[3] = Tinted(gains[3], blue, tint);
  constexpr int32_t kMost = 16383;  // as for clicks: with a lower limit, a shift towards red could take red away
  // Turns the gains back into levels around a green of 1024. The way there and back rounds:
  // without any shift, a blue of 1536 beside greens of 1024 becomes gain 683 and returns as 1535.
  ZelGainsToLevelsBounded(gains, out, 1024, {kMost, 0, kMost, 0});
  return 1;
}

uint32_t ZelShiftWbLevelsLegacy(int32_t out[4], const int32_t in[4], ZelWbRecord* record, double tint,
                                double temperatureShift, uint32_t modelId) {
  if (!out || !in || !record) return 0;
  // A frame is the chroma of three reference sets; the second one is the centre of the affine
  // maps.
  const auto frame = [](const int16_t(&sets)[3][4]) -> Frame {
    return {ChromaOf(sets[0]), ChromaOf(sets[1]), ChromaOf(sets[2])};
  };
  int16_t levels[4];
  for (int i = 0; i < 4; ++i) levels[i] = ToInt<int16_t>(in[i]);
  const WbChroma chroma = ChromaOf(levels);
  const Frame source = frame(record->sourceSets), target = frame(record->targetSets);

  const uint32_t index = GetModelIndex(modelId);
  // Chooses between the record's own temperature table and the built-in locus. Indices 64 and 72
  // use the table but still take the fixed scaling below.
  const bool byRecord = index == 64 || index == 72 || index >= 76;
  const InnerGains inner = byRecord ? ShiftByRecordTable(*record, chroma, source, target, tint, temperatureShift)
                                    : ComputeWhiteBalanceGains(chroma, source, target, tint, temperatureShift);

  if (record->brightness == 0) record->brightness = 1024;
  const auto scaled = [&](int64_t level) {
    // A fixed factor of 1.25 with the brightness on top: level 684 becomes 855 at brightness 1024.
    // From index 76 on, the levels are scaled by their own mean green instead, which brings green
    // to about 1024 before brightness.
    if (index < 76) return Narrow(level * record->brightness * 1280 / (1 << 20));
    const double mean = static_cast<double>(inner[0] + inner[3]) / 2;
    return Narrow(ToInt<int64_t>(static_cast<double>(level) * (1024 / mean)) * record->brightness / 1024);
  };
  // Back from the inner order G1, R, B, G2 to R, G1, G2, B.
  const int32_t ordered[4] = {scaled(inner[1]), scaled(inner[0]), scaled(inner[3]), scaled(inner[2])};
  std::copy(std::begin(ordered), std::end(ordered), out);
  return 1;
}
