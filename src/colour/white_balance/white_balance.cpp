/*
 * Computes four white balance levels, in the order R, G1, G2, B, from a stored set, clicked
 * samples, a temperature, a colour wheel or the balance of another camera. The mode picks a
 * branch, which either writes the output itself or leaves intermediate levels for
 * ZelFinishWbLevels. Records of the new form mostly go through chroma values a and b, while the
 * old form goes through ratios and a temperature derived from them. Brightness is applied before
 * the finishing step, and a value of 1024 stands for a factor of 1 throughout.
 */
#include "colour/white_balance/white_balance.h"

#include <algorithm>
#include <array>

#include "base/numbers.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "colour/integer_division.h"
#include "colour/white_balance/white_balance_levels.h"

namespace zel {
namespace {

using Levels = std::array<int32_t, 4>;

// What a mode leaves to be done with its levels.
enum class Outcome { Refused, Done, ToFinish };

struct Output {
  uint16_t* levels;
  uint16_t* companion;

  void Set(int i, int64_t level) { levels[i] = static_cast<uint16_t>(std::clamp<int64_t>(level, 0, 65535)); }
  void NeutralCompanion() { std::fill(companion, companion + 4, uint16_t{1024}); }
};

// A brightness of zero counts as 1024, a factor of 1, and is written back, so the caller's record
// changes.
int64_t Brightness(ZelWbRecord& record) {
  if (record.brightness == 0) record.brightness = 1024;
  return record.brightness;
}

void ApplyBrightness(Levels& levels, ZelWbRecord& record) {
  for (int32_t& level : levels) level = Narrow(level * Brightness(record) / 1024);
}

int32_t ReportedTemperature(int32_t kelvin) { return std::clamp(kelvin, 2500, 10000); }

// Levels whose mean is 1280, from the gains of each channel in the order R, G1, G2, B.
void SetFromGains(Output out, ZelWbRecord& record, const std::array<int64_t, 4>& gains) {
  // Gains of 2048, 1024, 1024 and 2048 have the mean 1536 and become 1706, 853, 853 and 1706
  // before brightness.
  const int64_t mean = NonZero((gains[0] + gains[1] + gains[2] + gains[3]) / 4, 1024);
  for (int i = 0; i < 4; ++i) out.Set(i, Brightness(record) * (gains[i] * 1280 / mean) / 1024);
  out.NeutralCompanion();
}

// A gain is the mean divided by the sample, so weak channels are raised: samples of 1000, 2000,
// 2000 and 1000 give gains of 1536, 768, 768 and 1536. A zero sample counts as 1024 to avoid a
// division by zero.
void WbLevelsFromSamples(Output out, ZelWbRecord& record, const Levels& samples) {
  std::array<int64_t, 4> values, gains;
  for (int i = 0; i < 4; ++i) values[i] = NonZero(samples[i], 1024);
  const int64_t mean = (values[0] + values[1] + values[2] + values[3]) / 4 * 1024;
  for (int i = 0; i < 4; ++i) gains[i] = mean / values[i];
  SetFromGains(out, record, gains);
}

// Turns a and b into channel responses, whose reciprocals are the gains. For a = b = 0 the
// responses are 1024 for green and 513 for red and blue; their mean is 768, so green gets the gain
// 768 and the others 1533. A larger a raises the red response and thus lowers the red gain, and
// does the opposite to blue.
void WbLevelsFromAB(Output out, ZelWbRecord& record, int64_t a, int64_t b) {
  const int64_t green = NonZero((4096 - b) * 256 / 1024, 1);
  const int64_t red = NonZero((4096 + b + 2 * a) * 256 / 2044, 1);
  const int64_t blue = NonZero((4096 + b - 2 * a) * 256 / 2044, 1);
  const int64_t mean = NonZero((green + blue + red + green) / 4, 1024);
  SetFromGains(out, record, {1024 * mean / red, 1024 * mean / green, 1024 * mean / green, 1024 * mean / blue});
}

void WbLevelsFromTemperatureAB(Output out, ZelWbRecord& record, int64_t kelvin) {
  const auto& rows = record.temperatures;
  constexpr int kLast = kZelWbTempRows - 1;
  // The rows are expected in falling order of temperature. Values at or beyond either end use the
  // two rows nearest to it and extrapolate. If rows out of order leave no matching pair, k reaches
  // kLast and a neutral a and b are used.
  int k = 0;
  if (kelvin <= rows[kLast].temperature) {
    k = kLast - 1;
  } else if (kelvin < rows[0].temperature) {
    while (k < kLast && !(kelvin <= rows[k].temperature && kelvin > rows[k + 1].temperature)) ++k;
  }
  if (k == kLast) return WbLevelsFromAB(out, record, 0, 0);
  const ZelWbTempRow &from = rows[k], &to = rows[k + 1];
  // Both differences are negative between falling rows, and the signs cancel: 5500 between 6000
  // and 5000 gives -500 / -1000, half way.
  const int64_t distance = NonZero(int64_t{to.temperature} - from.temperature, 1), way = kelvin - from.temperature;
  const auto at = [&](int64_t first, int64_t second) { return Narrow(first + (second - first) * way / distance); };
  WbLevelsFromAB(out, record, at(from.aKey, to.aKey), at(from.bKey, to.bKey));
}

// The affine map that takes the three reference points of one camera onto those of another.
WbChroma CarryOver(WbChroma value, const ZelWbRecord& from, const ZelWbRecord& to) {
  const auto point = [](const ZelWbRecord& record, int set) {
    int32_t gains[4];
    WbReciprocalGains(record.sourceSets[set], gains);
    return WbGainsToAB(gains);
  };
  const WbChroma p1 = point(from, 0), p2 = point(from, 1), p3 = point(from, 2);
  const WbChroma q1 = point(to, 0), q2 = point(to, 1), q3 = point(to, 2);
  // The second point serves as origin, and the value is expressed as shares of the ways to the
  // first and third points. The same shares are then walked on the other camera: a value equal to
  // p1 has the shares 1 and 0 and lands on q1.
  const double a1 = p1.a - p2.a, b1 = p1.b - p2.b, a3 = p3.a - p2.a, b3 = p3.b - p2.b;
  double determinant = a1 * b3 - a3 * b1;
  // Three points on one line span no plane and give zero, which could not be divided by.
  if (determinant == 0) determinant = 1024;
  const double a = value.a - p2.a, b = value.b - p2.b;
  const double first = (a * b3 - a3 * b) / determinant, third = (a1 * b - a * b1) / determinant;
  return {ToInt(q2.a + first * (q1.a - q2.a) + third * (q3.a - q2.a)),
          ToInt(q2.b + first * (q1.b - q2.b) + third * (q3.b - q2.b))};
}

// Old form to old form: back through A's knots, over from A's second knots to B's, forwards through B's knots.
struct RedBlue {
  int64_t red, blue;  // in relation to a green of 1024
};

RedBlue ThroughKnots(RedBlue value, const int16_t* from, const int16_t* to) {
  // The middle knot decides which of the two pieces a value lies on.
  const auto piece = [&](int first) {
    // Red knots lie at the even positions and blue knots at the odd ones, so the ends of a piece
    // are two apart.
    return WbKnotLine::Through(from[first], to[first], from[first + 2], to[first + 2]);
  };
  // The comparisons run in opposite directions because red knots are expected to fall along the
  // table and blue knots to rise.
  const WbKnotLine red = piece(value.red < from[2] ? 2 : 0), blue = piece(value.blue > from[3] ? 3 : 1);
  return {Narrow(red.Map(4 * value.red)) / 4, Narrow(blue.Map(4 * value.blue)) / 4};
}

Levels CarryOldForm(const ZelWbRecord& a, const ZelWbRecord& b, const Levels& values, int32_t* temperature) {
  std::array<int64_t, 4> ratios;
  const int64_t greens = std::max<int64_t>(values[1], 1) + std::max<int64_t>(values[2], 1);
  // Ratios are reciprocal to the levels: values of 500, 1000, 1000 and 800 give 2048, 1024, 1024
  // and 1280. Taking at least 1 avoids a division by zero.
  for (int i = 0; i < 4; ++i) ratios[i] = greens * 1024 / (2 * std::max<int64_t>(values[i], 1));
  const int64_t green = NonZero((ratios[1] + ratios[2] + 1) / 2, 1024);
  RedBlue value{Narrow(ratios[0] * 1024 / green), Narrow(ratios[3] * 1024 / green)};
  // The order of the three maps matters, as each starts from the scale on which the one before it
  // ends.
  value = ThroughKnots(value, a.knots + 6, a.knots);
  value = ThroughKnots(value, a.carryKnots, b.carryKnots);
  value = ThroughKnots(value, b.knots, b.knots + 6);

  *temperature = ReportedTemperature(ZelTemperatureFromKey(&b, WbNormDiff(value.red, value.blue)));
  Levels levels;
  ZelLevelsFromRatios(levels.data(), &b, Narrow(value.red), 1024, 1024, Narrow(value.blue));
  return levels;
}

// The forms of the two records decide the way. New to new carries the chroma over, unless the
// version check sends it through the temperature. Mixed forms share only the temperature, and old
// to old goes through the knots. The result is made with b's data, so b also has to finish it.
Outcome CarriedOver(Output out, Levels& levels, ZelWbRecord& a, ZelWbRecord* b, const Levels& values) {
  if (!b) return Outcome::Refused;
  constexpr int32_t kVersionBits = 0xFFF, kOddVersion = 0x223;
  int32_t temperature = 0;
  if (a.IsNewForm()) {
    const WbChroma chroma = WbLevelsToAB(values.data());
    temperature = ZelTemperatureFromKey(&a, chroma.a);
    if (b->IsNewForm()) {
      // Two different forms of which one has version 0x223 do not exchange chroma; the temperature
      // read from a is looked up in b's rows instead. Equal forms still use the reference points.
      const bool odd = (a.form & kVersionBits) == kOddVersion || (b->form & kVersionBits) == kOddVersion;
      if (a.form != b->form && odd) {
        WbLevelsFromTemperatureAB(out, *b, temperature);
      } else {
        const WbChroma carried = CarryOver(chroma, a, *b);
        WbLevelsFromAB(out, *b, carried.a, carried.b);
      }
      return Outcome::Done;
    }
    // A negative temperature would wrap to a huge number in the unsigned argument.
    ZelKelvinToWbLevels(levels.data(), &temperature, b, static_cast<uint32_t>(std::max(temperature, 0)));
  } else if (b->IsNewForm()) {
    ZelWbLevelsToTemperature(levels.data(), &temperature, &a, values.data());
    WbLevelsFromTemperatureAB(out, *b, temperature);
    return Outcome::Done;
  } else {
    levels = CarryOldForm(a, *b, values, &temperature);
  }
  ZelScaleWbLevels(levels.data(), b, levels.data(), temperature);
  ApplyBrightness(levels, *b);
  return Outcome::ToFinish;
}

// New-form records of the flagged models turn samples straight into gains. The others read a
// temperature from the samples first, as the scaling step needs one.
Outcome FromSamples(Output out, Levels& levels, ZelWbRecord& record, const Levels& samples, bool olderOrHighBit) {
  if (olderOrHighBit && record.IsNewForm()) {
    WbLevelsFromSamples(out, record, samples);
    return Outcome::Done;
  }
  int32_t temperature = 0;
  ZelWbLevelsToTemperature(levels.data(), &temperature, &record, samples.data());
  ZelScaleWbLevels(levels.data(), &record, levels.data(), temperature);
  ApplyBrightness(levels, record);
  return Outcome::ToFinish;
}

Outcome FromTemperature(Output out, Levels& levels, ZelWbRecord& record, uint32_t kelvin, uint32_t modelIndex,
                        bool olderOrHighBit) {
  // Model index 72 takes the ratio path even with a new-form record, then scales its levels to the
  // mean of 1280 that SetFromGains would give.
  const bool toMean = olderOrHighBit && modelIndex == 72;
  if (olderOrHighBit && !toMean && record.IsNewForm()) {
    WbLevelsFromTemperatureAB(out, record, kelvin);
    return Outcome::Done;
  }
  int32_t temperature = 0;
  ZelKelvinToWbLevels(levels.data(), &temperature, &record, kelvin);
  ZelScaleWbLevels(levels.data(), &record, levels.data(), temperature);
  if (toMean) {
    // The mean is set before brightness, which would otherwise be cancelled: levels of 2000, 1000,
    // 1000 and 1600 have the mean 1400, and 2000 becomes 1828.
    const int64_t sum = int64_t{levels[0]} + levels[1] + levels[2] + levels[3];
    for (int32_t& level : levels) level = Narrow(int64_t{level} * 1280 / NonZero(sum / 4, 1024));
  }
  ApplyBrightness(levels, record);
  return Outcome::ToFinish;
}

// Null tells the caller that the mode is not a stored one. The style code matters for Stored1
// alone, where code 8 selects the alternative set.
const int16_t* StoredSet(const ZelWbRecord& record, uint32_t mode, uint32_t styleCode) {
  constexpr uint32_t kStyleWithAlternative = 8;
  switch (mode) {
    case kZelWbMode_Stored0:
      return record.sets[0];
    case kZelWbMode_Stored1:
      return styleCode == kStyleWithAlternative ? record.alternativeSet : record.sets[1];
    case kZelWbMode_Stored2:
      return record.sets[2];
    case kZelWbMode_Stored3:
      return record.sets[3];
    case kZelWbMode_Stored4:
      return record.sets[4];
    case kZelWbMode_Stored5:
      return record.sets[5];
    case kZelWbMode_Stored6:
      return record.sets[6];
    case kZelWbMode_Stored7:
      return record.sets[7];
    case kZelWbMode_Correction:
      return record.correctionSet;
    default:
      return nullptr;
  }
}

}  // namespace
}  // namespace zel

