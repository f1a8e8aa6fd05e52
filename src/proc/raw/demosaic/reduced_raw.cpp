#include "proc/raw/demosaic/reduced_raw.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "camera/raw_levels.h"
#include "container/image_area_record.h"
#include "run/geometry/reduction.h"

namespace zel {
namespace {

constexpr int32_t kMargin = 48;

ZelImageAreaRecord ReadArea(CZelPropertyServer& run, ZelPropertyID id) {
  ZelImageAreaRecord area{};
  if (run.GetPropertyData(id, 0, sizeof area, &area) != kZelError_None) throw CZelException(kZelError_DataMissing);
  return area;
}

}  // namespace

ReducedRaw::ReducedRaw(CZelPropertyServer& run) {
  const ZelImageAreaRecord full = ReadArea(run, kZelPropertyFullImageArea),
                           reduced = ReadArea(run, kZelPropertyImageArea);
  const tagZelFRect& wanted = run.values.developRect;
  scale_ = ZelGetRawSizeScale(run.GetOr(prop::RawSizeCode, 1));
  tile_ = run.GetOr(prop::RunRawSizeScale, 256);
  if (tile_ < 16 || tile_ > 65536) tile_ = 256;
  const uint32_t pattern = run.GetOr(prop::ColorFilterPattern, 2);

  valid_ = {full.x, full.y};
  validSize_ = {full.validWidth, full.validHeight};
  tagZelFPoint corner{wanted.x, wanted.y};
  padded_ = ZelCalcScaledPaddedOrigin(&valid_, &corner, pattern, tile_, false);
  const int32_t step = static_cast<int32_t>(tile_ / 16);
  const auto onTile = [step](int32_t start, double at) {
    return ToInt(std::floor((start + at) / step)) * int64_t{step};
  };
  const auto align = [this](int64_t tileCorner) {
    const int64_t start = (tileCorner * 256 / tile_ - kMargin) / 2 * 2;
    return static_cast<int32_t>(std::clamp<int64_t>(start, 0, INT32_MAX));
  };
  const int64_t rx = onTile(reduced.x, wanted.x), ry = onTile(reduced.y, wanted.y);
  aligned_ = {align(rx), align(ry)};
  tileCorner_ = {ToInt(static_cast<double>(rx * 256 / tile_)), ToInt(static_cast<double>(ry * 256 / tile_))};
  region_ = {ToInt(std::floor(reduced.x + wanted.x)), ToInt(std::floor(reduced.y + wanted.y))};
  regionSize_ = {ToInt<uint32_t>(wanted.width), ToInt<uint32_t>(wanted.height)};
}

ZelRef<CZelImage> ReducedRaw::Align(const CZelImage& mosaic) const {
  const auto growth = [](int32_t padded, int32_t aligned, uint32_t size) {
    return static_cast<uint32_t>(std::clamp<int64_t>(int64_t{padded} - aligned, 0, int64_t{size} - 1));
  };
  const uint32_t dx = growth(padded_.x, aligned_.x, mosaic.width), dy = growth(padded_.y, aligned_.y, mosaic.height);
  if (dx == 0 && dy == 0) return ZelRef<CZelImage>::Retain(const_cast<CZelImage*>(&mosaic));
  auto grown = CZelImage::CreateUncleared({mosaic.width + dx, mosaic.height + dy}, mosaic.colorModel, mosaic.pixelOrder,
                                          true, 16);
  grown->CopyAttributes(mosaic);
  const Plane<const uint16_t> from = mosaic.Samples<const uint16_t>(0);
  const Plane<uint16_t> to = grown->Samples<uint16_t>(0);
  for (int32_t y = 0; y < to.height(); ++y) {
    uint16_t* row = to[y];
    std::memcpy(row + dx, from[std::abs(y - static_cast<int32_t>(dy))], size_t{mosaic.width} * 2);
    for (uint32_t x = 0; x < dx; ++x) row[x] = row[2 * dx - x];
  }
  const auto fit = [](int32_t tileCorner, int32_t valid, uint32_t validSize, int32_t corner, uint32_t size,
                      double& start, double& length) {
    const int64_t first = std::max(tileCorner, valid);
    const int64_t last = std::min(int64_t{corner} + size, int64_t{valid} + validSize);
    start = static_cast<double>(first - corner);
    length = static_cast<double>(std::max<int64_t>(last - first, 0));
  };
  tagZelFRect valid{};
  fit(tileCorner_.x, valid_.x, validSize_.width, aligned_.x, grown->width, valid.x, valid.width);
  fit(tileCorner_.y, valid_.y, validSize_.height, aligned_.y, grown->height, valid.y, valid.height);
  grown->SetValidRect(valid.x, valid.y, valid.width, valid.height);
  return grown;
}

ZelRef<CZelImage> ReducedRaw::MakeOutput(const CZelImage& aligned) const {
  const auto side = [&](uint32_t length) { return std::max(ToInt<uint32_t>(length * scale_), 1u); };
  auto output =
      CZelImage::CreateUncleared({side(aligned.width), side(aligned.height)}, 5, kZelPixelOrder_Planar, true, 16);
  output->CopyAttributes(aligned);
  output->SetValidRect(aligned.validRect.x * scale_, aligned.validRect.y * scale_, regionSize_.width,
                       regionSize_.height);
  return output;
}

ZelRef<CZelImage> ReducedRaw::CutRegion(const CZelImage& developed) const {
  const auto start = [&](int32_t region, int32_t aligned, uint32_t length, uint32_t size) {
    const int64_t at = region - int64_t{tile_} * aligned / 256;
    return static_cast<int32_t>(std::clamp<int64_t>(at, 0, std::max<int64_t>(int64_t{size} - length, 0)));
  };
  const tagZelSize size{std::clamp(regionSize_.width, 1u, developed.width),
                        std::clamp(regionSize_.height, 1u, developed.height)};
  const int32_t x = start(region_.x, aligned_.x, size.width, developed.width);
  const int32_t y = start(region_.y, aligned_.y, size.height, developed.height);
  auto cut = CZelImage::CreateUncleared(size, 5, kZelPixelOrder_Planar, true, 16);
  cut->CopyAttributes(developed);
  for (uint32_t p = 0; p < 4; ++p) {
    const Plane<const uint16_t> from = developed.Samples<const uint16_t>(p);
    const Plane<uint16_t> to = cut->Samples<uint16_t>(p);
    for (int32_t row = 0; row < to.height(); ++row) std::memcpy(to[row], from[y + row] + x, size_t{size.width} * 2);
  }
  cut->SetValidRect(0, 0, size.width, size.height);
  return cut;
}

}  // namespace zel
