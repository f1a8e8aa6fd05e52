/*
 * Weakens the colour of bright mosaic samples around a luminance that is held fixed.
 * SuppressHighlightColour estimates the two lacking colours of a sample from its neighbours,
 * ZelCSupPixel scales the colour differences of the three by a table entry picked by brightness
 * and reference ISO, and only the sample's own colour is written back. Prepare makes the output as
 * a copy, so that neighbours are still read unaltered from the input.
 */
#include "proc/raw/highlight_colour.h"

#include <algorithm>

#include "base/luminance.h"
#include "base/parallel.h"
#include "camera/model_table.h"
#include "proc/colour/luma_chroma.h"
#include "proc/raw/raw_values.h"

using namespace zel;

ZelRawPixel ZelCSupPixel(int32_t referenceIso, ZelRawPixel p) {
  const int32_t y = LuminanceTruncated(p.red, p.green, p.blue);
  const auto [u, v] = DifferencesTimes4096(p.red, p.green, p.blue);
  const auto back = [y](int32_t u, int32_t v, int32_t most) -> ZelRawPixel {
    const auto [red, green, blue] = ColoursTimes4096(y, u, v);
    return {std::clamp(red / 4096, 0, most), std::clamp(green / 4096, 0, most), std::clamp(blue / 4096, 0, most)};
  };
  const ZelRawPixel seen = back(u / 4096, v / 4096, 16383);
  // A grey of 8000 gives 40040 / 80 = 500, to which the reference ISO is added; the clamp keeps
  // the index between 0 and 1023.
  const int32_t place = std::clamp((seen.red + 3 * seen.green + seen.blue + 40) / 80 + referenceIso, 0, 1023);
  const int32_t left = kHighlightChroma[static_cast<size_t>(place)];
  // An entry of 1016 keeps the differences whole, 0 takes them away.
  return back(u / 4096 * left / 1016, v / 4096 * left / 1016, 32767);
}

void zel::SuppressHighlightColour(Plane<const int16_t> in, Plane<int16_t> out, int32_t referenceIso) {
  const int32_t cellRows = in.height() / 2, columns = in.width() & ~1;
  if (cellRows < 3 || columns == 0) return;
  const auto rows = [&](int32_t begin, int32_t end) {
    // Pairs of rows are shared out, beginning with the second pair: for a height of 10, rows 2 to
    // 7. So the rows above and below always exist.
    for (int32_t y = 2 * (begin + 1); y < 2 * (end + 1); ++y) {
      const int16_t *above = in[y - 1], *row = in[y], *below = in[y + 1];
      int16_t* to = out[y];
      const bool greenFirst = y % 2 == 0;
      for (int32_t x = 0; x < columns; ++x) {
        // At the sides the inner neighbour counts twice.
        const int32_t left = x == 0 ? 1 : x - 1, right = x + 1 == in.width() ? x - 1 : x + 1;
        const auto limited = [](int32_t value) { return std::clamp(value, 0, 32767); };
        const int32_t own = limited(row[x]);
        const int32_t beside = limited((row[left] + row[right]) / 2);
        const int32_t upright = limited((above[x] + below[x]) / 2);
        const bool isGreen = (x % 2 == 0) == greenFirst;
        if (isGreen) {
          const ZelRawPixel pixel = greenFirst ? ZelRawPixel{beside, own, upright} : ZelRawPixel{upright, own, beside};
          to[x] = static_cast<int16_t>(ZelCSupPixel(referenceIso, pixel).green);
          continue;
        }
        // The four diagonal neighbours carry the opposite colour, blue around red and red around
        // blue; green is taken from the row alone.
        const int32_t across = limited((above[left] + above[right] + below[left] + below[right]) / 4);
        if (greenFirst)
          to[x] = static_cast<int16_t>(ZelCSupPixel(referenceIso, {own, beside, across}).red);
        else
          to[x] = static_cast<int16_t>(ZelCSupPixel(referenceIso, {across, beside, own}).blue);
      }
    }
  };
  Check(ParallelRows(cellRows - 2, rows));
}

ZelError CZelRawCSupProc::Prepare(CZelImage* input) {
  const CZelImage* source = sourceImage(input);
  if (!source || source->colorModel != kZelColorModel_Mosaic || source->bitsPerSample != 16)
    return kZelError_NoInputImage;
  SetOutputCopy(*source);
  outputImage()->workingCopy = 1;
  return kZelError_None;
}

ZelError CZelRawCSupProc::Process(Band& band) {
  const uint32_t model = run().GetOr(prop::ModelID, 0);
  const uint32_t iso = run().GetOr(prop::ISOSpeed, 0);
  const auto reference = static_cast<int32_t>(ZelGetReferenceIso(GetModelIndex(model), iso));
  SuppressHighlightColour(band.in<int16_t>(0), band.out<int16_t>(0), reference);
  return kZelError_None;
}