using namespace zel;

bool ZelComputeWhiteBalance(uint16_t levels[4], uint16_t companion[4], ZelWbRecord* recordA, ZelWbRecord* recordB,
                            const ZelWbRequest& request) {
  if (!recordA) return false;
  const auto& [mode, parameter, clicked, styleCode, modelId] = request;
  const Output out{levels, companion};
  const uint32_t modelIndex = GetModelIndex(modelId);
  const bool olderOrHighBit = ZelIsHighBitSystemCameraModel(modelId) || ZelIsOldCompactModel(modelId);

  Levels result{};
  ZelWbRecord* finisher = recordA;
  Outcome outcome = Outcome::ToFinish;
  if (const int16_t* set = StoredSet(*recordA, mode, styleCode)) {
    std::copy(set, set + 4, result.begin());
    // Stored sets of the new form go on without the record's brightness.
    if (!recordA->IsNewForm()) ApplyBrightness(result, *recordA);
  } else if (mode == kZelWbMode_ClickSamples) {
    outcome = FromSamples(out, result, *recordA, clicked, olderOrHighBit);
  } else if (mode == kZelWbMode_CarriedOver) {
    outcome = CarriedOver(out, result, *recordA, recordB, clicked);
    // This may be null, but the outcome is then Refused and the finisher is not used.
    finisher = recordB;
  } else if (mode == kZelWbMode_ColourWheel) {
    // The wheel works in place on the levels that the caller passes in and leaves the companion
    // untouched. Bits 16 to 27 of the parameter hold the hue, the low 16 bits the amount.
    ZelColorWheelWb(levels, levels, (parameter >> 16) & 0xFFF, parameter & 0xFFFF, 39);
    outcome = Outcome::Done;
  } else if (mode == kZelWbMode_Temperature) {
    outcome = FromTemperature(out, result, *recordA, parameter & 0xFFFF, modelIndex, olderOrHighBit);
  } else {
    outcome = Outcome::Refused;
  }
  // Done means that the branch has written its output, so finishing would overwrite it. A refusal
  // leaves both arrays as they were.
  if (outcome == Outcome::ToFinish) ZelFinishWbLevels(levels, companion, result.data(), finisher);
  return outcome != Outcome::Refused;
}

