/*
 * Makes each output pixel from one two by two cell in the middle of the samples it stands for,
 * with help from the samples around it. Prepare settles the reduction and writes it back to
 * options_, where Process reads it, so the order of the two matters. Process turns the run's black
 * levels, gains and limits into a HalfDemosaic and has the picture filled row by row. What cell
 * size cannot reach is left in sizeCode_, and Finish shrinks the output by it.
 */
#include "proc/raw/demosaic/demosaic_half.h"

#include <algorithm>

#include "base/vectorised_widest.h"
#include "camera/model_groups.h"
#include "proc/raw/demosaic/reduced_raw.h"
#include "proc/raw/demosaic/valid_area.h"
#include "proc/raw/raw_values.h"

namespace zel {
namespace {

using Colours = ZelHalfDemosaicOptions::Colours;

// Wide enough for values above 16 bits, which gains can produce before they are limited.
struct Pixel {
  int32_t r, g, b;
};

// One row of pixels that are `Cell` samples apart. `from` points at the row above the cells' first green samples, and
// at the three from there on. All colours are weighed around the middle of the cell.
template <int Cell, Colours kColours, bool kSixGreens>
inline void DemosaicRow(const int16_t* const (&from)[4], uint16_t* const (&out)[4], int32_t count,
                        const HalfDemosaic& how) {
  // In r0 and r2 even places are green and odd ones red; in above and r1 even places are blue and
  // odd ones green. This holds only while the pointers start at an even row and column of the
  // mosaic.
  const int16_t *const above = from[0], *const r0 = from[1], *const r1 = from[2], *const r2 = from[3];
  uint16_t *const out0 = out[0], *const out1 = out[1], *const out2 = out[2], *const out3 = out[3];
  const int32_t blackR = how.black[0], blackG = how.black[1], blackB = how.black[2];
  const int32_t gainR = how.gain[0], gainG = how.gain[1], gainB = how.gain[2], highest = how.highest;

  // What lies below black ends at 0, so halves may be rounded down on the way.
  const auto developed = [&](int32_t x) {
    const int32_t c = Cell * x;
    // Red lies half a sample from the middle of the cell in both directions, and its neighbours
    // one and a half, which gives 3/4 and 1/4 each way and so 9, 3, 3 and 1 sixteenths. The 8
    // rounds: four samples of 1000 give 16008 >> 4 = 1000. Blue does the same from its own corner.
    const int32_t red = (9 * r0[c + 1] + 3 * r0[c - 1] + 3 * r2[c + 1] + r2[c - 1] + 8) >> 4;
    const int32_t blue = (9 * r1[c] + 3 * r1[c + 2] + 3 * above[c] + above[c + 2] + 8) >> 4;
    const int32_t two = r0[c] + r1[c + 1];
    // The two greens of the cell count double and those of the next cells once, six in all, and
    // the 3 rounds.
    const int32_t green = kSixGreens ? (2 * two + r0[c + 2] + r2[c] + 3) / 6 : two >> 1;
    const auto level = [](int32_t value, int32_t black, int32_t gain) {
      // Black goes before the gain, or the gain would raise it too. With a value of 3000, a black
      // of 1000 and a gain of 2048, 2000 * 2048 >> 10 gives 4000.
      const int32_t light = value > black ? value - black : 0;
      return (light * gain) >> 10;
    };
    return Pixel{level(red, blackR, gainR), level(green, blackG, gainG), level(blue, blackB, gainB)};
  };
  const auto limited = [&](const Pixel& p) {
    return Pixel{std::min(p.r, highest), std::min(p.g, highest), std::min(p.b, highest)};
  };
  // The weights add up to 16384, so a grey pixel keeps its value.
  const auto luminance = [](const Pixel& p) { return (4928 * p.r + 9600 * p.g + 1856 * p.b) >> 14; };
  const auto write = [&](int32_t x, const Pixel& open, const Pixel& p) {
    // Smaller sizes take the luminance from the values before they were limited.
    constexpr int32_t kMost = 65535;
    // Without this limit a channel could reach about two million, and the weighted sums below
    // would not fit into 32 bits. At half size the limited pixel serves for luminance as well.
    const Pixel y = Cell == 2 ? p : Pixel{std::min(open.r, kMost), std::min(open.g, kMost), std::min(open.b, kMost)};
    if (kColours == Colours::YUV) {
      out0[x] = static_cast<uint16_t>(luminance(y));
      // The negative weights add up to 8192, so grey gives 0 in both colour differences. They are
      // signed, and keep their bits in the unsigned plane: red 1000 alone gives -167 here, stored
      // as 65369. Readers must take these two planes as signed.
      out1[x] = static_cast<uint16_t>((8192 * y.b - 5440 * y.g - 2752 * y.r) / 16384);
      out2[x] = static_cast<uint16_t>((8192 * y.r - 6848 * y.g - 1344 * y.b) / 16384);
    } else {
      // The colours themselves are the limited ones at every size; just the luminance may come
      // from the open values.
      out0[x] = static_cast<uint16_t>(p.r);
      out1[x] = static_cast<uint16_t>(p.g);
      out2[x] = static_cast<uint16_t>(p.b);
      if (kColours == Colours::RGBY) out3[x] = static_cast<uint16_t>(luminance(y));
    }
  };

#pragma GCC ivdep
  for (int32_t x = 0; x < count; ++x) {
    const Pixel open = developed(x);
    write(x, open, limited(open));
  }
}

// A loop that chose for each pixel would not run in vectors.
template <int Cell>
inline void ChooseRow(const int16_t* const (&from)[4], uint16_t* const (&out)[4], int32_t count,
                      const HalfDemosaic& how) {
  // Turns the two choices of the run into template parameters once for a row, so that the loop
  // over the pixels has no branch on them.
  const auto with = [&]<Colours kColours>() {
    how.sixGreens ? DemosaicRow<Cell, kColours, true>(from, out, count, how)
                  : DemosaicRow<Cell, kColours, false>(from, out, count, how);
  };
  if (how.colours == Colours::YUV) with.template operator()<Colours::YUV>();
  if (how.colours == Colours::RGB) with.template operator()<Colours::RGB>();
  if (how.colours == Colours::RGBY) with.template operator()<Colours::RGBY>();
}

ZEL_VECTORISED_WIDEST void RowAtHalf(const int16_t* const (&from)[4], uint16_t* const (&out)[4], int32_t count,
                                     const HalfDemosaic& how) {
  ChooseRow<2>(from, out, count, how);
}
ZEL_VECTORISED void RowAtQuarter(const int16_t* const (&from)[4], uint16_t* const (&out)[4], int32_t count,
                                 const HalfDemosaic& how) {
  ChooseRow<4>(from, out, count, how);
}
ZEL_VECTORISED void RowAtEighth(const int16_t* const (&from)[4], uint16_t* const (&out)[4], int32_t count,
                                const HalfDemosaic& how) {
  ChooseRow<8>(from, out, count, how);
}

// Clears whole rows above and below `inside`, and the two ends of the rows beside it. An empty
// `inside` clears the plane altogether.
void ClearAround(Plane<uint16_t> plane, const Rect& inside) {
  for (int32_t y = 0; y < plane.height(); ++y) {
    if (inside.empty() || y < inside.y || y >= inside.bottom()) {
      std::fill_n(plane[y], plane.width(), 0);
    } else {
      std::fill_n(plane[y], inside.x, 0);
      std::fill(plane[y] + inside.right(), plane[y] + plane.width(), 0);
    }
  }
}

}  // namespace

void DemosaicHalfRows(Plane<const int16_t> mosaic, const Plane<uint16_t> (&out)[4], const Rect& rect,
                      const HalfDemosaic& how) {
  // Gives 0, 2 and 4 for cells of 2, 4 and 8. Dropping the lowest bit keeps the place even, so
  // that the cell begins with green; at half size an offset of 1 would swap the colours.
  const int32_t cell = how.cell, middle = cell / 2 & ~1;  // the cell in the middle of those that a pixel stands for
  const auto x = static_cast<int32_t>(rect.x), count = static_cast<int32_t>(rect.width);
  for (auto y = static_cast<int32_t>(rect.y); y < rect.bottom(); ++y) {
    const int16_t* from[4];
    // from[0] is the row before the cell. For a cell of 4, pixel 3 starts at sample 4 * 3 + 2 =
    // 14, and the row loop reads from 13 to 16 for it.
    for (int32_t i = 0; i < 4; ++i) from[i] = mosaic[cell * y + middle + i - 1] + cell * x + middle;
    uint16_t* to[4];
    // A plane that is absent gives null, which the row loop leaves alone unless the colours are
    // RGBY.
    for (int i = 0; i < 4; ++i) to[i] = out[i] ? out[i][y] + x : nullptr;
    (cell == 2 ? RowAtHalf : cell == 4 ? RowAtQuarter : RowAtEighth)(from, to, count, how);
  }
}

}  // namespace zel

