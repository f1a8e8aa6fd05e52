// Colours over the pixels in which shadows or highlights clip.
#include "base/vectorised.h"
#include "image/image.h"
#include "image/rows.h"

namespace {

// Colours are held on the 16-bit scale whatever depth the record has, so one Paint serves both
// sample sizes.
struct Paint {
  bool enabled;
  uint32_t threshold;
  uint16_t red, green, blue;
};

// Fails only for an enabled warning without a usable colour. A disabled one passes before its
// colour pointer is looked at, so that may be null.
bool Prepare(const CZelImage::Warning& warning, Paint& paint) {
  paint = {warning.enabled, warning.threshold, 0, 0, 0};
  if (!warning.enabled) return true;
  const ZelWarningColor* color = warning.color;
  if (!color || (warning.bits != 8 && warning.bits != 16) || (color->bitsPerSample != 8 && color->bitsPerSample != 16))
    return false;
  // 257 spreads a byte over both halves of the word: 255 becomes 65535, and 128 becomes 0x8080,
  // whose high byte is 128 again when PaintRow shifts it down.
  const uint32_t widen = color->bitsPerSample == 8 ? 257 : 1;
  paint.red = static_cast<uint16_t>(color->red * widen);
  paint.green = static_cast<uint16_t>(color->green * widen);
  paint.blue = static_cast<uint16_t>(color->blue * widen);
  return true;
}

template <class T>
ZEL_VECTORISED void PaintRow(T* red, T* green, T* blue, int32_t step, int32_t count, Paint shadow, Paint highlight) {
  constexpr int kHigh = sizeof(T) == 1 ? 0 : 8;  // to the high byte of a sample
  constexpr int kStore = sizeof(T) == 1 ? 8 : 0;
  for (int32_t i = 0; i < count; ++i) {
    const ptrdiff_t x = static_cast<ptrdiff_t>(i) * step;
    // The weights add up to 4096, so the shift by 12 gives a brightness from 0 to 255 at either
    // depth: white gives exactly 255, pure 8-bit red 312120 >> 12 = 76. Thresholds are compared on
    // this scale.
    const uint32_t light = ((red[x] >> kHigh) * 1224u + (green[x] >> kHigh) * 2404u + (blue[x] >> kHigh) * 468u) >> 12;
    // Both limits are inclusive. Highlights are tested first, so a pixel that meets both
    // conditions gets the highlight colour.
    const Paint* paint = highlight.enabled && light >= highlight.threshold ? &highlight
                         : shadow.enabled && light <= shadow.threshold     ? &shadow
                                                                           : nullptr;
    if (!paint) continue;
    red[x] = static_cast<T>(paint->red >> kStore);
    green[x] = static_cast<T>(paint->green >> kStore);
    blue[x] = static_cast<T>(paint->blue >> kStore);
  }
}

}  // namespace

// Both warnings and all three channels are checked before the first pixel is painted, so an error
// from these checks leaves the picture as it was.
ZelError CZelImage::ApplyWarningColor(const Warning& shadow, const Warning& highlight) {
  Paint dark, bright;
  if (!Prepare(shadow, dark) || !Prepare(highlight, bright)) return kZelError_NullPointer;
  const bool colours =
      colorModel == kZelColorModel_RGB || colorModel == kZelColorModel_BGR || colorModel == kZelColorModel_RGBPlus;
  const std::array<uint8_t*, 3> start{GetChannelPointerByCode(kZelChannel_Red),
                                      GetChannelPointerByCode(kZelChannel_Green),
                                      GetChannelPointerByCode(kZelChannel_Blue)};
  if (!colours || !start[0] || !start[1] || !start[2]) return kZelError_NotInitialized;

  const size_t first = size_t{ValidY()} * rowBytes + size_t{ValidX()} * GetBytesPerPixel();
  const auto count = static_cast<int32_t>(ValidWidth()), step = static_cast<int32_t>(IsPlanar() ? 1 : channels);
  return zel::ParallelRows(
      static_cast<int32_t>(ValidHeight()),
      [&](int32_t begin, int32_t end) {
        for (int32_t y = begin; y < end; ++y) {
          // Rows are found in bytes and only then cast, as rowBytes counts bytes while step counts
          // samples.
          auto row = [&](int c) { return start[c] + first + size_t{rowBytes} * y; };
          if (bitsPerSample == 8) {
            PaintRow(row(0), row(1), row(2), step, count, dark, bright);
          } else {
            PaintRow(reinterpret_cast<uint16_t*>(row(0)), reinterpret_cast<uint16_t*>(row(1)),
                     reinterpret_cast<uint16_t*>(row(2)), step, count, dark, bright);
          }
        }
      },
      zel::RowsFor(uint64_t{rowBytes} * ValidHeight()));
}