void ZelColorWheelWb(uint16_t out[4], const uint16_t in[4], uint32_t hue, uint32_t amount, uint32_t strength) {
  hue %= 360;
  const int64_t s = std::min(amount, 511u), k = strength == 0 ? 1 : strength;
  // The position within a sector of 60 degrees, in 4096ths: hue 90 lies in sector 1 at 30 * 4096 /
  // 60 = 2048, half way.
  const int64_t f = int64_t{hue % 60} * 4096 / 60;
  const auto weight = [&](int64_t reduction) { return ((511 * 4096 - reduction) * k + 2048) / 4096; };
  // An amount of 0 makes the four weights equal, and 511 brings the low one to zero. With strength
  // 39 the full weight is 511 * 39 = 19929.
  const int64_t full = weight(0), low = weight(s * 4096), rising = weight(s * (4096 - f)), falling = weight(s * f);
  const int64_t sectors[6][3] = {{full, rising, low},  {falling, full, low}, {low, full, rising},
                                 {low, falling, full}, {rising, low, full},  {full, low, falling}};
  const auto& [r, g, b] = sectors[hue / 60];
  // The factors add up to 4096, so the shift restores the scale. The gain then makes up for the
  // brightness lost to the weights: with equal weights it is 4096, and levels up to 16383 come out
  // unchanged.
  const int64_t luma = NonZero((871 * r + 2929 * g + 296 * b + 2048) >> 12, 1);
  const int64_t gain = 511 * 4096 * k / luma, unit = 511 * k * 4096;
  const int64_t weights[4] = {r, g, g, b};
  for (int i = 0; i < 4; ++i) {
    out[i] = static_cast<uint16_t>(std::min<int64_t>((in[i] * weights[i] * gain + unit / 2) / unit, 16383));
  }
}

