#include "proc/detail/lighting/coarse_planes.h"

#include <cmath>
#include <vector>

#include "base/scratch.h"
#include "base/vectorised_widest.h"
#include "image/resample.h"
#include "proc/reported_rows.h"

namespace zel {
namespace {

tagZelSize SizeOf(Plane<const uint16_t> plane) {
  return {static_cast<uint32_t>(plane.width()), static_cast<uint32_t>(plane.height())};
}

CZelImage::Ref NewPlane(tagZelSize size) {
  return CZelImage::CreateUncleared(size, kZelColorModel_Work, kZelPixelOrder_Planar, true, 16);
}

void Resample(Plane<const uint16_t> from, Plane<uint16_t> to) {
  Check(ResamplePlane(kResample_Linear, 1, 16, from[0], SizeOf(from), static_cast<uint32_t>(from.rowBytes()), to[0],
                      SizeOf(to), static_cast<uint32_t>(to.rowBytes())));
}

void ReduceByPyramid(Plane<const uint16_t> source, Plane<uint16_t> destination) {
  tagZelSize size = SizeOf(destination);
  int32_t halvings = 0;
  for (; size.width <= SizeOf(source).width / 2 && size.height <= SizeOf(source).height / 2; ++halvings)
    size = {2 * size.width, 2 * size.height};
  if (halvings == 0) return Resample(source, destination);

  auto level = NewPlane(size);
  Resample(source, level->Samples<uint16_t>(0));
  while (halvings-- > 0) {
    const auto smooth = NewPlane(size);
    Smooth3x3(level->Samples<uint16_t>(0), smooth->Samples<uint16_t>(0));
    size = {size.width / 2, size.height / 2};
    level = NewPlane(size);
    Resample(smooth->Samples<uint16_t>(0), halvings == 0 ? destination : level->Samples<uint16_t>(0));
  }
}

constexpr uint16_t Binomial3(int32_t a, int32_t b, int32_t c) {
  return static_cast<uint16_t>((a + 2 * b + c + 2) >> 2);
}
// At an edge, where one neighbour is missing.
constexpr uint16_t Binomial2(int32_t centre, int32_t neighbour) {
  return static_cast<uint16_t>((2 * centre + neighbour + 1) / 3);
}

// Three samples, each `step` apart, of a line with `count`; `i` is the place of the middle one.
inline uint16_t SmoothedBy3(const uint16_t* centre, ptrdiff_t step, int32_t i, int32_t count) {
  if (count == 1) return *centre;
  if (i == 0 || i == count - 1) return Binomial2(*centre, centre[i == 0 ? step : -step]);
  return Binomial3(centre[-step], *centre, centre[step]);
}

inline uint16_t SmoothedBy5(const uint16_t* centre, ptrdiff_t step, int32_t i, int32_t count) {
  const int32_t toEdge = std::min(i, count - 1 - i);
  if (toEdge == 0) return *centre;
  if (toEdge == 1) return Binomial3(centre[-step], *centre, centre[step]);
  return static_cast<uint16_t>(
      (centre[-2 * step] + 4 * centre[-step] + 6 * *centre + 4 * centre[step] + centre[2 * step] + 8) >> 4);
}

// A filter down the columns and then along the rows, from one plane into another.
template <auto kFilter>
void SmoothBothWays(Plane<const uint16_t> in, Plane<uint16_t> out) {
  const int32_t width = in.width(), height = in.height();
  const ptrdiff_t stride = in.rowBytes() / 2;
  Check(ParallelRows(height, [&](int32_t begin, int32_t end) {
    Scratch<uint16_t> line;
    uint16_t* row = line.Get(static_cast<uint64_t>(width));
    for (int32_t y = begin; y < end; ++y) {
      const uint16_t* from = in[y];
      uint16_t* to = out[y];
      for (int32_t x = 0; x < width; ++x) row[x] = kFilter(from + x, stride, y, height);
      // Told that it is far from the edges, the filter runs in vectors.
      constexpr int32_t kEdge = 2;
      for (int32_t x = kEdge; x < width - kEdge; ++x) to[x] = kFilter(row + x, 1, kEdge, 2 * kEdge + 1);
      for (const int32_t x : {0, 1, width - 2, width - 1})
        if (x >= 0 && x < width) to[x] = kFilter(row + x, 1, x, width);
    }
  }));
}

// The four samples around a place of the photo. Those beside the coarse plane have no weight, nor has any beside the
// photo.
struct CubicTaps {
  int32_t at[4] = {};
  float weight[4] = {};

