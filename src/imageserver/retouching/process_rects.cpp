#include "imageserver/retouching/process_rects.h"

#include <algorithm>

#include "base/fpoint.h"
#include "imageserver/open/refresh.h"
#include "imageserver/parameters/develop_parameters.h"
#include "imageserver/rules/retouch_settings.h"
#include "retouch/history_conversion.h"
#include "retouch/line_walk.h"
#include "retouch/stamps/copy_stamp_applyer.h"
#include "run/computed_properties.h"
#include "run/geometry/output_geometry.h"

using namespace zel;

namespace {

constexpr double kDustMargin = 100;  // the radius of the largest spot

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

tagZelRect zel::GrownBySourcesOfStamps(PhotoState& photo, const tagZelRect& rect) {
  CZelCombinedRecipe view(photo.layers());
  const auto* stamps = ZelActiveStamps(view);
  if (!stamps || !stamps->HasCopyStamp()) return rect;
  Rect all = Rect::From(rect);
  for (const tagZelFRect& source : SourcesOfStamps(BuildDefaultDevelopParameters(photo), *stamps, ToFRect(rect)))
    all = Enclosing(all, {ToInt(source.x), ToInt(source.y), ToInt(source.width), ToInt(source.height)});
  return all.Record();
}

ZelError zel::GetProcessRectArrayForDisplayRect(PhotoState& photo, tagZelFRect displayRect, CZelFRectArray& rects) {
  const ReadyScope scope(photo);
  CZelCombinedRecipe view(photo.layers());
  const auto *stamps = ZelActiveStamps(view), *dust = ZelActiveDustDeletion(view);
  // No rectangle tells that the part itself is enough. Photos that the engine does not develop have no process data.
  if (!photo.process || (!stamps && !dust)) return kZelError_None;

  std::vector<tagZelFRect> shown{displayRect};
  if (stamps && stamps->HasCopyStamp())
    for (const tagZelFRect& source : SourcesOfStamps(BuildDefaultDevelopParameters(photo), *stamps, displayRect))
      shown.push_back(source);
  const bool repairsDust = (dust && dust->HasDustDeleteRecord()) || (stamps && stamps->HasDustReductionStamp());
  tagZelSize captured{};
  Check(
      ZelGetComputedPropertyData(photo.layers(), prop::TrimmedSize, kZelSizeIndex_Stored, sizeof captured, &captured));
  for (const tagZelFRect& rect : shown) {
    tagZelFRect source{};
    Check(ZelTransformRectToSource(&view, photo.process.get(), rect, &source));
    rects.Append(repairsDust ? ZelInflateRectWithinSize(source, kDustMargin, captured) : source);
  }
  return kZelError_None;
}
