#include "imageserver/develop/picture_sizes.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "camera/request_names.h"
#include "pipeline/work_kinds.h"
#include "run/geometry/reduction.h"

namespace zel {

using Image = ZelRef<CZelImage>;

namespace {

bool IsSame(const tagZelSize& a, const tagZelSize& b) { return a.width == b.width && a.height == b.height; }

bool HasProportionsOf(const tagZelSize& area, const tagZelSize& size) {
  const double width = area.width, height = area.height;
  return std::abs(size.width * height - size.height * width) <= width + height;  // but for rounding
}

// `size` where it has the proportions of `area`, else the smallest one that has them and whose long and short side are
// no shorter.
tagZelSize InProportion(const tagZelSize& size, const tagZelSize& area) {
  if (HasProportionsOf(area, size) || size.height == 0) return size;  // one without a height is refused later
  const double width = area.width, height = area.height;
  const double scale = std::max(std::max(size.width, size.height) / std::max(width, height),
                                std::min(size.width, size.height) / std::min(width, height));
  return {std::max(RoundToInt<uint32_t>(width * scale), 1u), std::max(RoundToInt<uint32_t>(height * scale), 1u)};
}

// The size that a host asks for in a half preview. If it has the proportions of the turned photo it is turned back, as
// a first level is not turned yet.
tagZelSize AskedBeforeTurning(const PhotoState& photo, const ZelDevelopRequest& request, const tagZelSize& area) {
  const tagZelSize asked = request.outputSize, turnedBack{asked.height, asked.width};
  const bool isQuarterTurned = CZelCombinedRecipe(LayersOf(photo, request)).GetOr(prop::Orientation, 0) % 180 != 0;
  return isQuarterTurned && !HasProportionsOf(area, asked) && HasProportionsOf(area, turnedBack) ? turnedBack : asked;
}

// A host can want first levels to be developed at full size and reduced once they are finished.
bool IsReducedWhenFinished(const ZelDevelopRequest& request) {
  constexpr uint32_t kReduceFinished = 1;
  return request.level == kZelProcessLV_1st && request.info->values.imageReductionMode == kReduceFinished;
}

}  // namespace

PictureSizes SizesOf(const PhotoState& photo, const ZelDevelopRequest& request, const tagZelSize& area,
                     const tagZelSize& whole) {
  const tagZelSize asked = request.outputSize;
  const bool isFirstLevel = ZelIsFastPreviewFirstLevel(request.sequence, request.level);
  // Half previews are developed at half the size of the whole photo, also where they show a part: hosts know it so.
  if (isFirstLevel && ZelIsFastHalfPreviewSequence(request.sequence))
    return {.developed = {std::max(whole.width / 2, 1u), std::max(whole.height / 2, 1u)},
            .resized = AskedBeforeTurning(photo, request, area)};
  if (asked.width == 0) return {.developed = area};  // the host left it open
  if (request.sequence == kZelProcessSequenceType_HDRComposite && !IsSame(asked, area))
    throw CZelException(kZelError_NotSupported);  // hosts know HDR composites at full size only
  const tagZelSize size = isFirstLevel ? InProportion(asked, area) : asked;
  if (IsReducedWhenFinished(request)) return {.developed = area, .resized = size};
  return {.developed = size};
}

Image InputInProportion(CZelImage* input) {
  if (!input || !ZelIsFastPreviewFirstLevel(input->processSequenceType, input->processLevel))
    return Image::Retain(input);
  const CZelImage::DevelopRecord& record = input->develop;
  const tagZelSize area{RoundToInt<uint32_t>(record.requestedRect.width),
                        RoundToInt<uint32_t>(record.requestedRect.height)};
  const tagZelSize size{input->ValidWidth(), input->ValidHeight()}, restored = InProportion(size, area);
  // A level that the host has cut or resized since is taken as it is.
  const bool isUnchanged = size.width == record.outputWidth && size.height == record.outputHeight;
  if (!isUnchanged || IsSame(size, restored)) return Image::Retain(input);
  Image level = input->CreateResizedImage(restored, 0);
  level->scale = static_cast<double>(restored.width) / area.width;
  return level;
}

Image Resized(const ZelDevelopRequest& request, const tagZelSize& size, Image developed) {
  if (size.width == 0 || size.height == 0) return developed;
  const tagZelSize whole{developed->ValidWidth(), developed->ValidHeight()};
  tagZelSize reduced = size;
  // A first level for retouching is not turned or straightened yet. It keeps its shape, and is reduced by as much,
  // unless the host asks for it as it is.
  const bool isAskedAsRecorded = HasProportionsOf(whole, size) && !HasProportionsOf(request.outputSize, size);
  if (IsRetouching(request.sequence) && !isAskedAsRecorded) {
    const double across = static_cast<double>(size.width) / request.outputSize.width;
    const double down = static_cast<double>(size.height) / request.outputSize.height;
    reduced = {std::max(RoundToInt<uint32_t>(whole.width * across), 1u),
               std::max(RoundToInt<uint32_t>(whole.height * down), 1u)};
  }
  if (IsSame(whole, reduced)) return developed;
  Image resized = developed->CreateResizedImage(reduced, 0);
  resized->scale = static_cast<double>(size.width) / request.rect.width;
  resized->develop.outputWidth = size.width;
  resized->develop.outputHeight = size.height;
  if (IsReducedWhenFinished(request)) {
    Check(ZelSelectProcessRatio(request.rect, size.width, &resized->processRatio, nullptr, /*atLeastHalf=*/false));
  } else {
    resized->processRatio = kZelProcessRatio_Full;  // hosts know half previews so, whatever their size
  }
  return resized;
}

}  // namespace zel
