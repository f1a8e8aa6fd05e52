/*
 * Changes the tones of 16-bit pixels in proportion to their painted weights. Settings read from a
 * recipe are made finite, Prepare turns them into look-up tables, and the rows are then run in
 * pieces of up to 256 pixels that are widened to 32 bits, changed step by step and stored back.
 * Rows only read the tables, so Prepare has to finish before threads run them. A separate function
 * blends a second version of the picture into the pixels by the same kind of weights.
 */
#include "retouch/parts/part_tones.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/luminance.h"
#include "base/parallel.h"
#include "base/rotation.h"
#include "base/vectorised.h"
#include "colour/curves/curve_tables.h"
#include "proc/colour/luma_chroma.h"
#include "retouch/weight_grid.h"

using namespace zel;

namespace {

constexpr int32_t kSamples = 65536;
constexpr double kWhite = kSamples - 1;

// `entry` may run on several threads at once, so it must change nothing shared. A count of 0 gives
// an empty table, which the row code takes as nothing to do.
template <class T, class Entry>
std::vector<T> MakeTable(int32_t count, Entry&& entry) {
  std::vector<T> table(static_cast<size_t>(count));
  Check(ParallelRows(count, [&](int32_t begin, int32_t end) {
    for (int32_t i = begin; i < end; ++i) table[static_cast<size_t>(i)] = entry(i);
  }));
  return table;
}

// A power curve from the white end. The darkening one ends below white, so that white itself gets darker too.
std::vector<uint16_t> BuildPartBrightnessTable(double amount) {
  constexpr double kExponents[] = {1.0, 1.2, 1.45, 1.75, 2.1, 2.6, 3.2, 4.0, 5.0, 6.3, 8.0};  // for each 10
  if (amount == 0) return {};
  const double at = std::abs(amount) / 10;
  // An amount of 15 lies halfway between 1.2 and 1.45, which gives 1.325. More than 100 would read
  // past the end of the list, which is why the recipe's value is clamped.
  const double lift = std::lerp(kExponents[ToInt(at)], kExponents[ToInt(std::ceil(at))], at - std::floor(at));
  // `top` is never below white, so 1 - i / top can't turn negative. At -100 it is 65535 + 2048 =
  // 67583 with an exponent of 1 / 8, which takes white down to about 35 percent.
  const double exponent = amount > 0 ? lift : 1 / lift, top = amount > 0 ? kWhite : kWhite - amount / 100 * 2048;
  return MakeTable<uint16_t>(
      kSamples, [=](int32_t i) { return ToInt<uint16_t>(kWhite * (1 - std::pow(1 - i / top, exponent))); });
}

std::vector<uint16_t> BuildPartContrastTable(double amount) {
  constexpr size_t kPoints = 15;
  constexpr int32_t kFrom[kPoints] = {0, 10, 30, 50, 70, 90, 110, 130, 150, 170, 190, 210, 230, 250, 255};
  constexpr int32_t kHarder[kPoints] = {0, 5, 17, 32, 51, 75, 101, 131, 162, 187, 210, 228, 242, 253, 255};
  constexpr int32_t kSofter[kPoints] = {0, 13, 39, 62, 82, 100, 115, 130, 143, 158, 177, 198, 221, 247, 255};
  if (amount == 0) return {};
  ZelCurvePoint32 points[kPoints];
  for (size_t i = 0; i < kPoints; ++i) points[i] = {kFrom[i] * 256, (amount > 0 ? kHarder : kSofter)[i] * 256};
  std::vector<uint32_t> full(kSamples);
  ZelBuildSplineCurveTable(points, kPoints, full.data(), kSamples, kSamples, false);
  // The spline is the curve for an amount of 100; smaller amounts take a share of its distance
  // from the straight line. Where it holds 13056 at 17920, an amount of 50 gives 15488. The cast
  // comes before the subtraction, as an unsigned difference would wrap.
  return MakeTable<uint16_t>(kSamples, [&](int32_t i) {
    return ToInt<uint16_t>((static_cast<double>(full[static_cast<size_t>(i)]) - i) * std::abs(amount) / 100 + i);
  });
}

// To luminance and colour differences, the latter turned and scaled, and back.
ZelPartTones::ColourMatrix HueAndSaturationMatrix(double hue, double saturation, double share) {
  constexpr double kY[] = {0.299, 0.587, 0.114}, kU[] = {-0.1687, -0.3313, 0.5}, kV[] = {0.5, -0.4187, -0.0813};
  constexpr double kFromU[] = {-0.000037, -0.344113, 1.771978}, kFromV[] = {1.401988, -0.714104, -0.000135};
  // The weight acts on gain and angle, not on finished colours: saturation 50 at half weight gives
  // a gain of 0.75, and a hue of 40 turns by 20 degrees.
  const double gain = ((saturation - 100) * share + 100) / 100, angle = DegreesToRadians(share * hue);
  const double c = gain * std::cos(angle), s = gain * std::sin(angle);
  ZelPartTones::ColourMatrix matrix{};
  // Each input channel fills one column; the rows are the outputs, as MixColours reads them.
  for (size_t in = 0; in < 3; ++in) {
    const double u = c * kU[in] - s * kV[in], v = s * kU[in] + c * kV[in];
    for (size_t out = 0; out < 3; ++out)
      matrix[out * 3 + in] = ToInt((kY[in] + kFromU[out] * u + kFromV[out] * v + 0.0005) * 1024);
  }
  return matrix;
}

// A piece of a row. Each step is a loop of its own, so that only the look-ups go pixel by pixel.
struct Pixels {
  static constexpr int32_t kMost = 256;
  using Samples = std::array<int32_t, kMost>;
  Samples r, g, b, weight;
  size_t count;
};

ZEL_VECTORISED void Load(const uint16_t* from, size_t count, Pixels::Samples& to) {
  std::copy_n(from, count, to.begin());
}

ZEL_VECTORISED void MoveTowards(const uint16_t* table, const Pixels& p, Pixels::Samples& values) {
  const size_t count = p.count;
  Pixels::Samples goal;
  for (size_t x = 0; x < count; ++x) goal[x] = table[values[x]];
  // The shift rounds down, also below 0: at a small weight, a goal one lower moves the value by
  // -1, a goal one higher by 0.
  for (size_t x = 0; x < count; ++x) values[x] += (goal[x] - values[x]) * p.weight[x] >> kWeightBits;
}

// Only the luminance follows the curve.
ZEL_VECTORISED void ApplyContrast(const uint16_t* table, Pixels& p) {
  const size_t count = p.count;
  Pixels::Samples luminance;
  for (size_t x = 0; x < count; ++x) luminance[x] = Clamp16(LuminanceRounded(p.r[x], p.g[x], p.b[x]));
  MoveTowards(table, p, luminance);
  for (size_t x = 0; x < count; ++x) {
    // The differences come from the pixel as it was, so its colour stays while the new luminance
    // replaces the old.
    const LumaChroma before = ToLumaChroma(p.r[x], p.g[x], p.b[x]);
    const Rgb16 colour = FromLumaChroma(luminance[x], before.u, before.v);
    p.r[x] = colour.r, p.g[x] = colour.g, p.b[x] = colour.b;
  }
}

void MixColours(const ZelPartTones::ColourMatrix* byWeight, Pixels& p) {
  for (size_t x = 0; x < p.count; ++x) {
    const ZelPartTones::ColourMatrix& m = byWeight[p.weight[x]];
    // Copies, since the later rows still need the old samples once red is overwritten; 64 bits
    // give the products room.
    const int64_t r = p.r[x], g = p.g[x], b = p.b[x];
    const auto row = [&](size_t first) {
      return static_cast<int32_t>(
          std::clamp<int64_t>((m[first] * r + m[first + 1] * g + m[first + 2] * b) >> 10, 0, kSamples - 1));
    };
    p.r[x] = row(0), p.g[x] = row(3), p.b[x] = row(6);
  }
}

ZEL_VECTORISED void StoreWherePainted(const Pixels& p, const Pixels::Samples& values, uint16_t* __restrict to) {
  // Pixels of weight 0 inside a run went through the steps too, and the trip through luminance or
  // a rounded matrix need not return the exact sample, so the old one is kept.
  for (size_t x = 0; x < p.count; ++x) to[x] = static_cast<uint16_t>(p.weight[x] ? values[x] : to[x]);
}

}  // namespace

