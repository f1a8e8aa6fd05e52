/*
 * Turns, blurs and smooths pictures into new ones, so the source stays as it was. The blur makes
 * two passes over lines of samples: across from the result into a working copy, then down from
 * that copy back into the result, both through BlurLine. The smoothing goes once over the samples
 * and reads only the source, while turning hands both planes to ZelRotatePlaneRightAngle. Sizes,
 * formats and amounts that a function refuses are checked before it makes its result.
 */
#include "image/toolkit/filters.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "image/rotate_plane.h"
#include "image/rows.h"

namespace zel {
namespace {

// One pass of the blur. `step` leads from a sample to its neighbour in the line, `lines` and `length` are the sizes
// across and along it.
template <class Sample>
void BlurLine(const Sample* in, Sample* out, ptrdiff_t step, int32_t length, int32_t radius, const double* kernel) {
  constexpr double kMost = sizeof(Sample) == 1 ? 255 : 65535;
  for (int32_t i = 0; i < length; ++i) {
    // The window is cut at the ends of the line: with radius 2 and length 10, sample 0 uses k from
    // 0 to 2 and sample 9 uses k from -2 to 0.
    const int32_t first = std::max(-radius, -i), last = std::min(radius, length - 1 - i);
    double weights = 0, sum = 0;
    for (int32_t k = first; k <= last; ++k) {
      weights += kernel[k + radius];
      sum += in[(i + k) * step] * kernel[k + radius];
    }
    // Dividing by the weights really used keeps the edges as bright as the middle, and lets the
    // kernel come in without being normalised.
    const double value = sum / weights;
    out[i * step] = static_cast<Sample>(value > kMost ? kMost : value + 0.5);
  }
}

template <class Sample>
void Blur(ToolkitImage& image, int32_t radius) {
  // d runs from -1 to 1, so the outermost weights are still exp(-0.5): radius 1 gives about 0.61,
  // 1, 0.61. A radius of 0 would divide by zero; the caller rules it out.
  std::vector<double> kernel(2 * radius + 1);
  for (int32_t k = 0; k <= 2 * radius; ++k) {
    const double d = static_cast<double>(k - radius) / radius;
    kernel[k] = std::exp(-0.5 * d * d);
  }
  const ToolkitImage work = CopyToolkitImage(image);
  const auto result = image.Samples<Sample>(), middle = work.Samples<Sample>();
  const auto width = static_cast<int32_t>(image.width), height = static_cast<int32_t>(image.height);
  Check(ParallelRows(height, [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y)
      for (int c = 0; c < 3; ++c) BlurLine(result[y] + c, middle[y] + c, 3, width, radius, kernel.data());
  }));
  // CopyToolkitImage keeps the stride, so one step down fits both pictures.
  const ptrdiff_t down = image.stride / static_cast<ptrdiff_t>(sizeof(Sample));
  // The ranges are columns of samples here, not rows. The first pass must be complete by now,
  // since a column reads all rows of middle.
  Check(ParallelRows(3 * width, [&](int32_t begin, int32_t end) {
    for (int32_t x = begin; x < end; ++x) BlurLine(middle[0] + x, result[0] + x, down, height, radius, kernel.data());
  }));
}

// Neighbours outside do not count, nor do their weights.
template <class Sample>
void Smooth(const ToolkitImage& from, ToolkitImage& to) {
  const auto in = from.Samples<const Sample>();
  const auto out = to.Samples<Sample>();
  const int32_t width = in.width(), height = in.height();
  for (int32_t y = 0; y < height; ++y) {
    for (int32_t x = 0; x < width; ++x) {
      // x counts samples, so the same colour of the next pixel is 3 away. The weights add up to 6
      // inside and 4 in a corner: 10 among 20, 20, 20 and 21 gives 101 / 6 = 16.
      uint32_t sum = 2u * in[y][x], weights = 2;
      auto add = [&](bool inside, int32_t atX, int32_t atY) {
        if (inside) sum += in[atY][atX], ++weights;
      };
      add(x >= 3, x - 3, y);
      add(x + 3 < width, x + 3, y);
      add(y > 0, x, y - 1);
      add(y + 1 < height, x, y + 1);
      out[y][x] = static_cast<Sample>(sum / weights);
    }
  }
}

}  // namespace

ToolkitImage RotateToolkitImage(const ToolkitImage& source, uint32_t quarters) {
  const uint32_t pixel = GetToolkitBytesPerPixel(source.format);
  if (quarters > 3 || pixel == 0) throw CZelException(kZelError_OutOfMemory);
  // Even without a turn the caller gets a picture of its own, with the stride that
  // CreateToolkitImage picks.
  if (quarters == 0) return ConvertToolkitImageFormat(source, source.format);
  const bool sideways = quarters != 2;
  const uint32_t width = sideways ? source.height : source.width, height = sideways ? source.width : source.height;
  // Whoever hands in packed 8-bit rows gets packed rows back.
  ToolkitImage result =
      sideways && source.stride % 4 != 0 && pixel == 3
          ? CreateToolkitImageWithStride(source.format, width, height, static_cast<int32_t>(3 * width))
          : CreateToolkitImage(source.format, width, height);
  Check(
      ZelRotatePlaneRightAngle({source.data, static_cast<size_t>(source.stride), {source.width, source.height}, {0, 0}},
                               {result.data, static_cast<size_t>(result.stride), {width, height}, {0, 0}},
                               static_cast<int32_t>(quarters) * 90, pixel));
  result.CopyAttributes(source);
  return result;
}

ToolkitImage GaussianBlurToolkitImage(const ToolkitImage& source, int32_t radius) {
  if (radius < 1 || radius > 200) throw CZelException(kZelError_OutOfMemory);
  ToolkitImage result = CopyToolkitImage(source);
  if (source.width == 0 || source.height == 0) return result;
  if (source.format == kToolkitPixelFormat_BGR8 || source.format == kToolkitPixelFormat_RGB8)
    Blur<uint8_t>(result, radius);
  if (source.format == kToolkitPixelFormat_BGR16 || source.format == kToolkitPixelFormat_RGB16)
    Blur<uint16_t>(result, radius);
  return result;
}

ToolkitImage SmoothToolkitImage5Point(const ToolkitImage& source) {
  const bool small = source.width < 5 || source.height < 5;
  if (small || (source.format != kToolkitPixelFormat_BGR8 && source.format != kToolkitPixelFormat_BGR16))
    throw CZelException(kZelError_OutOfMemory);
  // A second picture is needed because the upper and left neighbours must still be unsmoothed when
  // they are read.
  ToolkitImage result = CreateToolkitImage(source.format, source.width, source.height);
  source.format == kToolkitPixelFormat_BGR8 ? Smooth<uint8_t>(source, result) : Smooth<uint16_t>(source, result);
  result.CopyAttributes(source);
  return result;
}

}  // namespace zel
