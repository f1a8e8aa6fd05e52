/*
 * Works out which rectangles of a photo are needed to show or restore one part of it. Where stamps
 * are active, both entry points convert the stored history to the coordinates of the develop
 * parameters and ask a stamp applyer what it reads for that part. One then returns a single
 * enclosing rectangle in the full view. The other maps the part and each source back to the
 * captured picture and appends them separately.
 */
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

constexpr double kDustMargin = 100;  // in pixels of the captured picture

// The right and bottom edges come from the unclipped position, so clipping on the left does not
// shift them: x 30, width 50 and margin 100 give left 0 and width 180 in a picture 1000 wide.
tagZelFRect GrownWithin(const tagZelFRect& rect, double margin, const tagZelSize& size) {
  const double left = std::max(rect.x - margin, 0.0), top = std::max(rect.y - margin, 0.0);
  return {left, top, std::min<double>(rect.x + rect.width + margin, size.width) - left,
          std::min<double>(rect.y + rect.height + margin, size.height) - top};
}

// What the stamps and dust repairs in a part of the full view read beside it.
std::vector<Rect> SourcesOfStamps(PhotoState& photo, const CZelCopyStampHistoryData& stored, const Rect& part) {
  CZelCopyStampCoordinateAxisConverter converter(BuildDevelopParameters(photo), 1.0);
  const auto history = ConvertCopyStampHistory(stored, converter);
  const CZelCopyStampApplyer applyer(converter.scaledSize(), part, *history, &converter);
  return {applyer.GetRects().begin(), applyer.GetRects().end()};
}

// Of the picture before it is trimmed.
tagZelSize CapturedSize(const PhotoLayers& photo) {
  tagZelSize size{};
  Check(ZelGetComputedPropertyData(photo.layers(), prop::TrimmedSize, kZelSizeIndex_Stored, sizeof size, &size));
  return size;
}

}  // namespace

tagZelRect zel::GrownBySourcesOfStamps(PhotoState& photo, const tagZelRect& rect) {
  CZelCombinedRecipe view(photo.layers());
  const auto* stamps = ZelActiveStamps(view);
  // The margin that a restoration has anyway is enough for dust repairs alone.
  if (!stamps || !stamps->HasCopyStamp()) return rect;
  const Rect part = Rect::From(rect);
  // Starting from the part itself keeps it in the result even when the stamps read nothing
  // elsewhere.
  Rect all = part;
  for (const Rect& source : SourcesOfStamps(photo, *stamps, part)) all = Enclosing(all, source);
  return all.Record();
}

ZelError zel::GetProcessRectArrayForDisplayRect(PhotoState& photo, tagZelFRect displayRect, CZelFRectArray& rects) {
  const ReadyScope scope(photo);
  CZelCombinedRecipe view(photo.layers());
  const auto *stampsAndRepairs = ZelActiveStamps(view), *deletedDust = ZelActiveDustDeletion(view);
  if (!stampsAndRepairs && !deletedDust) return kZelError_None;  // without a rectangle the part itself is enough

  std::vector<tagZelFRect> needed{displayRect};
  if (stampsAndRepairs) {
    // The applyer takes whole pixels; the unrounded part stays first in the list.
    const Rect part{RoundToInt(displayRect.x), RoundToInt(displayRect.y), RoundToInt(displayRect.width),
                    RoundToInt(displayRect.height)};
    for (const Rect& source : SourcesOfStamps(photo, *stampsAndRepairs, part))
      needed.push_back(ToFRect(source.Record()));
  }
  // This asks the histories as a whole, so one dust edit anywhere widens every rectangle, sources
  // included.
  const bool looksAroundDust = (deletedDust && deletedDust->HasDustDeleteRecord()) ||
                               (stampsAndRepairs && stampsAndRepairs->HasDustReductionStamp());
  const tagZelSize size = CapturedSize(photo);
  for (const tagZelFRect& rect : needed) {
    tagZelFRect captured{};
    Check(ZelTransformRectToSource(&view, photo.process.get(), rect, &captured));
    // The margin counts captured pixels, so it can only be added after the transformation.
    rects.Append(looksAroundDust ? GrownWithin(captured, kDustMargin, size) : captured);
  }
  return kZelError_None;
}