using namespace zel;

CZelInterpolateHalfProc::CZelInterpolateHalfProc(ZelRef<CZelPropertyServer> server,
                                                 const ZelHalfDemosaicOptions& options)
    : CZelBaseProc(std::move(server), kStepInterpolateHalf), options_(options) {
  // At half size, row 0 and column 0 would read samples before the start of the mosaic, so the
  // work has to keep away from the edges. Prepare gives these same settings to PlanBands to learn
  // which rim it must clear.
  bands.banding = true;
  bands.rim = 2;
}

ZelError CZelInterpolateHalfProc::Prepare(CZelImage* given) {
  const CZelImage* input = sourceImage(given);
  if (!input || input->channels != 1 || input->bitsPerSample != 16) return kZelError_NoInputImage;
  // A reference, so that the choice made here is also the one that Process sees.
  kZelProcessRatio& reduction = options_.reduction;
  if (reduction == kZelProcessRatio_Unknown) reduction = run().values.ratio;
  // Any other ratio, full size among them, becomes half.
  if (reduction != kZelProcessRatio_Quarter && reduction != kZelProcessRatio_Eighth) reduction = kZelProcessRatio_Half;
  // For other image sources the code stays 1, and Finish leaves the picture as it is.
  if (run().values.imageSource == kZelImageSrc_FullView) sizeCode_ = run().GetOr(prop::RawSizeCode, 1);
  // The smallest RAW size is half the full one: it is made here, by leaving out more cells.
  const uint32_t model = run().GetOr(prop::ModelID, 0);
  if (sizeCode_ == 3 && reduction == kZelProcessRatio_Half) {
    reduction = kZelProcessRatio_Quarter;
    // Back to 1, because the larger cell now does the whole reduction and Finish would otherwise
    // shrink the picture a second time. The cases that are not caught here keep their code for
    // Finish.
    sizeCode_ = 1;
  } else if (sizeCode_ == 3 && reduction == kZelProcessRatio_Quarter && !ZelIsGen100GroupModel(model)) {
    reduction = kZelProcessRatio_Eighth;
    sizeCode_ = 1;
  }
  const uint32_t cell = reduction == kZelProcessRatio_Half ? 2 : reduction == kZelProcessRatio_Quarter ? 4 : 8;
  // Samples that do not fill a whole block are dropped: a width of 6001 gives 1500 pixels at a
  // quarter.
  const tagZelSize size{input->width / cell, input->height / cell};
  const uint32_t model3 = options_.colours == Colours::RGBY ? 5 : options_.colours == Colours::RGB ? 2 : 4;
  // Uncleared memory, since most of it is overwritten; the rim that the bands leave out is cleared
  // just below, in every plane.
  auto output = CZelImage::CreateUncleared(size, model3, kZelPixelOrder_Planar, true, 16);
  for (uint32_t c = 0; c < output->planeCount; ++c)
    ClearAround(output->Samples<uint16_t>(c), PlanBands({size.width, size.height}, bands, 1).work);
  output->CopyAttributes(*input);
  const tagZelFRect& valid = input->validRect;
  output->validRect =
      FitValidArea({valid.x / cell, valid.y / cell, valid.width / cell, valid.height / cell}, size.width, size.height);
  output->workingCopy = 1;
  SetOutputImage(std::move(output));
  return kZelError_None;
}