ZelPartSettings ZelPartSettings::Of(ICZelPropertyContainer& groupRecipe) {
  const auto read = [&](Property<double> property, double neutral) {
    const double value = groupRecipe.GetOr(property, neutral);
    return std::isfinite(value) ? value : neutral;
  };
  return {std::clamp(read(prop::PartAdjustmentBrightness, 0), -100.0, 100.0), read(prop::PartAdjustmentContrast, 0),
          read(prop::PartAdjustmentHueRotation, 0), read(prop::PartAdjustmentSaturation, 100)};
}

void ZelPartTones::Prepare(const ZelPartSettings& settings) {
  // A setting is noted after its table is built, so if building throws, the old table still goes
  // with the old setting.
  if (settings.brightness != settings_.brightness) brightness_ = BuildPartBrightnessTable(settings.brightness);
  settings_.brightness = settings.brightness;
  if (settings.contrast != settings_.contrast) contrast_ = BuildPartContrastTable(settings.contrast);
  settings_.contrast = settings.contrast;
  // Brightness and contrast are equal by now, so this compares hue and saturation.
  if (settings == settings_) return;
  const bool neutral = settings.hue == 0 && settings.saturation == 100;
  colours_ = MakeTable<ColourMatrix>(neutral ? 0 : kFullWeight + 1, [&](int32_t weight) {
    return HueAndSaturationMatrix(settings.hue, settings.saturation, static_cast<double>(weight) / kFullWeight);
  });
  settings_ = settings;
}

