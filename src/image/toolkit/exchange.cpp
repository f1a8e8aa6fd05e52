/*
 * Carries pixels between engine pictures, toolkit images, 24-bit bitmaps in memory and BMP files.
 * Conversions of whole pictures lay a memory stream over the pixel buffer and let the engine's own
 * input and output do the work, with kPairs matching the formats. CopyToolkitImageIntoZelImage
 * instead writes straight into the planes of an existing picture. Bitmaps share one header writer
 * and one rule for row length, so sizes and offsets agree between export, import and file.
 */
#include "image/toolkit/exchange.h"

#include <cstring>

#include "base/bytes.h"
#include "core/file_stream.h"
#include "core/memory_stream.h"
#include "image/picture_operations.h"
#include "image/rows.h"

namespace zel {
namespace {

struct Pair {
  uint16_t format;
  uint32_t type;
};
// Searched in both directions. A format without an entry becomes type 0, a type without one
// becomes format 65535, and callers have to test for these.
constexpr Pair kPairs[] = {{kToolkitPixelFormat_BGR8, kZelImageType_BGR8},
                           {kToolkitPixelFormat_BGR16, kZelImageType_BGR16},
                           {kToolkitPixelFormat_RGB8, kZelImageType_RGB8},
                           {kToolkitPixelFormat_RGB16, kZelImageType_RGB16}};

// The stream works on the caller's memory: CreateToolkitImageFromZelImage gets its pixels in no
// other way. The memory must outlive the stream.
ZelRef<CZelMemoryStream> StreamOver(uint8_t* data, uint64_t size) {
  auto stream = ZelNewMemoryStream(size, data);
  if (!stream) throw CZelException(kZelError_OutOfMemory);
  return stream;
}

constexpr size_t kInfoHeader = 40;
using InfoSize = Field<uint32_t, 0>;
using InfoWidth = Field<int32_t, 4>;
using InfoHeight = Field<int32_t, 8>;
using InfoPlanes = Field<uint16_t, 12>;
using InfoBits = Field<uint16_t, 14>;
using InfoCompression = Field<uint32_t, 16>;

// Bitmap rows are padded to four bytes: 5 pixels take 15 bytes and occupy 16, 4 pixels take 12 and
// need no padding.
uint64_t BitmapRow(uint64_t width) { return (3 * width + 3) / 4 * 4; }

// Leaves the fields behind the bit count as they are in the block. In a BMP file's header they
// start as zero, which stands for uncompressed.
void WriteInfoHeader(std::span<uint8_t> to, int32_t width, int32_t height) {
  InfoSize::Write(to, kInfoHeader);
  InfoWidth::Write(to, width);
  InfoHeight::Write(to, height);
  InfoPlanes::Write(to, 1);
  InfoBits::Write(to, 24);
}

ZelDib Export(const ToolkitImage& image, bool bottomUp) {
  ZelDib dib = CreateDib24(image.width, image.height);
  const uint64_t row = BitmapRow(image.width);
  for (uint32_t y = 0; y < image.height; ++y) {
    uint8_t* to = dib.data() + kInfoHeader + row * (bottomUp ? image.height - 1 - y : y);
    const uint8_t* from = image.data + static_cast<ptrdiff_t>(y) * image.stride;
    if (image.format == kToolkitPixelFormat_BGR8) std::memcpy(to, from, size_t{image.width} * 3);
    // Takes the upper byte of each little-endian sample: 0x1234 lies as 34 12 and gives 0x12.
    if (image.format == kToolkitPixelFormat_BGR16)
      for (size_t x = 0; x < size_t{image.width} * 3; ++x) to[x] = from[2 * x + 1];
  }
  return dib;
}

template <class Sample>
ToolkitImage Import(const ZelDib& dib, uint16_t format) {
  const ByteView block(dib);
  const int32_t width = InfoWidth::Read(block), height = InfoHeight::Read(block);
  // A negative height, which marks top-down rows in this format, is refused, so the loop below can
  // count on the bottom row coming first. Holds must pass before any pixel is read, as the sides
  // come from the block itself.
  if (width <= 0 || height <= 0 || InfoBits::Read(block) != 24 || InfoCompression::Read(block) != 0 ||
      !block.Holds(kInfoHeader, BitmapRow(width) * height))
    throw CZelException(kZelError_OutOfMemory);
  ToolkitImage image = CreateToolkitImage(format, width, height);
  const auto out = image.Samples<Sample>();
  for (int32_t y = 0; y < height; ++y) {
    const uint8_t* from = dib.data() + kInfoHeader + BitmapRow(width) * (height - 1 - y);
    // Shifts by 8 for 16-bit samples and by 0 for bytes. 0xFF becomes 0xFF00, not 0xFFFF, and
    // Export gets the same byte back from it.
    for (int32_t x = 0; x < out.width(); ++x) out[y][x] = static_cast<Sample>(from[x] << (8 * (sizeof(Sample) - 1)));
  }
  return image;
}

}  // namespace

uint32_t ToolkitFormatToZelImageType(uint16_t format) {
  for (const Pair& pair : kPairs)
    if (pair.format == format) return pair.type;
  return 0;
}

uint16_t ZelImageTypeToToolkitFormat(uint32_t type) {
  for (const Pair& pair : kPairs)
    if (pair.type == type) return pair.format;
  return 65535;
}

ToolkitImage CreateToolkitImageFromZelImage(const CZelImage& image) {
  const uint32_t width = image.ValidWidth(), height = image.ValidHeight();
  // Six bytes a pixel, rounded up to a multiple of 16: width 5 needs 30 and gets 32. The sum is
  // made in 64 bits so that the test comes before the value is narrowed.
  const uint64_t stride = (uint64_t{width} * 6 + 15) / 16 * 16;
  if (stride > INT32_MAX) throw CZelException(kZelError_OutOfMemory);
  ToolkitImage toolkit =
      CreateToolkitImageWithStride(kToolkitPixelFormat_RGB16, width, height, static_cast<int32_t>(stride));
  const auto stream = StreamOver(toolkit.data, stride * height);
  Check(image.OutputToStream(kZelImageType_RGB16, static_cast<uint32_t>(stride), stream.get()));
  return toolkit;
}

CZelImage::Ref CreateZelImageFromToolkitImage(const ToolkitImage& toolkit) {
  const uint32_t type = ToolkitFormatToZelImageType(toolkit.format);
  if (type == 0) throw CZelException(kZelError_OutOfMemory);
  const auto stride = static_cast<uint32_t>(toolkit.stride);
  const auto stream = StreamOver(toolkit.data, uint64_t{stride} * toolkit.height);
  CZelImage::Ref image;
  Check(CreateImage(type, stream.get(), {toolkit.width, toolkit.height}, stride, image));
  return image;
}

bool CopyToolkitImageIntoZelImage(const ToolkitImage& toolkit, CZelImage& image) {
  // Everything is tested before the first sample is written, so false means that the picture is
  // unchanged. Sizes are compared with the valid rectangle, not with the whole picture.
  if (toolkit.width != image.ValidWidth() || toolkit.height != image.ValidHeight() ||
      GetToolkitBytesPerSample(toolkit.format) != 2 || image.bitsPerSample != 16 || !image.IsPlanar() ||
      (image.colorModel != kZelColorModel_RGB && image.colorModel != kZelColorModel_BGR) || !toolkit.data ||
      image.planeCount < 3 || !image.planes[0] || !image.planes[1] || !image.planes[2])
    return false;
  std::array<int32_t, 3> order{};
  GetToolkitChannelOrder(toolkit.format, order[0], order[1], order[2]);
  // order[p] is the place within a toolkit pixel of the sample for plane p. In a BGR picture the
  // outer two planes trade places, so 0, 1, 2 becomes 2, 1, 0.
  if (image.colorModel == kZelColorModel_BGR) std::swap(order[0], order[2]);
  // Counted in samples: a pixel of 6 bytes gives 3, one of 8 gives 4, whose remaining sample is
  // passed over.
  const auto step = static_cast<int32_t>(GetToolkitPixelSize(toolkit.format) / 2);
  const auto copyRow = [&](int32_t y) {
    const auto* from = reinterpret_cast<const uint16_t*>(toolkit.data + static_cast<ptrdiff_t>(y) * toolkit.stride);
    for (uint32_t p = 0; p < 3; ++p) {
      // Starts at the valid rectangle's corner; samples around it keep their values.
      uint16_t* to = image.Samples<uint16_t>(p)[static_cast<int32_t>(image.ValidY()) + y] + image.ValidX();
      for (uint32_t x = 0; x < toolkit.width; ++x) to[x] = from[static_cast<size_t>(x) * step + order[p]];
    }
  };
  ForEachRow(static_cast<int32_t>(toolkit.height), copyRow, RowsFor(uint64_t{toolkit.width} * toolkit.height * 6));
  return true;
}

ZelDib CreateDib24(uint32_t width, uint32_t height) {
  const uint64_t bytes = kInfoHeader + SaturatingProduct(BitmapRow(width), height);
  // The tests of the sides are needed beside that of the total: they keep the product below 2^64,
  // where adding the header to a saturated one could wrap to a small number.
  if (width > INT32_MAX || height > INT32_MAX || bytes > INT32_MAX) throw CZelException(kZelError_OutOfMemory);
  ZelDib dib(bytes);
  WriteInfoHeader(dib, static_cast<int32_t>(width), static_cast<int32_t>(height));
  return dib;
}

ZelDib ExportToolkitImageToDib(const ToolkitImage& image) { return Export(image, true); }
ZelDib ExportToolkitImageToDibTopDown(const ToolkitImage& image) { return Export(image, false); }
ToolkitImage ImportDibAsToolkitImageBGR8(const ZelDib& dib) { return Import<uint8_t>(dib, kToolkitPixelFormat_BGR8); }
ToolkitImage ImportDibAsToolkitImageBGR16(const ZelDib& dib) {
  return Import<uint16_t>(dib, kToolkitPixelFormat_BGR16);
}

ZelError WriteZelImageBmpFile(const CZelImage& image, std::u16string_view path) {
  return Guarded([&]() -> ZelError {
    const uint32_t width = image.ValidWidth(), height = image.ValidHeight();
    const uint64_t row = BitmapRow(width), bytes = row * height;
    // The pixels are complete before the file is created, so a picture that cannot be converted
    // leaves a file already at that path alone.
    const auto pixels = MakePlaneBuffer<uint8_t>(bytes);
    const auto stream = StreamOver(pixels.get(), bytes);
    Check(image.OutputToStream(kZelImageType_BGR8, static_cast<uint32_t>(row), stream.get()));

    std::array<uint8_t, 58> header{'B', 'M'};  // four spare bytes stand between header and pixels
    StoreAs<uint32_t>(header.data() + 2, static_cast<uint32_t>(bytes + header.size()));
    // The pixels' offset in the file: 14 bytes of file header, 40 of picture header and the 4
    // spare ones make 58.
    StoreAs<uint32_t>(header.data() + 10, header.size());
    // The minus sign declares the rows top-down, so they are written in the order in which they
    // lie in the buffer.
    WriteInfoHeader(std::span(header).subspan(14), static_cast<int32_t>(width), -static_cast<int32_t>(height));
    const auto file = ZelNewFileStream(path, CZelFileStream::Creation::CreateAlways, CZelFileStream::Access::Write);
    if (!file) return kZelError_OutOfMemory;
    OpenScope open(*file);
    Check(WriteExactly(*file, header.size(), header.data()));
    return WriteExactly(*file, bytes, pixels.get());
  });
}

}  // namespace zel
