/*
 * Turns a mosaic into planes of red, green and blue, with luminance on request, by averaging the
 * nearest samples of each colour, two rows at a time. Prepare makes the output and clears the
 * edges that the averages cannot reach, Process fills the rest band by band through
 * DemosaicFastRowPair, and Finish shrinks the picture where asked and then corrects its colour
 * fringes. DemosaicFastRowPair keeps no state and takes the black levels as arguments, so it also
 * works outside the step.
 */
#include "proc/raw/demosaic/demosaic_fast.h"

#include <algorithm>

#include "base/luminance.h"
#include "base/vectorised.h"
#include "proc/lens/colour_fringes.h"
#include "proc/raw/demosaic/reduced_raw.h"
#include "proc/raw/raw_values.h"

namespace zel {
namespace {

// The two rows of one output plane that are written together.
struct RowPair {
  uint16_t *top, *bottom;
};

// Works on cells of two by two samples: `row` has green at x and red at x + 1, `next` has blue at
// x and green at x + 1. The digits 0 to 3 in the names below stand for top left, top right, bottom
// left and bottom right. An odd `left` would swap the colours. The columns from left - 1 to right
// are read.
template <bool WithLuminance>
inline void WriteRowPair(const int16_t* above, const int16_t* row, const int16_t* next, const int16_t* below,
                         RowPair red, RowPair green, RowPair blue, RowPair luminance, int32_t left, int32_t right,
                         int32_t blackR, int32_t blackG, int32_t blackB) {
  // What lies below black ends at 0, so means may be rounded down.
  const auto light = [](int32_t value, int32_t black) { return value > black ? value - black : 0; };
  const auto y = [](int32_t r, int32_t g, int32_t b) { return static_cast<uint16_t>(LuminanceFloor(r, g, b)); };
#pragma GCC ivdep
  for (int32_t x = left; x < right; x += 2) {
    // Black comes off the mean, not off each sample, so noise below black still counts. With black
    // at 500, samples of 480 and 560 have a mean of 520 and give 20; cutting each off first would
    // give 0 and 60, a mean of 30.
    const int32_t r0 = light((row[x - 1] + row[x + 1]) >> 1, blackR), g0 = light(row[x], blackG),
                  b0 = light((above[x] + next[x]) >> 1, blackB);
    const int32_t r1 = light(row[x + 1], blackR),
                  g1 = light((above[x + 1] + next[x + 1] + row[x] + row[x + 2]) >> 2, blackG),
                  b1 = light((above[x] + above[x + 2] + next[x] + next[x + 2]) >> 2, blackB);
    // At a blue sample the nearest reds lie on the diagonals, two of them in row y + 2, which is
    // why a pair needs one row behind it.
    const int32_t r2 = light((row[x - 1] + row[x + 1] + below[x - 1] + below[x + 1]) >> 2, blackR),
                  g2 = light((row[x] + below[x] + next[x - 1] + next[x + 1]) >> 2, blackG), b2 = light(next[x], blackB);
    const int32_t r3 = light((row[x + 1] + below[x + 1]) >> 1, blackR), g3 = light(next[x + 1], blackG),
                  b3 = light((next[x] + next[x + 2]) >> 1, blackB);
    const auto store = [x](const RowPair& to, int32_t a, int32_t b, int32_t c, int32_t d) {
      to.top[x] = static_cast<uint16_t>(a);
      to.top[x + 1] = static_cast<uint16_t>(b);
      to.bottom[x] = static_cast<uint16_t>(c);
      to.bottom[x + 1] = static_cast<uint16_t>(d);
    };
    store(red, r0, r1, r2, r3);
    store(green, g0, g1, g2, g3);
    store(blue, b0, b1, b2, b3);
    // Without luminance its row pointers are null, and this constant condition keeps them from
    // being used.
    if (WithLuminance) store(luminance, y(r0, g0, b0), y(r1, g1, b1), y(r2, g2, b2), y(r3, g3, b3));
  }
}

ZEL_VECTORISED void WriteRowsRGBY(const int16_t* above, const int16_t* row, const int16_t* next, const int16_t* below,
                                  RowPair red, RowPair green, RowPair blue, RowPair luminance, int32_t left,
                                  int32_t right, int32_t blackR, int32_t blackG, int32_t blackB) {
  WriteRowPair<true>(above, row, next, below, red, green, blue, luminance, left, right, blackR, blackG, blackB);
}
ZEL_VECTORISED void WriteRowsRGB(const int16_t* above, const int16_t* row, const int16_t* next, const int16_t* below,
                                 RowPair red, RowPair green, RowPair blue, int32_t left, int32_t right, int32_t blackR,
                                 int32_t blackG, int32_t blackB) {
  WriteRowPair<false>(above, row, next, below, red, green, blue, {}, left, right, blackR, blackG, blackB);
}

}  // namespace

void DemosaicFastRowPair(Plane<const int16_t> mosaic, const Plane<uint16_t> (&out)[4], int32_t y, int32_t left,
                         int32_t right, const int32_t (&black)[3]) {
  const auto pair = [y](const Plane<uint16_t>& plane) { return RowPair{plane[y], plane[y + 1]}; };
  // Rows are taken as they are, with no mirroring at the edges, so y - 1 and y + 2 must both lie
  // inside the mosaic.
  const int16_t *above = mosaic[y - 1], *row = mosaic[y], *next = mosaic[y + 1], *below = mosaic[y + 2];
  if (out[3])
    WriteRowsRGBY(above, row, next, below, pair(out[0]), pair(out[1]), pair(out[2]), pair(out[3]), left, right,
                  black[0], black[1], black[2]);
  else
    WriteRowsRGB(above, row, next, below, pair(out[0]), pair(out[1]), pair(out[2]), left, right, black[0], black[1],
                 black[2]);
}

}  // namespace zel

