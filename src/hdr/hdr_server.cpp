/*
 * Gathers photos, merges them once and maps the tones of the result on request, in that order.
 * SetImageServer fills photos_, CreateHDRImage turns them into mapper_, and the two other methods
 * need mapper_ before they can answer. Since a finished merge is never replaced, each mapping
 * starts from the same merged picture. Mapped pictures are cut and resized here, as a preview may
 * be smaller than the merged picture in whose pixels callers count.
 */
#include "hdr/hdr_server.h"

#include <cstring>

#include "hdr/merge/exposures.h"
#include "hdr/merge/merge_driver.h"
#include "hdr/photo_values.h"
#include "image/picture_operations.h"

using namespace zel;
using namespace zel::hdr;

namespace {

// Where a part of the merged picture lies in a smaller one. A side does not vanish.
Rect ScaledPart(const Rect& part, Size merged, Size smaller) {
  const auto scale = [](int64_t value, int64_t from, int64_t to) {
    return ToInt<int64_t>(static_cast<double>(value) * (static_cast<double>(to) / static_cast<double>(from)));
  };
  // An uncut side becomes exactly the smaller side, free of rounding. A narrow part keeps at least
  // one pixel: 3 of 6000 pixels would be 0.3 in a picture 600 wide, and become 1.
  const auto side = [&](int64_t value, int64_t from, int64_t to) {
    return value == from ? to : value > 0 ? std::max<int64_t>(scale(value, from, to), 1) : 0;
  };
  return {scale(part.x, merged.width, smaller.width), scale(part.y, merged.height, smaller.height),
          side(part.width, merged.width, smaller.width), side(part.height, merged.height, smaller.height)};
}

CZelImage::Ref CutAndResize(CZelImage::Ref mapped, Size merged, const Rect& part, tagZelSize size) {
  // With 6000 x 4000 merged and 1500 x 1000 mapped, a part of 1500 x 1000 at 3000, 2000 is read as
  // 375 x 250 at 750, 500.
  const Size present = ValidAreaOf(*mapped).size(), wanted{size.width, size.height};
  if (part == Rect::Of(merged) && wanted == present) return mapped;
  if (part == Rect::Of(merged) && wanted == merged) return ResizeImage(*mapped, size, 0);
  return PartialImageWithResize(*mapped, ScaledPart(part, merged, present).Record(), size, 0);
}

}  // namespace

ZelError CZelHDRServer::SetImageServer(ICZelImageServer& photo, uint32_t* sameSize) {
  if (photos_.size() == kMostFrames) return kZelError_NullPointer;
  if (photos_.empty()) {
    colorSpace_ = photo.Require(prop::ColorSpace);
  } else if (sameSize) {
    // Trimmed sizes are compared, before the new photo joins the list.
    const Size size = TrimRectOf(photo).size();
    *sameSize = std::ranges::all_of(photos_, [&](const auto& other) { return TrimRectOf(*other).size() == size; });
  }
  photos_.push_back(ZelRef<ICZelImageServer>::Retain(&photo));
  return kZelError_None;
}

ZelError CZelHDRServer::CreateHDRImage(bool align, ZelHDRProgressCallback callback, void* context, uint32_t* aligned) {
  if (photos_.empty() || mapper_) return kZelError_PartMissing;
  // Only the value 1 stops the merge; without a callback it runs on.
  const auto tell = [&](uint32_t stage, uint32_t percent) {
    uint32_t cancel = 0;
    if (callback) callback(HandleOf(this), stage, percent, context, &cancel);
    return cancel == 1;
  };
  colorSpace_ = photos_.front()->Require(prop::ColorSpace);  // the host may have changed it since
  // The merge runs before mapper_ is touched, so one that throws or is stopped leaves it empty and
  // the call can be repeated.
  mapper_.emplace(ZelMergeHdrImages({photos_, align, colorSpace_, tell}));
  if (aligned) *aligned = mapper_->merged().aligned;
  return kZelError_None;
}

ZelError CZelHDRServer::ApplyToneMapping(const ZelHDRToneParameter& parameter, uint32_t preview, tagZelRect rect,
                                         tagZelSize size, CZelImage::Ref& image) {
  if (!mapper_) return kZelError_PartMissing;
  const auto [brightness, saturation, contrast, compression, smoothness, detail] = parameter.values;
  const ZelHdrToneParams params{brightness, saturation, contrast, compression, smoothness, detail};
  const ToneQuality quality = preview == 0   ? ToneQuality::Full
                              : preview == 1 ? ToneQuality::Preview
                                             : ToneQuality::FreshPreview;
  CZelImage::Ref mapped;
  const ZelError error = Guarded([&] {
    mapped = mapper_->ApplyHdrToneMapping(params, quality, ToneProgress(progress));
    return kZelError_None;
  });
  if (error != kZelError_None) return kZelError_NotInitialized;  // hosts know this one code, for a stop too
  mapped->colorSpace = colorSpace_;
  image = CutAndResize(std::move(mapped), mapper_->merged().image.size(), Rect::From(rect), size);
  return kZelError_None;
}

ZelError CZelHDRServer::GetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* data) {
  if (!data) return kZelError_NullPointer;
  // Cleared before the checks that follow, so a refused request leaves zeros in the whole buffer.
  std::memset(data, 0, size);
  if (id != kZelPropertyTrimmedSize || index != 0) return kZelError_NotSupported;
  if (size < sizeof(tagZelSize)) return kZelError_SizeMismatch;
  if (!mapper_) return kZelError_PartMissing;
  const auto [width, height] = mapper_->merged().image.size();
  const tagZelSize merged{static_cast<uint32_t>(width), static_cast<uint32_t>(height)};
  std::memcpy(data, &merged, sizeof merged);
  return kZelError_None;
}
