/*
 * Scales a picture to fit 160 x 120 with its proportions kept and merges it into the middle of a
 * BGR canvas of that size. The outputs are assigned after the merge, so a failure before that
 * leaves the caller's values alone.
 */
#include "image/thumbnail.h"

#include <algorithm>

#include "base/numbers.h"
#include "image/picture_operations.h"

ZelError ZelMakeThumbnailImage(const CZelImage* image, CZelImage::Ref* thumbnail, tagZelRect* placed) {
  constexpr uint32_t kWidth = 160, kHeight = 120, kRowBytes = kWidth * 3;
  if (!image || !thumbnail || !placed || image->width == 0 || image->height == 0) return kZelError_NullPointer;
  const ZelImageInfo info = zel::ImageInfoOf(*image);
  const auto width = static_cast<float>(info.width), height = static_cast<float>(info.height);
  // The tighter side decides: 6000 x 4000 gives 160 / 6000, hence 160 x 107. A very narrow picture
  // still gets one pixel across.
  const float scale = std::min(kWidth / width, kHeight / height);
  const auto fitted = [&](float side) { return std::max(zel::ToInt<uint32_t>(side * scale + 0.5), 1u); };
  const tagZelSize size{fitted(width), fitted(height)};

  CZelImage::Ref canvas;
  zel::Check(zel::CreateImage(kZelImageType_BGR8, nullptr, {kWidth, kHeight}, kRowBytes, canvas));
  CZelImage::Ref small = zel::ResizeImage(*image, size, 0);
  // One side fills the canvas, so bars are needed in one direction: 80 x 120 goes to (40, 0), 160
  // x 107 to (0, 6).
  const tagZelPoint corner = size.width != kWidth ? tagZelPoint{static_cast<int32_t>(kWidth - size.width) / 2, 0}
                                                  : tagZelPoint{0, static_cast<int32_t>(kHeight - size.height) / 2};
  const tagZelRect whole{0, 0, static_cast<int32_t>(size.width), static_cast<int32_t>(size.height)};
  zel::Check(zel::MergeImage(*small, whole, *canvas, corner));
  *placed = {corner.x, corner.y, whole.width, whole.height};
  *thumbnail = std::move(canvas);
  return kZelError_None;
}