using namespace zel;

CZelInterpolateFullLowQualityProc::CZelInterpolateFullLowQualityProc(ZelRef<CZelPropertyServer> server,
                                                                     const ZelFastDemosaicOptions& options)
    : CZelBaseProc(std::move(server), kStepInterpolateFullLowQuality), options_(options) {
  bands.banding = true;
  // The averages need only one sample before a cell, but an even rim keeps the first cell on a
  // green sample.
  bands.rim = 2;
}

ZelError CZelInterpolateFullLowQualityProc::Prepare(CZelImage* given) {
  const CZelImage* input = sourceImage(given);
  if (!input) return kZelError_NoInputImage;
  auto output = CZelImage::CreateLike(*input, options_.withLuminance ? 5 : 2, kZelPixelOrder_Planar, true, 16);
  // Two rows and columns at each edge are not written; in a picture with an odd side one more.
  for (uint32_t p = 0; p < output->planeCount; ++p) {
    const Plane<uint16_t> plane = output->Samples<uint16_t>(p);
    // The third row and column are cleared whether or not the side is odd, since Process later
    // overwrites what it reaches. That only works in this order. The minimum keeps the fill inside
    // a picture narrower than three columns.
    const int32_t width = plane.width(), height = plane.height(), edge = std::min(3, width);
    for (int32_t y = 0; y < height; ++y) {
      const bool whole = y < 2 || y >= height - 3;
      std::fill_n(plane[y], whole ? width : edge, uint16_t{0});
      if (!whole) std::fill_n(plane[y] + width - edge, edge, uint16_t{0});
    }
  }
  output->workingCopy = 1;
  SetOutputImage(std::move(output));
  return kZelError_None;
}

ZelError CZelInterpolateFullLowQualityProc::Process(Band& band) {
  int32_t black[3] = {0, 0, 0};
  if (options_.subtractBlack) {
    const CellValues levels = run().GetOr(prop::RawBlackLevels, CellValues::Same(0));
    const int32_t channels[3] = {levels.red, levels.green(), levels.blue};
    // A negative level would add light: -20 would turn a sample of 0 into 20. When subtraction is
    // off the levels stay 0, and samples below 0 still end at 0.
    for (int c = 0; c < 3; ++c) black[c] = std::clamp(channels[c], 0, 32767);
  }
  const Plane<const int16_t> mosaic = band.in<int16_t>(0);
  const Plane<uint16_t> out[4] = {band.out(0), band.out(1), band.out(2),
                                  options_.withLuminance ? band.out(3) : Plane<uint16_t>()};
  // Pairs that would reach over the edge of a picture with an odd side stay out.
  const int32_t right = std::min(band.right() & ~1, (mosaic.width() - 1) & ~1);
  // With a width of 101 and a band that ends at column 99, `right` is 98: the last pair is 96 and
  // 97, and columns 98 to 100 keep the zeros from Prepare. The second condition keeps row y + 2
  // inside the mosaic.
  for (int32_t y = band.top(); y < band.bottom() && y + 2 < mosaic.height(); y += 2) {
    DemosaicFastRowPair(mosaic, out, y, band.left(), right, black);
    // An error from the report ends the band at once and leaves its remaining rows unwritten.
    if (const ZelError error = band.ReportRow(y); error != kZelError_None) return error;
  }
  return kZelError_None;
}

void CZelInterpolateFullLowQualityProc::Finish(CZelImage*) {
  // Shrinking may replace the output image, so the image is fetched again afterwards and the
  // fringes are corrected at the final size.
  ReduceToRawSize();
  if (outputImage()) Check(CorrectColourFringes(run(), *outputImage()));
}

void CZelInterpolateFullLowQualityProc::ReduceToRawSize() {
  CZelImage* output = outputImage();
  if (!options_.reduceToRawSize || !output) return;
  // A file without a size code counts as code 1, which leaves the picture at full size.
  const uint32_t code = run().GetOr(prop::RawSizeCode, 1);
  if (code != 1) SetOutputImage(ShrinkToRawSize(*output, code));
}