// Looks up red and blue ratios by reciprocal temperature, with green fixed at 1024. The
// temperature handed back is computed again from these ratios and limited to 2500 to 10000, so it
// can differ from the one passed in.
bool ZelKelvinToWbLevels(int32_t out[4], int32_t* temperature, const ZelWbRecord* record, uint32_t kelvin) {
  const int64_t mired = ReciprocalTemperature(kelvin);
  const auto r = static_cast<int16_t>(WbRatioAtMired(*record, mired, WbColumn::Red));
  const auto b = static_cast<int16_t>(WbRatioAtMired(*record, mired, WbColumn::Blue));
  *temperature = ReportedTemperature(ZelTemperatureFromKey(record, WbNormDiff(r, b)));
  ZelLevelsFromRatios(out, record, r, 1024, 1024, b);
  return true;
}

void ZelWbLevelsToTemperature(int32_t out[4], int32_t* temperature, const ZelWbRecord* record,
                              const int32_t values[4]) {
  const int64_t green = NonZero((int64_t{values[1]} + values[2]) / 2, 1024);
  int32_t x[4];
  for (int i = 0; i < 4; ++i) x[i] = Narrow(int64_t{values[i]} * 1024 / green);
  // The key is the difference R + G1 - G2 - B over half the sum, in 1024ths. Values of 2000, 1000,
  // 1000 and 1500 scale to 2048, 1024, 1024 and 1536; the difference 512 over 2816 gives 186.
  int64_t half = (int64_t{x[0]} + x[1] + x[2] + x[3] + 1) / 2;
  if (half < 1) half = 1024;
  const int64_t difference = int64_t{x[0]} + x[1] - x[2] - x[3];
  *temperature = ReportedTemperature(ZelTemperatureFromKey(record, Narrow((difference * 1024 + half / 2) / half)));
  ZelLevelsFromRatios(out, record, x[0], x[1], x[2], x[3]);
}

void ZelFinishWbLevels(uint16_t out[4], uint16_t companion[4], const int32_t levels[4], const ZelWbRecord* record) {
  const int64_t mean = NonZero((int64_t{levels[1]} + levels[2] + 1) / 2, 1024);
  const int64_t output = record->outputBase, base = NonZero(record->levelBase, 1024);
  const bool toGreen = record->normaliseToGreen != 0, rebase = record->levelBase != record->outputBase;
  const auto word = [](int64_t value) { return static_cast<uint16_t>(std::clamp<int64_t>(value, 0, 65535)); };
  for (int i = 0; i < 4; ++i) {
    int64_t level = levels[i];
    // Green comes to 1024 before the change of base: levels of 2000, 1000 and 1000 for red and the
    // greens become 2048, 1024 and 1024.
    if (toGreen) level = level * 1024 / mean;
    if (rebase) level = Narrow(level) * output / base;
    out[i] = word(level);
    // The companion records the factor taken out. A change of base takes precedence over the green
    // mean: from base 2048 to 1024 the levels are halved and the companion is 2048.
    companion[i] = word(rebase ? base * 1024 / NonZero(output, 1024) : toGreen ? mean : 1024);
  }
}
