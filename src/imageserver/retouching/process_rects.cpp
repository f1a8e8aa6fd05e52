// Which parts of the captured picture a host has to process to redraw a part of its display, when retouching reads
// beside that part.
#include <algorithm>

#include "base/fpoint.h"
#include "core/arrays.h"
#include "imageserver/develop/develop_parameters.h"
#include "imageserver/retouching/retouch_settings.h"
#include "retouch/history_conversion.h"
#include "retouch/line_walk.h"
#include "retouch/stamps/copy_stamp_applyer.h"
#include "run/geometry/output_geometry.h"

using namespace zel;

namespace {

constexpr double kDustMargin = 100;

tagZelFRect ZelInflateRectWithinSize(const tagZelFRect& rect, double margin, const tagZelSize& size) {
  const double left = std::max(rect.x - margin, 0.0), top = std::max(rect.y - margin, 0.0);
  return {left, top, std::min<double>(rect.x + rect.width + margin, size.width) - left,
          std::min<double>(rect.y + rect.height + margin, size.height) - top};
}

std::vector<tagZelFRect> SourcesOfStamps(const ZelRef<CZelPropertyServer>& run, const CZelCopyStampHistoryData& stored,
                                         const tagZelFRect& display) {
  CZelCopyStampCoordinateAxisConverter converter(run, 1.0);
  const auto history = ConvertCopyStampHistory(stored, converter);
  const Rect request{RoundToInt(display.x), RoundToInt(display.y), RoundToInt(display.width),
                     RoundToInt(display.height)};
  const CZelCopyStampApplyer applyer(converter.scaledSize(), request, *history, &converter);
  std::vector<tagZelFRect> sources;
  for (const Rect& area : applyer.GetRects()) sources.push_back(ToFRect(area.Record()));
  return sources;
}

}  // namespace

tagZelRect ZelWithSourcesOfStamps(CZelImageServer& photo, const tagZelRect& rect) {
  CZelCombinedRecipe view(photo.layers());
  const auto* stamps = ZelActiveStamps(view);
  if (!stamps || !stamps->HasCopyStamp()) return rect;
  Rect all = Rect::From(rect);
  for (const tagZelFRect& source : SourcesOfStamps(BuildDefaultDevelopParameters(photo), *stamps, ToFRect(rect)))
    all = Enclosing(all, {ToInt(source.x), ToInt(source.y), ToInt(source.width), ToInt(source.height)});
  return all.Record();
}

ZelError CZelImageServer::GetProcessRectArrayForDisplayRect(tagZelFRect displayRect, CZelFRectArray& rects) {
  return Guarded([&] {
    const LockScope scope(*lock);
    if (const ZelError error = Refresh(); error != kZelError_None) return error;
    CZelCombinedRecipe view(layers());
    const auto *stamps = ZelActiveStamps(view), *dust = ZelActiveDustDeletion(view);
    if (!process || (!stamps && !dust)) return kZelError_None;

    std::vector<tagZelFRect> shown;
    if (stamps && stamps->HasCopyStamp())
      shown = SourcesOfStamps(BuildDefaultDevelopParameters(*this), *stamps, displayRect);
    shown.insert(shown.begin(), displayRect);
    const bool repairsDust = (dust && dust->HasDustDeleteRecord()) || (stamps && stamps->HasDustReductionStamp());
    const tagZelSize captured = Require(prop::TrimmedSize, kZelSizeIndex_Stored);
    for (const tagZelFRect& rect : shown) {
      tagZelFRect source{};
      Check(ZelTransformRectToSource(&view, process.get(), rect, &source));
      rects.Append(repairsDust ? ZelInflateRectWithinSize(source, kDustMargin, captured) : source);
    }
    return kZelError_None;
  });
}
