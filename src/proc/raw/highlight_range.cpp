/*
 * Brings back colours in highlights where red, green and blue clip at different levels, by moving
 * a channel that nears its clip level towards the brighter ones. Prepare reads the gains and
 * levels of the run and builds a HighlightRange, whose constructor turns the clip levels into
 * tables of shares; Process then only reads these, row by row, and Finish lets them go. For a fast
 * preview each row first passes through RebalanceRow. Within a row, Apply copies runs of pixels
 * that would hardly change and sends the rest through Restore or RestoreSimply.
 */
#include "proc/raw/highlight_range.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "base/levels.h"
#include "base/luminance.h"
#include "base/numbers.h"
#include "base/scratch.h"
#include "base/vectorised.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "camera/request_names.h"
#include "colour/model_blocks.h"
#include "proc/raw/white_balance_steps.h"
#include "proc/step_pictures.h"
#include "property/preset_records.h"

namespace zel {
namespace {

constexpr int32_t kAboveGreen = 16000;  // red and blue stay this close to green
constexpr int32_t kHighest = 32767;

// The white level of the record on 12 bits.
int32_t WhiteLevel(CZelPropertyServer& run) {
  const uint32_t white = ZelLevelsOn12Bits(run.GetOr(prop::LevelRecord, {}).levels).white;
  return static_cast<int32_t>(std::min(white, 131072u));
}

int32_t To14Bits(uint32_t level) {
  return static_cast<int32_t>(std::min<int64_t>(int64_t{level} * 16383 / 4095, 65535));
}

// Where a ramp begins, given where its channel clips.
int32_t Knee(int32_t clip, int32_t white, bool simple) {
  // The knee falls with the root of clip over white: a clip level of 8191 under a white of 16383
  // gives about 5792. The lower bound is near 0.68 of the clip level (700 / 1024 or 175 / 256),
  // and with the 128 added it can exceed a small one: it is 128 for a clip level of 100.
  int32_t reached = clip;
  if (simple || white >= clip) reached = ToInt(std::sqrt((clip + 1.0) / (white + 1.0)) * clip);
  return std::max(simple ? (clip >> 10) * 700 : (clip >> 8) * 175 + 128, reached);
}

constexpr int32_t kRun = 32;  // pixels that are judged together

struct Highest {
  uint16_t red, green, blue, spread;
};

ZEL_VECTORISED void JudgeRuns(const uint16_t* reds, const uint16_t* greens, const uint16_t* blues, int32_t runs,
                              Highest* __restrict found) {
  for (int32_t run = 0; run < runs; ++run, reds += kRun, greens += kRun, blues += kRun) {
    uint16_t red = 0, green = 0, blue = 0, spread = 0;
#pragma GCC unroll 1  // unrolled, it would not run in vectors
    for (int32_t i = 0; i < kRun; ++i) {
      // The words are compared as unsigned, so a negative sample counts as very high, where the
      // calm tables hold 0.
      const uint16_t r = reds[i], g = greens[i], b = blues[i];
      red = std::max(red, r), green = std::max(green, g), blue = std::max(blue, b);
      spread = std::max(spread, static_cast<uint16_t>(std::max(std::max(r, g), b) - std::min(std::min(r, g), b)));
    }
    found[run] = {red, green, blue, spread};
  }
}

// Calm pixels stay as they are.
ZEL_VECTORISED void KeepPixels(const Plane<const uint16_t> (&in)[4], const Plane<uint16_t> (&out)[4], int32_t y,
                               int32_t left, int32_t right) {
  for (size_t c = 0; c < 3; ++c)
    if (out[c][y] != in[c][y]) std::copy(in[c][y] + left, in[c][y] + right, out[c][y] + left);
  const uint16_t* lights = in[3][y];
  uint16_t* outLight = out[3][y];
#pragma GCC ivdep  // both rows may be the same
  for (int32_t x = left; x < right; ++x) outLight[x] = std::min<uint16_t>(lights[x], kHighest);
}

}  // namespace

// Takes blocks of one size, which the next run finds again.
std::span<double> HighlightRange::Shares::Clear(int32_t count) {
  // Clip levels end at 65535, so 65536 entries hold every count that is asked for. Only the first
  // `count` are cleared.
  values_ = MakePlaneBuffer<double>(65536);
  last_ = count - 1;
  std::fill_n(values_.get(), count, 0.0);
  return {values_.get(), static_cast<size_t>(count)};
}

bool HighlightRange::IsNeeded(CZelPropertyServer& run) {
  const ZelPresetLevels levels = run.GetOr(prop::LevelRecord, {}).levels;
  return ZelIsLevelAbove12Bit(std::array{levels.bitDepth, levels.black, levels.white});
}

bool HighlightRange::IsSimple(CZelPropertyServer& run) {
  return run.values.imageSource == kZelImageSrc_Thumbnail || HasPlainHighlights(run.GetOr(prop::ModelID, 0));
}

HighlightRange::HighlightRange(CZelPropertyServer& run, const CellValues& applied, bool thumbnail,
                               const Colours& highest) {
  simple_ = IsSimple(run);
  scalesRamps_ = !simple_ && run.GetOr(prop::RunScalesHighlightRamps, 1) != 0;
  // The offset says how many of the highest words are negative samples: with 2048, those from
  // 63488 up, so that 65535 is read as -1; with 0, none. ClipLevels lowers the derived clip level
  // by the same number.
  offset_ = thumbnail && !simple_ ? 0 : 2048;

  const CellValues gains = applied.green() > 0 ? applied : CellValues::Same(1024);
  // For these pictures ApplyToEach still has to multiply red and blue, with 1024 standing for one.
  // MayBeCalm then refuses the shortcut unless both are 1024.
  if (thumbnail && !simple_ && run.GetOr(prop::IsSmallRaw, 0) == 1)
    redLevel_ = std::clamp(gains.red, 0, 16383), blueLevel_ = std::clamp(gains.blue, 0, 16383);
  const Colours clip = ClipLevels(run, gains, simple_, offset_);
  red_.clip = std::min(clip[0], highest[0]), green_.clip = std::min(clip[1], highest[1]);
  blue_.clip = std::min(clip[2], highest[2]);

  const int32_t white = WhiteLevel(run);
  const double exposure = run.GetOr(prop::ExposureCompensation, 0.0);
  const double factor = std::isfinite(exposure) ? std::clamp(std::exp2(exposure), 0.1, 1.0) : 1.0;
  // A darkening exposure makes room above white: at -1 the factor is 0.5 and 16383 becomes 32766.
  // Brightening leaves the factor at 1.
  white_ = ToInt(static_cast<double>(int64_t{white} * 16383 / 4095) / factor);
  cap_ = std::max(white_, 16383);

  const ZelModelToneParameters model = run.GetOr(prop::ModelToneParameters, {});
  // The strength grows from 0 at a white of 4095 to nearly 1 at 4607; 4351 gives 257 / 513 = 0.501
  // and so a strength of 0.749.
  const double above = (4608 - std::clamp(white, 4095, 4607)) / 513.0;
  const double strength = std::clamp(1 - above * above, 0.0, 1.0);
  const double blend = FiniteOrZero(model.header.rampBlend);
  // MakeRamp reads `white_`, `simple_` and `scalesRamps_`, so these have to be set before.
  MakeRamp(red_, blend, simple_, strength);
  MakeRamp(green_, blend, false, strength);
  MakeRamp(blue_, blend, simple_, strength);
  // RestoreSimply uses none of what follows, and MayBeCalm keeps the calm tables from being read.
  if (simple_) return;

  blendsRatio_ = model.blendsRatio != 0;
  for (size_t i = 0; i < 2; ++i)
    redLed_[i] = FiniteOrZero(model.redLed[i]), blueLed_[i] = FiniteOrZero(model.blueLed[i]);
  // What red and blue take of the change of green: most in the middle of the lower half of its range.
  const int32_t half = std::clamp(green_.clip / 2, 0, green_.clip - 1);
  const auto weigh = [half](Shares& shares, int32_t entries, double factor) {
    const std::span<double> table = shares.Clear(std::max(entries, 1));
    // The curve is zero at 0 and at `half` and peaks at a third of it, with 4 / 27 or about 0.15
    // for blue and twice that for red. Beyond `half` the cleared entries stay zero.
    for (int32_t i = 0; i < entries && i <= half && half > 0; ++i) {
      const double rest = static_cast<double>(half - i) / half;
      table[static_cast<size_t>(i)] = std::clamp(factor * (static_cast<double>(i) / half) * rest * rest, 0.0, 1.0);
    }
  };
  weigh(blueFromGreen_, blue_.clip, 1);
  weigh(redFromGreen_, red_.clip, 2);
  const Ramp* ramps[] = {&red_, &green_, &blue_};
  for (size_t c = 0; c < 3; ++c) calm_[c] = MakeCalmTable(*ramps[c]);
}

// Scales one clip level by each gain over the reference, since a channel that was multiplied clips
// higher. With a white of 4095 and an offset of 2048 the level is 14335; gains of 2048, 1024 and
// 1536 against a reference of 1024 give 28670, 14335 and 21502.
HighlightRange::Colours HighlightRange::ClipLevels(CZelPropertyServer& run, const CellValues& gains, bool simple,
                                                   int32_t offset) {
  const uint32_t model = run.GetOr(prop::ModelID, 0), index = GetModelIndex(model);
  int64_t reference = gains.green();
  uint32_t white = run.GetOr(prop::WhiteLevel, 4095);
  if (!ZelIsSystemCameraModel(model)) {
    const auto word = [](int32_t gain) { return static_cast<uint32_t>(gain); };
    ZelLimitOldModelWhiteLevel(white, {word(gains.red), word(gains.green1), word(gains.green2), word(gains.blue)},
                               run.GetOr(prop::ISOSpeed, 100), index);
  }
  const int64_t all = int64_t{gains.red} + gains.blue;
  if (simple) {
    if (ZelIsOtherIdSystemCameraModel(model)) reference = (all + gains.green1 + gains.green2) / 4;
  } else {
    if (ZelIsOldCompactModel(model) && index >= 59) {
      white = 4095;
      reference = (all + 2 * reference) / 4;
    }
    white = run.GetOr(prop::SmallRawWhiteLevel, white);
  }
  if (reference <= 0) reference = 1024;
  int64_t clip = To14Bits(white) - offset;
  if (const auto fixed = run.TryGet(prop::ClipLevel)) clip = To14Bits(static_cast<uint32_t>(*fixed));
  clip = std::max<int64_t>(clip, 0);
  const auto level = [&](int64_t gain) {
    return static_cast<int32_t>(std::clamp<int64_t>(clip * gain / reference, 0, 65535));
  };
  // Outside the simple way green stays at 1 or more, as the constructor clamps to `green_.clip -
  // 1`, which must not be negative.
  return {level(gains.red), simple ? level(gains.green1) : std::max(level(gains.green()), 1), level(gains.blue)};
}

// Fills the table with the running sum of a bell curve centred on the clip level, scaled so that
// the last entry is 1, or `strength` where ramps are scaled. Unscaled, a sample one width below
// the clip level takes about 0.32 of the difference, and one two widths below about 0.05. A clip
// level of 0 leaves a single zero.
void HighlightRange::MakeRamp(Ramp& ramp, double widthBlend, bool raised, double strength) const {
  const int32_t clip = ramp.clip;
  const std::span<double> shares = ramp.Clear(std::max(clip, 1));
  if (clip == 0) return;
  int32_t width = ToInt(clip / 4 * (1 - widthBlend) + (clip - Knee(clip, white_, simple_)) / 2 * widthBlend);
  if (raised) {
    // Widens the bell until, half way down to 0, it still has at least 64 / 16383 of its peak.
    const double half = clip / 2;
    width = std::max(width, 1);
    while (std::exp(-half * half / (2.0 * width * width)) * 16383 < 64) ++width;
  }
  // The width is negative where the knee lies above the clip level. The simple way goes on with
  // it, since only its square counts.
  if (width == 0 || (!simple_ && width < 0)) return;
  double sum = 0;
  for (int32_t i = 0; i < clip; ++i) {
    const double distance = i - clip;
    sum += std::exp(-0.5 * distance * distance / (static_cast<double>(width) * width));
    shares[static_cast<size_t>(i)] = sum;
  }
  if (sum <= 0) return;
  const double scale = (scalesRamps_ ? strength : 1.0) / sum;
  for (double& share : shares) share *= scale;
}

// A change of less than one level is none.
PlaneBuffer<uint16_t> HighlightRange::MakeCalmTable(const Ramp& ramp) const {
  constexpr size_t kValues = 65536;
  auto calm = MakePlaneBuffer<uint16_t>(kValues);
  std::fill_n(calm.get(), kValues, 0);
  const int32_t end = std::min(cap_, kHighest);
  for (int32_t v = 0; v <= end; ++v) {
    // The green ramp is told by its address, so this must be given the member itself, not a copy.
    const double share = &ramp == &green_ ? GreenShare(v) : ramp.At(v);
    // The spread of a pixel must stay below this limit: a share of 0.02 gives 50, and a spread of
    // 49 then moves a channel by at most 0.98. Entries past `end` stay 0, which no spread is
    // below, so negative words and samples above the cap are never calm.
    const double spread = share > 0 ? std::ceil(0.99 / share) : 65535;
    // Restore cuts green at its clip level in this case, so samples above it must not pass as
    // calm.
    if (&ramp == &green_ && green_.clip >= white_ && v > green_.clip) break;
    calm[static_cast<size_t>(v)] = ToInt<uint16_t>(std::min(spread, static_cast<double>(kAboveGreen)));
  }
  return calm;
}

bool HighlightRange::MayBeCalm(const Plane<const uint16_t> (&in)[4]) const {
  // Calm pixels are copied as they are, so no level may be left to apply, and there has to be a
  // light plane, which KeepPixels reads.
  return !simple_ && in[3] && redLevel_ == 1024 && blueLevel_ == 1024;
}

bool HighlightRange::IsCalm(int32_t red, int32_t green, int32_t blue, int32_t spread) const {
  // Given the highest samples and the widest spread of a run, the answer holds for each of its
  // pixels, as the shares grow along a ramp and the limits shrink.
  return spread < std::min(std::min(calm_[0][red], calm_[1][green]), calm_[2][blue]);
}

double HighlightRange::GreenShare(int32_t green) const {
  if (green < 0) return 0;
  return green < green_.clip || scalesRamps_ ? green_.At(green) : 1.0;
}

// Red or blue, whichever clips first, towards the other.
void HighlightRange::Extend(Pixel& p) const {
  // Only the colour with the lower clip level is moved, and only upwards: red 10000 against blue
  // 20000 at a share of 0.32 becomes 13200.
  if (blue_.clip >= red_.clip) {
    if (p.blue >= p.red) p.red = ToInt(p.red + (p.blue - p.red) * red_.At(p.red));
  } else {
    if (p.red >= p.blue) p.blue = ToInt(p.blue + (p.red - p.blue) * blue_.At(p.blue));
  }
  p.red = std::min(p.red, cap_);
  p.blue = std::min(p.blue, cap_);
}

inline HighlightRange::Pixel HighlightRange::Restore(Pixel p) const {
  Extend(p);
  if (green_.clip < white_) {
    const double share = GreenShare(p.green);
    const double fromBlue = std::max((p.blue - p.green) * share, 0.0);
    const double fromRed = std::max((p.red - p.green) * share, 0.0);
    double added = std::max(fromBlue, fromRed);
    if (blendsRatio_) {
      const bool redLeads = fromRed > fromBlue;
      const int32_t other = redLeads ? p.blue : p.red;
      const double(&limits)[2] = redLeads ? redLed_ : blueLed_;
      double ratio = p.green > 0 && p.green > other ? static_cast<double>(other) / p.green : 1.0;
      // The nearer the other colour comes to green, the more the leading one decides. With 6000
      // against a green of 8000 the ratio is 0.75, and if the limits let it stand, differences of
      // 1000 and 0 add 750 rather than 1000. `limits[0]` bounds it above, `limits[1]` below.
      ratio = ratio > limits[0] ? limits[0] : std::max(ratio, limits[1]);
      added = redLeads ? ratio * fromRed + (1 - ratio) * fromBlue : ratio * fromBlue + (1 - ratio) * fromRed;
    }
    p.green = std::min(ToInt(p.green + added), cap_);
    p.blue += ToInt(added * blueFromGreen_.At(p.blue));
    p.red += ToInt(added * redFromGreen_.At(p.red));
  } else {
    p.green = std::min({p.green, green_.clip, cap_});
  }
  const int32_t most = std::max(p.green, 0) + kAboveGreen;
  p.red = std::min(p.red, most);
  p.blue = std::min(p.blue, most);
  return p;
}

HighlightRange::Pixel HighlightRange::RestoreSimply(Pixel p) const {
  Extend(p);
  if (green_.clip < white_) {
    const double share = GreenShare(p.green);
    // Red or blue below green holds the other back, or white clouds in a cooler light would turn green.
    const double fromBlue = (p.blue - p.green) * share, fromRed = (p.red - p.green) * share;
    const int32_t sum = p.red + p.blue;
    // Each difference is weighted with the other colour. At a full share, green 8000 and red
    // 12000, a blue of 6000 gives 4000 * 6000 - 2000 * 12000 = 0 and green stays; a blue of 10000
    // adds 64000000 / 22000 = 2909.
    const double added = sum > 0 ? std::max((fromRed * p.blue + fromBlue * p.red) / sum, 0.0) : 0;
    p.green = std::clamp(ToInt(p.green + added), 0, cap_);
  } else {
    p.green = std::clamp(p.green, 0, green_.clip);
  }
  return p;
}

void HighlightRange::Apply(const Plane<const uint16_t> (&in)[4], const Plane<uint16_t> (&out)[4],
                           const Rect& area) const {
  const auto left = static_cast<int32_t>(area.x), right = static_cast<int32_t>(area.right());
  // A row of 100 pixels has 3 runs of 32 and 4 pixels left over, which go to ApplyToEach. Where no
  // pixel may be calm there are no runs, and the whole row goes there.
  const int32_t runs = MayBeCalm(in) ? (right - left) / kRun : 0;
  Scratch<Highest> judged;
  Highest* highest = judged.Get(static_cast<uint64_t>(runs) + 1);
  for (auto y = static_cast<int32_t>(area.y); y < area.bottom(); ++y) {
    JudgeRuns(in[0][y] + left, in[1][y] + left, in[2][y] + left, runs, highest);
    int32_t done = left, x = left;
    for (const Highest& most : std::span(highest, static_cast<size_t>(runs))) {
      if (!IsCalm(most.red, most.green, most.blue, most.spread)) {
        // `done` to `x` is the calm stretch so far, copied in one go when a run breaks it.
        if (done < x) KeepPixels(in, out, y, done, x);
        ApplyToEach(in, out, y, x, done = x + kRun);
      }
      x += kRun;
    }
    if (done < x) KeepPixels(in, out, y, done, x);
    ApplyToEach(in, out, y, x, right);
  }
}

void HighlightRange::ApplyToEach(const Plane<const uint16_t> (&in)[4], const Plane<uint16_t> (&out)[4], int32_t y,
                                 int32_t left, int32_t right) const {
  const bool mayBeCalm = MayBeCalm(in);
  const auto read = [offset = offset_](int32_t word) { return word >= 65536 - offset ? word - 65536 : word; };
  const auto write = [](int32_t value) { return static_cast<uint16_t>(std::clamp(value, -32768, kHighest)); };
  const uint16_t *reds = in[0][y], *greens = in[1][y], *blues = in[2][y], *lights = in[3] ? in[3][y] : nullptr;
  uint16_t *outRed = out[0][y], *outGreen = out[1][y], *outBlue = out[2][y], *outLight = out[3][y];
  for (int32_t x = left; x < right; ++x) {
    const int32_t r = reds[x], g = greens[x], b = blues[x];
    if (mayBeCalm) {
      const int32_t spread = std::max(std::max(r, g), b) - std::min(std::min(r, g), b);
      if (IsCalm(r, g, b, spread)) {
        const uint16_t light = lights[x];
        outRed[x] = static_cast<uint16_t>(r), outGreen[x] = static_cast<uint16_t>(g);
        outBlue[x] = static_cast<uint16_t>(b), outLight[x] = std::min<uint16_t>(light, kHighest);
        continue;
      }
    }
    const Pixel stored{read(r), read(g), read(b)};
    const Pixel balanced{stored.red * redLevel_ / 1024, stored.green, stored.blue * blueLevel_ / 1024};
    const Pixel p = simple_ ? RestoreSimply(balanced) : Restore(balanced);
    int64_t light = LuminanceTruncated<int64_t>(p.red, p.green, p.blue);
    if (lights) {
      // Exact, and much faster than dividing whole numbers.
      const auto ratio = [](int32_t now, int32_t before) -> int64_t {
        return before == 0 ? 1024 : static_cast<int64_t>(now * 1024.0 / before);
      };
      // The light follows the change of the channels against the stored samples, levels included,
      // so that its own detail stays. A channel raised from 8000 to 12000 has the ratio 1536; 1024
      // means no change.
      light = (((kLuminanceBlue * ratio(p.blue, stored.blue) + kLuminanceGreen * ratio(p.green, stored.green) +
                 kLuminanceRed * ratio(p.red, stored.red)) >>
                12) *
               lights[x]) >>
              10;
    }
    outRed[x] = write(p.red), outGreen[x] = write(p.green), outBlue[x] = write(p.blue);
    outLight[x] = write(static_cast<int32_t>(std::clamp<int64_t>(light, -32768, kHighest)));
  }
}

}  // namespace zel

