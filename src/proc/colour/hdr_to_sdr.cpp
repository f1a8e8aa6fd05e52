// From a picture in HDR process mode (wide colours in the PQ code) to an ordinary one in sRGB.
#include <algorithm>
#include <cmath>
#include <vector>

#include "base/levels.h"
#include "base/numbers.h"
#include "base/parallel.h"
#include "base/vectorised.h"
#include "colour/profiles/colour_grid.h"
#include "proc/colour/colour_channels.h"
#include "proc/colour/hdr_compression.h"
#include "proc/colour/hdr_tables.h"
#include "proc/colour/image_conversions.h"
#include "proc/operations.h"
#include "run/run_values.h"

namespace zel {
namespace {

using Channels16 = ColourChannels<uint16_t>;
using Channels8 = ColourChannels<uint8_t>;

// The peak of the content as full scale, coded for display on 10 bits.
std::vector<uint16_t> DisplayCodes(double peak) {
  // Light at or above the peak gives 1023. With a peak of 1000, 500 cd/m2 gives 0.5^(1/2.2) =
  // 0.7297 and so 746. HdrPeakOf returns at least 100, so the division cannot meet zero.
  std::vector<uint16_t> codes(65536);
  for (size_t s = 0; s < codes.size(); ++s) {
    const double light = std::clamp(100 / peak * PqLight()[s], 0.0, 100.0) / 100;
    codes[s] = static_cast<uint16_t>(std::pow(light, 1 / 2.2) * 1023);
  }
  return codes;
}

// Luma in the first plane, signed differences in the other two.
CZelImage::Ref ToDifferences(const CZelImage& image, double peak) {
  const auto from = Channels16::Of(image);
  if (!from) throw CZelException(kZelError_NotInitialized);
  // The compression curve is later chosen by the peak of this new picture, so it has to carry that
  // of the source.
  CZelImage::Ref result = CZelImage::CreateLike(image, kZelColorModel_RGB, kZelPixelOrder_Planar, false, 16);
  const auto to = Channels16::Of(*result);
  const std::vector<uint16_t> codes = DisplayCodes(peak);
  const int32_t* grid = HdrColourGrid().data();
  ForEachRow(static_cast<int32_t>(image.height), [&](int32_t y) {
    const ColourRow<uint16_t> in = from->Row(y), out = to->Row(y);
    for (int32_t x = 0; x < in.width; ++x) {
      const int32_t i = x * in.step;
      // The grid takes places on 15 bits, so 1023 becomes 32736, and it puts luma and the two
      // differences where the colours were.
      int32_t a = codes[in.r[i]] * 32, b = codes[in.g[i]] * 32, c = codes[in.b[i]] * 32;
      ZelInterpolateColorGrid17(a, b, c, grid);
      // Halving brings luma to the 14 bits that the compression works on. Differences below zero
      // are stored as their 16-bit patterns, which DifferencesToRgb reads back as int16_t.
      out.r[x] = static_cast<uint16_t>(a >> 1);
      out.g[x] = static_cast<uint16_t>(b >> 1);
      out.b[x] = static_cast<uint16_t>(c >> 1);
    }
  });
  return result;
}

ZEL_VECTORISED void DifferencesToRgb(ColourRow<uint16_t> in, ColourRow<uint16_t> out) {
  for (int32_t x = 0; x < in.width; ++x) {
    const double y = in.r[x] * 1.000000001, u = static_cast<int16_t>(in.g[x]), v = static_cast<int16_t>(in.b[x]);
    const int32_t i = x * out.step;
    // The sum is cut to a whole number before it is multiplied by 4, so luma 16383 without colour
    // gives 65532. Clamping catches strong colours that leave the range at either end.
    out.r[i] = Clamp16(static_cast<int32_t>(y + 1.40234374931 * v - 0.00000000028 * u) * 4);
    out.g[i] = Clamp16(static_cast<int32_t>(y - 0.34374999865 * u - 0.71484374959 * v) * 4);
    out.b[i] = Clamp16(static_cast<int32_t>(y + 1.77343750025 * u - 0.00000000062 * v) * 4);
  }
}

// The whole picture, whatever its valid rectangle is.
CZelImage::Ref Reduced(const CZelImage& image, tagZelSize size) {
  tagZelRect whole{0, 0, static_cast<int32_t>(image.width), static_cast<int32_t>(image.height)};
  return image.CreatePartialImageWithResize(whole, size, 0, false);
}

// Separates luma from colour, compresses, and turns the result back into colours. The image is
// written in the last step only, so a failed operation leaves it as it was.
ZelError ToneMap16(CZelImage& image) {
  const CZelImage::Ref differences = ToDifferences(image, HdrPeakOf(image));
  // The reduced copy has an eighth of each side but at least 8 pixels: 4000 x 3000 gives 500 x
  // 375. A picture with a side under 8 would have to grow for that, so it gets the fixed curve.
  if (image.width < 8 || image.height < 8) {
    ApplyFixedCurve(*differences);
  } else {
    const CZelImage::Ref reduced =
        Reduced(*differences, {std::max(image.width / 8, 8u), std::max(image.height / 8, 8u)});
    const auto noSettings = MakeZel<CZelPropertyServer>();
    const ZelError failed =
        RunOperation(Operation::Kto, {*noSettings, {differences.get(), reduced.get(), nullptr}, *differences, {}});
    if (failed != kZelError_None) return failed;
  }
  const auto from = Channels16::Of(*differences), to = Channels16::Of(image);
  ForEachRow(static_cast<int32_t>(image.height), [&](int32_t y) { DifferencesToRgb(from->Row(y), to->Row(y)); });
  return kZelError_None;
}

// Each pixel goes through the light table, the matrix and one look-up, without regard to its
// surroundings. The peak code drops from 16 to 10 bits, as the tables' keys need it: 49216 gives
// 769.
ZelError ToneMap8(CZelImage& image) {
  const auto channels = Channels8::Of(image);
  if (!channels) return kZelError_NotInitialized;
  std::vector<int32_t> tone(kHdr8BitEntries);
  ZelGetHdr8BitToneTable(HdrPeakCodeOf(image) >> 6, tone.data());
  std::vector<uint8_t> codes(kHdr8BitEntries);
  // From 12 to 8 bits. Values past 4095, which the tables have for light above the peak, end at
  // 255: 4103 / 16 is 256 and gets clamped.
  std::transform(tone.begin(), tone.end(), codes.begin(), [](int32_t value) { return Clamp8(value / 16); });
  const auto& light = Hdr8BitLight();
  ForEachRow(static_cast<int32_t>(image.height), [&](int32_t y) {
    const ColourRow<uint8_t> row = channels->Row(y);
    const auto coded = [&](double v) { return codes[static_cast<size_t>(std::clamp(v, 0.0, 16383.0))]; };
    for (int32_t x = 0; x < row.width; ++x) {
      const int32_t i = x * row.step;
      // All three are read before the first is written, as the row changes in place. Colours
      // outside sRGB leave the matrix below 0 or above 16383 and take the nearest end of the
      // table.
      const double r = light[row.r[i]], g = light[row.g[i]], b = light[row.b[i]];
      row.r[i] = coded(-0.587646 * g - 0.072876 * b + 1.660522 * r);
      row.g[i] = coded(1.132935 * g - 0.008301 * b - 0.124512 * r);
      row.b[i] = coded(-0.100586 * g + 1.118774 * b - 0.018188 * r);
    }
  });
  return kZelError_None;
}

void MarkAsConverted(CZelImage& image, uint32_t mode) {
  image.hdrMode = mode;
  image.hdrSubMode = kHdrToSdr;
  image.colorSpace = 1;
}

ZelError ZelToneMapHdrImage(CZelImage& image, uint32_t mode) {
  if (image.bitsPerSample != 8 && image.bitsPerSample != 16) return kZelError_NotSupported;
  const ZelError failed = image.bitsPerSample == 16 ? ToneMap16(image) : ToneMap8(image);
  if (failed == kZelError_None) MarkAsConverted(image, mode);
  return failed;
}

uint32_t Scaled(uint32_t side, double factor) { return std::max(ToInt<uint32_t>(side * factor), 1u); }

// Changes every pixel as the pixel at its place in a quarter-size picture has changed.
template <class T>
void MultiplyByChange(CZelImage& image, const CZelImage& before, const CZelImage& after) {
  const auto target = ColourChannels<T>::Of(image), old = ColourChannels<T>::Of(before),
             changed = ColourChannels<T>::Of(after);
  if (!target || !old || !changed) throw CZelException(kZelError_NotInitialized);
  const auto quarter = [](int32_t place, uint32_t count) {
    // With 4001 columns the small picture has 1000, so column 4000 would ask for number 1000; the
    // cap gives 999.
    return std::min(place / 4, static_cast<int32_t>(count) - 1);
  };
  ForEachRow(static_cast<int32_t>(image.height), [&](int32_t y) {
    const int32_t smallY = quarter(y, before.height);
    const ColourRow<T> row = target->Row(y), from = old->Row(smallY), to = changed->Row(smallY);
    for (int32_t x = 0; x < row.width; ++x) {
      const int32_t small = quarter(x, before.width);
      for (T* ColourRow<T>::*c : {&ColourRow<T>::r, &ColourRow<T>::g, &ColourRow<T>::b}) {
        const double was = (from.*c)[small * from.step], is = (to.*c)[small * to.step];
        T& sample = (row.*c)[x * row.step];
        // A change from 10000 to 5000 in the small picture turns 12000 into 6000 here. Where the
        // small one was 0 there is no ratio and the sample stays; the cap of 4 limits how far very
        // dark places are lifted.
        sample = ToInt<T>(sample * (was == 0 ? 1.0 : std::min(is / was, 4.0)));
      }
    }
  });
}

// Only a copy with a quarter of each side is tone mapped, and the picture takes over the ratio
// between that copy before and after, so its own fine detail stays. The copy from before must
// therefore remain unchanged.
ZelError ConvertThroughQuarter(CZelImage& image, uint32_t mode) {
  const CZelImage::Ref before = Reduced(image, {Scaled(image.width, 0.25), Scaled(image.height, 0.25)});
  const CZelImage::Ref after = before->Duplicate();
  const ZelError failed = ZelToneMapHdrImage(*after, mode);
  if (failed != kZelError_None) return failed;
  image.bitsPerSample == 16 ? MultiplyByChange<uint16_t>(image, *before, *after)
                            : MultiplyByChange<uint8_t>(image, *before, *after);
  return kZelError_None;
}

ZelError Convert(CZelImage& image, uint32_t mode) {
  return image.hdrSubMode == kHdrToSdrQuickly ? ConvertThroughQuarter(image, mode) : ZelToneMapHdrImage(image, mode);
}

// The valid rectangle in whole pixels, inside the picture.
tagZelRect ValidPixels(const CZelImage& image) {
  const auto limited = [](double value, uint32_t most) {
    return std::min(ToInt(std::max(value, 0.0)), static_cast<int32_t>(most));
  };
  const tagZelFRect& valid = image.validRect;
  const int32_t x = limited(valid.x, image.width), y = limited(valid.y, image.height);
  // The far edges are limited before the subtraction: x = -5 with a width of 20 becomes 0 and 15.
  return {x, y, limited(valid.x + valid.width, image.width) - x, limited(valid.y + valid.height, image.height) - y};
}

template <class T>
void CopyInto(CZelImage& image, const tagZelRect& rect, const CZelImage& source) {
  const auto to = ColourChannels<T>::Of(image), from = ColourChannels<T>::Of(source);
  if (!to || !from) throw CZelException(kZelError_NotInitialized);
  for (int32_t y = 0; y < rect.height; ++y) {
    const ColourRow<T> in = from->Row(y), out = to->Row(rect.y + y);
    for (int32_t x = 0; x < rect.width; ++x) {
      const int32_t i = x * in.step, o = (rect.x + x) * out.step;
      out.r[o] = in.r[i], out.g[o] = in.g[i], out.b[o] = in.b[i];
    }
  }
}

// Very small scales carry too little detail for the tone mapping, so a larger copy goes through it.
ZelError ConvertEnlarged(CZelImage& image, uint32_t mode) {
  const tagZelRect valid = ValidPixels(image);

  const auto width = static_cast<uint32_t>(valid.width), height = static_cast<uint32_t>(valid.height);
  // A scale of 0.1 gives 2.5, so 200 x 100 valid pixels are worked on as 500 x 250. The caller
  // lets only scales above zero and rectangles with content come here.
  const double factor = 0.25 / image.scale;
  // The call gets its own copy of the rectangle, since the original decides below where the result
  // is written.
  tagZelRect part = valid;
  const CZelImage::Ref working =
      image.CreatePartialImageWithResize(part, {Scaled(width, factor), Scaled(height, factor)}, 1, false);
  const ZelError failed = Convert(*working, mode);
  if (failed != kZelError_None) return failed;
  const CZelImage::Ref back = working->CreateResizedImage({width, height}, 0);
  image.bitsPerSample == 16 ? CopyInto<uint16_t>(image, valid, *back) : CopyInto<uint8_t>(image, valid, *back);
  return kZelError_None;
}

}  // namespace

ZelError ConvertHDRProcessMode(CZelImage* image, uint32_t target) {
  if (!image) return kZelError_NullPointer;
  if (image->hdrMode == target) return kZelError_None;
  const bool isRgb = image->colorModel == kZelColorModel_RGB || image->colorModel == kZelColorModel_BGR;
  // Only the way from mode 1 to mode 0 exists, and a picture that is to keep its HDR form is
  // refused.
  if (image->hdrMode != 1 || target != 0 || image->hdrSubMode == kHdrKept || !isRgb) return kZelError_NotSupported;
  const bool enlarge = image->scale > 0 && image->scale < 0.25;
  if (const tagZelRect valid = ValidPixels(*image); enlarge && (valid.width <= 0 || valid.height <= 0))
    return kZelError_None;  // nothing was converted, so nothing is marked
  const ZelError failed = enlarge ? ConvertEnlarged(*image, target) : Convert(*image, target);
  // Two of the ways convert copies, whose marks do not reach this picture. Once marked, it returns
  // at once from a second call with the same target.
  if (failed == kZelError_None) MarkAsConverted(*image, target);
  return failed;
}

}  // namespace zel
