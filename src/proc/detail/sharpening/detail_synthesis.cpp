/*
 * Turns the filtered planes of a tile into signed corrections of the luminance. Correct takes one
 * row at a time: FindLevels finds what the tables are indexed by, the two branches, the cross term
 * and RAPC add cored details to row.sum, and Shape converts the sum into a gained, limited and
 * scaled correction. The band-pass switch of the block chooses between two ways, one with gain
 * curves and thresholds that depend on activity, the other with plain weights and thresholds by
 * level. Tables are built once in the constructor; what changes from row to row lives in Row,
 * whose buffers the steps reuse.
 */
#include "proc/detail/sharpening/detail_synthesis.h"

#include <cmath>
#include <numeric>

#include "base/vectorised.h"
#include "colour/curves/gain_table_files.h"
#include "proc/detail/sharpening/sharp_parameters.h"
#include "property/preset_records.h"
#include "run/geometry/picture_window.h"

namespace zel::sharpening {
namespace {

constexpr int32_t kLastEntry = 1023;
constexpr size_t kCurveEntries = 65536;

// A block can hold any weights; what does not fit wraps.
constexpr int32_t Times(int32_t a, int32_t b) {
  return static_cast<int32_t>(static_cast<uint32_t>(a) * static_cast<uint32_t>(b));
}
constexpr int32_t Plus(int32_t a, int32_t b) {
  return static_cast<int32_t>(static_cast<uint32_t>(a) + static_cast<uint32_t>(b));
}

// Filters are linear, so one pass with joined taps gives what two weighted passes would: taps 2
// and 4 with weights 3 and 1 make 10.
ZelSharpTaps Mixed(const ZelSharpTaps& a, int32_t aWeight, const ZelSharpTaps& b, int32_t bWeight) {
  ZelSharpTaps mixed;
  for (size_t i = 0; i < mixed.size(); ++i) mixed[i] = Plus(Times(a[i], aWeight), Times(b[i], bWeight));
  return mixed;
}

// The gain by level for pictures that get no tone curve, 128 neutral.
int32_t LinearToneGain(int32_t level) {
  constexpr tagZelPoint kPoints[] = {{0, 0},    {6, 114},  {7, 128},  {331, 128}, {384, 91}, {448, 71}, {512, 63},
                                     {640, 46}, {768, 30}, {896, 13}, {992, 1},   {993, 0},  {1024, 0}};
  // Needs a level from 0 to 1023, so that there is a point on both sides. Level 350 lies between
  // 331 and 384: 128 - 37 * 19 / 53 = 115.
  const tagZelPoint* to = std::ranges::upper_bound(kPoints, level, {}, &tagZelPoint::x);
  const tagZelPoint& from = to[-1];
  return from.y + (to->y - from.y) * (level - from.x) / (to->x - from.x);
}

// How many of 4095 levels the developed picture spans.
int64_t OutputRange(CZelPropertyServer& run) {
  // Falls back to the full 4095 without a record or with a bit depth of 0. For 14 bits highest is
  // 16383, so limits of 0 and 16383 give 4095 as well.
  ZelLevelRecord record{};
  if (!run.ReadRecord(prop::LevelRecord, &record)) return 4095;
  ZelPresetLevels& levels = record.levels;
  if (run.HasValue(kZelPropertyRunHDRInformation)) levels.outputLow = 0, levels.outputHigh = 16383;
  const double highest = std::exp2(ToInt(levels.bitDepth) & 31) - 1;
  if (highest == 0) return 4095;
  return int64_t{ToInt(levels.outputHigh * 4095 / highest)} - ToInt(levels.outputLow * 4095 / highest);
}

template <class Sample>
inline void WeighAll(const Sample* __restrict in, ptrdiff_t step, const ZelSharpTaps& taps, int shift,
                     int32_t* __restrict out, int32_t count) {
  for (int32_t x = 0; x < count; ++x) out[x] = Weigh(in + x, step, taps) >> shift;
}
ZEL_VECTORISED void WeighRow(const uint16_t* in, ptrdiff_t step, ZelSharpTaps taps, int shift, int32_t* out,
                             int32_t count) {
  WeighAll(in, step, taps, shift, out, count);
}
ZEL_VECTORISED void WeighSignedRow(const int16_t* in, ptrdiff_t step, ZelSharpTaps taps, int32_t* out, int32_t count) {
  WeighAll(in, step, taps, 0, out, count);
}

// Pulls a value towards 0 by the threshold: with 10, 25 becomes 15, -25 becomes -15 and -4 becomes
// 0. The threshold must not be negative, as std::clamp needs ordered limits.
inline int32_t Cored(int32_t value, int32_t threshold) { return value - std::clamp(value, -threshold, threshold); }

ZEL_VECTORISED void CoreRow(int32_t* values, int32_t threshold, int32_t weight, int32_t* sum, int32_t count) {
  for (int32_t x = 0; x < count; ++x) sum[x] = Plus(sum[x], Times(values[x] = Cored(values[x], threshold), weight));
}

ZEL_VECTORISED void CoreRowByLevel(int32_t* __restrict values, const int32_t* thresholds, const int32_t* entries,
                                   int32_t weight, int32_t* __restrict sum, int32_t count) {
  for (int32_t x = 0; x < count; ++x)
    sum[x] = Plus(sum[x], Times(values[x] = Cored(values[x], thresholds[entries[x]]), weight));
}

ZEL_VECTORISED void LoadLevels(const uint16_t* level, const uint16_t* gain, int32_t* __restrict samples,
                               int32_t count) {
  if (!gain) {
    std::copy_n(level, count, samples);
    return;
  }
  // A gain of 16384 is neutral; 32768 turns level 1000 into 2000. The product of two 16-bit
  // samples fits uint32_t but not int32_t.
  for (int32_t x = 0; x < count; ++x) samples[x] = static_cast<int32_t>(uint32_t{level[x]} * gain[x] >> 14);
}

ZEL_VECTORISED void MeanRow(const int32_t* __restrict s, int32_t* __restrict mean, int32_t count, int shift,
                            int32_t most) {
  // Weights 1, 2, 2, 2, 1 add up to 8. With a shift of 4 an even area at 8000 gives 64000 >> 7 =
  // 500, the entry that 8000 >> 4 has too.
  for (int32_t x = 0; x < count; ++x)
    mean[x] = std::min((s[x] + 2 * (s[x + 1] + s[x + 2] + s[x + 3]) + s[x + 4]) >> (3 + shift), most);
}

ZEL_VECTORISED void ToEntries(int32_t* levels, int32_t count) {
  for (int32_t x = 0; x < count; ++x) levels[x] = std::min(levels[x] >> 4, kLastEntry);
}

// The size of the correction that a sum of details asks for, with its sign.
ZEL_VECTORISED void AmountRow(int32_t* __restrict sums, const int32_t* __restrict amounts, int32_t* __restrict out,
                              int32_t count) {
  for (int32_t x = 0; x < count; ++x) {
    // The shifted sum stays in sums, where LevelGainRow reads its sign later. A sum of -3200
    // becomes -100, which takes entry 100 >> 4 = 6 and returns it negated.
    const int32_t detail = sums[x] >>= 5;
    const int32_t amount = amounts[std::min(std::abs(detail) >> 4, kLastEntry)];
    out[x] = detail < 0 ? -amount : amount;
  }
}

ZEL_VECTORISED void LevelGainRow(const int32_t* __restrict detail, const int32_t* __restrict gains,
                                 int32_t* __restrict meanThenGain, int32_t count) {
  // Gains lie in pairs, the one for positive details first: a mean of 500 reads entry 1000, or
  // 1001 for negative detail. The mean is replaced by its gain.
  for (int32_t x = 0; x < count; ++x) meanThenGain[x] = gains[2 * meanThenGain[x] + (detail[x] < 0)];
}

struct Shaping {
  double positiveGain, negativeGain, positiveShare, negativeShare;
  int shift;
  int32_t lowest, highest;
};

ZEL_VECTORISED void GainRow(const int32_t* __restrict amount, const int32_t* __restrict levelGain,
                            const double* __restrict radial, Shaping how, int32_t* __restrict out, int32_t count) {
  constexpr double kMost = 1 << 30;
  for (int32_t x = 0; x < count; ++x) {
    const double value = amount[x];
    const double gain = value < 0 ? how.negativeGain : how.positiveGain;
    const double share = value < 0 ? how.negativeShare : how.positiveShare;
    // The last factor is 1/32. An amount of 256 at the neutral gain of 128 gives 1024, which a
    // shift by 6 in LimitRow makes 16.
    const double gained = value * levelGain[x] * gain * radial[x] * share * 0.03125;
    // The limits keep the conversion to int32_t defined, however large the factors are.
    out[x] = static_cast<int32_t>(gained > -kMost ? (gained < kMost ? gained : kMost) : -kMost);
  }
}

// The same where all factors are 1 and the products fit.
ZEL_VECTORISED void PlainGainRow(const int32_t* __restrict amount, const int32_t* __restrict levelGain,
                                 int32_t* __restrict out, int32_t count) {
  // Division drops the fraction towards 0 as the conversion in GainRow does; a shift would make
  // -33 / 32 into -2.
  for (int32_t x = 0; x < count; ++x) out[x] = amount[x] * levelGain[x] / 32;
}

ZEL_VECTORISED void LimitRow(int32_t* __restrict values, Shaping how, double scale, int16_t* __restrict out,
                             int32_t count) {
  // The values stay here limited but unscaled, for the log. The limits lie within int16_t and the
  // scale is at most 1, so the narrowing below loses nothing but the fraction.
  for (int32_t x = 0; x < count; ++x) values[x] = std::clamp(values[x] >> how.shift, how.lowest, how.highest);
  if (scale == 1) {
    for (int32_t x = 0; x < count; ++x) out[x] = static_cast<int16_t>(values[x]);
  } else {
    for (int32_t x = 0; x < count; ++x) out[x] = static_cast<int16_t>(static_cast<int32_t>(values[x] * scale));
  }
}

double Finite(double value) { return std::isfinite(value) ? value : 0; }

}  // namespace

// One row of a tile on its way.
struct DetailSynthesis::Row {
  using Values = int32_t[kTileWidth];
  const Tile& tile;
  const int32_t count;
  int32_t y = 0;  // in the tile
  Values mean;    // entries of the level gains
  Values entry;   // of the tables of thresholds
  Values threshold;
  Values sum;  // of the branches so far
  // Four more than a tile has columns, for the mean of five samples; later steps use it for their
  // own values.
  int32_t first[kTileWidth + 4];
  Values second;
  double radial[kTileWidth];

