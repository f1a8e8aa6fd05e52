#include "hdr/hdr_image.h"

#include "base/vectorised.h"
#include "hdr/resampling.h"

namespace zel::hdr {
namespace {

ZEL_VECTORISED void HalveRow(const double* upper, const double* lower, double* out, int32_t width) {
  for (int32_t x = 0; x < width; ++x)
    out[x] = (upper[2 * x] + upper[2 * x + 1] + lower[2 * x] + lower[2 * x + 1]) * 0.25;
}

Size ReducedSize(Size size) {
  const int halvings = HalvingsUntilBelow(size, 16);
  if (halvings <= 2) return size;
  const auto reduce = [halvings](int64_t side) {
    for (int i = 0; i < halvings; ++i) side = side / 2 + side / 2 % 2;
    return side << (halvings - 2);
  };
  return {reduce(size.width), reduce(size.height)};
}

}  // namespace

ZelHdrImage::ZelHdrImage(Size size) {
  for (auto& plane : planes) plane = {static_cast<int32_t>(size.width), static_cast<int32_t>(size.height)};
}

ZelHdrImage HalveZelHdrImage(const ZelHdrImage& image) {
  ZelHdrImage half({image.size().width / 2, image.size().height / 2});
  ForEachRow(half.size(), [&](int32_t y) {
    for (int c = 0; c < 3; ++c) HalveRow(image[2 * y][c], image[2 * y + 1][c], half[y][c], half.width());
  });
  return half;
}

ZelHdrImage ReduceZelHdrImage(const ZelHdrImage& image) {
  ZelHdrImage reduced(ReducedSize(image.size()));
  for (int c = 0; c < 3; ++c) AverageWindows<double>(image.planes[c], reduced.planes[c], 1.0);
  return reduced;
}

}  // namespace zel::hdr