using namespace zel;

CZelHighlightRangeCorrectionProc::CZelHighlightRangeCorrectionProc(ZelRef<CZelPropertyServer> server, bool thumbnail)
    : CZelBaseProc(std::move(server), kStepHighlightRangeCorrection), thumbnail_(thumbnail) {
  bands.banding = true;
}

ZelError CZelHighlightRangeCorrectionProc::Prepare(CZelImage* input) {
  CZelImage* source = sourceImage(input);
  if (!source) return kZelError_NoInputImage;
  range_.reset();
  if (!HighlightRange::IsNeeded(run())) {
    SetOutputImage(ZelRef<CZelImage>::Retain(source));
    return kZelError_None;
  }
  if (source->bitsPerSample != 16 || !source->IsPlanar() || source->channels < 3) return kZelError_NoInputImage;

  const CellValues unity = CellValues::Same(1024);
  CellValues gains = ReadRunGains(run(), unity);
  if (thumbnail_ && !HighlightRange::IsSimple(run())) {
    // The step puts the white balance into the data, so that those after it find none to apply.
    gains = run().GetOr(prop::RunWhiteBalanceGains, unity);
    for (const ZelPropertyID id : {kZelPropertyRunWhiteBalanceGains, kZelPropertyRunPreviewGains})
      if (const ZelError error = run().SetPropertyData(id, 0, sizeof unity, &unity); error != kZelError_None)
        return error;
  }
  rebalance_.reset();
  HighlightRange::Colours highest{65535, 65535, 65535};
  if (!thumbnail_ && source->planeCount > 3 &&
      ZelIsScreenFastPreviewSequence(static_cast<uint32_t>(run().values.sequenceType))) {
    // Which colours are brought back, and how far, depends on the white balance. So the data get that of the moment
    // first, and are cut as in a finished picture. The steps behind this one find nothing left to change.
    const MosaicBalance finished = MosaicBalance::Of(run(), true);
    const CellValues& wanted = finished.gains;
    const auto ratio = [](double wants, double has) { return static_cast<float>(has > 0 ? wants / has : 1); };
    rebalance_ = {{ratio(wanted.red, gains.red), ratio(wanted.green(), gains.green()), ratio(wanted.blue, gains.blue)},
                  {finished.clipRed, finished.clipGreen, finished.clipBlue}};
    // A sample that stood at 32767 lands at `cut` after rebalancing. Where that is below the clip
    // of the finished picture, the ramp has to end there: a ratio of 0.4 gives about 13107.
    for (size_t c = 0; c < 3; ++c)
      if (const int32_t cut = ToInt(kHighest * rebalance_->ratios[c]); cut < rebalance_->clips[c]) highest[c] = cut;
    gains = wanted;
    if (const ZelError error = run().SetPropertyData(kZelPropertyRunPreviewGains, 0, sizeof gains, &gains);
        error != kZelError_None)
      return error;
  }
  range_ = std::make_unique<HighlightRange>(run(), gains, thumbnail_, highest);
  // Only a working copy that already has this colour model is written over; for others the result
  // goes to a new picture.
  const bool inPlace = source->workingCopy == 1 && source->colorModel == kZelColorModel_RGBPlus;
  SetOutputImage(inPlace ? ZelRef<CZelImage>::Retain(source) : NewWorkingPicture(*source, kZelColorModel_RGBPlus));
  return kZelError_None;
}

