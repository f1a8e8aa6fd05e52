#include "proc/raw/demosaic/demosaic_operations.h"

#include <atomic>
#include <optional>

#include "base/parallel.h"
#include "camera/model_groups.h"
#include "image/resample.h"
#include "proc/raw/demosaic/demosaic_directional.h"
#include "proc/raw/highlight_range.h"

namespace zel {
namespace {

bool IsFourPlanes(const CZelImage& image) {
  return image.planeCount == 4 && image.bitsPerSample == 16 && image.planes[3];
}

// Whole rows, because every caller wants them.
Rect RowsOf(const OperationCall& call) {
  const Rect all = Rect::Of({call.output.width, call.output.height});
  const Rect area = Rect::From(call.area);
  return area.empty() ? all : all.Intersect({0, area.y, all.width, area.height});
}

// Previews that are developed in stages have a step of their own for highlights, behind this one.
bool RestoresHighlights(CZelPropertyServer& run) {
  switch (run.values.sequenceType) {
    case kZelProcessSequenceType_FastPreview:
    case kZelProcessSequenceType_CopyStamp:
    case kZelProcessSequenceType_FastPreviewForPrint:
    case kZelProcessSequenceType_FastHalfPreviewForPrint:
    case kZelProcessSequenceType_FastHalfPreview:
      if (!ZelIsModelInCumulativeList(1, run.GetOr(prop::ModelID, 0))) return false;
      break;
    default:
      break;
  }
  return HighlightRange::IsNeeded(run);
}

}  // namespace

ZelError DemosaicFullOperation(const OperationCall& call) {
  const CZelImage* source = call.sources[0];
  if (!source || source->planeCount == 0 || source->bitsPerSample != 16 || !IsFourPlanes(call.output) ||
      source->width != call.output.width || source->height != call.output.height)
    return kZelError_NullPointer;
  const Plane<const int16_t> mosaic = source->Samples<const int16_t>(source->planeCount - 1);
  const Plane<uint16_t> out[4] = {call.output.Samples<uint16_t>(0), call.output.Samples<uint16_t>(1),
                                  call.output.Samples<uint16_t>(2), call.output.Samples<uint16_t>(3)};
  const Rect rows = RowsOf(call);
  const auto top = static_cast<int32_t>(rows.y), count = static_cast<int32_t>(rows.height);
  std::optional<HighlightRange> highlights;
  if (RestoresHighlights(call.run)) highlights.emplace(call.run, ReadRunGains(call.run, CellValues::Same(1024)), false);
  const Plane<const uint16_t> made[4] = {out[0], out[1], out[2], out[3]};
  std::atomic<int32_t> done{0};
  return ParallelRows(count,
                      [&](int32_t first, int32_t last) -> ZelError {
                        DemosaicDirectional(mosaic, out, top + first, top + last);
                        if (highlights) highlights->Apply(made, out, {0, top + first, mosaic.width(), last - first});
                        const int32_t finished = done += last - first;
                        return call.Report(finished * 100.0 / count);
                      },
                      {.step = 64});
}

ZelError DemosaicReducedOperation(const OperationCall& call) {
  const CZelImage* source = call.sources[0];
  if (!source || !IsFourPlanes(call.output)) return kZelError_NullPointer;
  const tagZelSize from{source->width, source->height}, to{call.output.width, call.output.height};
  const auto full = CZelImage::CreateUncleared(from, 5, kZelPixelOrder_Planar, true, 16);
  OperationCall inner{call.run, {source, nullptr, nullptr}, *full, {}, call.band, call.begin, call.end};
  inner.end = call.begin + (call.end - call.begin) * 0.8;
  if (const ZelError error = DemosaicFullOperation(inner); error != kZelError_None) return error;
  for (uint32_t p = 0; p < 4; ++p) {
    if (const ZelError error = ResamplePlane(kResample_Linear, 1, 16, full->planes[p], from, full->rowBytes,
                                             call.output.planes[p], to, call.output.rowBytes);
        error != kZelError_None)
      return error;
  }
  return call.Report(100);
}

}  // namespace zel
