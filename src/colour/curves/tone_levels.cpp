/*
 * Prepares curves, ramps and level records, mostly from camera data, for use by other code. The
 * channel curves are resampled for a white level, the high ISO table is looked up by model and
 * speed and drawn by FillRampTable, and the two record builders bring points and levels to a
 * common scale. The remaining functions adjust single levels and gains or fill a small ramp. They
 * write to the caller's buffers and share nothing but the constant ISO rows.
 */
#include "colour/curves/tone_levels.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

#include "base/levels.h"
#include "base/numbers.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"

namespace zel {
namespace {

// Computes for each entry the position x at which the source curve is read. Below the knee x is
// stretched by 4095 / white: at a white level of 2048 the knee is 511 and entry 100 reads at
// 199.95, between c[199] and c[200]. A level of 4095 gives x = i.
void ResampleChannelCurve(uint16_t* output, const ZelChannelCurve& channel, int32_t whiteLevel) {
  const uint16_t* c = channel.curve;
  const int32_t white = std::max(whiteLevel, 1);
  int32_t lead = 0, knee = channel.knee;
  if (whiteLevel < 4095) {
    knee = white * 1023 / 4095;
  } else {
    while (lead < 1023 && c[lead] >= channel.threshold) ++lead;
  }
  const auto stretched = [&](int32_t i) { return static_cast<double>(i) * 4095 / white; };
  for (int32_t i = 0; i < 1024; ++i) {
    double x = i;
    if (i >= lead && i < knee) {
      x = stretched(i - lead) + lead;
    } else if (i >= lead) {
      // From the knee on, the weight moves in a straight line from the stretched position to i
      // itself. This joins the part below without a step and lets entry 1023 read at 1023.
      const double g = 1023 - i;
      if (lead >= knee) {
        x = ((stretched(i - lead) + lead) * g + static_cast<double>(i - lead) * i) / (1023 - lead);
      } else {
        x = ((stretched(knee - lead) + lead + stretched(i - knee)) * g + static_cast<double>(i) * (i - knee)) /
            (1023 - knee);
      }
    }
    x = x == x ? std::clamp(x, 0.0, 1023.0) : i;  // the last entry may divide 0 by 0
    const auto j = static_cast<int32_t>(x);
    // Positions from 1022 on take the last value whole, so c[j + 1] stays inside the curve.
    output[i] = j < 1022 ? static_cast<uint16_t>(c[j] * (j + 1 - x) + c[j + 1] * (x - j)) : c[1023];
  }
}

// Start values by ISO speed for groups of models; the ramp runs from n / firstKnee to n / secondKnee.
struct IsoRow {
  std::initializer_list<uint16_t> models;
  std::initializer_list<std::pair<uint32_t, uint16_t>> starts;
  uint16_t end;
  int32_t firstKnee, secondKnee;
};

// A model may have several rows, where the end or the knees differ by speed, but a pair of model
// and speed occurs only once. A new row must keep to that, or the later one overwrites the
// earlier.
const IsoRow kIsoRows[] = {
    {{41, 42, 50}, {{102400, 175}, {204800, 175}}, 128, 20, 10},
    {{51}, {{51200, 155}, {102400, 155}}, 128, 25, 13},
    {{63, 68, 69}, {{12800, 145}, {16000, 146}, {20000, 148}, {25600, 150}, {51200, 155}}, 128, 25, 13},
    {{73, 81, 82, 84}, {{12800, 155}, {16000, 156}, {20000, 158}, {25600, 160}}, 128, 25, 13},
    {{75}, {{12800, 145}}, 128, 25, 13},
    {{75}, {{16000, 148}}, 130, 25, 13},
    {{75}, {{20000, 150}}, 133, 25, 13},
    {{75}, {{25600, 152}, {32000, 153}, {40000, 154}, {51200, 155}}, 136, 25, 13},
    {{75}, {{102400, 158}, {204800, 161}, {409600, 164}}, 136, 20, 10},
    {{77, 83, 91, 100},
     {{12800, 151}, {16000, 152}, {20000, 153}, {25600, 154}, {32000, 155}, {40000, 156}},
     130,
     22,
     12},
    {{77, 83, 91, 100}, {{51200, 159}, {102400, 162}}, 130, 20, 10},
};

}  // namespace

void FillRampTable(uint16_t* table, int32_t n, uint32_t a, int32_t k1, int32_t b, int32_t k2) {
  // Keeps 0 <= first <= second <= n, so knees outside the table write nothing beyond it. With k2
  // <= k1 there is no ramp, and the division below is not reached.
  const int32_t first = std::clamp(k1, 0, std::max(n, 0)), second = std::clamp(k2, first, std::max(n, 0));
  for (int32_t i = 0; i < first; ++i) table[i] = static_cast<uint16_t>(a);
  if (k2 > k1) {
    // The step is a whole number and the rest is made up at k2: from 175 to 128 over 10 entries it
    // is -4, so the ramp ends at 139 before 128 follows.
    const int32_t step = (b - static_cast<int32_t>(a)) / (k2 - k1);
    for (int32_t i = first; i < second; ++i) {
      // A falling step wraps as unsigned, and the cast to 16 bits brings the right level back.
      // Counting from k1 rather than `first` lets a ramp with a negative k1 start partway.
      table[i] = static_cast<uint16_t>(a + static_cast<uint32_t>(i - k1) * static_cast<uint32_t>(step));
    }
  }
  for (int32_t i = second; i < n; ++i) table[i] = static_cast<uint16_t>(b);
}

void BuildHighIsoCurve(uint16_t* table, int32_t n, int32_t enable, uint32_t iso, uint16_t modelIndex, int32_t disable) {
  // The table stays at 128 when the model has no row or the speed is not listed exactly; speeds in
  // between are not interpolated.
  std::fill(table, table + std::max(n, 0), uint16_t{128});
  if (enable == 0 || disable != 0) return;
  for (const IsoRow& row : kIsoRows) {
    if (std::find(row.models.begin(), row.models.end(), modelIndex) == row.models.end()) continue;
    for (const auto& [speed, start] : row.starts) {
      if (speed == iso) FillRampTable(table, n, start, n / row.firstKnee, row.end, n / row.secondKnee);
    }
  }
}

void ResampleChannelCurves(uint16_t* output1, uint16_t* output2, uint16_t* output3, uint16_t* output4,
                           const ZelChannelCurve& first, const ZelChannelCurve& second, const ZelChannelCurve& third,
                           int32_t whiteLevel) {
  // No curve feeds the second output; it is cleared for its full 1024 entries.
  std::fill(output2, output2 + 1024, uint16_t{0});
  ResampleChannelCurve(output1, first, whiteLevel);
  ResampleChannelCurve(output3, second, whiteLevel);
  ResampleChannelCurve(output4, third, whiteLevel);
}

// Limits the count in the caller's input to 10 as well, not just in the output. On false the
// output is untouched; otherwise it is cleared first, so places behind the last point hold 0.
bool BuildToneCurveRecord(uint32_t identifier, ZelToneCurvePoints* input, ZelCurveBlock* output) {
  if (!input || !output || input->pointCount == 0 || input->bitDepth == 0) return false;
  input->pointCount = std::min(input->pointCount, 10u);
  const auto level = [&](uint32_t value) { return static_cast<uint16_t>(ScaleLevelTo16Bit(input->bitDepth, value)); };
  *output = {};
  output->interpolation = identifier;
  output->rangeSource = 1;
  ZelCurvePoints& points = output->points;
  points.storedCount = 10;
  points.word2 = 9;
  points.count = static_cast<uint16_t>(input->pointCount);
  for (uint32_t i = 0; i < input->pointCount; ++i) {
    points.x[i] = level(input->points[i].x);
    points.y[i] = level(input->points[i].y);
  }
  // The four levels come as input low, input high, output low, output high.
  points.inputHigh = level(input->levels[1]);
  points.inputLow = level(input->levels[0]);
  points.outputHigh = level(input->levels[3]);
  points.outputLow = level(input->levels[2]);
  return true;
}

void InitNormalizedGainRecord(const ZelPresetLevels& levels, const ZelCurvePoints& curve, double shadow,
                              double highlight, uint32_t linearTone, uint32_t hdrMode, uint32_t gamutTable,
                              ZelCurveBlock* output) {
  // A record of zeros has no scale; its levels then count as they are.
  const double bits = std::clamp(std::trunc(levels.bitDepth == levels.bitDepth ? levels.bitDepth : 0.0), 1.0, 32.0);
  const double scale = std::exp2(bits) - 1;
  // Built aside and copied at the end, so a `curve` that lies inside *output is still read
  // unchanged.
  ZelCurveBlock block{};
  block.inputLow = levels.black / scale;
  block.inputHigh = levels.white / scale;
  block.outputLow = levels.outputLow / scale;
  block.outputHigh = levels.outputHigh / scale;
  block.shadow = shadow;
  block.highlight = highlight;
  block.pivot = levels.middle / scale;
  block.points = curve;
  const double top = curve.outputHigh;
  // Scales the curve's own top by the output level: 65535 with a level of 128 at 8 bits gives
  // 32896.
  block.points.outputHigh = ToInt<uint16_t>(top * levels.outputHigh / scale);
  block.points.outputLow = ToInt<uint16_t>(top * levels.outputLow / scale);
  block.linearTone = linearTone;
  block.hdrMode = hdrMode;
  block.gamutTable = gamutTable;
  *output = block;
}

// Maps 0..100 onto base..100 and passes on a quarter of what lies outside. With a base of 20, 50
// becomes 60, 180 becomes 120 and -20 becomes 15; the pieces meet at 0 and 100. Other models get
// the value unchanged unless `force` is 1.
void CompressLevelAboveBase(uint32_t modelId, double value, uint32_t base, double* out, uint16_t force) {
  if (!ZelIsRecentCompactModel(modelId) && force != 1) {
    *out = value;
  } else if (value > 100) {
    *out = 100 + (value - 100) * 5 / 20;
  } else if (value >= 0) {
    *out = base + value * (100.0 - base) / 100;
  } else {
    *out = base + value * 5 / 20;
  }
}

// Scales *value by f and returns the opposing gain in 1024ths, taken from a slightly shifted f. In
// mode 1 at level 100, f = 0.5 gives x = 0.48, so the gain exceeds 2048; other modes raise x
// instead. `flag` counts only there, above level 100. The shift vanishes at f = 1.
int32_t ComputeCompensatedGain1024(uint32_t* value, double f, int32_t level, int32_t mode, int32_t flag) {
  *value = static_cast<uint32_t>(ToInt(*value * f));
  const double d = 1 - f;
  double x = f;
  if (mode == 1) {
    x -= (level <= 100 ? 0.04 : 0.02) * d;
  } else {
    x += (level <= 100 ? 0.005 : flag == 0 ? 0.04 : 0.03) * d;
  }
  return x == 0 ? 1024 : ToInt(1024 / x + 0.5);
}

// With floor 10, height 100, start 16, slope 32 and shift 2 the limits are 80 and 880, and entry
// 116 is (100 * 8 * 32 >> 6) + 80 = 480. The height must not be negative, since std::clamp needs
// low <= high.
void BuildClampedRampTable256(uint16_t table[256], const ZelRampRecord& record) {
  const int64_t low = 8 * int64_t{record.floor}, high = low + 8 * int64_t{record.height};
  // The cap holds the total shift at 35, within the 64 bits of the product.
  const int shift = 4 + std::min<int>(record.shift, 31);
  for (int i = 0; i < 256; ++i) {
    const int64_t value = (int64_t{i - record.start} * 8 * record.slope >> shift) + low;
    table[i] = static_cast<uint16_t>(std::clamp(value, low, high));
  }
}

}  // namespace zel