ZEL_VECTORISED void CZelHighlightRangeCorrectionProc::RebalanceRow(Rebalance rebalance,
                                                                   std::array<const uint16_t*, 4> in,
                                                                   std::array<uint16_t*, 4> out, int32_t width) {
  const auto [red, green, blue] = rebalance.ratios;
  const auto [mostRed, mostGreen, mostBlue] = rebalance.clips;
  const float light = static_cast<float>(Luminance(red, green, blue));
  // 63488 matches the offset of 2048 that the range uses, as thumbnails are not rebalanced.
  // Results stop at -2048, or they would read back as large positive samples.
  const auto read = [](int32_t word) { return word >= 63488 ? word - 65536 : word; };
  const auto balanced = [](int32_t value, float ratio, int32_t most) {
    return std::max(static_cast<int32_t>(std::min(static_cast<float>(value) * ratio, static_cast<float>(most))), -2048);
  };
  const auto [reds, greens, blues, lights] = in;
  const auto [toRed, toGreen, toBlue, toLight] = out;
#pragma GCC ivdep  // both may be the same rows
  for (int32_t x = 0; x < width; ++x) {
    const int32_t r = read(reds[x]), g = read(greens[x]), b = read(blues[x]);
    const int32_t newRed = balanced(r, red, mostRed), newGreen = balanced(g, green, mostGreen),
                  newBlue = balanced(b, blue, mostBlue);
    // The light has detail of its own, which is grey.
    const int32_t detail = balanced(read(lights[x]) - LuminanceFloor(r, g, b), light, kHighest);
    // A detail of 10 at a light ratio of 2 adds 20 to the new luminance.
    const int32_t newLight = LuminanceFloor(newRed, newGreen, newBlue) + detail;
    toRed[x] = static_cast<uint16_t>(newRed), toGreen[x] = static_cast<uint16_t>(newGreen);
    toBlue[x] = static_cast<uint16_t>(newBlue);
    toLight[x] = static_cast<uint16_t>(std::clamp(newLight, -2048, kHighest));
  }
}

