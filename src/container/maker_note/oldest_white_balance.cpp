/*
 * Puts together a white balance record from presets, gains and brightness values. The as-shot
 * levels start as the preset of the shooting mode; depending on the mode they are replaced by a
 * blend for a temperature or passed through the gains, and the recorded shift moves them last.
 * They go into set 0 of the record, and seven presets follow in sets 1 to 7. The calibrated form
 * takes other constants, has its own condition for the shift and scales each set of levels by a
 * brightness factor. No state is kept between calls.
 */
#include "container/maker_note/oldest_white_balance.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "base/numbers.h"
#include "colour/white_balance/white_balance_levels.h"

namespace zel {
namespace {

constexpr int kNodes = 10, kFirstNode = 13;
constexpr int32_t kCoolest = 2500, kWarmest = 10600, kNodeDistance = 900;
// These are 10^8 / kelvin, rounded down, from 2500 K on in steps of 900 K: 3400 K gives 29411.
// They have to agree with kCoolest and kNodeDistance, and they fall, which ShiftLevel relies on.
constexpr int32_t kNodeMired[kNodes] = {40000, 29411, 23255, 19230, 16393, 14285, 12658, 11363, 10309, 9433};

struct Levels {
  uint16_t r, g, b;
};

constexpr ZelWbStoredRow Row(int32_t temperature, int32_t red, int32_t blue) { return {0, 0, red, blue, temperature}; }
constexpr ZelWbStoredRow kRows[] = {
    Row(10900, 371, 1011), Row(10000, 379, 1072), Row(8300, 399, 993), Row(7000, 424, 918), Row(6000, 462, 843),
    Row(5600, 481, 817),   Row(5200, 501, 764),   Row(4700, 532, 748), Row(4200, 575, 637), Row(3800, 626, 583),
    Row(3500, 665, 530),   Row(3200, 726, 469),   Row(3000, 769, 444), Row(2800, 820, 413), Row(2412, 973, 337)};
constexpr ZelWbStoredRow kCalibratedRows[] = {
    Row(10900, 482, 1125), Row(10000, 495, 1097), Row(8300, 519, 1034), Row(7000, 551, 964), Row(6000, 588, 893),
    Row(5600, 610, 859),   Row(5200, 630, 824),   Row(4700, 668, 767),  Row(4200, 716, 704), Row(3800, 776, 646),
    Row(3500, 832, 589),   Row(3200, 896, 537),   Row(3000, 928, 511),  Row(2800, 964, 480), Row(2412, 1108, 404)};

// Rounds to the nearest 1/1024 in the way of the cameras.
constexpr int64_t Thousandths(int64_t value) { return (value + 512) / 1024; }

// The result counts in 1/1024. A run of 0 is taken as 1024, which gives the rise itself instead of
// a division by zero.
constexpr int64_t Slope(int64_t rise, int64_t run) { return rise * 1024 / (run == 0 ? 1024 : run); }

// Blends two presets; the distance from the first counts in thousandths.
bool LegacyLevelsForTemperature(int32_t temperature, const uint16_t presets[24][24], Levels& levels) {
  if (temperature < kCoolest || temperature > kWarmest) return false;
  const int node = (temperature - kCoolest) / kNodeDistance, weight = (temperature - kCoolest) % kNodeDistance;
  const uint16_t* a = presets[kFirstNode + node];
  // At 10600 K the node is 9 and the weight 0; without the limit the second preset would be entry
  // 23, which is no node.
  const uint16_t* b = presets[kFirstNode + std::min(node + 1, kNodes - 1)];
  const auto blend = [&](int i) { return static_cast<uint16_t>((a[i] * (1000 - weight) + b[i] * weight) / 1000); };
  levels = {blend(0), blend(1), blend(2)};
  return true;
}

// Turns the level into 10^8 / kelvin on the line between two nodes, moves it there and turns it
// back into a level.
uint16_t ShiftLevel(const uint16_t presets[24][24], int column, int64_t level, int32_t step, int32_t steps) {
  const auto at = [&](int node) -> int64_t { return presets[kFirstNode + node][column]; };
  // With no steps to go, a level that is exactly a node is returned untouched, because the way
  // there and back may round it to another value.
  if (steps == 0)
    for (int node = 0; node < kNodes; ++node)
      if (at(node) == level) return static_cast<uint16_t>(level);

  constexpr int kLastPiece = kNodes - 2;
  const bool rising = column == 0;  // red levels rise with the temperature, blue ones fall
  // A level beyond the first or last node stays with the piece at that end and is extended along
  // its line.
  int k = 0;
  while (k < kLastPiece && !(rising ? level < at(k + 1) : level > at(k + 1))) ++k;
  const int64_t slope = Slope(kNodeMired[k + 1] - kNodeMired[k], at(k + 1) - at(k));
  int64_t intercept = kNodeMired[k + 1] - Thousandths(slope * at(k + 1));
  if (intercept == -1024) intercept = -1023;
  // More steps lower the number and so raise the temperature: one step of 500 leads from 20000, or
  // 5000 K, to 19500, about 5128 K.
  const int64_t mired = Thousandths(level * slope) + intercept - int64_t{step} * steps;

  // The piece is searched again, now by the moved number, as the shift may have left the piece in
  // which the level was found.
  k = 0;
  while (k < kLastPiece && mired <= kNodeMired[k + 1]) ++k;
  // At the number of node k this gives the level of k, at that of k + 1 the level of k + 1. The
  // divisor is positive because the node numbers fall.
  return static_cast<uint16_t>((at(k) * (mired - kNodeMired[k + 1]) - at(k + 1) * (mired - kNodeMired[k])) /
                               (kNodeMired[k] - kNodeMired[k + 1]));
}

// `gains` are those of one channel: three knots and the three levels that belong to them, every other word.
uint16_t LevelFromGains(const uint16_t* gains, uint16_t level, bool lowerPiece) {
  // Knots stand at words 0, 2 and 4, their levels at 6, 8 and 10; the lower piece uses the last
  // two of each.
  const int from = lowerPiece ? 2 : 0;
  const int64_t x0 = gains[from], x1 = gains[from + 2], y0 = gains[from + 6], y1 = gains[from + 8];
  const int64_t slope = Slope(y0 - y1, x0 - x1);
  const int64_t y = (level * slope + 512 + y0 * 1024 - x0 * slope) / 1024;
  // The line gives a reciprocal, so 512 becomes the level 1024. Values below 1 count as 1 to avoid
  // dividing by zero or less, and results stop at 4095, which is reached at 128 and below.
  return static_cast<uint16_t>(std::min<int64_t>(524288 / std::max<int64_t>(y, 1), 4095));
}
uint16_t LegacyRLevelFromGains(const uint16_t gains[12], uint16_t level) {
  return LevelFromGains(gains, level, level <= gains[8]);
}
// Starting one word later puts the blue words where LevelFromGains expects those of its channel.
uint16_t LegacyBLevelFromGains(const uint16_t gains[12], uint16_t level) {
  return LevelFromGains(gains + 1, level, level >= gains[9]);
}

// Interpolates between knots and holds the first and last value outside them. The count in word 0
// is not consulted: six knots are assumed.
uint16_t MapThroughSixKnotCurve(int16_t x, const uint16_t curve[13]) {
  constexpr int kLast = 5;
  const auto value = [curve](int knot) -> int64_t { return curve[1 + 2 * knot]; };
  const auto position = [curve](int knot) -> int64_t { return static_cast<int16_t>(curve[2 + 2 * knot]); };
  if (x < position(0)) return curve[1];
  for (int j = 0; j < kLast; ++j) {
    if (!(position(j) <= x && x < position(j + 1))) continue;
    // The run cannot be 0 here, since x lies at or after one position and before the next. From
    // position 0, value 1000, to position 100, value 1100, the slope is 1024, and x = 50 gives
    // 1050.
    const int64_t slope = Slope(value(j) - value(j + 1), position(j) - position(j + 1));
    return static_cast<uint16_t>(value(j) - Thousandths(slope * position(j)) + Thousandths(x * slope));
  }
  return curve[1 + 2 * kLast];
}

// Where a colour lies between red and blue.
int16_t ColorCoordinate(int64_t red, int64_t blue) {
  // Equal red and blue give 0, more red a positive number: 3072 and 1024 give 682. For inputs that
  // are not negative the result stays between -2048 and 2048 and fits 16 bits.
  return static_cast<int16_t>((red - blue) * 2048 / (red + 2048 + blue));
}

// The factor in 1/1024 with which a colour at `y` is brightened.
int32_t BrightnessFactor(const OldestWhiteBalance& from, int32_t y) {
  const uint16_t* factors = from.brightnessFactors;
  // The middle factor is divided by an outer one: factors 900, 1000 and 1100 give 1137 and 930.
  // The limits then keep the first at 1024 or more and the last at 1024 or less.
  const auto ratio = [&](uint16_t divisor) { return factors[1] * 1024 / (divisor == 0 ? 1024 : divisor); };
  const int32_t f[] = {static_cast<uint16_t>(std::max(ratio(factors[0]), 1024)), 1024,
                       std::min(ratio(factors[2]), 1024)};
  if (f[0] == f[1] && f[1] == f[2]) return 1024;
  int32_t p[3];
  // The three level pairs of the gains go through the same curve as the colour itself, so that y
  // can be compared with them.
  for (int i = 0; i < 3; ++i) {
    const uint16_t* pair = from.gains + 6 + 2 * i;
    p[i] = MapThroughSixKnotCurve(ColorCoordinate(pair[0], pair[1]), from.brightnessCurve);
  }
  if (y <= p[0]) return f[0];
  if (y >= p[2]) return f[2];
  const int left = y <= p[1] ? 0 : 1;
  const int32_t run = p[left] - p[left + 1];
  const float slope = run == 0 ? 1.0f : static_cast<float>(f[left] - f[left + 1]) / static_cast<float>(run);
  // Both pieces are drawn from the middle point, where the factor is 1024, so they meet there
  // without a jump.
  const float factor = 1024.0f - static_cast<float>(p[1]) * slope + static_cast<float>(y) * slope;
  return ToInt(factor + 0.5);
}

void ApplyLegacyBrightnessCurve(Levels& levels, const OldestWhiteBalance& from) {
  const uint16_t* curve = from.brightnessCurve;
  // Red and blue are divisors below, so a 0 in either leaves the levels as they are.
  if (levels.r == 0 || levels.b == 0) return;
  // Even words are positions; equal neighbours among the first five also leave the levels
  // unchanged.
  for (int knot = 1; knot < 5; ++knot)
    if (curve[2 * knot] == curve[2 * knot + 2]) return;
  const int32_t y = MapThroughSixKnotCurve(ColorCoordinate(524288 / levels.r, 524288 / levels.b), curve);
  const int64_t factor = BrightnessFactor(from, y);
  // One factor for the three channels changes the brightness and, but for rounding, not the
  // colour.
  for (uint16_t* level : {&levels.r, &levels.g, &levels.b})
    *level = static_cast<uint16_t>(Thousandths(*level * factor));
}

bool AsShotLevels(const OldestWhiteBalance& from, bool shifted, Levels& levels) {
  // The remainder keeps the index inside the 24 entries whatever mode was recorded.
  const uint16_t* preset = from.presets[from.mode % 16];
  levels = {preset[0], preset[1], preset[2]};
  if (from.mode == 9 && !LegacyLevelsForTemperature(from.temperature, from.presets, levels)) return false;
  if (from.mode == 6 || (from.mode >= 10 && from.mode <= 12)) {
    levels.r = LegacyRLevelFromGains(from.gains, levels.r);
    levels.b = LegacyBLevelFromGains(from.gains, levels.b);
  }
  if (shifted && from.shift != 0) {
    // The division drops part steps towards zero: 48 and -48 give 1 and -1.
    levels.r = ShiftLegacyRLevel(from.presets, levels.r, 500, from.shift / 32);
    levels.b = ShiftLegacyBLevel(from.presets, levels.b, 500, from.shift / 32);
  }
  return true;
}

struct Constants {
  int16_t carryKnots[6];
  int32_t outputBase, normaliseToGreen;
  uint16_t shiftSteps[3];
  const ZelWbStoredRow (&rows)[kZelWbTempRows];
};
// The first four carry knots repeat red and blue of the 3200 and 5200 rows of the table beside
// them; the same holds for kCalibrated.
constexpr Constants kPlain = {{726, 469, 501, 764, 404, 976}, 1024, 0, {500, 2070, 2081}, kRows};
constexpr Constants kCalibrated = {{896, 537, 630, 824, 522, 1018}, 832, 1, {500, 2055, 2079}, kCalibratedRows};

bool Build(const OldestWhiteBalance& from, bool calibrated, ZelWbRecord& record) {
  // Preset 8 comes fourth and lands in set 4, which moves presets 3 to 5 on to sets 5 to 7.
  static constexpr int kPresets[] = {0, 1, 2, 8, 3, 4, 5};
  const Constants& constants = calibrated ? kCalibrated : kPlain;
  // The record is cleared before the levels are known, so a caller that gets false has lost its
  // earlier contents.
  record = {};
  // Levels are taken by value, so scaling them does not touch the caller's copy. A set holds red,
  // green, green, blue, at twice the level.
  const auto store = [&](int16_t(&set)[4], Levels levels) {
    if (calibrated) ApplyLegacyBrightnessCurve(levels, from);
    const auto twice = [](uint16_t level) { return static_cast<int16_t>(2 * level); };
    set[0] = twice(levels.r);
    set[1] = set[2] = twice(levels.g);
    set[3] = twice(levels.b);
  };
  Levels asShot;
  if (!AsShotLevels(from, !calibrated || from.shiftSelector == 4, asShot)) return false;
  store(record.sets[0], asShot);
  for (size_t i = 0; i < std::size(kPresets); ++i) {
    const uint16_t* preset = from.presets[kPresets[i]];
    store(record.sets[i + 1], {preset[0], preset[1], preset[2]});
  }
  for (int i = 0; i < 3; ++i) {
    std::ranges::fill(record.targetSets[i], 1024);
    std::ranges::fill(record.sourceSets[i], 1024);
    // A factor of 0 was not recorded; it would take all levels away under warm light.
    if (calibrated && from.brightnessFactors[i] != 0)
      record.sourceSets[i][1] = record.sourceSets[i][2] = static_cast<int16_t>(from.brightnessFactors[i]);
  }
  std::ranges::copy(from.gains, record.knots);
  std::ranges::copy(constants.carryKnots, record.carryKnots);
  record.brightness = record.levelBase = 1024;
  record.outputBase = constants.outputBase;
  record.normaliseToGreen = constants.normaliseToGreen;
  std::ranges::copy(constants.rows, record.storedRows);
  std::ranges::copy(constants.shiftSteps, record.shiftSteps);
  // Two runs of nine words from the last entry, words 3 to 11 and 15 to 23, are placed one behind
  // the other.
  std::memcpy(record.bytes936, from.presets[23] + 3, 18);
  std::memcpy(record.bytes936 + 18, from.presets[23] + 15, 18);
  // This gets the record as a whole, so it has to stay behind the lines that fill it.
  ZelPrepareWbRecord(&record);
  return true;
}

}  // namespace

bool BuildLegacyWbRecord(const OldestWhiteBalance& from, ZelWbRecord& record) { return Build(from, false, record); }
bool BuildLegacyWbRecordCalibrated(const OldestWhiteBalance& from, ZelWbRecord& record) {
  return Build(from, true, record);
}

uint16_t ShiftLegacyRLevel(const uint16_t presets[24][24], uint16_t level, int32_t step, int32_t steps) {
  return ShiftLevel(presets, 0, level, step, steps);
}
uint16_t ShiftLegacyBLevel(const uint16_t presets[24][24], uint16_t level, int32_t step, int32_t steps) {
  return ShiftLevel(presets, 2, level, step, steps);
}

}  // namespace zel
