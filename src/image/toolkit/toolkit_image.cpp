/*
 * Creates pictures, converts them between pixel formats and moves blocks of pixels between them. A
 * table of formats gives sample sizes and colour positions, and most operations ask it first
 * whether they can work on a format. New pictures get their memory through Make, which holds sizes
 * to what 32 signed bits can express. Cropping and converting return new pictures and throw on
 * failure, while the pasting and blitting functions write into an existing one and report failure
 * as false.
 */
#include "image/toolkit/toolkit_image.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "base/error.h"
#include "base/vectorised.h"
#include "image/rows.h"

namespace zel {
namespace {

struct FormatRow {
  uint16_t format;
  // red, green and blue are positions of samples within the pixel, not byte offsets.
  uint8_t pixelSize, sampleBytes, red, green, blue;
  bool working;  // operations work on it
};
// Four16 and Five16 have no row here, so FindFormat returns null for them and each function that
// takes them must treat them separately.
constexpr std::array<FormatRow, 8> kColoured{{{kToolkitPixelFormat_BGR8, 3, 1, 2, 1, 0, true},
                                              {kToolkitPixelFormat_BGRX8, 4, 1, 2, 1, 0, false},
                                              {kToolkitPixelFormat_BGR16, 6, 2, 2, 1, 0, true},
                                              {kToolkitPixelFormat_BGRX16, 8, 2, 2, 1, 0, false},
                                              {kToolkitPixelFormat_RGB8, 3, 1, 0, 1, 2, true},
                                              {kToolkitPixelFormat_XRGB8, 4, 1, 1, 2, 3, false},
                                              {kToolkitPixelFormat_RGB16, 6, 2, 0, 1, 2, true},
                                              {kToolkitPixelFormat_XRGB16, 8, 2, 1, 2, 3, false}}};

// Returns a pointer into the table, so two equal pointers mean the same format.
const FormatRow* FindFormat(uint16_t format) {
  for (const FormatRow& row : kColoured)
    if (row.format == format) return &row;
  return nullptr;
}

ToolkitImage Make(uint16_t format, uint32_t width, uint32_t height, uint64_t stride, uint64_t bytes) {
  // Checked before anything is allocated, and before the stride is narrowed to its signed 32-bit
  // field.
  if (stride > INT32_MAX || bytes > INT32_MAX) throw CZelException(kZelError_OutOfMemory);
  ToolkitImage image;
  image.buffer = MakePlaneBuffer<uint8_t>(bytes);
  image.data = image.buffer.get();
  image.width = width, image.height = height;
  image.stride = static_cast<int32_t>(stride);
  image.format = format;
  return image;
}

template <class From, class To, bool kReverse>
ZEL_VECTORISED void ConvertRow(const From* in, To* out, int32_t pixels) {
  // 8 bits become 16 as v * 256 + 127: 200 turns into 51327, and the shift on the way back gives
  // 200 again.
  auto convert = [](From v) {
    if constexpr (sizeof(From) == sizeof(To)) return static_cast<To>(v);
    if constexpr (sizeof(From) > sizeof(To)) return static_cast<To>(v >> 8);
    if constexpr (sizeof(From) < sizeof(To))
      return static_cast<To>(v << 8 | 127);  // the middle of what it may have been
  };
  for (int32_t x = 0; x < pixels; ++x) {
    const From a = in[3 * x], b = in[3 * x + 1], c = in[3 * x + 2];
    out[3 * x] = convert(kReverse ? c : a);
    out[3 * x + 1] = convert(b);
    out[3 * x + 2] = convert(kReverse ? a : c);
  }
}

// The loops follow the size of `from`, so `to` must be at least as large.
template <class From, class To>
void ConvertRows(const ToolkitImage& from, ToolkitImage& to, bool reverse) {
  const auto in = from.Samples<const From>();
  const auto out = to.Samples<To>();
  Check(ParallelRows(
      in.height(),
      [&](int32_t begin, int32_t end) {
        for (int32_t y = begin; y < end; ++y) {
          if (reverse) {
            ConvertRow<From, To, true>(in[y], out[y], static_cast<int32_t>(from.width));
          } else {
            ConvertRow<From, To, false>(in[y], out[y], static_cast<int32_t>(from.width));
          }
        }
      },
      RowsFor(uint64_t{from.width} * from.height * 3 * sizeof(From))));
}

// The coordinates are 64 bits wide, so the products with stride and pixel size do not wrap.
uint8_t* At(const ToolkitImage& image, uint64_t x, uint64_t y, uint32_t pixel) {
  return image.data + static_cast<ptrdiff_t>(y) * image.stride + x * pixel;
}

// Whether a block lies inside the picture.
bool Holds(const ToolkitImage& image, uint32_t x, uint32_t y, uint64_t width, uint64_t height) {
  // width and height come in with 64 bits. In 32 bits, x = 4294967295 plus a width of 2 would wrap
  // to 1 and pass.
  return x + width <= image.width && y + height <= image.height;
}

}  // namespace

// 0 stands for formats that cannot be worked on, and callers take it as a refusal. That includes
// the formats with a filler sample, although they have a size.
uint32_t GetToolkitBytesPerPixel(uint16_t format) {
  if (format == kToolkitPixelFormat_Four16) return 8;
  if (format == kToolkitPixelFormat_Five16) return 10;
  const FormatRow* row = FindFormat(format);
  return row && row->working ? row->pixelSize : 0;
}

// Covers the formats with a filler sample but gives 0 for Four16 and Five16, the reverse of
// GetToolkitBytesPerPixel.
uint32_t GetToolkitPixelSize(uint16_t format) {
  const FormatRow* row = FindFormat(format);
  return row ? row->pixelSize : 0;
}

uint32_t GetToolkitBytesPerSample(uint16_t format) {
  const FormatRow* row = FindFormat(format);
  return row ? row->sampleBytes : 0;
}

void GetToolkitChannelOrder(uint16_t format, int32_t& red, int32_t& green, int32_t& blue) {
  // For a format outside the table the three arguments keep the values they came with.
  if (const FormatRow* row = FindFormat(format)) red = row->red, green = row->green, blue = row->blue;
}

ToolkitImage CreateToolkitImage(uint16_t format, uint32_t width, uint32_t height) {
  const uint32_t pixel = GetToolkitBytesPerPixel(format);
  if (pixel == 0) throw CZelException(kZelError_OutOfMemory);
  // Kernels may write whole groups of four pixels and read one row too many.
  const uint64_t stride = ((uint64_t{width} + 3) / 4 * 4 * pixel + 15) / 16 * 16;
  // Width 5 in BGR8 is rounded to 8 pixels or 24 bytes, and then to a stride of 32. The height is
  // rounded to the next multiple of 4 above it, so at least one spare row follows: 7 rows get room
  // for 8, and 8 rows for 12.
  return Make(format, width, height, stride, SaturatingProduct((uint64_t{height} + 4) / 4 * 4, stride) + 28);
}

// Takes formats with a filler sample, unlike CreateToolkitImage, but not Four16 or Five16. The
// caller must pick a stride that holds a whole row; nothing is rounded and no spare row is added.
ToolkitImage CreateToolkitImageWithStride(uint16_t format, uint32_t width, uint32_t height, int32_t stride) {
  if (!FindFormat(format) || stride < 0) throw CZelException(kZelError_OutOfMemory);
  return Make(format, width, height, static_cast<uint32_t>(stride),
              uint64_t{height} * static_cast<uint32_t>(stride) + 28);
}

ToolkitImage CopyToolkitImage(const ToolkitImage& source) {
  // The copy has the same stride and any format will do, since only bytes are moved. The spare
  // rows that CreateToolkitImage adds are not taken along.
  const uint64_t bytes = uint64_t{source.height} * static_cast<uint32_t>(source.stride);
  ToolkitImage copy = Make(source.format, source.width, source.height, static_cast<uint32_t>(source.stride), bytes);
  std::memcpy(copy.data, source.data, bytes);
  copy.CopyAttributes(source);
  return copy;
}

bool ConvertToolkitImagePixels(ToolkitImage& destination, const ToolkitImage& source) {
  if (&destination == &source) return true;
  const FormatRow *from = FindFormat(source.format), *to = FindFormat(destination.format);
  // Equal formats give false here, as do those that are not working ones; nothing has been written
  // by then.
  if (!from || !to || from == to || !from->working || !to->working) return false;
  // Working formats have green in the middle, so a different place for red means that the outer
  // two samples change places.
  const bool reverse = from->red != to->red;
  if (from->sampleBytes == 1) {
    to->sampleBytes == 1 ? ConvertRows<uint8_t, uint8_t>(source, destination, reverse)
                         : ConvertRows<uint8_t, uint16_t>(source, destination, reverse);
  } else {
    to->sampleBytes == 1 ? ConvertRows<uint16_t, uint8_t>(source, destination, reverse)
                         : ConvertRows<uint16_t, uint16_t>(source, destination, reverse);
  }
  destination.CopyAttributes(source);
  return true;
}

ToolkitImage ConvertToolkitImageFormat(const ToolkitImage& source, uint16_t format) {
  // Equal formats would be refused by ConvertToolkitImagePixels, so a crop of the whole picture
  // makes the copy.
  if (format == source.format) return CropToolkitImage(source, 0, 0, source.width, source.height);
  ToolkitImage image = CreateToolkitImage(format, source.width, source.height);
  if (!ConvertToolkitImagePixels(image, source)) throw CZelException(kZelError_OutOfMemory);
  return image;
}

ToolkitImage CropToolkitImage(const ToolkitImage& source, uint32_t x, uint32_t y, uint32_t width, uint32_t height) {
  const bool whole = x == 0 && y == 0 && width == source.width && height == source.height;  // may be empty
  // An empty source would fail this test even at 0, 0, hence the exception for the whole picture.
  if (!whole && (x >= source.width || y >= source.height)) throw CZelException(kZelError_OutOfMemory);
  // Parts that reach over the edge are cut: 20 columns from x = 90 of 100 give 10. The
  // subtractions cannot wrap after the test above.
  ToolkitImage part =
      CreateToolkitImage(source.format, std::min(width, source.width - x), std::min(height, source.height - y));
  part.CopyAttributes(source);
  BlitToolkitImage(part, 0, 0, part.width, part.height, source, x, y);
  return part;
}

bool PasteToolkitImage(ToolkitImage& destination, const ToolkitImage& source, uint32_t x, uint32_t y) {
  if (source.format != destination.format) {
    try {
      // The converted picture has the format of the destination, so this calls itself only once.
      return PasteToolkitImage(destination, ConvertToolkitImageFormat(source, destination.format), x, y);
    } catch (const CZelException&) {
      return false;
    }
  }
  const uint32_t pixel = GetToolkitBytesPerPixel(source.format);
  // A place outside the destination counts as success with nothing to draw.
  if (x >= destination.width || y >= destination.height) return true;
  // What would stick out to the right or below is cut off here, whereas the blits refuse such a
  // block.
  const size_t bytes = size_t{std::min(source.width, destination.width - x)} * pixel;
  const uint32_t rows = std::min(source.height, destination.height - y);
  for (uint32_t row = 0; row < rows; ++row)
    std::memcpy(At(destination, x, y + row, pixel), At(source, 0, row, pixel), bytes);
  return true;
}

bool BlitToolkitImage(ToolkitImage& destination, uint32_t toX, uint32_t toY, uint32_t width, uint32_t height,
                      const ToolkitImage& source, uint32_t x, uint32_t y) {
  if (source.format != destination.format || !Holds(destination, toX, toY, width, height) ||
      !Holds(source, x, y, width, height))
    return false;
  // Each of the two functions gives 0 for formats that the other one knows, so the larger value is
  // the real size.
  const uint32_t pixel = std::max(GetToolkitBytesPerPixel(source.format), GetToolkitPixelSize(source.format));
  // Away from where it comes from, so that a block can move inside one picture.
  for (uint32_t i = 0; i < height; ++i) {
    // When a block moves down, its last row goes first: from y = 0 to 2 with 4 rows the order is
    // 3, 2, 1, 0, so row 2 is read before row 0 overwrites it. memmove takes care of overlap
    // within a row.
    const uint32_t row = toY >= y ? height - 1 - i : i;
    std::memmove(At(destination, toX, uint64_t{toY} + row, pixel), At(source, x, uint64_t{y} + row, pixel),
                 size_t{width} * pixel);
  }
  destination.CopyAttributes(source);
  return true;
}

bool BlitToolkitImageHalf(ToolkitImage& destination, uint32_t toX, uint32_t toY, uint32_t width, uint32_t height,
                          const ToolkitImage& source, uint32_t x, uint32_t y) {
  const uint32_t pixel = GetToolkitBytesPerPixel(source.format);
  // The block in the source is twice as large; doubling it in 64 bits keeps the test right for
  // large sizes.
  if (pixel == 0 || source.format != destination.format || !Holds(destination, toX, toY, width, height) ||
      !Holds(source, x, y, uint64_t{width} * 2, uint64_t{height} * 2))
    return false;
  for (uint32_t j = 0; j < height; ++j) {
    uint8_t* to = At(destination, toX, toY + j, pixel);
    const uint8_t* from = At(source, x, uint64_t{y} + 2 * j, pixel);
    // Takes the upper left pixel of every 2 x 2 block without averaging.
    for (uint32_t i = 0; i < width; ++i) std::memcpy(to + size_t{i} * pixel, from + size_t{i} * 2 * pixel, pixel);
  }
  destination.CopyAttributes(source);
  return true;
}

bool BlitToolkitImageDouble(ToolkitImage& destination, uint32_t toX, uint32_t toY, uint32_t width, uint32_t height,
                            const ToolkitImage& source, uint32_t x, uint32_t y) {
  const uint32_t pixel = GetToolkitBytesPerPixel(source.format);
  // Odd sizes need half a source pixel more, so they are rounded up: 5 columns read 3 pixels, in
  // the order 0, 0, 1, 1, 2.
  if (pixel == 0 || source.format != destination.format || !Holds(destination, toX, toY, width, height) ||
      !Holds(source, x, y, (uint64_t{width} + 1) / 2, (uint64_t{height} + 1) / 2))
    return false;
  for (uint32_t j = 0; j < height; ++j) {
    uint8_t* to = At(destination, toX, toY + j, pixel);
    const uint8_t* from = At(source, x, y + j / 2, pixel);
    for (uint32_t i = 0; i < width; ++i) std::memcpy(to + size_t{i} * pixel, from + size_t{i / 2} * pixel, pixel);
  }
  destination.CopyAttributes(source);
  return true;
}

}  // namespace zel
