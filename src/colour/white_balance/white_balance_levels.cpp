/*
 * Converts white-balance levels to reciprocal gains and to chroma in fixed point, and completes a
 * record from its stored rows. Completion builds the temperature table first, then reads the key
 * temperatures from it; brightness scaling later depends on both. Levels and gains are reciprocals
 * around the mean green, so going one way and back keeps the proportions up to rounding. The click
 * conversion chains these helpers and then carries the result through the record's reference sets.
 * Nothing is kept between calls except what is written to the record.
 */
#include "colour/white_balance/white_balance_levels.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

#include "base/numbers.h"
#include "colour/integer_division.h"

using zel::Narrow;
using zel::NonZero;

namespace zel {
namespace {

void BuildWbTempTable(ZelWbRecord& record) {
  const int16_t* k = record.knots;
  const WbKnotLine redUpper = WbKnotLine::Through(k[0], k[6], k[2], k[8]);
  const WbKnotLine redLower = WbKnotLine::Through(k[2], k[8], k[4], k[10]);
  const WbKnotLine blueUpper = WbKnotLine::Through(k[1], k[7], k[3], k[9]);
  const WbKnotLine blueLower = WbKnotLine::Through(k[3], k[9], k[5], k[11]);
  const auto map = [](const WbKnotLine& line, int64_t level) -> int32_t {
    // Map takes and returns fourfold values, so adding 2 before dividing by 4 rounds: a mapped
    // 4000 becomes 4002 / 4 = 1000.
    return (static_cast<int16_t>(line.Map(4 * level)) + 2) / 4;  // the record holds 16 bits
  };
  for (int i = 0; i < kZelWbTempRows; ++i) {
    const ZelWbStoredRow& stored = record.storedRows[i];
    const int32_t r = map(stored.red >= k[2] ? redUpper : redLower, stored.red);
    const int32_t b = map(stored.blue > k[3] ? blueLower : blueUpper, stored.blue);
    record.temperatures[i] = {WbNormDiff(r, b), WbNormSum(r, b), r, b, stored.temperature};
    // ZelTemperatureFromKey searches between neighbouring keys, so a key that would fall is raised
    // to its predecessor's.
    if (i > 0) record.temperatures[i].aKey = std::max(record.temperatures[i].aKey, record.temperatures[i - 1].aKey);
  }
}

// Divides by half the sum of p, q and two greens of 1024. For p = 1500 and q = 1000, half is 2274,
// so the difference gives 225 and the sum gives 204.
int32_t Normalised(int64_t numerator, int64_t p, int64_t q) {
  int64_t half = (p + q + 2049) / 2;
  if (half < 1) half = 1024;
  return Narrow((numerator * 1024 + half / 2) / half);
}

}  // namespace

WbKnotLine WbKnotLine::Through(int64_t from, int64_t to, int64_t otherFrom, int64_t otherTo) {
  const int64_t slope = (to - otherTo) * 4096 / NonZero(from - otherFrom, 1);
  // The intercept uses the same rounded product as Map, so the first point is met exactly. Knots
  // 2000 to 2100 and 1000 to 1000 give slope 4505 and intercept -399; Map(8000) is 8799 - 399 =
  // 8400, four times 2100.
  return {slope, 4 * to - (4 * from * slope + 2048) / 4096};
}

int32_t WbNormDiff(int64_t p, int64_t q) { return Normalised(p - q, p, q); }
int32_t WbNormSum(int64_t p, int64_t q) { return Normalised(p + q - 2048, p, q); }

int32_t WbRatioAtMired(const ZelWbRecord& record, int64_t mired, WbColumn column) {
  const auto& rows = record.temperatures;
  const auto miredOf = [&](int i) { return ReciprocalTemperature(rows[i].temperature); };
  const auto ratioOf = [&](int i) -> int64_t { return column == WbColumn::Red ? rows[i].redRatio : rows[i].blueRatio; };
  constexpr int kLast = kZelWbTempRows - 1;

  int k = 0;
  if (mired > miredOf(kLast)) {
    // Beyond either end the two outermost rows are extended as a straight line; values at or below
    // the first row keep k = 0.
    k = kLast - 1;
  } else if (mired > miredOf(0)) {
    while (k < kLast && !(miredOf(k) < mired && mired <= miredOf(k + 1))) ++k;
    if (k == kLast) return 0;
  }
  const int64_t distance = NonZero(miredOf(k + 1) - miredOf(k), 1);
  // With ratios 2000 at 5000 K (20000) and 1800 at 4000 K (25000), 22500 gives 2000 - 200 * 2500 /
  // 5000 = 1900.
  return Narrow(ratioOf(k) + (ratioOf(k + 1) - ratioOf(k)) * (mired - miredOf(k)) / distance);
}

WbChroma WbGainsToAB(const int32_t gains[4]) {
  const double r = gains[0] * 1.99609375, b = gains[3] * 1.99609375;
  const double g1 = gains[1], g2 = gains[2];
  const double g = static_cast<double>((int64_t{gains[1]} + gains[2]) / 2);
  const double p = (g1 + b) / 2, q = (g2 + r) / 2, u = (b + r) / 2;
  double mean = (p + q + u + g) / 8;
  if (mean == 0) mean = 1024;
  return {ToInt((q - p) * 1024 / mean), ToInt((u - g) * 1024 / mean)};
}

WbChroma WbLevelsToAB(const int32_t levels[4]) {
  // Each step truncates here, so results can differ slightly from WbGainsToAB. Four values of 1024
  // make r and b 2044 and the mean 767, hence a = 0 and b = 1361.
  const int64_t r = int64_t{levels[0]} * 511 / 256, b = int64_t{levels[3]} * 511 / 256;
  const int64_t g1 = levels[1], g2 = levels[2];
  const int64_t g = (g1 + g2) / 2, p = (g1 + b) / 2, q = (g2 + r) / 2, u = (b + r) / 2;
  const int64_t mean = NonZero((p + q + u + g) / 8, 1024);
  return {Narrow((q - p) * 1024 / mean), Narrow((u - g) * 1024 / mean)};
}

void WbReciprocalGains(const int16_t levels[4], int32_t gains[4]) {
  // A zero level counts as 1024. With both greens at 1024, a level of 2048 gives a gain of 512.
  const auto level = [&](int i) -> int64_t { return NonZero(levels[i], 1024); };
  const int64_t sum = (level(1) + level(2)) * 1024;
  for (int i = 0; i < 4; ++i) gains[i] = Narrow(sum / level(i) / 2);
}

}  // namespace zel