  explicit Row(const Tile& tile) : tile(tile), count(tile.level.width()) {}
};

// The horizontal branch filters horizontalLow down the columns and the vertical one filters
// verticalLow along the rows, so each smooths one direction and looks for detail in the other.
// Thresholds and GainCurve read block_ and byCurves_, which therefore have to be initialised
// before the branches.
DetailSynthesis::DetailSynthesis(CZelPropertyServer& run, const ZelSharpeningBlock& block, const CZelImage& picture,
                                 const DetailLog& log)
    : block_(block),
      log_(log),
      byCurves_(block.bandPassSwitch != 0),
      wideLevels_(run.GetOr(prop::HDRMode, 0) != 0),
      scale_(std::clamp(Finite(WorkingScale(run.values)), 0.0, 1.0)),
      branches_{{.source = &Tile::horizontalLow,
                 .step = kTileStride,
                 .high = {block.hHighPass, ToInt(block.hHighWeight), GainCurve(block.hHighCurve), Logged::HHigh,
                          Logged::HHighCored},
                 .band = {block.hBandPass, ToInt(block.hBandWeight), GainCurve(block.hBandCurve), Logged::HBand,
                          Logged::HBandCored},
                 .weight = ToInt(block.hWeight),
                 .threshold = Thresholds(block.hThreshold),
                 .logMix = Logged::HMix},
                {.source = &Tile::verticalLow,
                 .step = 1,
                 .high = {block.vHighPass, ToInt(block.vHighWeight), GainCurve(block.vHighCurve), Logged::VHigh,
                          Logged::VHighCored},
                 .band = {block.vBandPass, ToInt(block.vBandWeight), GainCurve(block.vBandCurve), Logged::VBand,
                          Logged::VBandCored},
                 .weight = ToInt(block.vWeight),
                 .threshold = Thresholds(block.vThreshold),
                 .logMix = Logged::VMix}},
      crossThreshold_(Thresholds(block.xThreshold)),
      rapcThreshold_(Thresholds(block.rapcThreshold)),
      rapcCurve_(GainCurve(block.rapcCurve)) {
  if (byCurves_) {
    if (std::accumulate(block.meanWeights.begin(), block.meanWeights.end(), int64_t{0}) == 0)
      throw CZelException(kZelError_PartMissing);
    thresholdCurve_.resize(kLastEntry + 1);
    BuildSharpThresholdCurve(block.thresholdCurve, std::span<int32_t, kLastEntry + 1>(thresholdCurve_));
  }
  // Without curves the upper limit acts here, on the amounts; Shape applies it to the correction
  // only with curves.
  for (const uint32_t amount : block.amount)
    amounts_.push_back(static_cast<int32_t>(std::min<int64_t>(amount, std::max(block.upperLimit, 0))));
  BuildLevelGains(run);
  ReadRadial(run, picture);
  const auto [leastGain, mostGain] = std::ranges::minmax(levelGains_);
  // Integers do when each factor is neutral and even the largest amount times the largest gain
  // fits: 16383 * 128 is 2097024, far below the limit.
  plainGain_ = !byCurves_ && !radial_ && block.positiveGain == 1 && block.negativeGain == 1 &&
               block.positivePercent == 100 && block.negativePercent == 100 && leastGain >= 0 &&
               int64_t{std::ranges::max(amounts_)} * mostGain <= INT32_MAX;
}

// One entry alone stands for all levels.
DetailSynthesis::Table DetailSynthesis::Thresholds(const ZelSharpTable& table) const {
  Table thresholds;
  // An entry of 5 at a scale of 1 gives 40. Negative results become 0, as Cored needs.
  for (const uint32_t entry : table) thresholds.push_back(std::max(ToInt(8.0 * entry * block_.thresholdScale), 0));
  if (std::ranges::count(thresholds, thresholds[0]) == std::ssize(thresholds)) thresholds.resize(1);
  return thresholds;
}

DetailSynthesis::Table DetailSynthesis::GainCurve(const ZelSharpGainCurve& curve) const {
  Table table(byCurves_ ? kCurveEntries : 0);
  BuildSharpGainCurve(table, curve);
  return table;
}

void DetailSynthesis::BuildLevelGains(CZelPropertyServer& run) {
  const bool builtIn = !wideLevels_ && run.GetOr(prop::LinearTone, 0) == 1;
  const auto range = static_cast<double>(OutputRange(run));
  const size_t levels = wideLevels_ ? block_.positiveLevelGain.size() : kLastEntry + 1;
  GainTableFiles::Table positive, negative;
  if (wideLevels_) {
    const bool highlightRange = run.GetOr(prop::HighlightRangeMode, 0) >= 2;
    positive = OwnGainTableFiles().Get(GainTableFiles::Sharpening::Gain, highlightRange);
    negative = OwnGainTableFiles().Get(GainTableFiles::Sharpening::NegativeGain, highlightRange);
  }
  for (size_t level = 0; level < levels; ++level) {
    // Puts the gain for positive and the one for negative details next to each other, the order
    // that LevelGainRow reads. A table from the files goes before the one of the block; the
    // built-in gain replaces both. A stored 128 with half the output range becomes about 64.
    for (const uint32_t stored : {positive ? (*positive)[level] : block_.positiveLevelGain[level],
                                  negative ? (*negative)[level] : block_.negativeLevelGain[level]}) {
      const double gain = builtIn ? LinearToneGain(static_cast<int32_t>(level)) : static_cast<double>(stored);
      levelGains_.push_back(ToInt(gain * range / 4095));
    }
  }
}

void DetailSynthesis::ReadRadial(CZelPropertyServer& run, const CZelImage& picture) {
  struct Stored {
    uint16_t others[41];
    std::array<uint16_t, 33> factors;
  } stored{};
  uint32_t type = 0, size = 0;
  // A property that is missing or shorter than the 148 bytes of Stored leaves radial_ empty, and
  // the picture gets no radial factors.
  if (run.GetPropertySize(kZelPropertyCompactRadialSharpening, 0, &type, &size) != kZelError_None ||
      size < sizeof stored || !run.ReadRecord(kZelPropertyCompactRadialSharpening, &stored))
    return;
  // Centre and origin are in pixels of this picture already.
  const tagZelFPoint centre = run.GetOr(prop::RunCenter, {}), origin = run.GetOr(prop::RunOrigin, {});
  // Recovers half the size from the centre: 99.5, the middle of columns 0 to 199, gives (1 + 199)
  // / 2 = 100.
  const double halfWidth = (1 - std::trunc(-2 * centre.x)) / 2, halfHeight = (1 - std::trunc(-2 * centre.y)) / 2;
  const Radial radial{origin.x - picture.validRect.x - halfWidth, origin.y - picture.validRect.y - halfHeight,
                      std::sqrt(halfWidth * halfWidth + halfHeight * halfHeight), stored.factors};
  // Keeps a division by 0 or an infinite centre out of FindRadialFactors.
  if (radial.diagonal > 0 && std::isfinite(radial.diagonal + radial.x + radial.y)) radial_ = radial;
}

void DetailSynthesis::Note(Logged what, const Row& row, const int32_t* values) const {
  log_.Note(what, row.tile.x, row.tile.y + row.y, values, row.count);
}

void DetailSynthesis::FindLevels(Row& row) const {
  const uint16_t* level = row.tile.level[row.y];
  const uint16_t* gain = row.tile.gain ? row.tile.gain[row.y] : nullptr;
  // MeanAndThreshold applies the gain to the entries for the thresholds and to the mean, Mean to
  // the mean alone; in other modes the levels are taken as they are.
  const bool gainedEntries = block_.gainMapMode == kZelSharpGainMap_MeanAndThreshold;
  const bool gainedMean = gain && (gainedEntries || block_.gainMapMode == kZelSharpGainMap_Mean);
  log_.Note(Logged::Level, row.tile.x, row.tile.y + row.y, level, row.count);
  LoadLevels(level, gainedEntries ? gain : nullptr, row.entry, row.count);
  ToEntries(row.entry, row.count);

  // Starts two columns early, in the margin of the tile, so that the five samples from x on are
  // centred on column x.
  LoadLevels(level - 2, gainedMean ? gain - 2 : nullptr, row.first, row.count + 4);
  const int shift = wideLevels_ ? 0 : 4;
  const auto most = static_cast<int32_t>(levelGains_.size() / 2 - 1);
  if (!byCurves_) return MeanRow(row.first, row.mean, row.count, shift, most);
  const auto& weights = block_.meanWeights;
  const int64_t total = std::accumulate(weights.begin(), weights.end(), int64_t{0});
  for (int32_t x = 0; x < row.count; ++x) {
    int64_t sum = 0;
    for (int32_t i = 0; i < 5; ++i) sum += int64_t{weights[static_cast<size_t>(i)]} * row.first[x + i];
    row.mean[x] = static_cast<int32_t>(std::clamp<int64_t>((sum / total) >> shift, 0, most));
  }
}

// Busy places in the shadows hide their noise: a quarter of the threshold is enough there.
void DetailSynthesis::FindCurveThresholds(Row& row) const {
  constexpr int32_t kShadows = 256;
  // Activity exists here, as DetailFilters fills it under the same switch that sets byCurves_.
  const uint16_t* activity = row.tile.activity[row.y];
  for (int32_t x = 0; x < row.count; ++x) {
    int32_t threshold = thresholdCurve_[static_cast<size_t>(row.entry[x])];
    // Entries below 256 are levels below 4096. A threshold of 40 drops to 10 where the activity is
    // 11 or more.
    if (threshold >> 2 < activity[x] && row.entry[x] < kShadows) threshold /= 4;
    row.threshold[x] = ToInt(threshold * block_.thresholdScale);
  }
}

void DetailSynthesis::AddCored(Row& row, int32_t* values, const Table& thresholds, int32_t weight) const {
  if (thresholds.size() == 1) return CoreRow(values, thresholds[0], weight, row.sum, row.count);
  CoreRowByLevel(values, thresholds.data(), row.entry, weight, row.sum, row.count);
}

void DetailSynthesis::AddBranch(const Branch& branch, Row& row) const {
  const uint16_t* source = (row.tile.*branch.source)[row.y];
  // Both passes share one threshold and no curve comes between, so they can be joined before
  // filtering.
  const ZelSharpTaps mixed = Mixed(branch.high.taps, branch.high.weight, branch.band.taps, branch.band.weight);
  WeighRow(source, branch.step, mixed, 5, row.first, row.count);
  Note(branch.logMix, row, row.first);
  AddCored(row, row.first, branch.threshold, branch.weight);
  if (!log_.on()) return;
  for (const Pass* pass : {&branch.high, &branch.band}) {
    WeighRow(source, branch.step, pass->taps, 0, row.first, row.count);
    for (const Logged what : {pass->log, pass->logCored}) Note(what, row, row.first);
  }
}

void DetailSynthesis::AddBranchByCurves(const Branch& branch, Row& row) const {
  const uint16_t* source = (row.tile.*branch.source)[row.y];
  int32_t *high = row.first, *band = row.second;
  // Reads high and band at the time of the call: first as filtered, for the log, and below as the
  // curves leave them.
  const auto mix = [&](int32_t x) {
    return Plus(Times(band[x], branch.band.weight), Times(high[x], branch.high.weight)) >> 5;
  };
  WeighRow(source, branch.step, branch.high.taps, 1, high, row.count);
  WeighRow(source, branch.step, branch.band.taps, 1, band, row.count);
  if (log_.on()) {
    Row::Values mixed;
    for (int32_t x = 0; x < row.count; ++x) mixed[x] = mix(x);
    Note(branch.logMix, row, mixed);
    Note(branch.high.log, row, high);
    Note(branch.band.log, row, band);
  }
  // Each pass goes through its own curve, which is why they cannot be joined as in AddBranch.
  const std::span<const int32_t, kCurveEntries> highCurve(branch.high.curve), bandCurve(branch.band.curve);
  for (int32_t x = 0; x < row.count; ++x) {
    high[x] = LookupCoredValue(high[x], highCurve, row.threshold[x]);
    band[x] = LookupCoredValue(band[x], bandCurve, row.threshold[x]);
    row.sum[x] = Plus(row.sum[x], Times(mix(x), branch.weight));
  }
  Note(branch.high.logCored, row, high);
  Note(branch.band.logCored, row, band);
}

void DetailSynthesis::AddCross(Row& row) const {
  WeighSignedRow(reinterpret_cast<const int16_t*>(row.tile.horizontalHigh[row.y]), kTileStride, block_.xHighPass,
                 row.first, row.count);
  Note(Logged::X, row, row.first);
  // With curves the cross term goes to the log only.
  if (!byCurves_) AddCored(row, row.first, crossThreshold_, ToInt(block_.xWeight));
}

void DetailSynthesis::AddRapc(Row& row) const {
  int32_t* values = row.first;
  const int32_t weight = ToInt(block_.rapcWeight);
  std::copy_n(reinterpret_cast<const int16_t*>(row.tile.rapc[row.y]), row.count, values);
  Note(Logged::Rapc, row, values);
  if (byCurves_) {
    const std::span<const int32_t, kCurveEntries> curve(rapcCurve_);
    for (int32_t x = 0; x < row.count; ++x) {
      // The curve has an entry for each 16-bit value, so the product is limited first: 3000 * 16 =
      // 48000 becomes 32767.
      values[x] = LookupCoredValue(std::clamp(16 * values[x], INT16_MIN, INT16_MAX), curve, row.threshold[x]);
      row.sum[x] = Plus(row.sum[x], Times(values[x], weight));
    }
  } else {
    AddCored(row, values, rapcThreshold_, weight);
  }
  Note(Logged::RapcCored, row, values);
}

// The 33 factors lie at equal steps of the radius, or with curves at equal steps of its square.
void DetailSynthesis::FindRadialFactors(Row& row) const {
  const Radial& radial = *radial_;
  const double dy = row.tile.y + row.y + radial.y;
  for (int32_t x = 0; x < row.count; ++x) {
    const double dx = row.tile.x + x + radial.x, square = dx * dx + dy * dy;
    const double way = byCurves_ ? square / (radial.diagonal * radial.diagonal) : std::sqrt(square) / radial.diagonal;
    // The upper 5 bits of the 13 pick one of 32 intervals, the lower 8 the place in it. Half the
    // diagonal gives 4096, factor 16 exactly; with curves the square gives 2048 and factor 8. The
    // cap at 8191 keeps around[1] within the 33 factors.
    const auto place = static_cast<int32_t>(std::min(way * 8192, 8191.0));
    const uint16_t* around = radial.factors.data() + (place >> 8);
    const int32_t factor = around[0] + ((around[1] - around[0]) * (place & 255) >> 8);
    row.radial[x] = factor == 0 ? 1.0 : factor / 128.0;
  }
}

void DetailSynthesis::Shape(Row& row, int16_t* out) const {
  Shaping how{Finite(block_.positiveGain),
              Finite(block_.negativeGain),
              block_.positivePercent / 100.0,
              block_.negativePercent / 100.0,
              wideLevels_ ? 10 : 6,
              -16384,
              16383};
  int32_t *detail = row.sum, *amount = row.first, *gained = row.second;
  if (byCurves_) {
    how.positiveShare = how.negativeShare = 1;
    how.shift += 4;
    how.lowest = std::clamp(block_.lowerLimit, how.lowest, 0);
    how.highest = std::clamp(block_.upperLimit, 0, how.highest);
    // Clears the two lowest bits after the shift: a sum of 110 becomes 13 and then 12. No table of
    // amounts is used; the gain curves have shaped the values already.
    for (int32_t x = 0; x < row.count; ++x) amount[x] = detail[x] = (detail[x] >> 3) & ~3;
  } else {
    AmountRow(detail, amounts_.data(), amount, row.count);
  }
  // Turns row.mean into gains, so FindLevels has to fill it again for the next row.
  LevelGainRow(detail, levelGains_.data(), row.mean, row.count);
  if (plainGain_) {
    PlainGainRow(amount, row.mean, gained, row.count);
  } else {
    GainRow(amount, row.mean, row.radial, how, gained, row.count);
  }
  Note(Logged::Detail, row, detail);
  const bool logs = log_.on() && !wideLevels_;
  if (logs) {
    for (int32_t x = 0; x < row.count; ++x) {
      // Mean and amount are no longer needed once gained is there, and serve as space for the log.
      row.mean[x] = byCurves_ ? gained[x] : gained[x] >> 6;
      amount[x] = Times(amount[x], byCurves_ ? 1 : 16);
    }
    Note(Logged::Amount, row, amount);
    Note(Logged::Gained, row, row.mean);
  }
  LimitRow(gained, how, scale_, out, row.count);
  if (logs) Note(Logged::Correction, row, gained);
}

void DetailSynthesis::Correct(const Tile& tile, Plane<int16_t> correction) const {
  Row row(tile);
  std::fill_n(row.radial, row.count, 1.0);
  for (row.y = 0; row.y < tile.level.height(); ++row.y) {
    FindLevels(row);
    if (byCurves_) FindCurveThresholds(row);
    // Branches, cross term and RAPC add to this, so it starts at 0 in each row.
    std::fill_n(row.sum, row.count, 0);
    for (const Branch& branch : branches_) byCurves_ ? AddBranchByCurves(branch, row) : AddBranch(branch, row);
    if (tile.horizontalHigh) AddCross(row);
    if (tile.rapc) AddRapc(row);
    if (radial_) FindRadialFactors(row);
    // Each tile writes only its own part of the plane, so strips can run side by side.
    Shape(row, correction[tile.y + row.y] + tile.x);
  }
}

}  // namespace zel::sharpening
