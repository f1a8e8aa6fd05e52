// A picture, or a part of it, at another size.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "image/image.h"
#include "image/picture_operations.h"
#include "image/resample.h"
#include "image/rows.h"

using zel::Check;
using zel::Plane;

namespace {

// Makes resized copies of a picture or of a rectangle in it. CreateResizedImage scales the full
// picture by the ratio asked of its valid rectangle and lets Resample pick a routine by colour
// model and method. If the valid rectangle is smaller than the picture, it then resizes that part
// alone and merges it over the result. CreatePartialImageWithResize makes no such choice and hands
// each plane with the rectangle to the shared resampler. Refused requests leave as exceptions.
constexpr uint32_t kNearestMethod = 0xFFFFFFFF;

// For every new position its old one. Factors of 1 and more are rounded to whole ones, so that all pixels of an
// enlarged picture are equally large.
std::vector<int32_t> NearestPositions(uint32_t from, uint32_t to) {
  double factor = static_cast<double>(to) / from;
  if (factor >= 1) factor = std::floor(factor + 0.5);
  std::vector<int32_t> positions(to);
  // The cap matters where the factor was rounded down: 4 to 9 gives 2.25, so 2, and position 8
  // would ask for floor(8 / 2 + 0.5) = 4, past the last old pixel 3.
  for (uint32_t i = 0; i < to; ++i)
    positions[i] = static_cast<int32_t>(std::min<double>(std::floor(i / factor + 0.5), from - 1.0));
  return positions;
}

// Copies whole pixels by position tables built once, without blending. Bands of rows read the same
// tables and write separate output rows.
void ResizeNearest(const CZelImage& source, CZelImage& image) {
  const auto columns = NearestPositions(source.width, image.width),
             rows = NearestPositions(source.height, image.height);
  const size_t pixel = source.GetBytesPerPixel();
  Check(zel::ForRows(image, [&](int32_t begin, int32_t end) {
    for (uint32_t p = 0; p < image.planeCount; ++p) {
      for (int32_t y = begin; y < end; ++y) {
        const uint8_t* in = source.planes[p] + size_t{source.rowBytes} * rows[y];
        uint8_t* out = image.planes[p] + size_t{image.rowBytes} * y;
        for (const int32_t x : columns) std::memcpy(out, in + x * pixel, pixel), out += pixel;
      }
    }
  }));
}

// Old places of the new positions, each as the sample before it and the share of the one after.
struct LinearAxis {
  std::vector<int32_t> first, second;
  std::vector<float> share;
  // Places count from the first sample and are held at the last. From 4 to 8 the step is 0.5;
  // position 7 would be 3.5, becomes 3 and is stored as first 2, second 3, share 1. A side of one
  // sample gets 0, 0 and share 0.
  LinearAxis(int32_t from, int32_t to) : first(to), second(to), share(to) {
    const float step = static_cast<float>(from) / static_cast<float>(to);
    for (int32_t i = 0; i < to; ++i) {
      const float place = std::min(static_cast<float>(i) * step, static_cast<float>(from - 1));
      first[i] = std::clamp(static_cast<int32_t>(place), 0, std::max(from - 2, 0));
      second[i] = std::min(first[i] + 1, from - 1);
      share[i] = place - static_cast<float>(first[i]);
    }
  }
};

// Looks at two samples per direction whatever the ratio, so strong reductions skip samples instead
// of averaging them: from 8 to 2 the places are 0 and 4.
template <class T>
void ResizeBilinear(Plane<const T> in, Plane<T> out) {
  const LinearAxis across(in.width(), out.width()), down(in.height(), out.height());
  Check(zel::ParallelRows(out.height(), [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) {
      const T *upper = in[down.first[y]], *lower = in[down.second[y]];
      const float ty = down.share[y];
      for (int32_t x = 0; x < out.width(); ++x) {
        const float tx = across.share[x];
        const float p00 = upper[across.first[x]], p01 = upper[across.second[x]];
        const float p10 = lower[across.first[x]], p11 = lower[across.second[x]];
        // With 10 and 20 above, 30 and 60 below and both shares 0.5 this is 10 + 5 + 10 + 20 *
        // 0.25 = 30.
        const float value = p00 + (p01 - p00) * tx + (p10 - p00) * ty + (p11 - p01 - p10 + p00) * tx * ty;
        // Clamped before the cast, because converting a float outside the range of T is undefined.
        // The cast drops the fraction.
        out[y][x] = static_cast<T>(std::clamp(value, 0.0f, sizeof(T) == 1 ? 255.0f : 65535.0f));
      }
    }
  }));
}