void ZelPrepareWbRecord(ZelWbRecord* record) {
  // Must come first: ZelTemperatureFromKey below reads the table built here.
  zel::BuildWbTempTable(*record);
  const int16_t* first = record->sourceSets[0];
  const int16_t* second = record->sourceSets[1];
  const int32_t greens = first[1] + first[2];
  record->keyRatio = (second[1] + second[2]) * 1024 / (greens == 0 ? 1024 : greens);
  record->keyWords[0] = record->keyWords[1] = 1024;
  for (int i = 0; i < 3; ++i) {
    const int16_t* target = record->knots + 6 + 2 * i;
    record->keyTemperatures[i] = ZelTemperatureFromKey(record, zel::WbNormDiff(target[0], target[1]));
  }
}

void ZelWbLevelsToGains(int32_t gains[4], int32_t r, int32_t g1, int32_t g2, int32_t b) {
  // The divisor is the sum of both greens, so 8192 stands for twice the unity of 4096. Words 0 and
  // 1 of gains are left untouched.
  const int64_t greens = std::max<int64_t>(int64_t{g1} + g2, 1);
  gains[2] = Narrow((int64_t{r} * 8192 + greens / 2) / greens);
  gains[3] = Narrow((int64_t{b} * 8192 + greens / 2) / greens);
}

