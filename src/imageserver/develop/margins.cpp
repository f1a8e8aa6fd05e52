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

// Whether the first level of a preview was made of a part of the photo only. Such a picture has no neighbours to give.
bool ShowsPart(const CZelImage* input) {
  return input && (input->develop.requestedRect.width < input->develop.sourceSize.width ||
                   input->develop.requestedRect.height < input->develop.sourceSize.height);
}

// Hosts know finished pictures with margins, but not those of system cameras or of the legacy engine.
bool IsFinishedOfCompactCamera(const PhotoState& photo, const ZelDevelopRequest& request) {
  const uint32_t model = photo.parse->GetOr(prop::ModelKey, photo.facts.modelID);
  return request.sequence == kZelProcessSequenceType_Normal && request.level != kZelProcessLV_1st &&
         !ZelIsLegacyEngineModel(model) && !ZelIsSystemCameraModel(model);
}

bool GetsMargins(const PhotoState& photo, const ZelDevelopRequest& request, double scale) {
  const bool isFinishedPreview = ZelIsFastPreviewLaterLevel(request.sequence, request.level);
  if (isFinishedPreview ? ShowsPart(request.input) : !IsFinishedOfCompactCamera(photo, request)) return false;
  const bool hasReducedSource = isFinishedPreview && scale <= 0.5;
  if (hasReducedSource) return true;
  // Any other picture is reduced once it is finished. That mixes the margins into its edge, and those of a straightened
  // photo can hold the dark of the empty corners.
  return CZelCombinedRecipe(LayersOf(photo, request)).GetOr(prop::FineRotation, 0) == 0;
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

// Widens a request along one axis, at each end where the photo goes on further than a margin. `before` and `after` tell
// how wide the margins are in the picture.
void WidenAxis(int32_t& start, int32_t& length, uint32_t full, double scale, uint32_t& before, uint32_t& after) {
  if (static_cast<uint32_t>(length) >= full) return;
  const int32_t margin = MarginThatFits(scale);
  if (start > margin) {
    start -= margin;
    length += margin;
    before = ToInt<uint32_t>(margin * scale + 0.5);
  }
  if (int64_t{start} + length + margin < full) {
    length += margin;
    after = ToInt<uint32_t>(margin * scale + 0.5);
  }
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
  Margins margins;
  WidenAxis(rect.x, rect.width, full.width, scaleX, margins.left, margins.right);
  WidenAxis(rect.y, rect.height, full.height, scaleY, margins.top, margins.bottom);
  request.outputSize.width += margins.left + margins.right;
  request.outputSize.height += margins.top + margins.bottom;
  return margins;
}

void HideMargins(const Margins& margins, CZelImage& picture) {
  const auto [left, right, top, bottom] = margins;
  if (left + right + top + bottom == 0) return;
  const auto narrow = [](double& start, double& length, uint32_t before, uint32_t after, uint32_t size) {
    start = std::clamp<double>(start + before, 0, size == 0 ? 0 : size - 1);
    length = std::clamp<double>(length - before - after, 0, size);
    if (start + length > size) start = std::max<double>(size - length, 0);
  };
  narrow(picture.validRect.x, picture.validRect.width, left, right, picture.width);
  narrow(picture.validRect.y, picture.validRect.height, top, bottom, picture.height);
}

}  // namespace zel