  CubicTaps(double place, int32_t count) {
    if (place < 0 || place > 1) return;
    const double position = place * count - 0.5;
    const int32_t first = std::clamp(ToInt(position), 0, count - 1) - 1;
    double weights[4] = {}, sum = 0;
    for (int32_t i = 0; i < 4; ++i) {
      at[i] = ClampIndex(first + i, count);
      const double d = std::abs(position - (first + i));
      if (at[i] == first + i && d <= 2)
        sum += weights[i] = d <= 1 ? (1.5 * d - 2.5) * d * d + 1 : ((2.5 - 0.5 * d) * d - 4) * d + 2;
    }
    for (int32_t i = 0; i < 4 && sum != 0; ++i) weight[i] = static_cast<float>(weights[i] / sum);
  }
};

ZEL_VECTORISED_WIDEST void BlendRows(const float* const (&rows)[4], CubicTaps taps, uint16_t* __restrict out,
                                     int32_t width) {
  const float *a = rows[0], *b = rows[1], *c = rows[2], *d = rows[3];
  for (int32_t x = 0; x < width; ++x) {
    const float sum = taps.weight[0] * a[x] + taps.weight[1] * b[x] + taps.weight[2] * c[x] + taps.weight[3] * d[x];
    out[x] = Clamp16(static_cast<int32_t>(sum + 0.5f));
  }
}

// Rows of a coarse plane at the width of the picture. The last four are kept, all that a row of the picture needs.
class WidenedRows {
 public:
  WidenedRows(Plane<const uint16_t> coarse, std::span<const CubicTaps> columns)
      : coarse_(coarse), columns_(columns), rows_(memory_.Get(4 * columns.size())) {}

  const float* Row(int32_t y) {
    float* row = rows_ + static_cast<size_t>(y % 4) * columns_.size();
    if (std::exchange(held_[y % 4], y) == y) return row;
    const uint16_t* from = coarse_[y];
    float* to = row;
    for (const auto& [at, weight] : columns_)
      *to++ = weight[0] * from[at[0]] + weight[1] * from[at[1]] + weight[2] * from[at[2]] + weight[3] * from[at[3]];
    return row;
  }

 private:
  const Plane<const uint16_t> coarse_;
  const std::span<const CubicTaps> columns_;
  Scratch<float> memory_;
  float* const rows_;
  int32_t held_[4] = {-1, -1, -1, -1};
};

}  // namespace

void Smooth3x3(Plane<const uint16_t> in, Plane<uint16_t> out) { SmoothBothWays<SmoothedBy3>(in, out); }

void Smooth5x5(Plane<uint16_t> plane) {
  const auto copy = NewPlane(SizeOf(plane));
  for (int32_t y = 0; y < plane.height(); ++y) std::copy_n(plane[y], plane.width(), copy->Samples<uint16_t>(0)[y]);
  SmoothBothWays<SmoothedBy5>(copy->Samples<uint16_t>(0), plane);
}

void ReducePlanes(const CZelImage& source, CZelImage& destination, bool smoothResult) {
  if (source.ValidWidth() == 0 || source.ValidHeight() == 0 || destination.width == 0 || destination.height == 0)
    throw CZelException(kZelError_NullPointer);
  const auto rough = NewPlane({destination.width, destination.height});
  const auto whole = [](uint32_t value) { return static_cast<int32_t>(value); };
  for (uint32_t c = 0; c < std::min(source.planeCount, destination.planeCount); ++c) {
    const Plane<uint16_t> result = destination.Samples<uint16_t>(c);
    ReduceByPyramid(source.Samples<const uint16_t>(c).Part(whole(source.ValidX()), whole(source.ValidY()),
                                                           whole(source.ValidWidth()), whole(source.ValidHeight())),
                    smoothResult ? rough->Samples<uint16_t>(0) : result);
    if (smoothResult) Smooth3x3(rough->Samples<uint16_t>(0), result);
  }
}

void PlaceBicubic(Plane<const uint16_t> coarse, const PictureWindow& window, Plane<uint16_t> out) {
  std::vector<CubicTaps> columns;
  columns.reserve(static_cast<size_t>(out.width()));
  for (int32_t x = 0; x < out.width(); ++x) columns.emplace_back(window.x.PlaceOf(x), coarse.width());
  Check(ParallelRows(out.height(), [&](int32_t begin, int32_t end) {
    WidenedRows widened(coarse, columns);
    for (int32_t y = begin; y < end; ++y) {
      const CubicTaps taps(window.y.PlaceOf(y), coarse.height());
      BlendRows({widened.Row(taps.at[0]), widened.Row(taps.at[1]), widened.Row(taps.at[2]), widened.Row(taps.at[3])},
                taps, out[y], out.width());
    }
  }));
}

}  // namespace zel
