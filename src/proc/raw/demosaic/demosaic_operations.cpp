/*
 * Develops a mosaic in tiles: colours first, then noise reduction, the balance of noise below
 * black, and highlights. DemosaicFullOperation does all this, and the other two operations lead to
 * it: the package one gives it a rebalanced mosaic, the reduced one a temporary output that it
 * resamples afterwards. Settings are read from the run once before the tiles start and are shared
 * by them, while the tools with their working memory belong to TileTools.
 */
#include "proc/raw/demosaic/demosaic_operations.h"

#include <optional>

#include "image/resample.h"
#include "proc/detail/raw_noise/linear_noise.h"
#include "proc/operation_tiles.h"
#include "proc/raw/demosaic/demosaic_directional.h"
#include "proc/raw/demosaic/noise_below_black.h"
#include "proc/raw/demosaic/package_mosaic.h"
#include "proc/raw/highlight_range.h"

namespace zel {
namespace {

// The tools have room for a fixed width. The demosaic needs the margin on both sides as well,
// because it makes the input of the noise filter.
static_assert(Tile::kWidth <= LinearNoiseFilter::kWidest && Tile::kWidth <= NoiseBelowBlack::kWidest &&
              Tile::kWidth + 2 * LinearNoiseFilter::kMargin <= DirectionalDemosaic::kWidest);

// Whole rows, because every caller wants them.
Rect RowsOf(const OperationCall& call) {
  const Rect area = AreaOf(call);
  return {0, area.y, call.output.width, area.height};
}

// White balance has multiplied the noise of each cell of the mosaic with its gain.
LinearNoiseSettings NoiseSettingsOf(CZelPropertyServer& run) {
  const CellValues gains = ReadRunGains(run, CellValues::Same(1024));
  // Both greens count, as they do in the mosaic. Gains of 2048, 1024, 1024 and 1536 have a mean of
  // 1408, which is 1.375 after the division by 1024.
  const double mean = (static_cast<double>(gains.red) + gains.green1 + gains.green2 + gains.blue) / 4 / 1024;
  return {NoiseLevels::Of(run), SensorNoise::Of(run, std::clamp(mean, 0.25, 16.0))};
}

// The demosaic writes straight into the input of the noise filter, so a tile must use the two from
// the same set.
struct TileTools {
  DirectionalDemosaic demosaic;
  LinearNoiseFilter noise;
  NoiseBelowBlack below;
};

// Previews that are developed in stages have a step of their own for highlights, behind this one.
bool RestoresHighlights(CZelPropertyServer& run) {
  switch (run.values.sequenceType) {
    case kZelProcessSequenceType_FastPreview:
    case kZelProcessSequenceType_CopyStamp:
    case kZelProcessSequenceType_FastPreviewForPrint:
    case kZelProcessSequenceType_FastHalfPreviewForPrint:
    case kZelProcessSequenceType_FastHalfPreview:
      return false;
    default:
      return HighlightRange::IsNeeded(run);
  }
}

}  // namespace

ZelError DemosaicFullOperation(const OperationCall& call) {
  const CZelImage* source = call.sources[0];
  // A tile uses the same coordinates in the mosaic and in the output, so the two must have equal
  // sizes.
  if (!source || source->planeCount != 1 || source->bitsPerSample != 16 || !HasFourPlanes(call.output) ||
      source->width != call.output.width || source->height != call.output.height)
    return kZelError_NullPointer;
  const Plane<const int16_t> mosaic = source->Samples<const int16_t>(0);
  const Plane<uint16_t> out[4] = {call.output.Samples<uint16_t>(0), call.output.Samples<uint16_t>(1),
                                  call.output.Samples<uint16_t>(2), call.output.Samples<uint16_t>(3)};
  const LinearNoiseSettings noise = NoiseSettingsOf(call.run);
  std::optional<HighlightRange> highlights;
  // Stays empty when highlights are not wanted, and the tiles test just that.
  if (RestoresHighlights(call.run)) highlights.emplace(call.run, ReadRunGains(call.run, CellValues::Same(1024)), false);
  // The same planes as `out`, seen as read-only: highlights are restored in place.
  const Plane<const uint16_t> made[4] = {out[0], out[1], out[2], out[3]};
  return ForEachTile<TileTools>(call, RowsOf(call), [&](const Tile& tile, TileTools& tools) {
    const Plane<uint16_t> to[4] = {tile.Of(out[0]), tile.Of(out[1]), tile.Of(out[2]), tile.Of(out[3])};
    if (noise.levels.any()) {
      // Each tile makes the margin that the filter reads for itself. Mosaics are cut at even places only.
      constexpr int32_t kMargin = LinearNoiseFilter::kMargin;
      // For the first tile the corner is negative, as the margin reaches beyond the picture there.
      tools.demosaic.Fill(mosaic, {tile.x - kMargin, tile.y - kMargin}, tools.noise.Input(tile.width, tile.height));
      tools.noise.Filter(noise, {tile.x, tile.y}, 32767, to);
    } else {
      tools.demosaic.Fill(mosaic, {tile.x, tile.y}, to);
    }
    // Works on the colours after the noise filter and renews their luminance, so it has to come
    // before the highlights, which read these planes.
    tools.below.Balance(mosaic, {tile.x, tile.y}, to);
    if (highlights) highlights->Apply(made, out, {tile.x, tile.y, tile.width, tile.height});
  });
}

ZelError DemosaicPackageOperation(const OperationCall& call) {
  const CZelImage* source = call.sources[0];
  // Without planes, the index of the last one, which RebalancePackageMosaic reads, would wrap
  // around.
  if (!source || source->planeCount == 0 || source->bitsPerSample != 16) return kZelError_NullPointer;
  // Has to outlive the inner call, which gets just a pointer to it.
  const auto mosaic = RebalancePackageMosaic(call.run, *source);
  OperationCall inner = call;
  inner.sources[0] = mosaic.get();
  return DemosaicFullOperation(inner);
}

ZelError DemosaicReducedOperation(const OperationCall& call) {
  const CZelImage* source = call.sources[0];
  if (!source || !HasFourPlanes(call.output)) return kZelError_NullPointer;
  const tagZelSize from{source->width, source->height}, to{call.output.width, call.output.height};
  // Four planes at the size of the mosaic, needed until the last plane has been resampled.
  const auto full = CZelImage::CreateUncleared(from, 5, kZelPixelOrder_Planar, true, 16);
  OperationCall inner{call.run, {source, nullptr, nullptr}, *full, {}, call.band, call.begin, call.end};
  // Four fifths of the progress go to the demosaic: a call from 0 to 90 has it end at 72.
  inner.end = call.begin + (call.end - call.begin) * 0.8;
  if (const ZelError error = DemosaicFullOperation(inner); error != kZelError_None) return error;
  for (uint32_t p = 0; p < 4; ++p) {
    // The first plane that fails ends the operation, and those after it stay unwritten.
    if (const ZelError error = ResamplePlane(kResample_Linear, 1, 16, full->planes[p], from, full->rowBytes,
                                             call.output.planes[p], to, call.output.rowBytes);
        error != kZelError_None)
      return error;
  }
  return call.Report(100);
}

}  // namespace zel
