/*
 * Converts a picture to three planes of 10-bit codes and back, a band of rows at a time. Going
 * out, SplitRow computes luma and differences for every column of a row, and HalveRow then filters
 * the differences down to half the columns. Coming back, SpreadRow refills the missing columns and
 * MergeRow computes red, green and blue. Differences are signed while being worked on and are
 * stored with 512 added, so 512 means no colour. The workers write separate rows and keep
 * intermediate values in buffers of their own.
 */
#include "proc/colour/heif_planes.h"

#include <algorithm>

#include "base/parallel.h"
#include "base/scratch.h"
#include "base/vectorised.h"

namespace zel {
namespace {

// One row of the three colours; a step of more than 1 sample walks through interleaved pixels.
struct SourceRow {
  const uint16_t *red, *green, *blue;
  ptrdiff_t step;
};

// Luma is cut to 10 bits here, but the differences keep their 16-bit scale so that HalveRow can
// average before it drops bits. Blue alone at 65535 gives luma 3886, stored as 60, and a blue
// difference of 32767.
ZEL_VECTORISED void SplitRow(SourceRow row, uint16_t* luma, int32_t* blueDifference, int32_t* redDifference,
                             int32_t width) {
  for (int32_t x = 0; x < width; ++x) {
    int32_t y;
    ZelRgbToBt2020YCbCr(row.red[x * row.step], row.green[x * row.step], row.blue[x * row.step], &y, &blueDifference[x],
                        &redDifference[x]);
    luma[x] = static_cast<uint16_t>(y >> 6);
  }
}

// Every second sample, smoothed with its neighbours. The row's ends are their own neighbours.
ZEL_VECTORISED void HalveRow(const int32_t* from, uint16_t* to, int32_t width) {
  for (int32_t x = 0; x < width; x += 2) {
    const int32_t before = from[x > 0 ? x - 1 : 0], after = from[x + 1 < width ? x + 1 : x];
    // The shift rounds down, also below zero: three samples of -100 average to -100 and become -2,
    // stored as 510. Full scale, 32767, becomes 511 and is stored as 1023.
    const int32_t smooth = ((before + 2 * from[x] + after) / 4) >> 6;
    to[x / 2] = static_cast<uint16_t>(std::clamp(smooth, -512, 511) + 512);
  }
}

// Colour differences for every column: the stored one for even columns, the mean with the next one for odd ones.
ZEL_VECTORISED void SpreadRow(const uint16_t* from, double* to, int32_t width, int32_t stored) {
  // Stops one short of the last stored sample, as an odd column needs the next one too. With 6
  // columns and 3 stored samples the loop fills columns 0 to 3, and columns 4 and 5 repeat sample
  // 2. `stored` must be at least 1.
  const int32_t pairs = std::min(width / 2, stored - 1);
  for (int32_t i = 0; i < pairs; ++i) {
    const int32_t here = (from[i] & 1023) - 512, next = (from[i + 1] & 1023) - 512;
    to[2 * i] = here;
    to[2 * i + 1] = (here + next) * 0.5;
  }
  for (int32_t x = 2 * pairs; x < width; ++x) to[x] = (from[stored - 1] & 1023) - 512;
}

ZEL_VECTORISED void MergeRow(const uint16_t* luma, const double* blueDifference, const double* redDifference,
                             uint16_t* red, uint16_t* green, uint16_t* blue, int32_t width) {
  // Limits first, since the sums can leave the range of 10 bits, then drops the fraction. The
  // factor 64 brings 1023 to 65472, so white ends slightly below 65535.
  const auto code = [](double value) {
    return static_cast<uint16_t>(static_cast<int32_t>(std::min(std::max(value, 0.0), 1023.0)) * 64);
  };
  for (int32_t x = 0; x < width; ++x) {
    const double y = luma[x] & 1023, u = blueDifference[x], v = redDifference[x];
    red[x] = code(y + 1.4746 * v);
    green[x] = code(y - 0.16455 * u - 0.57135 * v);
    blue[x] = code(y + 1.8814 * u);
  }
}

}  // namespace

ZelError FromHeifPicture(const HeifPicture& picture, CZelImage::Ref& image) {
  if (picture.bits != 10 || picture.chroma != HeifChroma::C422 || !picture.fullRange) return kZelError_NotSupported;
  const HeifPlane &luma = picture.planes[0], &blueDifference = picture.planes[1], &redDifference = picture.planes[2];
  const uint32_t stored = std::min(blueDifference.width, redDifference.width);
  const auto isWhole = [&](const HeifPlane& plane, uint32_t width) {
    // Multiplied as size_t, because the product of two 32-bit sizes could wrap and let a short
    // buffer pass.
    return plane.width >= width && plane.height >= picture.height &&
           plane.samples.size() >= size_t{plane.width} * plane.height;
  };
  // One column of differences is enough, because SpreadRow repeats the last one.
  if (picture.width == 0 || picture.height == 0 || !isWhole(luma, picture.width) || !isWhole(blueDifference, 1) ||
      !isWhole(redDifference, 1))
    return kZelError_NotInitialized;
  auto made =
      CZelImage::CreateUncleared({picture.width, picture.height}, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 16);
  const auto width = static_cast<int32_t>(picture.width);
  const Plane<uint16_t> red = made->Samples<uint16_t>(0), green = made->Samples<uint16_t>(1),
                        blue = made->Samples<uint16_t>(2);
  Check(ParallelRows(static_cast<int32_t>(picture.height), [&](int32_t begin, int32_t end) {
    Scratch<double> differences;
    double *u = differences.Get(size_t{2} * picture.width), *v = u + width;
    for (int32_t y = begin; y < end; ++y) {
      SpreadRow(blueDifference.Row(y), u, width, static_cast<int32_t>(stored));
      SpreadRow(redDifference.Row(y), v, width, static_cast<int32_t>(stored));
      MergeRow(luma.Row(y), u, v, red[y], green[y], blue[y], width);
    }
  }));
  made->hdrMode = 1;
  // The caller's reference changes only at the end; the early returns leave it alone.
  image = std::move(made);
  return kZelError_None;
}

std::optional<HeifPicture> ToHeifPicture(const CZelImage& image) {
  const uint32_t width = image.ValidWidth() & ~1u, height = image.ValidHeight();
  if (width < 2 || height < 1 || image.planeCount == 0 || !image.planes[0]) return std::nullopt;
  if (image.bitsPerSample == 8) return ToHeifPicture(*image.CreateConverted16Bit());
  const bool grey = image.channels == 1;
  if (!grey && !image.GetChannelPointerByCode(kZelChannel_Red)) return std::nullopt;

  const auto first = [&](uint32_t code) {
    // A grey picture serves as its own red, green and blue; the factors then cancel out and the
    // differences become 0.
    const uint8_t* start = grey ? image.planes[0] : image.GetChannelPointerByCode(code);
    return start + size_t{image.ValidY()} * image.rowBytes + size_t{image.ValidX()} * image.GetBytesPerPixel();
  };
  const uint8_t *red = first(kZelChannel_Red), *green = first(kZelChannel_Green), *blue = first(kZelChannel_Blue);
  // Counted in samples: 6 bytes per pixel make a step of 3, 2 bytes a step of 1.
  const ptrdiff_t step = image.GetBytesPerPixel() / sizeof(uint16_t);

  HeifPicture picture;
  picture.width = width;
  picture.height = height;
  for (HeifPlane& plane : picture.planes) {
    plane.width = &plane == picture.planes ? width : width / 2;
    plane.height = height;
    plane.samples.resize(size_t{plane.width} * height);
  }
  Check(ParallelRows(static_cast<int32_t>(height), [&](int32_t begin, int32_t end) {
    std::vector<int32_t> differences(size_t{2} * width);
    int32_t *blueDifference = differences.data(), *redDifference = blueDifference + width;
    for (int32_t y = begin; y < end; ++y) {
      const auto row = [&](const uint8_t* start) {
        return reinterpret_cast<const uint16_t*>(start + size_t{image.rowBytes} * y);
      };
      SplitRow({row(red), row(green), row(blue), step}, picture.planes[0].Row(y), blueDifference, redDifference,
               static_cast<int32_t>(width));
      HalveRow(blueDifference, picture.planes[1].Row(y), static_cast<int32_t>(width));
      HalveRow(redDifference, picture.planes[2].Row(y), static_cast<int32_t>(width));
    }
  }));
  return picture;
}

}  // namespace zel

void ZelRgbToBt2020YCbCr(double red, double green, double blue, int32_t* luma, int32_t* blueDifference,
                         int32_t* redDifference) {
  // The upper limit matters at full scale: blue alone at 65535 gives 32767.5, which is held at
  // 32767. Fractions are cut off towards zero.
  const auto limit = [](double value, double low, double high) {
    return static_cast<int32_t>(value < low ? low : value > high ? high : value);
  };
  *luma = limit(0.2627 * red + 0.678 * green + 0.0593 * blue, 0, 65535);
  *blueDifference = limit(0.5 * blue - (0.36037 * green + 0.13963 * red), -32768, 32767);
  *redDifference = limit(0.5 * red - 0.45979 * green - 0.04021 * blue, -32768, 32767);
}
