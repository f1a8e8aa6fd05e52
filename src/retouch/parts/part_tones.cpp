#include "retouch/parts/part_tones.h"

#include <algorithm>
#include <cmath>

#include "base/parallel.h"
#include "base/rotation.h"
#include "colour/curves/curve_tables.h"
#include "retouch/weight_grid.h"

using namespace zel;

namespace {

constexpr int32_t kSamples = 65536;
constexpr double kWhite = kSamples - 1;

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
  const double lift = std::lerp(kExponents[ToInt(at)], kExponents[ToInt(std::ceil(at))], at - std::floor(at));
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
  return MakeTable<uint16_t>(kSamples, [&](int32_t i) {
    return ToInt<uint16_t>((static_cast<double>(full[static_cast<size_t>(i)]) - i) * std::abs(amount) / 100 + i);
  });
}

// To luminance and colour differences, the latter turned and scaled, and back.
ZelPartTones::ColourMatrix HueAndSaturationMatrix(double hue, double saturation, double share) {
  constexpr double kY[] = {0.299, 0.587, 0.114}, kU[] = {-0.1687, -0.3313, 0.5}, kV[] = {0.5, -0.4187, -0.0813};
  constexpr double kFromU[] = {-0.000037, -0.344113, 1.771978}, kFromV[] = {1.401988, -0.714104, -0.000135};
  const double gain = ((saturation - 100) * share + 100) / 100, angle = DegreesToRadians(share * hue);
  const double c = gain * std::cos(angle), s = gain * std::sin(angle);
  ZelPartTones::ColourMatrix matrix{};
  for (size_t in = 0; in < 3; ++in) {
    const double u = c * kU[in] - s * kV[in], v = s * kU[in] + c * kV[in];
    for (size_t out = 0; out < 3; ++out)
      matrix[out * 3 + in] = ToInt((kY[in] + kFromU[out] * u + kFromV[out] * v + 0.0005) * 1024);
  }
  return matrix;
}

struct Pixel {
  int32_t r, g, b;
};

int32_t Towards(const uint16_t* table, int32_t value, int32_t weight) {
  return value + ((table[value] - value) * weight >> kWeightBits);
}

// Only the luminance follows the curve.
Pixel WithContrast(Pixel p, const uint16_t* table, int32_t weight) {
  const int32_t y = Towards(table, Clamp16((1224 * p.r + 2404 * p.g + 468 * p.b + 2048) >> 12), weight);
  const int32_t u = std::clamp(((p.b + 1) * 2048 - 1357 * p.g - 691 * p.r) >> 12, -32768, 32767);
  const int32_t v = std::clamp(((p.r + 1) * 2048 - 1715 * p.g - 334 * p.b) >> 12, -32768, 32767);
  return {Clamp16((2 * (2871 * v + 2048 * y - u) + 2048) / 4096),
          Clamp16((4098 * y - 2925 * v - 1412 * u + 2048) / 4096), Clamp16((4095 * y + 7254 * u + 2048) / 4096)};
}

Pixel Mixed(Pixel p, const ZelPartTones::ColourMatrix& m) {
  const auto row = [&](size_t first) {
    const int64_t sum = int64_t{m[first]} * p.r + int64_t{m[first + 1]} * p.g + int64_t{m[first + 2]} * p.b;
    return static_cast<int32_t>(std::clamp<int64_t>(sum >> 10, 0, kSamples - 1));
  };
  return {row(0), row(3), row(6)};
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
  if (settings.brightness != settings_.brightness) brightness_ = BuildPartBrightnessTable(settings.brightness);
  settings_.brightness = settings.brightness;
  if (settings.contrast != settings_.contrast) contrast_ = BuildPartContrastTable(settings.contrast);
  settings_.contrast = settings.contrast;
  if (settings == settings_) return;
  const bool neutral = settings.hue == 0 && settings.saturation == 100;
  colours_ = MakeTable<ColourMatrix>(neutral ? 0 : kFullWeight + 1, [&](int32_t weight) {
    return HueAndSaturationMatrix(settings.hue, settings.saturation, static_cast<double>(weight) / kFullWeight);
  });
  settings_ = settings;
}

// All three samples are read before one is written: a grey picture has them in one place.
void ZelPartTones::RunPartAdjustmentRows(const RgbView16& pixels, Plane<const uint16_t> weights) const {
  const uint16_t* brightness = brightness_.empty() ? nullptr : brightness_.data();
  const uint16_t* contrast = contrast_.empty() ? nullptr : contrast_.data();
  const ColourMatrix* colours = colours_.empty() ? nullptr : colours_.data();
  const int32_t width = weights.width();
  for (int32_t y = 0; y < weights.height(); ++y) {
    uint16_t *red = pixels.planes[0][y], *green = pixels.planes[1][y], *blue = pixels.planes[2][y];
    const uint16_t* row = weights[y];
    for (int32_t x = 0; x < width; ++x) {
      const int32_t weight = row[x];
      if (weight == 0) continue;
      Pixel p{red[x], green[x], blue[x]};
      if (brightness)
        p = {Towards(brightness, p.r, weight), Towards(brightness, p.g, weight), Towards(brightness, p.b, weight)};
      if (contrast) p = WithContrast(p, contrast, weight);
      if (colours) p = Mixed(p, colours[weight]);
      red[x] = static_cast<uint16_t>(p.r), green[x] = static_cast<uint16_t>(p.g), blue[x] = static_cast<uint16_t>(p.b);
    }
  }
}

void RunPartMoireBlendRows(const RgbView16& unblended, const RgbView16& reduced, const RgbView16& pixels,
                           Plane<const uint16_t> weights, uint32_t level) {
  constexpr uint64_t kFifths = 5;
  const uint64_t taken = std::min<uint64_t>(level, kFifths);
  const size_t planes = pixels.planes[0][0] == pixels.planes[1][0] ? 1 : 3;
  for (size_t c = 0; c < planes; ++c) {
    for (int32_t y = 0; y < weights.height(); ++y) {
      const uint16_t *before = unblended.planes[c][y], *after = reduced.planes[c][y], *row = weights[y];
      uint16_t* samples = pixels.planes[c][y];
      for (int32_t x = 0; x < weights.width(); ++x) {
        const uint64_t painted = (before[x] * (kFifths - taken) + after[x] * taken) * row[x];
        samples[x] =
            static_cast<uint16_t>((painted + samples[x] * kFifths * (kFullWeight - row[x])) / (kFifths * kFullWeight));
      }
    }
  }
}
