/*
 * Alters a mosaic of 16-bit samples in place: its scale, the rows below the picture, the phase of
 * the colour cells, outliers and the first rows. The functions keep no state and do not call each
 * other, so the caller decides which of them run and in what order. Rows and columns that are made
 * up come from an even distance away, because only every second one holds the same colours.
 */
#include "proc/raw/decode/mosaic_finish.h"

#include <cstring>
#include <vector>

#include "base/parallel.h"
#include "proc/detail/bayer_noise.h"
#include "proc/raw/raw_values.h"

namespace zel {

void ScaleTo14Bits(CZelImage& mosaic, uint32_t bits) {
  if (bits < 14) mosaic.ShiftSamplesLeft(14 - bits);
  // With 16 bits the shift is 2, so 65535 becomes 16383. Above 30 bits the samples stay as they
  // are.
  if (bits <= 14 || bits > 30) return;
  const Plane<uint16_t> rows = mosaic.Samples<uint16_t>(0);
  for (int32_t y = 0; y < rows.height(); ++y)
    for (int32_t x = 0; x < rows.width(); ++x) rows[y][x] = static_cast<uint16_t>(rows[y][x] >> (bits - 14));
}

ZelError FillMosaicBottom(CZelImage& mosaic, uint32_t margin, int64_t validBottom) {
  // An odd margin is rounded up, so that whole pairs of rows are left out: with a height of 3000
  // and a margin of 5, rows 2992 and 2993 are the source and filling can begin at row 2994.
  margin = (margin + 1) & ~1u;
  const uint32_t height = mosaic.height;
  if (height < margin + 2 || mosaic.allocatedHeight < height + 8) return static_cast<ZelError>(2);
  // The eight rows lie in memory that the image already has, as checked above. The height must
  // grow before the samples are taken, or the loop would not reach them.
  mosaic.height += 8;
  mosaic.planeSize = mosaic.rowBytes * mosaic.height;
  const Plane<uint16_t> rows = mosaic.Samples<uint16_t>(0);
  const auto last = static_cast<int32_t>(height - margin - 2);
  const size_t bytes = size_t{mosaic.width} * 2;
  for (int32_t to = last + 2; to < rows.height(); to += 2) {
    if (to < validBottom) continue;
    std::memcpy(rows[to], rows[last], bytes);
    std::memcpy(rows[to + 1], rows[last + 1], bytes);
  }
  return kZelError_None;
}

void MoveMosaicPhase(Plane<uint16_t> mosaic, uint32_t column, uint32_t row) {
  const auto dx = static_cast<int32_t>(column), dy = static_cast<int32_t>(row);
  const int32_t width = mosaic.width(), rows = mosaic.height() - dy;
  if ((dx == 0 && dy == 0) || width < dx + 3 || rows < 3) return;
  // Each block reads the first rows of the next one, which may have moved by then.
  constexpr int32_t kBlock = 128;
  const int32_t blocks = (rows + kBlock - 1) / kBlock;
  const size_t rowBytes = static_cast<size_t>(width) * 2;
  std::vector<uint16_t> next(static_cast<size_t>(blocks) * static_cast<size_t>(width));
  const auto kept = [&](int32_t block) {
    return next.data() + static_cast<size_t>(block) * static_cast<size_t>(width);
  };
  // One saved row for each block is enough for a shift by one row: with 300 rows to write, rows
  // 128 and 256 and, clamped to the end, row 300 are kept before any worker overwrites them.
  for (int32_t i = 0; i < blocks && dy; ++i) std::memcpy(kept(i), mosaic.ClampedRow((i + 1) * kBlock), rowBytes);
  Check(ParallelRows(blocks, [&](int32_t first, int32_t last) {
    for (int32_t y = first * kBlock; y < std::min(last * kBlock, rows); ++y) {
      const bool atEnd = dy && (y + 1) % kBlock == 0;
      uint16_t* to = mosaic[y];
      std::memmove(to, (atEnd ? kept(y / kBlock) : mosaic[y + dy]) + dx, static_cast<size_t>(width - dx) * 2);
      // With a shift of 1 and a width of 100, column 99 takes column 97, which has already moved.
      for (int32_t k = 0; k < dx; ++k) to[width - dx + k] = to[width - dx - 2 - k];
    }
  }));
  for (int32_t y = rows; y < mosaic.height(); ++y) std::memcpy(mosaic[y], mosaic[2 * rows - y - 2], rowBytes);
}

Rect ValidAreaOf(const ZelImageAreaRecord& record, uint32_t width, uint32_t height) {
  return Rect{record.x, record.y, record.validWidth, record.validHeight}.Intersect(Rect::Of({width, height}));
}

ZelError ReduceMosaicNoise(CZelPropertyServer& run, CZelImage& mosaic, uint32_t pattern, bool narrowTolerance) {
  if (!run.HasValue(prop::RawBlackLevels)) return kZelError_None;
  BayerNoiseCall call;
  call.pattern = pattern;
  call.bits12 = narrowTolerance;
  BayerNoiseParameters parameters;
  if (run.GetPropertyData(kZelPropertyModelBayerNoiseReduction, 0, sizeof parameters, &parameters) == kZelError_None)
    call.parameters = parameters;
  // Without a parameter record, the defaults of the type decide here.
  if (call.parameters.enabled != 1) return kZelError_None;
  const CellValues levels = run.GetOr(prop::RawBlackLevels, kDefaultBlackLevels);
  const int32_t words[4] = {levels.red, levels.green1, levels.green2, levels.blue};
  for (int i = 0; i < 4; ++i) call.levels[i] = static_cast<uint16_t>(words[i]);
  const ZelError error = Guarded([&] { return BayerRangeFilterNR(mosaic.Samples<uint16_t>(0), call); });
  return error == kZelError_None ? kZelError_None : static_cast<ZelError>(2);
}

void RepairFirstRows(Plane<uint16_t> mosaic) {
  constexpr int32_t kBroken = 12;
  if (mosaic.height() < kBroken + 2) return;
  // Even rows repeat row 12 and odd ones row 13.
  for (int32_t y = 0; y < kBroken; ++y) std::copy_n(mosaic[kBroken + y % 2], mosaic.width(), mosaic[y]);
}

}  // namespace zel
