// New pictures with the pixels of another: whole, at another depth, cut out, or with borders.
#include <algorithm>
#include <cstring>

#include "base/vectorised.h"
#include "image/image.h"
#include "image/rows.h"

using zel::Check;
using zel::ForRows;

namespace {

// Copies bytes x .. x + bytes of rows y .. y + height of every plane to the top left of `to`.
void CopyPixels(const CZelImage& from, uint64_t x, uint64_t y, CZelImage& to) {
  // The extent comes from `to` alone and is not compared with `from`, so the caller must pass an x
  // and y for which the rectangle lies inside `from`. Both pictures need the same bytes per pixel,
  // and `from` at least the planes of `to`.
  const size_t bytes = size_t{to.width} * to.GetBytesPerPixel();
  const uint64_t pixelBytes = from.GetBytesPerPixel();
  Check(ForRows(to, [&](int32_t begin, int32_t end) {
    for (uint32_t p = 0; p < to.planeCount; ++p) {
      const uint8_t* in = from.planes[p] + (y + begin) * from.rowBytes + x * pixelBytes;
      uint8_t* out = to.planes[p] + uint64_t{static_cast<uint32_t>(begin)} * to.rowBytes;
      // The two strides may differ, so the rows are copied one by one; padding in `to` is not
      // written.
      for (int32_t row = begin; row < end; ++row, in += from.rowBytes, out += to.rowBytes) std::memcpy(out, in, bytes);
    }
  }));
}

// Cuts off the low byte without rounding: 0x12FF becomes 0x12.
ZEL_VECTORISED void KeepHighBytes(const uint16_t* in, uint8_t* out, int32_t count) {
  for (int32_t i = 0; i < count; ++i) out[i] = static_cast<uint8_t>(in[i] >> 8);
}
// The low byte becomes zero, so 0xFF gives 0xFF00 and not 0xFFFF. KeepHighBytes then brings back
// exactly the value that went in.
ZEL_VECTORISED void BecomeHighBytes(const uint8_t* in, uint16_t* out, int32_t count) {
  for (int32_t i = 0; i < count; ++i) out[i] = static_cast<uint16_t>(in[i] << 8);
}

template <class From, class To>
void ConvertPixels(const CZelImage& from, CZelImage& to, void (*convert)(const From*, To*, int32_t)) {
  Check(ForRows(to, [&](int32_t begin, int32_t end) {
    for (uint32_t p = 0; p < to.planeCount; ++p) {
      const auto in = from.Samples<const From>(p);
      const auto out = to.Samples<To>(p);
      for (int32_t y = begin; y < end; ++y) convert(in[y], out[y], out.width());
    }
  }));
}

}  // namespace

// A picture with the attributes and the kind of row padding of this one, to be filled completely.
CZelImage::Ref CZelImage::CreateSameLayout(uint32_t bits, bool compact) const {
  // Without planes there is no layout to imitate, so the result is a null picture that carries
  // only the attributes.
  if (planeCount == 0) {
    auto image = CreateNull();
    image->CopyAttributes(*this);
    return image;
  }
  return CreateLike(*this, colorModel, pixelOrder, !compact && HasPaddedRows(), bits);
}

CZelImage::Ref CZelImage::Duplicate() const {
  auto image = CreateSameLayout(bitsPerSample, false);
  CopyPixels(*this, 0, 0, *image);
  return image;
}

CZelImage::Ref CZelImage::CreateCompactCopy() const {
  auto image = CreateSameLayout(bitsPerSample, true);
  CopyPixels(*this, 0, 0, *image);
  return image;
}

CZelImage::Ref CZelImage::CreateConverted8Bit() const {
  // A wrong depth is refused with the same code as the other refusals in these methods, so
  // kZelError_OutOfMemory does not tell a caller that an allocation failed.
  if (bitsPerSample != 16) throw CZelException(kZelError_OutOfMemory);
  auto image = CreateSameLayout(8, false);
  ConvertPixels(*this, *image, KeepHighBytes);
  return image;
}

CZelImage::Ref CZelImage::CreateConverted16Bit() const {
  if (bitsPerSample != 8) throw CZelException(kZelError_OutOfMemory);
  auto image = CreateSameLayout(16, false);
  ConvertPixels(*this, *image, BecomeHighBytes);
  return image;
}

CZelImage::Ref CZelImage::CreateValidRectImage() const {
  // Interleaved pictures with more than one channel are refused; planar ones and those with a
  // single channel pass.
  if (!IsPlanar() && channels != 1) throw CZelException(kZelError_OutOfMemory);
  auto image = CreateUncleared({ValidWidth(), ValidHeight()}, colorModel, pixelOrder, false, bitsPerSample);
  CopyPixels(*this, ValidX(), ValidY(), *image);
  image->CopyAttributes(*this);
  // Comes after CopyAttributes so that the valid rectangle is the whole new picture, whatever the
  // attributes brought along.
  image->SetValidRect(0, 0, image->width, image->height);
  return image;
}

