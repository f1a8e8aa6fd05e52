/*
 * Prepares the last adjustments of a tone mapping once and then applies them row by row. The
 * static makers of CodeCurve start from an identity table and refill it, so Apply costs one lookup
 * per code whatever curve was asked for. SaturationControl turns its setting into a vividness, a
 * percentage and the matrix for that percentage when it is built. Its Apply overwrites the row in
 * place, vividness first, and skips a step whose value is neutral.
 */
#include "hdr/tone_mapping/finishing.h"

#include <cmath>

#include "base/luminance.h"
#include "base/vectorised.h"
#include "hdr/composite/composite_kernel.h"
#include "hdr/tone_mapping/vividness.h"

namespace zel::hdr {
namespace {

constexpr int32_t kCodes = 65536;

constexpr int kPoints = 9, kCurves = 7;
constexpr int32_t kBrightnessInputs[kPoints] = {0, 8224, 16448, 24672, 32896, 41120, 48830, 57568, 65535};
constexpr int32_t kBrightnessOutputs[kCurves][kPoints] = {{0, 3084, 6425, 9509, 12850, 16191, 20303, 27242, 65535},
                                                          {0, 4369, 8738, 13107, 17476, 22359, 28527, 37779, 65535},
                                                          {0, 5911, 12079, 17990, 23901, 30326, 38036, 47802, 65535},
                                                          {0, 8224, 16448, 24672, 32896, 41120, 48830, 57568, 65535},
                                                          {0, 11822, 23130, 33924, 42405, 50115, 56540, 61680, 65535},
                                                          {0, 16705, 30840, 41377, 48573, 54484, 59110, 63222, 65535},
                                                          {0, 23130, 41634, 49858, 55512, 59624, 62451, 64250, 65535}};

// To luminance and two colour differences, which are scaled, and back.
std::array<int32_t, 9> SaturationMatrix(int32_t percent) {
  constexpr double kLuminance[3] = {Luminance(1, 0, 0), Luminance(0, 1, 0), Luminance(0, 0, 1)};
  constexpr double kToBlue[3] = {-0.1687, -0.3313, 0.5}, kToRed[3] = {0.5, -0.4187, -0.0813};
  constexpr double kFromBlue[3] = {-0.000037, -0.344113, 1.771978}, kFromRed[3] = {1.401988, -0.714104, -0.000135};
  const double scale = percent / 100.0;
  std::array<int32_t, 9> matrix;
  for (int out = 0; out < 3; ++out) {
    for (int in = 0; in < 3; ++in) {
      // At scale 0 both differences vanish and the three rows hold the same luminance weights, so
      // a pixel comes out with equal channels. ComputeDetailLayer relies on that.
      const double factor =
          kLuminance[in] + kFromBlue[out] * (kToBlue[in] * scale) + kFromRed[out] * (kToRed[in] * scale);
      matrix[3 * out + in] = ToInt((factor + 0.0005) * 1000);
    }
  }
  return matrix;
}

ZEL_VECTORISED void ApplySaturationMatrix(Rows3<uint16_t> row, int32_t width, std::array<int32_t, 9> m) {
  for (int32_t x = 0; x < width; ++x) {
    // The three channels are read before the first is written, since the row is also the output.
    // The products stay in 32 bits: 65535 times a factor of up to 32768 still fits, far more than
    // 200 percent needs.
    const int32_t red = row.red[x], green = row.green[x], blue = row.blue[x];
    row.red[x] = Clamp16(red * m[0] / 1000 + green * m[1] / 1000 + blue * m[2] / 1000);
    row.green[x] = Clamp16(red * m[3] / 1000 + green * m[4] / 1000 + blue * m[5] / 1000);
    row.blue[x] = Clamp16(red * m[6] / 1000 + green * m[7] / 1000 + blue * m[8] / 1000);
  }
}

}  // namespace

// With an entry for each 16-bit code, Apply can index the table without a range check.
CodeCurve::CodeCurve() : table_(kCodes) { std::iota(table_.begin(), table_.end(), 0); }

CodeCurve CodeCurve::Brightness(double strength) {
  // A strength is a place among the seven curves: 0.5 gives place 3, the identity, and 0.25 gives
  // 1.5, halfway between curves 1 and 2, where input 8224 becomes (4369 + 5911) / 2 = 5140. The
  // strength must not be negative, as only its upper end is limited.
  const double place = (kCurves - 1) * std::min(strength, 1.0);
  // At strength 1 `lower` is already the last curve; `upper` must not go past it, and its share is
  // then 0.
  const int lower = ToInt(place), upper = std::min(lower + 1, kCurves - 1);
  const double share = place - lower;
  const auto output = [&](int point) {
    return std::trunc(kBrightnessOutputs[lower][point] * (1 - share) + kBrightnessOutputs[upper][point] * share);
  };
  CodeCurve curve;
  for (int point = 0; point + 1 < kPoints; ++point) {
    const int32_t from = kBrightnessInputs[point], to = kBrightnessInputs[point + 1];
    const double start = output(point), slope = (output(point + 1) - start) / (to - from);
    // The end of a piece is included and written again as the start of the next, so the last piece
    // reaches code 65535.
    for (int32_t code = from; code <= to; ++code) curve.table_[code] = ToCode((code - from) * slope + start);
  }
  return curve;
}

CodeCurve CodeCurve::Contrast(double percent) {
  CodeCurve curve;
  uint16_t* codes = curve.table_.data();
  // The identity table is both pictures and the output, so each entry becomes the blend of its
  // code with itself.
  CompositeRow(codes, codes, codes, kCodes, {CompositeMode::LightBlend, percent});
  return curve;
}

CodeCurve CodeCurve::Slope(double degrees) {
  constexpr double kMidGrey = 32767;
  // 45 degrees gives slope 1 and 0 degrees a flat grey. At 60 degrees the slope is 1.732, and code
  // 40000 moves to about 45295.
  const double slope = std::tan(degrees * 3.141592653 / 180);
  CodeCurve curve;
  for (uint16_t& code : curve.table_) code = ToCode((code - kMidGrey) * slope + kMidGrey);
  return curve;
}

void CodeCurve::Apply(const uint16_t* in, uint16_t* out, int32_t count) const {
  const uint16_t* table = table_.data();
  for (int32_t x = 0; x < count; ++x) out[x] = table[in[x]];
}

SaturationControl::SaturationControl(uint32_t setting) {
  if (setting > 100) throw CZelException(kZelError_NullPointer);
  // Setting 25 gives 50 percent and 65 gives vividness 50. From 80 on vividness stays at 100 while
  // the percentage climbs, so that 90 means 150 percent and 100 means 200.
  if (setting <= 50)
    percent_ = ToInt(setting / 50.0 * 100);
  else
    vividness_ = static_cast<int32_t>((std::min(setting, 80u) - 50) * 100 / 30);
  if (setting > 80) percent_ = ToInt((setting - 80) / 20.0 * 100 + 100);
  matrix_ = SaturationMatrix(percent_);
}

void SaturationControl::Apply(Rows3<uint16_t> row, int32_t width) const {
  if (vividness_ != 0) ApplyVividnessRow(row, width, vividness_);
  if (percent_ != 100) ApplySaturationMatrix(row, width, matrix_);
}

}  // namespace zel::hdr