ZelError CZelHighlightRangeCorrectionProc::Process(Band& band) {
  if (!range_) return kZelError_None;
  const Plane<const uint16_t> in[4] = {band.in(0), band.in(1), band.in(2), band.in(3)};
  const Plane<uint16_t> out[4] = {band.out(0), band.out(1), band.out(2), band.out(3)};
  // After RebalanceRow the output holds the balanced row, so Apply has to read from there and work
  // in place.
  const Plane<const uint16_t> balanced[4] = {out[0], out[1], out[2], out[3]};
  for (int32_t y = band.top(); y < band.bottom(); ++y) {
    if (rebalance_) {
      const auto at = [&](const auto& plane) { return plane[y] + band.rect().x; };
      RebalanceRow(*rebalance_, {at(in[0]), at(in[1]), at(in[2]), at(in[3])},
                   {at(out[0]), at(out[1]), at(out[2]), at(out[3])}, static_cast<int32_t>(band.rect().width));
    }
    range_->Apply(rebalance_ ? balanced : in, out, {band.rect().x, y, band.rect().width, 1});
    if (const ZelError error = band.ReportRow(y); error != kZelError_None) return error;
  }
  return kZelError_None;
}

void CZelHighlightRangeCorrectionProc::Finish(CZelImage*) { range_.reset(); }