// The position in `rect` counts from the valid rectangle, or from the picture's corner with
// `wholeImage`. The caller gets back the width and height after trimming; x and y stay as they
// were.
CZelImage::Ref CZelImage::CreatePartialImage(tagZelRect& rect, int32_t marginX, int32_t marginY, bool aligned,
                                             bool wholeImage, bool evenSides) const {
  if (width == 0 || height == 0 || planeCount == 0) throw CZelException(kZelError_OutOfMemory);
  struct Side {  // one direction; sizes count as unsigned, sums in 64 bits
    int64_t start, size, inner, part;
  };
  // Works out one direction. With whole 100, base 10, position 5, part 20 and margin 8, the part
  // begins at 15, the cut at 7 with size 36, and inner is 8. With even sides the cut begins at 6,
  // the size 37 is rounded down to 36, and inner is 9.
  auto cut = [evenSides, this](int64_t whole, int64_t base, int64_t baseSize, int64_t position, int64_t part,
                               int64_t margin) {
    part = std::min(part, baseSize);
    position += base;
    // Near an edge the margin shrinks to what the picture has. `after` turns negative when the
    // part hangs over the end, which shortens the cut: position 90 and part 20 of 100 give -10, so
    // the cut ends at 100.
    const int64_t before = std::min(position, margin), after = std::min(whole - part - position, margin);
    const bool even = evenSides && colorModel == kZelColorModel_Mosaic;
    // An even start keeps the cut in step with a pattern that repeats every two pixels.
    const int64_t start = even ? (position - before) / 2 * 2 : position - before;
    const int64_t size = after + part + position - start;
    return Side{start, even ? size / 2 * 2 : size, position - start, part};
  };
  // Read as unsigned, a width of -1 becomes the largest number, which the trimming in `cut` turns
  // into the full base width.
  const Side x = cut(width, wholeImage ? 0 : ValidX(), wholeImage ? width : ValidWidth(), rect.x,
                     static_cast<uint32_t>(rect.width), marginX);
  const Side y = cut(height, wholeImage ? 0 : ValidY(), wholeImage ? height : ValidHeight(), rect.y,
                     static_cast<uint32_t>(rect.height), marginY);
  rect.width = static_cast<int32_t>(x.part), rect.height = static_cast<int32_t>(y.part);
  if (x.size <= 0 || y.size <= 0) throw CZelException(kZelError_OutOfMemory);  // nothing of the picture is in it

  auto image = CreateUncleared({static_cast<uint32_t>(x.size), static_cast<uint32_t>(y.size)}, colorModel, pixelOrder,
                               aligned, bitsPerSample);
  CopyPixels(*this, x.start, y.start, *image);
  image->CopyAttributes(*this);
  // When the cut is the entire picture, the valid rectangle stays as CopyAttributes left it.
  const bool everything = x.inner == 0 && y.inner == 0 && x.part == width && y.part == height;
  if (!everything) image->SetValidRect(x.inner, y.inner, x.part, y.part);
  return image;
}

CZelImage::Ref CZelImage::CreateMirrorBorderedImage(Margins& margins) const {
  if (width == 0 || height == 0 || planeCount == 0 || (!IsPlanar() && bitsPerSample != 16))
    throw CZelException(kZelError_OutOfMemory);
  const auto w = static_cast<int32_t>(width), h = static_cast<int32_t>(height);
  // Mirroring does not repeat the edge pixel, so a picture of width w has only w - 1 columns to
  // offer for a border. The trimmed margins go back to the caller, who needs them to find the
  // picture within the result.
  margins = {std::clamp(margins.left, 0, w - 1), std::clamp(margins.right, 0, w - 1), std::clamp(margins.top, 0, h - 1),
             std::clamp(margins.bottom, 0, h - 1)};
  const auto [left, right, top, bottom] = margins;
  auto image = CreateUncleared({width + left + right, height + top + bottom}, colorModel, pixelOrder, HasPaddedRows(),
                               bitsPerSample);
  const size_t pixel = GetBytesPerPixel();
  Check(ForRows(*image, [&, left = left, right = right, top = top](int32_t begin, int32_t end) {
    for (uint32_t p = 0; p < planeCount; ++p) {
      for (int32_t y = begin; y < end; ++y) {
        // y - top runs from -top to h + bottom - 1, so the index must be folded back into the
        // picture for the border rows.
        const uint8_t* in = planes[p] + size_t{rowBytes} * zel::MirrorIndex(y - top, h);
        uint8_t* out = image->planes[p] + size_t{image->rowBytes} * y;
        // With left 2 the row starts with source pixels 2, 1 and then 0, the first one of the
        // picture itself.
        for (int32_t k = 0; k < left; ++k) std::memcpy(out + k * pixel, in + (left - k) * pixel, pixel);
        std::memcpy(out + left * pixel, in, w * pixel);
        // With w 5 and right 2 these are source pixels 3 and 2; the limit of w - 1 keeps the index
        // from going below 0.
        for (int32_t k = 0; k < right; ++k) std::memcpy(out + (left + w + k) * pixel, in + (w - 2 - k) * pixel, pixel);
      }
    }
  }));
  image->CopyAttributes(*this);
  return image;
}

CZelImage::Ref CZelImage::CreateDummy(tagZelSize size) {
  auto image = Create(size, kZelColorModel_RGB, kZelPixelOrder_Planar, false, 8);
  // Fills every second row with 128 and stops short of the last two: height 6 fills rows 0 and 2.
  // The 64-bit arithmetic keeps heights below 2 from wrapping around.
  for (uint32_t p = 0; p < 3; ++p)
    for (int64_t y = 0; y < int64_t{size.height} - 2; y += 2)
      std::memset(image->planes[p] + y * image->rowBytes, 128, size.width);
  return image;
}