// False for layouts whose samples have no common meaning.
bool Resample(const CZelImage& source, CZelImage& image, uint32_t method) {
  const uint32_t model = source.colorModel;
  const bool rgb = model == kZelColorModel_RGB || model == kZelColorModel_BGR;
  // Other models do not pick single pixels: ResamplePlane takes this number as cubic, and the
  // branch below ignores the method.
  if (rgb && method == kNearestMethod) {
    ResizeNearest(source, image);
    return true;
  }
  if (model == kZelColorModel_Three) {
    if (!source.IsPlanar()) return false;
    for (uint32_t p = 0; p < image.planeCount; ++p) {
      if (source.bitsPerSample == 8) {
        ResizeBilinear(source.Samples<const uint8_t>(p), image.Samples<uint8_t>(p));
      } else {
        ResizeBilinear(source.Samples<const uint16_t>(p), image.Samples<uint16_t>(p));
      }
    }
    return true;
  }
  // Planar pictures pass with any model, as their planes are resampled one by one; interleaved
  // ones need a listed model.
  if (!source.IsPlanar() && !rgb && model != kZelColorModel_Mosaic && model != kZelColorModel_RGBPlus &&
      model != kZelColorModel_Mono)
    return false;
  for (uint32_t p = 0; p < image.planeCount; ++p) {
    Check(zel::ResamplePlane(method, source.IsPlanar() ? 1 : source.channels, source.bitsPerSample, source.planes[p],
                             {source.width, source.height}, source.rowBytes, image.planes[p],
                             {image.width, image.height}, image.rowBytes));
  }
  return true;
}

}  // namespace

CZelImage::Ref CZelImage::CreateResizedImage(tagZelSize size, uint32_t method) const {
  // Empty sizes, a missing first plane, too large a result and a layout Resample turns down share
  // this error code.
  const CZelException refused(kZelError_OutOfMemory);
  if (ValidWidth() == 0 || ValidHeight() == 0 || size.width == 0 || size.height == 0 || !planes[0]) throw refused;
  // The size asked for is that of the valid rectangle. Width 110 with 100 valid, asked for 50, has
  // factor 0.5 and a full width of floor(55.5) = 55; a valid x of 8 moves to 4.
  const double factorX = static_cast<double>(size.width) / ValidWidth();
  const double factorY = static_cast<double>(size.height) / ValidHeight();
  const double fullWidth = std::max<double>(std::floor(width * factorX + 0.5), size.width);
  const double fullHeight = std::max<double>(std::floor(height * factorY + 0.5), size.height);
  // Tested as doubles, since the casts below are undefined for values beyond 32 bits.
  if (fullWidth > UINT32_MAX || fullHeight > UINT32_MAX) throw refused;

  auto image = CreateUncleared({static_cast<uint32_t>(fullWidth), static_cast<uint32_t>(fullHeight)}, colorModel,
                               pixelOrder, true, bitsPerSample);
  if (!Resample(*this, *image, method)) throw refused;
  image->CopyAttributes(*this);
  image->SetValidRect(factorX * validRect.x, factorY * validRect.y, size.width, size.height);
  // What lies around the valid rectangle was cropped away: none of it may come in at the edges.
  if (ValidWidth() != width || ValidHeight() != height) {
    tagZelRect valid{0, 0, static_cast<int32_t>(ValidWidth()), static_cast<int32_t>(ValidHeight())};
    // The nested call skips this branch once the copy's valid rectangle covers it whole, which
    // ends the recursion.
    const Ref alone = CreatePartialImage(valid, 0, 0, true, false, false)->CreateResizedImage(size, method);
    Check(zel::MergeImage(*alone, {0, 0, INT32_MAX, INT32_MAX}, *image, {0, 0}));
  }
  return image;
}

// With `relative`, rect counts from the valid rectangle's corner and is changed in place, so the
// caller gets back the position in the whole picture.
CZelImage::Ref CZelImage::CreatePartialImageWithResize(tagZelRect& rect, tagZelSize size, uint32_t mode, bool relative,
                                                       bool widen) const {
  const CZelException refused(kZelError_OutOfMemory);
  // Negative sizes become 2^31 or more here and so exceed the bounds of any smaller picture; the
  // 64-bit sums in the test cannot wrap.
  const uint32_t partWidth = static_cast<uint32_t>(rect.width), partHeight = static_cast<uint32_t>(rect.height);
  if (partWidth == 0 || partHeight == 0 || size.width == 0 || size.height == 0 || rect.x < 0 || rect.y < 0 ||
      uint64_t{partWidth} + rect.x > width || uint64_t{partHeight} + rect.y > height)
    throw refused;
  if (relative) {
    // Pushed back inside where the valid rectangle's corner moved it over an edge.
    rect.x = static_cast<int32_t>(std::min<uint64_t>(uint64_t{ValidX()} + rect.x, width - partWidth));
    // Height 100, valid corner 20, part height 30 and y 70 add up to 90, which is pushed back to
    // 70.
    rect.y = static_cast<int32_t>(std::min<uint64_t>(uint64_t{ValidY()} + rect.y, height - partHeight));
  }
  if (mode == kAutomaticMode) mode = size.width > width || size.height > height ? 1 : 0;

  // Widening is dropped without an error for other depths and interleaved pixels, as
  // WidenPlaneRect takes one channel of 8 bits.
  widen &= bitsPerSample == 8 && IsPlanar();
  auto image = CreateUncleared(size, colorModel, pixelOrder, true, widen ? 16 : bitsPerSample);
  for (uint32_t p = 0; p < planeCount; ++p) {
    if (widen) {
      Check(zel::WidenPlaneRect(planes[p], {width, height}, rowBytes, rect, image->planes[p], size, image->rowBytes));
      continue;
    }
    Check(zel::ResamplePlaneRect(mode, IsPlanar() ? 1 : channels, bitsPerSample, planes[p], {width, height}, rowBytes,
                                 rect, image->planes[p], size, image->rowBytes));
  }
  image->CopyAttributes(*this);
  if (partWidth != width || partHeight != height) image->SetValidRect(0, 0, size.width, size.height);
  return image;
}
