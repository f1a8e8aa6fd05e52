/*
 * Brings out local detail by comparing each channel with a blurred surround on a logarithmic
 * scale. The base picture is halved, and each channel is blurred across its rows and then, while
 * the contrast is taken, down its columns. The contrasts of the three channels share one stretch
 * to codes. The result is made grey and enlarged to the size of the base, and one channel of it is
 * returned.
 */
#include "hdr/tone_mapping/retinex.h"

#include <cmath>

#include "base/vectorised.h"
#include "hdr/tone_mapping/finishing.h"
#include "hdr/tone_mapping/global_operators.h"
#include "hdr/tone_mapping/logarithm.h"
#include "image/toolkit/resize.h"

namespace zel::hdr {
namespace {

// Three taps of a bell whose top lies a quarter of a pixel behind the middle one.
struct Surround {
  Surround() {
    constexpr double kTop = 2.25;
    for (int i = 0; i < 3; ++i) {
      // The distances are -0.278, -0.056 and 0.167, which after `norm` give shares of about 0.19,
      // 0.47 and 0.34. The blur therefore leans towards the sample after the middle one.
      const double distance = (i + 1 - kTop) / (2 * kTop);
      taps[i] = std::exp(-0.5 * distance * distance / (0.2 * 0.2));
    }
    norm = 1 / (taps[0] + taps[1] + taps[2]);
  }
  uint16_t operator()(double before, double here, double after) const {
    return ToCode((before * taps[0] + here * taps[1] + after * taps[2]) * norm);
  }
  double taps[3], norm;
};

// Codes count from 1 here, so that they have a logarithm.
inline double Lifted(uint16_t code) { return code < UINT16_MAX ? code + 1 : code; }

ZEL_VECTORISED void BlurAcross(const uint16_t* in, uint16_t* __restrict out, int32_t width, Surround blur) {
  for (int32_t x = 1; x < width - 1; ++x) out[x] = blur(Lifted(in[x - 1]), Lifted(in[x]), Lifted(in[x + 1]));
  // At the ends the missing neighbour is replaced by the end sample itself.
  for (const int32_t x : {0, width - 1})
    out[x] = blur(Lifted(in[ClampIndex(x - 1, width)]), Lifted(in[x]), Lifted(in[ClampIndex(x + 1, width)]));
}

// The logarithm of a channel against its surround, weighed by its share in the colour of the pixel.
ZEL_VECTORISED void ContrastRow(Rows3<const uint16_t> colour, int channel, Plane<const uint16_t> across, int32_t y,
                                Surround blur, double* __restrict out) {
  // `across` must be complete for rows y - 1 to y + 1 before this runs. Its samples were lifted in
  // BlurAcross and are not lifted again.
  const uint16_t *own = colour[channel], *above = across.ClampedRow(y - 1), *here = across[y],
                 *below = across.ClampedRow(y + 1);
  const int32_t width = across.width();
  for (int32_t x = 0; x < width; ++x) {
    const uint16_t surround = blur(above[x], here[x], below[x]);
    // The divisor is kept at 1 or more. A code of 1999 over a surround of 1000 gives ln 2, about
    // 0.69, and a channel equal to its surround gives 0.
    out[x] = Log(Lifted(own[x]) / (surround > 1 ? surround : 1));
  }
  for (int32_t x = 0; x < width; ++x)
    out[x] *= Log((own[x] + 1) * 128.0 / (colour.red[x] + colour.green[x] + colour.blue[x] + 3));
}

// Four deviations on either side of the mean fill the range of codes.
Range<double> StretchOf(const ZelHdrImage& contrast) {
  constexpr double kDeviations = 4;
  const auto meanOf = [&](auto term) {
    const double sum = JoinRows(contrast.size(), [&](int32_t y) {
      const Rows3<double> row = contrast[y];
      return SumOf(contrast.width(),
                   [&](int32_t x) { return term(row.red[x]) + term(row.green[x]) + term(row.blue[x]); });
    });
    return sum / static_cast<double>(3 * contrast.size().width * contrast.size().height);
  };
  const double mean = meanOf([](double value) { return value; });
  // The mean of the squares less the square of the mean. Rounding can push it slightly below 0 for
  // an even picture, hence the limit before the root.
  const double variance = meanOf([](double value) { return value * value; }) - mean * mean;
  const double reach = kDeviations * std::sqrt(std::max(variance, 0.0));
  // Equal contrasts everywhere would leave an empty range, by which MapLinearRow could not divide;
  // the range is made 1 wide and they become code 0.
  return {mean - reach, reach > 0 ? mean + reach : mean + 1};
}

ColourPicture ComputeRetinexLayer(const ColourPicture& picture, const ToneProgress& progress) {
  const Surround blur;
  const ZelHdrImage contrast(picture.size());
  const OwnedPlane<uint16_t> across(picture.width(), picture.height());
  for (int c = 0; c < 3; ++c) {
    progress.Report(16 + 6 * c);
    // The whole plane is blurred before the second pass, which also reads the rows above and
    // below. `across` is then used again for the next channel.
    ForEachRow(picture.size(), [&](int32_t y) { BlurAcross(picture[y][c], across[y], picture.width(), blur); });
    ForEachRow(picture.size(), [&](int32_t y) { ContrastRow(picture[y], c, across, y, blur, contrast[y][c]); });
  }
  const ColourPicture layer = MapLinearRange(contrast, StretchOf(contrast));
  progress.Report(30);
  return layer;
}

ToolkitImage ToToolkit(const ColourPicture& picture) {
  ToolkitImage toolkit = CreateToolkitImageBGR16(picture.width(), picture.height());
  Check(picture.image->OutputRows(kZelImageType_BGR16, toolkit.stride, 0, toolkit.height, toolkit.data));
  return toolkit;
}

void CopyChannel(const ToolkitImage& from, int channel, Plane<uint16_t> to) {
  const auto samples = from.Samples<const uint16_t>();
  ForEachRow(SizeOf(to), [&](int32_t y) {
    // The toolkit keeps blue first, so channel 0, red, lies at place 2 of each pixel and channel 2
    // at place 0.
    for (int32_t x = 0; x < to.width(); ++x) to[y][x] = samples[y][3 * x + 2 - channel];
  });
}

ColourPicture Halve(const ColourPicture& picture) {
  const ColourPicture half =
      ColourPicture::Create({std::max(1, picture.width() / 2), std::max(1, picture.height() / 2)});
  const ToolkitImage resized = ResizeToolkitImage(ToToolkit(picture), half.width(), half.height());
  for (int c = 0; c < 3; ++c) CopyChannel(resized, c, half.planes[c]);
  return half;
}

}  // namespace

OwnedPlane<uint16_t> ComputeDetailLayer(const ColourPicture& base, const ToneProgress& progress) {
  const ColourPicture half = ComputeRetinexLayer(Halve(base), progress);
  // Setting 0 makes the three channels equal, so copying channel 0 below takes the whole result.
  const SaturationControl grey(0);
  ForEachRow(half.size(), [&](int32_t y) { grey.Apply(half[y], half.width()); });
  const ToolkitImage small = ToToolkit(half);
  // Doubling restores the size just when both sides are even: 6 by 4 goes to 3 by 2 and back, but
  // 7 goes to 3 and would return as 6. Other sizes are resized to the exact width and height.
  const bool even = base.width() % 2 == 0 && base.height() % 2 == 0;
  OwnedPlane<uint16_t> layer(base.width(), base.height());
  CopyChannel(even ? UpscaleToolkitImage2x(small) : ResizeToolkitImage(small, base.width(), base.height()), 0, layer);
  return layer;
}

}  // namespace zel::hdr