ZelError CZelInterpolateHalfProc::Process(Band& band) {
  HalfDemosaic how;
  // Must match the cell size in Prepare, from which the size of the output follows.
  how.cell = options_.reduction == kZelProcessRatio_Half ? 2 : options_.reduction == kZelProcessRatio_Quarter ? 4 : 8;
  how.colours = options_.colours;
  constexpr CellValues none = CellValues::Same(0);  // as at full size, where a file tells no black levels
  const CellValues black = options_.subtractBlack ? run().GetOr(prop::RawBlackLevels, none) : none;
  // 1024 is a gain of one, for mosaics that already have their white balance.
  const CellValues gains = options_.applyGains ? ReadRunGains(run()) : CellValues::Same(1024);
  const int32_t blacks[3] = {black.red, black.green(), black.blue}, factors[3] = {gains.red, gains.green(), gains.blue};
  for (int c = 0; c < 3; ++c) {
    // A black level of at least 0 keeps the light at 32767 or less, and 32767 * 65535 = 2147385345
    // is just below the limit of a signed 32-bit number.
    how.black[c] = std::clamp(blacks[c], 0, 32767);
    how.gain[c] = std::clamp(factors[c], 0, 65535);  // products then fit into 32 bits
  }
  how.highest = HighestBalancedValue(run());
  how.sixGreens = IsRecentModel(run().GetOr(prop::ModelID, 0));
  const Plane<const int16_t> mosaic = band.in<int16_t>(0);
  const Plane<uint16_t> out[4] = {band.out(0), band.out(1), band.out(2),
                                  how.colours == Colours::RGBY ? band.out(3) : Plane<uint16_t>()};
  // One row at a time, so that ReportRow can end the work between two rows.
  for (int32_t y = band.top(); y < band.bottom(); ++y) {
    DemosaicHalfRows(mosaic, out, {band.left(), y, band.right() - band.left(), 1}, how);
    if (band.ReportRow(y) != kZelError_None) break;
  }
  return kZelError_None;
}

void CZelInterpolateHalfProc::Finish(CZelImage*) {
  // Runs on the whole output, after the bands are made, because the smaller picture replaces the
  // one that they write to.
  if (sizeCode_ != 1 && outputImage()) SetOutputImage(ShrinkToRawSize(*outputImage(), sizeCode_));
}