// All three samples are read before one is written: a grey picture has them in one place.
void ZelPartTones::RunPartAdjustmentRows(const RgbView16& pixels, Plane<const uint16_t> weights) const {
  Pixels p;
  for (int32_t y = 0; y < weights.height(); ++y) {
    const uint16_t* row = weights[y];
    // Zero weights at both ends are cut off; a row without paint ends with x == end and is
    // skipped.
    int32_t x = 0, end = weights.width();
    while (x < end && row[x] == 0) ++x;
    while (x < end && row[end - 1] == 0) --end;
    for (; x < end; x += Pixels::kMost) {
      uint16_t *red = pixels.planes[0][y] + x, *green = pixels.planes[1][y] + x, *blue = pixels.planes[2][y] + x;
      p.count = static_cast<size_t>(std::min(end - x, Pixels::kMost));
      Load(row + x, p.count, p.weight), Load(red, p.count, p.r), Load(green, p.count, p.g), Load(blue, p.count, p.b);
      if (!brightness_.empty())
        for (Pixels::Samples* values : {&p.r, &p.g, &p.b}) MoveTowards(brightness_.data(), p, *values);
      if (!contrast_.empty()) ApplyContrast(contrast_.data(), p);
      if (!colours_.empty()) MixColours(colours_.data(), p);
      // On a grey picture these land in one place, and the blue result is the one that stays.
      StoreWherePainted(p, p.r, red), StoreWherePainted(p, p.g, green), StoreWherePainted(p, p.b, blue);
    }
  }
}

void zel::RunPartMoireBlendRows(const RgbView16& unblended, const RgbView16& reduced, const RgbView16& pixels,
                                Plane<const uint16_t> weights, uint32_t level) {
  constexpr uint64_t kFifths = 5;
  const uint64_t taken = std::min<uint64_t>(level, kFifths);
  // Shared planes mean a grey picture; three passes would blend its samples again with their own
  // result.
  const size_t planes = pixels.planes[0][0] == pixels.planes[1][0] ? 1 : 3;
  for (size_t c = 0; c < planes; ++c) {
    for (int32_t y = 0; y < weights.height(); ++y) {
      const uint16_t *before = unblended.planes[c][y], *after = reduced.planes[c][y], *row = weights[y];
      uint16_t* samples = pixels.planes[c][y];
      for (int32_t x = 0; x < weights.width(); ++x) {
        // One division at the end keeps rounding to a single step. Level 2 with 1000 before and
        // 2000 after makes 1400, and half weight over a sample of 1000 then gives 1200. Weight 0
        // returns the sample exactly; no weight may exceed kFullWeight.
        const uint64_t painted = (before[x] * (kFifths - taken) + after[x] * taken) * row[x];
        samples[x] =
            static_cast<uint16_t>((painted + samples[x] * kFifths * (kFullWeight - row[x])) / (kFifths * kFullWeight));
      }
    }
  }
}
