#include "imageserver/develop/margins.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "camera/model_groups.h"
#include "camera/request_names.h"
#include "run/computed_properties.h"
#include "run/develop_predicates.h"
#include "run/geometry/output_geometry.h"

namespace zel {
namespace {

// Whether the picture that a preview goes on from was made of a part of the photo only: it has no neighbours to give.
bool ShowsPart(const CZelImage* input) {
  return input && (input->develop.requestedRect.width < input->develop.sourceSize.width ||
                   input->develop.requestedRect.height < input->develop.sourceSize.height);
}

// Neither a system camera nor one whose photos the legacy engine develops.
bool IsOfCompactCamera(const PhotoState& photo) {
  const uint32_t model = photo.parse->GetOr(prop::ModelKey, photo.facts.modelID);
  return !ZelIsLegacyEngineModel(model) && !ZelIsSystemCameraModel(model);
}

// Previews get margins in their later levels, and photos of compact cameras also when they are developed in one go:
// hosts know it so.
bool GetsMargins(const PhotoState& photo, const ZelDevelopRequest& request, double scale) {
  // The margins of a straightened photo can hold the dark of its empty corners. That gets mixed into the edge of a
  // picture that is reduced after it was straightened, as all are but previews of half the size or less.
  const bool isStraightened = CZelCombinedRecipe(LayersOf(photo, request)).GetOr(prop::FineRotation, 0) != 0;
  if (ZelIsFastPreviewLaterLevel(request.sequence, request.level)) {
    const bool isReducedFirst = scale <= 0.5;
    return !ShowsPart(request.input) && (isReducedFirst || !isStraightened);
  }
  const bool isInOneGo = request.sequence == kZelProcessSequenceType_Normal && request.level != kZelProcessLV_1st;
  return isInOneGo && IsOfCompactCamera(photo) && !isStraightened;
}

// How many pixels of the photo make a margin: so many that they are almost whole pixels of the picture too, or it would
// show its part a little beside its place. Even, as the cells of the sensor are.
int32_t MarginThatFits(double scale) {
  constexpr int32_t kLeast = 16, kMost = 32;
  const auto aside = [scale](int32_t margin) { return std::abs(margin * scale - std::round(margin * scale)); };
  int32_t best = kLeast;
  for (int32_t margin = kLeast; margin <= kMost; margin += 2)
    if (aside(margin) < aside(best) - 1e-6) best = margin;
  return best;
}

struct Ends {  // the margins along one axis, in pixels of the picture
  uint32_t before = 0, after = 0;
};

// Widens a part of the photo along one axis, at each end where the photo goes on further than a margin.
Ends Widen(int32_t& start, int32_t& length, uint32_t full, double scale) {
  if (static_cast<uint32_t>(length) >= full) return {};
  const int32_t margin = MarginThatFits(scale);
  const int32_t before = start > margin ? margin : 0;
  const int32_t after = int64_t{start} + length + margin < full ? margin : 0;
  start -= before;
  length += before + after;
  const auto inPicture = [scale](int32_t pixels) { return ToInt<uint32_t>(pixels * scale + 0.5); };
  return {inPicture(before), inPicture(after)};
}

}  // namespace

Margins AddMargins(const PhotoState& photo, ZelDevelopRequest& request) {
  tagZelRect& rect = request.rect;
  const double scaleX = static_cast<double>(request.outputSize.width) / static_cast<uint32_t>(rect.width);
  const double scaleY = static_cast<double>(request.outputSize.height) / static_cast<uint32_t>(rect.height);
  const bool isReduced = scaleX < 1.0 || scaleY < 1.0;
  if (!isReduced || !GetsMargins(photo, request, std::max(scaleX, scaleY))) return {};
  tagZelSize full{};
  Check(ZelGetComputedPropertyData(LayersOf(photo, request), ZelSizePropertyOfSource(request.source),
                                   kZelSizeIndex_Full, sizeof full, &full));
  const auto [left, right] = Widen(rect.x, rect.width, full.width, scaleX);
  const auto [top, bottom] = Widen(rect.y, rect.height, full.height, scaleY);
  request.outputSize.width += left + right;
  request.outputSize.height += top + bottom;
  return {left, right, top, bottom};
}

void HideMargins(const Margins& margins, CZelImage& picture) {
  const auto [left, right, top, bottom] = margins;
  if (left + right + top + bottom == 0) return;
  const tagZelFRect& valid = picture.validRect;
  picture.SetValidRect(valid.x + left, valid.y + top, valid.width - left - right, valid.height - top - bottom);
}

}  // namespace zel