int32_t ZelBlendByWeights(int32_t a, int32_t b, int32_t weightA, int32_t weightB) {
  int64_t wa = weightA, wb = weightB;
  const auto avoidZeroSum = [&] {
    if (wa + wb == 0) wa = wb = 1;
  };
  avoidZeroSum();
  // Only the quotient of the weights matters, so both shrink together.
  while (std::abs(wa) > 0x40000) {
    wa /= 4;
    wb /= 4;
  }
  // Truncation can make opposite weights cancel: 262145 and -262144 become 65536 and -65536.
  avoidZeroSum();
  // Weights of opposite sign extrapolate, which the table lookups rely on. For 1000 and 2000,
  // weights 3 and 1 give 1250, while 5 and -1 give 750.
  const int64_t w = wa * 4096 / (wa + wb), rest = 4096 - w;
  constexpr int32_t kLarge = 0x40000;  // larger values are divided first
  if (a < kLarge && b < kLarge) return Narrow((w * a + rest * b) / 4096);
  const auto term = [](int64_t value, int64_t weight) {
    return value < kLarge ? value * weight / 4096 : value / 4096 * weight;
  };
  return Narrow(term(a, w) + term(b, rest));
}

bool ZelScaleWbLevels(int32_t out[4], const ZelWbRecord* record, const int32_t levels[4], int32_t key) {
  const int32_t t1 = record->keyTemperatures[0], t2 = record->keyTemperatures[1];
  int32_t factor = 1024;
  // The factor runs without a jump from keyRatio at t1 to 1024 at t2. With t1 = 3000, t2 = 5000
  // and keyRatio 1200, key 4000 gives 1112.
  if (key < t1) {
    factor = record->keyRatio;
  } else if (key <= t2) {
    factor = ZelBlendByWeights(1024, record->keyRatio, Narrow(int64_t{key} - t1), Narrow(int64_t{t2} - key));
  }
  for (int i = 0; i < 4; ++i) out[i] = Narrow(int64_t{static_cast<int16_t>(levels[i])} * factor / 1024);
  return true;
}

int32_t ZelTemperatureFromKey(const ZelWbRecord* record, int32_t aKey) {
  const auto& rows = record->temperatures;
  if (aKey <= rows[0].aKey) return rows[0].temperature;
  for (int k = 0; k + 1 < kZelWbTempRows; ++k) {
    // The half-open interval skips rows with equal keys. The distance to the far row weighs the
    // near one: keys 100 (6000 K) and 200 (5000 K) give 5750 K at 125.
    if (rows[k].aKey <= aKey && aKey < rows[k + 1].aKey) {
      return ZelBlendByWeights(rows[k].temperature, rows[k + 1].temperature, Narrow(int64_t{rows[k + 1].aKey} - aKey),
                               Narrow(int64_t{aKey} - rows[k].aKey));
    }
  }
  return rows[kZelWbTempRows - 1].temperature;
}

void ZelLevelsFromRatios(int32_t out[4], const ZelWbRecord* record, int32_t r, int32_t g1, int32_t g2, int32_t b) {
  const int64_t ratios[4] = {std::max(r, 1), std::max(g1, 1), std::max(g2, 1), std::max(b, 1)};
  // Level is levelBase times mean green over ratio: with base and greens at 1024, a ratio of 2048
  // gives 512.
  const int64_t v = (ratios[1] + ratios[2]) * record->levelBase;
  for (int i = 0; i < 4; ++i) out[i] = static_cast<int32_t>(std::clamp<int64_t>(v / (2 * ratios[i]), 1, 16383));
}

void ZelNormalizeLevels(const int32_t in[4], int32_t out[4], int32_t unit) {
  const int64_t greens = int64_t{in[1]} + in[2];
  // Rounds the mean away from zero, so a green sum of 2049 gives 1025. A mean of 0 leaves the
  // levels unscaled.
  const int64_t mean = (greens + (greens / 2 > 0 ? 1 : -1)) / 2;
  int32_t result[4];
  for (int i = 0; i < 4; ++i) result[i] = mean == 0 ? in[i] : Narrow(int64_t{in[i]} * unit / mean);
  // Written at the end, so in and out may be the same array.
  std::copy(result, result + 4, out);
}

void ZelLevelsToGains(int32_t levels[4], int32_t gains[4], int32_t unit) {
  for (int i = 0; i < 4; ++i) levels[i] = std::max(levels[i], 1);
  const int64_t greens = int64_t{levels[1]} + levels[2];
  int32_t result[4];
  for (int i = 0; i < 4; ++i) result[i] = Narrow((greens * unit + levels[i]) / (2 * int64_t{levels[i]}));
  std::copy(result, result + 4, gains);
}

