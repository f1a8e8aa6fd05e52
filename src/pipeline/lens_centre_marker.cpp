/*
 * Fills a square of 20 by 20 samples in the first plane, around the middle of the valid area moved
 * by the vignetting offset. Pictures that are not planar with 16 bits pass through untouched. The
 * square is drawn on what OwnPicture returns, and the caller's reference is set to that.
 */
#include "pipeline/lens_centre_marker.h"

#include "lens/debug_config.h"
#include "lens/optical_centre.h"
#include "proc/step_pictures.h"

namespace zel {

void MarkLensCentre(CZelPropertyServer& run, ZelRef<CZelImage>& image, double scale) {
  constexpr int64_t kHalfSide = 10;
  constexpr uint16_t kValue = 0x4000;
  const auto settings = ActiveLensDebugSettings();
  if (!settings || !settings->showOpticalCenter || image->bitsPerSample != 16 || !image->IsPlanar()) return;
  const tagZelFPoint moved = CentreOf(run, &ZelLensCorrectionOffsets::vignetting);
  const tagZelFRect& valid = image->validRect;
  // The offset counts in pixels of the full view: at a scale of 0.5, an offset of 12 moves the
  // square by 6.
  const int64_t x = ToInt(valid.x + valid.width / 2 + moved.x * scale);
  const int64_t y = ToInt(valid.y + valid.height / 2 + moved.y * scale);
  // A square that would touch an edge is left out whole, so the fill below needs no clipping.
  if (x <= kHalfSide || y <= kHalfSide || x + kHalfSide >= image->width || y + kHalfSide >= image->height) return;
  image = OwnPicture(*image);
  for (int64_t row = y - kHalfSide; row < y + kHalfSide; ++row)
    std::fill_n(image->Samples<uint16_t>(0)[static_cast<int32_t>(row)] + x - kHalfSide, 2 * kHalfSide, kValue);
}

}  // namespace zel
