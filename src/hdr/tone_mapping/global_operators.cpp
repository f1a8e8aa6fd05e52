/*
 * Turns radiance into 16-bit codes with a curve that is fixed before the first pixel is written.
 * MapLinearRange draws a straight line through a range the caller supplies.
 * ApplyAdaptiveLogOperator first gathers the average and peak luminance, then takes each row
 * through three stages: a gain per pixel, the colour scaled by it, and the sRGB coding. Gains act
 * on whole colours, while the coding works on one channel at a time.
 */
#include "hdr/tone_mapping/global_operators.h"

#include "base/vectorised.h"
#include "hdr/tone_mapping/logarithm.h"
#include "hdr/tone_mapping/relight.h"

namespace zel::hdr {
namespace {

// The ends of the range must differ, as their distance divides. StretchOf in the retinex code
// widens an empty range for this reason.
ZEL_VECTORISED void MapLinearRow(const double* in, uint16_t* out, int32_t width, Range<double> range) {
  for (int32_t x = 0; x < width; ++x) out[x] = ToCode((in[x] - range.least) / (range.most - range.least) * kFullScale);
}

struct Statistics {
  double logarithms, most;
  // Rows are joined by adding the sums and keeping the larger peak.
  friend Statistics operator+(Statistics a, Statistics b) {
    return {a.logarithms + b.logarithms, std::max(a.most, b.most)};
  }
};

ZEL_VECTORISED Statistics StatisticsOf(Rows3<const double> in, int32_t width) {
  const auto luminance = [=](int32_t x) { return LuminanceY(in.red[x], in.green[x], in.blue[x]); };
  // The small addend keeps black pixels from pulling the average down with a logarithm of about
  // -709.
  return {SumOf(width, [=](int32_t x) { return Log(luminance(x) + 0.0001); }),
          Range<double>::Of(width, luminance).most};
}

struct LogCurve {
  double average;   // of the luminance, taken over its logarithm
  double peak;      // in averages
  double exponent;  // of the bias
  double divisor;
};

// One step for the whole row at a time: in a single loop the long chains of the logarithms would wait for each other.
ZEL_VECTORISED void FindGains(Rows3<const double> in, LogCurve curve, double* __restrict luminance,
                              double* __restrict gains, int32_t width) {
  for (int32_t x = 0; x < width; ++x) luminance[x] = LuminanceY(in.red[x], in.green[x], in.blue[x]);
  // `average` times `peak` is the greatest luminance, so the quotient is 1 for the brightest pixel
  // and its logarithm 0.
  for (int32_t x = 0; x < width; ++x) gains[x] = Log(luminance[x] / (curve.average * curve.peak)) * curve.exponent;
  // This is the base of the logarithm: it runs from near 2 in the darkest parts to 10 at the peak.
  for (int32_t x = 0; x < width; ++x) gains[x] = 8 * Exp(gains[x]) + 2;
  // The luminance is multiplied into the divisor so that the last step yields a gain and not a new
  // luminance. With a peak of 99 averages the brightest pixel gets ln 100 / (ln 10 * 2) = 1, which
  // is white.
  for (int32_t x = 0; x < width; ++x) gains[x] = Log(gains[x]) * curve.divisor * luminance[x];
  for (int32_t x = 0; x < width; ++x) gains[x] = Log(luminance[x] / curve.average + 1) / gains[x];
}

ZEL_VECTORISED void ScaleRow(Rows3<const double> in, const double* gains, Rows3<double> out, int32_t width) {
  for (int32_t x = 0; x < width; ++x) {
    const Rgb colour = ScaleColour(in.red[x], in.green[x], in.blue[x], gains[x]);
    out.red[x] = colour.red, out.green[x] = colour.green, out.blue[x] = colour.blue;
  }
}

ZEL_VECTORISED void CodeAsSrgb(const double* light, double* __restrict spare, uint16_t* __restrict out, int32_t width) {
  for (int32_t x = 0; x < width; ++x) spare[x] = Log(light[x]) * (1 / 2.4);
  for (int32_t x = 0; x < width; ++x) spare[x] = 1.055f * Exp(spare[x]) - 0.055;
  // Both forms are computed for each sample and one is picked, which keeps the loop free of
  // branches. What the curved form made of zero or negative light is dropped here. Light of 0.5 is
  // coded at about 0.735 of full scale.
  for (int32_t x = 0; x < width; ++x) {
    const double curved = spare[x], straight = 12.92f * light[x];
    out[x] = ToCode((light[x] > 0.0031308 ? curved : straight) * kFullScale);
  }
}

}  // namespace

ColourPicture MapLinearRange(const ZelHdrImage& image, Range<double> range) {
  const ColourPicture picture = ColourPicture::Create(image.size());
  ForEachRow(image.size(), [&](int32_t y) {
    for (int c = 0; c < 3; ++c) MapLinearRow(image[y][c], picture[y][c], image.width(), range);
  });
  return picture;
}

ColourPicture ApplyAdaptiveLogOperator(const ZelHdrImage& image, const ZelHdrImage& whole, double bias) {
  const Size size = image.size();
  const int32_t width = image.width();
  // Measured on `whole` even when `image` is a small copy, so that both get the same curve.
  const Statistics all = JoinRows(whole.size(), [&](int32_t y) { return StatisticsOf(whole[y], whole.width()); });
  // The average is geometric: luminances of 1 and 100 average to 10, so a few strong lights hardly
  // move it.
  const double average = Exp(all.logarithms / static_cast<double>(whole.size().width * whole.size().height)),
               peak = all.most / average;
  // The exponent is the logarithm of the bias to base 1/2: a bias of 0.5 gives 1, and 0.85 gives
  // about 0.23, which raises the base sooner in the dark parts. The bias must be positive.
  const LogCurve curve{average, peak, Log(bias) / -0.693147, Log(peak + 1) / std::numbers::ln10};

  const ColourPicture picture = ColourPicture::Create(size);
  ForBands(size, [&](int32_t begin, int32_t end) {
    // Each band has scratch rows of its own. `spare` holds the luminance in FindGains and is free
    // for CodeAsSrgb once the gains are done.
    const OwnedPlane<double> rows(width, 5);
    const Rows3<double> light{rows[0], rows[1], rows[2]};
    double *gains = rows[3], *spare = rows[4];
    for (int32_t y = begin; y < end; ++y) {
      FindGains(image[y], curve, spare, gains, width);
      ScaleRow(image[y], gains, light, width);
      for (int c = 0; c < 3; ++c) CodeAsSrgb(light[c], spare, picture[y][c], width);
    }
  });
  return picture;
}

}  // namespace zel::hdr
