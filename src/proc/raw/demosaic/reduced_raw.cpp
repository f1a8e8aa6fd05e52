/*
 * Cuts a mosaic into a block of whole tiles around the wanted area, makes pictures at a reduced
 * RAW size and shrinks signed ones to it. TiledSide works out each side of the cut, CutWholeTiles
 * fills it, and ShrinkToRawSize resamples into what CreateAtRawSize makes. The valid rectangle
 * goes along through all of this, first in mosaic samples, then multiplied by the scale.
 */
#include "proc/raw/demosaic/reduced_raw.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "base/parallel.h"
#include "camera/raw_levels.h"
#include "image/resample.h"

namespace zel {
namespace {

constexpr int32_t kTile = 32;  // whole pixels at every RAW size, also at half of it
constexpr int32_t kMargin = 48;

// One side of the cut. With the picture starting at 101, an area that starts at 10 and is 100
// long, and a scale of 0.5, `grid` is 100 and `from` is 21. `before` becomes -32, so the cut
// begins at sample 68, is 320 long and holds the area from 53 on, 200 long.
struct TiledSide {
  int32_t first, count;  // samples of the mosaic
  double validStart, validLength;

  TiledSide(uint32_t pictureStart, int32_t start, int32_t length, double scale) : validLength(length / scale) {
    const auto grid = static_cast<int32_t>(pictureStart & ~1u);  // keeps the cells of the colour filter in step
    const double from = pictureStart - grid + start / scale;
    // Floor, not truncation, since `from - kMargin` can be negative: -27 / 32 has to give -1, or
    // the margin would be cut short.
    const int32_t before = ToInt(std::floor((from - kMargin) / kTile)) * kTile;
    first = grid + before;
    count = ToInt(std::ceil((from + validLength + kMargin) / kTile)) * kTile - before;
    validStart = from - before;
  }
};

// Signed samples to unsigned ones in the same order, and back: the resampling knows only unsigned ones.
void FlipSignBits(CZelImage& picture) {
  Check(ParallelRows(static_cast<int32_t>(picture.height), [&picture](int32_t begin, int32_t end) {
    for (uint32_t p = 0; p < picture.planeCount; ++p) {
      const Plane<uint16_t> plane = picture.Samples<uint16_t>(p);
      for (int32_t y = begin; y < end; ++y)
        for (uint16_t& sample : std::span(plane[y], picture.width)) sample ^= 0x8000;
    }
  }));
}

}  // namespace

ZelRef<CZelImage> CutWholeTiles(const CZelImage& mosaic, const tagZelRect& area, uint32_t sizeCode) {
  if (mosaic.bitsPerSample != 16) throw CZelException(kZelError_NoInputImage);
  const double scale = ZelGetRawSizeScale(sizeCode);
  const TiledSide x(mosaic.ValidX(), area.x, area.width, scale), y(mosaic.ValidY(), area.y, area.height, scale);
  auto tiles = CZelImage::CreateUncleared({static_cast<uint32_t>(x.count), static_cast<uint32_t>(y.count)},
                                          mosaic.colorModel, mosaic.pixelOrder, true, 16);
  tiles->CopyAttributes(mosaic);
  tiles->SetValidRect(x.validStart, y.validStart, x.validLength, y.validLength);
  tiles->workingCopy = 1;

  const Plane<const uint16_t> from = mosaic.Samples<const uint16_t>(0);
  const Plane<uint16_t> to = tiles->Samples<uint16_t>(0);
  // Output columns from `left` to `right` lie inside the mosaic and are copied in one go; those on
  // either side are mirrored one by one.
  const int32_t left = std::max(-x.first, 0), right = std::min(from.width() - x.first, x.count);
  Check(ParallelRows(to.height(), [&](int32_t begin, int32_t end) {
    for (int32_t row = begin; row < end; ++row) {
      const uint16_t* in = from.MirroredRow(y.first + row);
      uint16_t* out = to[row];
      for (int32_t i = 0; i < left; ++i) out[i] = in[MirrorIndex(x.first + i, from.width())];
      std::copy(in + (x.first + left), in + (x.first + right), out + left);
      for (int32_t i = right; i < x.count; ++i) out[i] = in[MirrorIndex(x.first + i, from.width())];
    }
  }));
  return tiles;
}

ZelRef<CZelImage> CreateAtRawSize(const CZelImage& picture, uint32_t colorModel, uint32_t sizeCode) {
  // A whole pixel that was divided by the scale becomes whole again.
  const auto scaled = [scale = ZelGetRawSizeScale(sizeCode)](double value) { return std::floor(value * scale + 0.25); };
  // At least one pixel each way, however small the scaled length. A scale of 0.5 makes 3 of a
  // length of 6 (3.25 rounded down) and 2 of 5.
  const auto side = [&](uint32_t length) { return std::max(ToInt<uint32_t>(scaled(length)), 1u); };
  auto reduced = CZelImage::CreateUncleared({side(picture.width), side(picture.height)}, colorModel,
                                            kZelPixelOrder_Planar, true, 16);
  reduced->CopyAttributes(picture);
  const tagZelFRect& valid = picture.validRect;
  reduced->SetValidRect(scaled(valid.x), scaled(valid.y), std::max(scaled(valid.width), 1.0),
                        std::max(scaled(valid.height), 1.0));
  reduced->workingCopy = 1;
  return reduced;
}

ZelRef<CZelImage> ShrinkToRawSize(CZelImage& picture, uint32_t sizeCode) {
  // Flips the given picture in place and leaves it so; only the reduced one is turned back to
  // signed samples.
  FlipSignBits(picture);
  auto reduced = CreateAtRawSize(picture, picture.colorModel, sizeCode);
  for (uint32_t p = 0; p < picture.planeCount; ++p)
    Check(ResamplePlane(kResample_Linear, 1, 16, picture.planes[p], {picture.width, picture.height}, picture.rowBytes,
                        reduced->planes[p], {reduced->width, reduced->height}, reduced->rowBytes));
  FlipSignBits(*reduced);
  return reduced;
}

}  // namespace zel
