/*
 * Renders a planar picture as toned monochrome, one row at a time. Filter, toning and channels are
 * settled before the first write. For each row, the weighted luma and its toning go into an
 * interleaved line, an optional conversion takes that line from Adobe RGB to the working space,
 * and the result replaces the three colour planes.
 */
#include "proc/colour/monochrome.h"

#include <array>
#include <optional>

#include "base/numbers.h"
#include "base/parallel.h"
#include "base/scratch.h"
#include "colour/looks/monochrome_look.h"
#include "colour/profiles/rgb_spaces.h"
#include "proc/step_pictures.h"

using namespace zel;

namespace {

// What is rendered has the colours of Adobe RGB.
std::optional<uint16_t> ConversionTo(uint32_t colourSpace) {
  switch (colourSpace) {
    // Without a recorded space the result is made for sRGB. Spaces not listed here, 2 among them,
    // get no conversion.
    case kNoValue:
    case 1:
      return kZelRgbConversion_AdobeToSrgb;
    case 3:
      return kZelRgbConversion_AdobeToWideGamut;
    case 4:
      return kZelRgbConversion_AdobeToApple;
    case 5:
      return kZelRgbConversion_AdobeToColorMatch;
    default:
      return {};
  }
}

}  // namespace

ZelError ZelRenderMonochrome(CZelPropertyServer& run, CZelImage& picture) {
  const uint32_t filter = run.GetOr(prop::MonochromeFilter, 0);
  const uint32_t toning = run.GetOr(prop::MonochromeToning, 0);
  if (filter >= std::size(kMonochromeFilters)) return kZelError_NotInitialized;
  std::array<int, 3> channels;
  if (!picture.IsPlanar() || picture.bitsPerSample != 16 || !FindColourChannels(picture, channels))
    return kZelError_NotSupported;
  const MonochromeWeights w = kMonochromeFilters[filter];
  // An unknown toning falls back to the first entry, whereas an unknown filter was refused above.
  const MonochromeToning t = kMonochromeTonings[toning < std::size(kMonochromeTonings) ? toning : 0];
  const auto conversion = ConversionTo(run.GetOr(prop::ColorSpace, kNoValue));
  const auto width = static_cast<int32_t>(picture.width);
  const auto plane = [&](size_t c) { return picture.Samples<uint16_t>(static_cast<uint32_t>(channels[c])); };
  const Plane<uint16_t> red = plane(0), green = plane(1), blue = plane(2);

  return ParallelRows(static_cast<int32_t>(picture.height), [&](int32_t begin, int32_t end) {
    Scratch<uint16_t> line;
    uint16_t* pixels = line.Get(picture.width * uint64_t{3});
    ToolkitImage row;  // red first
    row.data = reinterpret_cast<uint8_t*>(pixels);
    row.width = picture.width, row.height = 1, row.format = kToolkitPixelFormat_RGB16;
    row.stride = width * 6;
    for (int32_t y = begin; y < end; ++y) {
      uint16_t *r = red[y], *g = green[y], *b = blue[y];
      for (int32_t x = 0; x < width; ++x) {
        // Weights are in parts of 16384. The fraction of the luma is dropped before half a unit is
        // added, so the half rounds only the toning: a luma of 1000.6 counts as 1000 plus 0.5.
        const int32_t luma = (w.red * r[x] + w.green * g[x] + w.blue * b[x]) / 16384 * 16384 + 8192;
        pixels[x * 3] = Clamp16((luma + 22970 * t.v) / 16384 + t.red);
        pixels[x * 3 + 1] = Clamp16((luma - 5638 * t.u - 11697 * t.v) / 16384 + t.green);
        pixels[x * 3 + 2] = Clamp16((luma + 29029 * t.u - 20 * t.v) / 16384 + t.blue);
      }
      if (conversion) ConvertColorSpaceRgb(row, *conversion, false, {0, 0, width, 1});
      for (int32_t x = 0; x < width; ++x) r[x] = pixels[x * 3], g[x] = pixels[x * 3 + 1], b[x] = pixels[x * 3 + 2];
    }
  });
}
