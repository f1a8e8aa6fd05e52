/*
 * Creates pictures from streams, copies, resizes and crops them, merges one into another and
 * describes them in plain structures. CreateImage reads interleaved rows through ReadRows and
 * hands out a planar picture, even when the stream was too short. The resizing functions also
 * carry on the bookkeeping of `scale` and `processRatio`, which tell how the result relates to its
 * source. MergeImage first brings the source to the depth and order of the destination, on a copy,
 * so that CopyPixels has to deal with one layout at a time. Rectangles and points count from the
 * corner of the valid rectangle, not from that of the stored picture.
 */
#include "image/picture_operations.h"

#include <algorithm>
#include <cstring>

#include "core/stream.h"
#include "image/rows.h"

namespace zel {
namespace {

constexpr uint32_t kPlanar = kZelPixelOrder_Planar;

struct Layout {
  uint32_t model, bits;
};
// Both BGR8 types share a layout, since the colour model says nothing of the order of rows. Types
// not listed get no colour model and 16 bits.
Layout LayoutOf(uint32_t imageType) {
  switch (imageType) {
    case kZelImageType_Mosaic16:
      return {kZelColorModel_Mosaic, 16};
    case kZelImageType_RGB8:
      return {kZelColorModel_RGB, 8};
    case kZelImageType_RGB16:
      return {kZelColorModel_RGB, 16};
    case kZelImageType_BGR16:
      return {kZelColorModel_BGR, 16};
    case kZelImageType_BGR8BottomUp:
    case kZelImageType_BGR8:
      return {kZelColorModel_BGR, 8};
    case kZelImageType_Mono8:
      return {kZelColorModel_Mono, 8};
    case kZelImageType_Mono16:
      return {kZelColorModel_Mono, 16};
    default:
      return {kZelColorModel_None, 16};
  }
}

// Fills the one plane of the picture; what could not be read is black.
ZelError ReadRows(CZelStream& stream, uint32_t rowLength, CZelImage& image) {
  // Lives outside the guarded block: after an exception it still tells where the clearing at the
  // end has to begin.
  uint64_t filled = 0;
  const ZelError error = Guarded([&]() -> ZelError {
    OpenScope open(stream);
    Check(stream.Seek(0, CZelStream::Origin::Begin));
    // Rows in streams may be longer than the picture's: what does not fit is padding, and the last row may lack it.
    const uint32_t pixels = image.width * image.GetBytesPerPixel(), used = std::min(rowLength, pixels);
    if (rowLength == image.rowBytes) {
      Check(stream.ReadData(image.planeSize, image.planes[0], &filled));
      // Accepts a last row without its padding. With rows of 16 bytes, 15 of them pixels, and 10
      // rows, 159 bytes are enough and 158 are a short read.
      return filled + (rowLength - used) < image.planeSize ? kZelError_ShortRead : kZelError_None;
    }
    const auto row = MakePlaneBuffer<uint8_t>(rowLength);
    for (; filled < image.planeSize; filled += image.rowBytes) {
      uint64_t read = 0;
      Check(stream.ReadData(rowLength, row.get(), &read));
      // A row that came in part is dropped: `filled` has not moved on, so it is cleared with the
      // rest. The single read above keeps its partial row instead.
      if (read < used) return kZelError_ShortRead;
      std::memcpy(image.planes[0] + filled, row.get(), used);
      std::memset(image.planes[0] + filled + used, 0, image.rowBytes - used);
    }
    return kZelError_None;
  });
  // The picture was created uncleared, so without this a short stream would show whatever the
  // memory held before.
  if (filled < image.planeSize) std::memset(image.planes[0] + filled, 0, image.planeSize - filled);
  return error;
}

// Between pictures of the same depth and order; `exchanged`: one has its colours the other way round.
template <class T>
ZelError CopyPixels(const CZelImage& source, tagZelPoint from, const CZelImage& destination, tagZelPoint to,
                    tagZelSize size, bool exchanged) {
  const auto step = static_cast<int32_t>(source.IsPlanar() ? 1 : source.channels);
  const int32_t samples = static_cast<int32_t>(size.width) * step;
  const uint32_t planes = destination.planeCount;
  const auto copyRow = [&](uint32_t p, int32_t y) {
    // Planar pictures exchange colours by taking whole planes in reverse order, 0 for 2 and 2 for
    // 0, so their rows can be copied as they are.
    const uint32_t other = exchanged && source.IsPlanar() ? planes - 1 - p : p;
    const T* in = source.Samples<const T>(other)[from.y + y] + from.x * step;
    T* out = destination.Samples<T>(p)[to.y + y] + to.x * step;
    if (!exchanged || source.IsPlanar()) {
      std::copy_n(in, samples, out);
    } else {
      // Counts on three channels for each pixel, which holds because MergeImage allows an exchange
      // just between RGB and BGR.
      for (int32_t i = 0; i < samples; i += 3) out[i] = in[i + 2], out[i + 1] = in[i + 1], out[i + 2] = in[i];
    }
  };
  const auto rows = [&](int32_t begin, int32_t end) {
    for (uint32_t p = 0; p < planes; ++p)
      for (int32_t y = begin; y < end; ++y) copyRow(p, y);
  };
  return ParallelRows(static_cast<int32_t>(size.height), rows,
                      RowsFor(uint64_t{planes} * size.height * static_cast<uint32_t>(samples) * sizeof(T)));
}

}  // namespace

// With a stream, the result can be an error and a picture at once: what was read is kept and the
// rest is black. Without one, the picture is created empty and planar.
ZelError CreateImage(uint32_t imageType, CZelStream* stream, tagZelSize size, uint32_t rowLength,
                     CZelImage::Ref& image) {
  // Should an exception leave this function, the caller is left with null and not with an older
  // picture.
  image = nullptr;
  const Layout layout = LayoutOf(imageType);
  if (!stream) {
    image = CZelImage::Create(size, layout.model, kPlanar, true, layout.bits);
    return kZelError_None;
  }
  auto made = CZelImage::CreateUncleared(size, layout.model, kZelPixelOrder_Interleaved, false, layout.bits);
  const ZelError error = ReadRows(*stream, rowLength, *made);
  // Done even after a failed read, so that the caller gets planar order either way.
  Check(made->ConvertPixelOrder(kPlanar, 0));
  image = std::move(made);
  return error;
}

CZelImage::Ref CreateEmptyImage(const CZelImage& image, tagZelSize size) {
  auto empty = CZelImage::Create(size, image.colorModel, image.pixelOrder, true, image.bitsPerSample);
  empty->CopyAttributes(image);
  return empty;
}

// The one change of depth on offer is down to 8 bits. Asking for 16 bits from an 8-bit picture
// throws, and MergeImage returns that code when the destination is the deeper one.
CZelImage::Ref CopyImage(const CZelImage& image, uint32_t bits) {
  if (bits == image.bitsPerSample) return image.Duplicate();
  if (bits != 8) throw CZelException(kZelError_OutOfMemory);
  return image.CreateConverted8Bit();
}

// Sizes are those of the valid rectangle; an equal size needs no resampling and gives a duplicate.
// The scale follows the width alone: from 4000 to 1000 pixels it is multiplied by 0.25. A source
// of width 0 leaves it unchanged, as there is nothing to divide by.
CZelImage::Ref ResizeImage(const CZelImage& image, tagZelSize size, uint32_t method) {
  const uint32_t width = image.ValidWidth();
  auto resized = size.width == width && size.height == image.ValidHeight() ? image.Duplicate()
                                                                           : image.CreateResizedImage(size, method);
  resized->processRatio = kZelProcessRatio_Unknown;
  if (width != 0) resized->scale *= static_cast<double>(size.width) / width;
  return resized;
}

// The scale is halved exactly, even where an odd side loses a pixel: 101 becomes 50. An empty
// picture is duplicated, yet its scale is halved too.
CZelImage::Ref ResizeHalfImage(const CZelImage& image, uint32_t method) {
  const tagZelSize half{image.ValidWidth() / 2, image.ValidHeight() / 2};
  const bool nothing = image.ValidWidth() == 0 && image.ValidHeight() == 0;
  auto resized = nothing ? image.Duplicate() : image.CreateResizedImage(half, method);
  resized->scale = image.scale * 0.5;
  // The ratios from Full to Eighth are consecutive numbers, so one more halving adds 1. Behind
  // Eighth there is no further step, and the ratio becomes Unknown.
  if (image.processRatio >= kZelProcessRatio_Full && image.processRatio <= kZelProcessRatio_Eighth) {
    resized->processRatio =
        image.processRatio == kZelProcessRatio_Eighth ? uint32_t{kZelProcessRatio_Unknown} : image.processRatio + 1;
  }
  return resized;
}

CZelImage::Ref PartialImageWithResize(const CZelImage& image, tagZelRect rect, tagZelSize size, uint32_t mode) {
  // A negative width turns into a number above two billion here and so fails the test for
  // `inside`, as does a sum that would not fit 32 bits.
  const uint64_t right = uint64_t{static_cast<uint32_t>(rect.width)} + rect.x;
  const uint64_t bottom = uint64_t{static_cast<uint32_t>(rect.height)} + rect.y;
  const bool inside = rect.x >= 0 && rect.y >= 0 && right <= image.ValidWidth() && bottom <= image.ValidHeight();
  // What lies around the valid rectangle was cropped away: it may not help to interpolate the edges.
  if (inside && (image.ValidWidth() != image.width || image.ValidHeight() != image.height)) {
    tagZelRect valid{0, 0, static_cast<int32_t>(image.ValidWidth()), static_cast<int32_t>(image.ValidHeight())};
    // The rectangle keeps its numbers, because they already count from the valid corner. The
    // recursion ends after one step as long as the cut picture is valid all over. Rectangles that
    // reach outside skip this and go on as given.
    return PartialImageWithResize(*image.CreatePartialImage(valid, 0, 0, true, false, false), rect, size, mode);
  }
  auto resized = image.CreatePartialImageWithResize(rect, size, mode, true);
  resized->processRatio = kZelProcessRatio_Unknown;
  resized->scale *= static_cast<double>(size.width) / rect.width;
  return resized;
}

ZelError MergeImage(const CZelImage& given, const tagZelRect& rect, CZelImage& destination, tagZelPoint point) {
  auto isColour = [](uint32_t model) { return model == kZelColorModel_RGB || model == kZelColorModel_BGR; };
  // Taken from `given` but applied to the copy, so CopyImage must leave the colour model as it is.
  const bool exchanged = given.colorModel != destination.colorModel;
  if (exchanged && !(isColour(given.colorModel) && isColour(destination.colorModel))) return kZelError_NullPointer;
  const bool oneChannel =
      destination.colorModel == kZelColorModel_Mosaic || destination.colorModel == kZelColorModel_Mono;
  if (oneChannel && (given.bitsPerSample != destination.bitsPerSample ||
                     (destination.colorModel == kZelColorModel_Mosaic && destination.bitsPerSample != 16)))
    return kZelError_NotSupported;

  CZelImage::Ref copy;
  if (given.bitsPerSample != destination.bitsPerSample || given.pixelOrder != destination.pixelOrder ||
      &given == &destination) {
    const ZelError error = Guarded([&] {
      copy = CopyImage(given, destination.bitsPerSample);
      return copy->planes[0] ? copy->ConvertPixelOrder(destination.pixelOrder, 0) : kZelError_None;
    });
    if (error != kZelError_None) return error;
  }
  const CZelImage& source = copy ? *copy : given;

  // In 64 bits, with widths and heights as unsigned numbers.
  auto cut = [](uint32_t size, int64_t from, int64_t fromSize, int64_t to, int64_t toSize) {
    return from < 0 || to < 0 || from >= fromSize ? -1 : std::min({int64_t{size}, fromSize - from, toSize - to});
  };
  const int64_t width =
      cut(static_cast<uint32_t>(rect.width), rect.x, source.ValidWidth(), point.x, destination.ValidWidth());
  const int64_t height =
      cut(static_cast<uint32_t>(rect.height), rect.y, source.ValidHeight(), point.y, destination.ValidHeight());
  if (width < 0 || height < 0) return kZelError_NullPointer;
  // Comes after the checks of the request, so a wrong request is refused even when a picture has
  // no memory.
  if (!source.planes[0] || !destination.planes[0]) return kZelError_None;

  const auto placeIn = [](const CZelImage& image, int32_t x, int32_t y) {
    return tagZelPoint{static_cast<int32_t>(image.ValidX()) + x, static_cast<int32_t>(image.ValidY()) + y};
  };
  const tagZelSize size{static_cast<uint32_t>(width), static_cast<uint32_t>(height)};
  return (destination.bitsPerSample == 8 ? CopyPixels<uint8_t>
                                         : CopyPixels<uint16_t>)(source, placeIn(source, rect.x, rect.y), destination,
                                                                 placeIn(destination, point.x, point.y), size,
                                                                 exchanged);
}

// The valid size, not the stored one; ImageDetailOf gives both.
ZelImageInfo ImageInfoOf(const CZelImage& image) {
  return {image.ValidWidth(), image.ValidHeight(), image.channels, image.bitsPerSample};
}

ZelImageDetail ImageDetailOf(const CZelImage& image) {
  ZelImageDetail detail{};
  // The names on the two sides differ: headerWord takes the image source, valueF0300 the attribute
  // word, and `attribute` below the process level. Fields that are not set here stay zero.
  detail.headerWord = static_cast<uint32_t>(image.imageSource);
  detail.colorSpace = image.colorSpace;
  detail.valueF0300 = image.attributeWord;
  detail.width = image.width, detail.height = image.height;
  detail.validX = ToInt(image.validRect.x), detail.validY = ToInt(image.validRect.y);
  detail.validWidth = image.ValidWidth(), detail.validHeight = image.ValidHeight();
  detail.rowBytes = image.rowBytes;
  detail.colorModel = image.colorModel;
  detail.pixelOrder = image.pixelOrder;
  detail.bitsPerSample = image.bitsPerSample;
  detail.planes = image.planeCount, detail.channels = image.channels;
  detail.kind = image.imageKind;
  detail.attribute = image.processLevel;
  detail.processRatio = image.processRatio;
  detail.scale = image.scale;
  return detail;
}

}  // namespace zel