void ZelGainsToLevelsBounded(const int32_t gains[4], int32_t levels[4], int32_t unit, ZelLevelBounds bounds) {
  const int64_t greens = NonZero(Narrow(int64_t{gains[1]} + gains[2]), 2048);
  int32_t result[4];
  for (int i = 0; i < 4; ++i) {
    // First the mean green squared over the gain, then scaled to `unit`. Greens of 1024 and a gain
    // of 2048 give 512 at unit 1024.
    const int64_t q = gains[i] == 0 ? unit : zel::DivideRounded(greens * greens, 4 * int64_t{gains[i]});
    result[i] = Narrow(zel::DivideRounded(int64_t{Narrow(q)} * 2 * unit, greens));
  }
  // The lower bound is applied last and wins if the two cross; the greens are not bounded.
  result[0] = std::max(std::min(result[0], bounds.redMax), bounds.redMin);
  result[3] = std::max(std::min(result[3], bounds.blueMax), bounds.blueMin);
  std::copy(result, result + 4, levels);
}

uint32_t ZelConvertWbLevels(uint16_t levels[4], const ZelWbRecord* record, const int16_t values[4]) {
  if (!record) return 0;
  const int32_t clicked[4] = {values[0], values[1], values[2], values[3]};
  int32_t gains[4], measured[4];
  // Two reciprocals in a row restore the clicked proportions with green at 4096, but the bound of
  // 12800 keeps red and blue from becoming too small. A lower bound of 0 is harmless, as
  // ZelLevelsToGains raises 0 to 1.
  ZelGainsToLevelsBounded(clicked, gains, 1024, {12800, 0, 12800, 0});
  ZelLevelsToGains(gains, measured, 4096);

  const auto reference = [](const int16_t(&set)[4], int32_t(&out)[4]) {
    std::copy(std::begin(set), std::end(set), out);
    ZelNormalizeLevels(out, out, 4096);
  };
  int32_t target[4], source[4];
  reference(record->targetSets[1], target);
  reference(record->sourceSets[1], source);
  ZelNormalizeLevels(measured, measured, 4096);

  const int16_t* c = record->clickCoefficients;
  const int64_t red = int64_t{measured[0]} - source[0], blue = int64_t{measured[3]} - source[3];
  const auto carried = [](int64_t products, int32_t base) {
    // Moves the quotient away from zero before truncating: 6144 gives 2 and -6144 gives -2. With
    // no difference from the source set, the target value remains.
    return Narrow((products + (products / 4096 >= 1 ? 2048 : -2048)) / 4096 + base);
  };
  int32_t result[4] = {carried(red * c[0] + blue * c[1], target[0]), 4096, 4096,
                       carried(blue * (c[2] + c[3]), target[3])};
  ZelNormalizeLevels(result, result, 1024);
  for (int i = 0; i < 4; ++i) levels[i] = static_cast<uint16_t>(result[i]);
  return 1;
}

void ZelBuildInverseLevelTable(uint32_t out[256], const int32_t rising[256], uint32_t step) {
  const int32_t s = step == 0 ? 212 : static_cast<int32_t>(std::min(step, 256u));
  // Both i and entry live across the loop: the inputs rise with the table, so the search never
  // goes back, and once the table's end is passed the last entry is repeated.
  int32_t i = 0, entry = 0;
  out[0] = 0;
  for (int32_t n = 1; n < 256; ++n) {
    const int32_t v = 4 * n;
    while (i < 255 && rising[i] <= v) ++i;
    if (i == 0) {
      entry = ZelBlendByWeights(0, s, Narrow(int64_t{rising[0]} - v), v);
    } else if (rising[i] >= v) {
      // Table entry i stands at position (i + 1) * s. With s = 212, rising[0] = 8 and rising[1] =
      // 16, the input 12 lands at 318.
      entry = ZelBlendByWeights(i * s, (i + 1) * s, rising[i] - v, Narrow(int64_t{v} - rising[i - 1]));
    }
    entry = std::clamp(entry, 0, 255 * s);  // no position lies behind the last entry
    out[n] = static_cast<uint32_t>(entry);
  }
}
