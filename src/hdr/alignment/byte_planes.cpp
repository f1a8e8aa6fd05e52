#include "hdr/alignment/byte_planes.h"

#include <mutex>

#include "base/scratch.h"
#include "base/vectorised.h"

namespace zel::hdr {
namespace {

// Weights 1 4 6 4 1 down, then 1 2 2 2 1 across. `line` has room for a row of `in` and four more.
ZEL_VECTORISED void HalveRow(Plane<const uint8_t> in, int32_t y, uint8_t* __restrict line, uint8_t* __restrict out) {
  const int32_t width = in.width();
  const uint8_t *a = in.ClampedRow(2 * y - 2), *b = in.ClampedRow(2 * y - 1), *c = in[2 * y],
                *d = in.ClampedRow(2 * y + 1), *e = in.ClampedRow(2 * y + 2);
  for (int32_t x = 0; x < width; ++x)
    line[x + 2] = static_cast<uint8_t>((a[x] + 4 * (b[x] + d[x]) + 6 * c[x] + e[x]) >> 4);
  line[0] = line[1] = line[2];
  line[width + 2] = line[width + 3] = line[width + 1];
  for (int32_t x = 0; x < width / 2; ++x) {
    const uint8_t* taps = line + 2 * x;
    out[x] = static_cast<uint8_t>((taps[0] + 2 * (taps[1] + taps[2] + taps[3]) + taps[4]) >> 3);
  }
}

uint8_t MedianOf(Plane<const uint8_t> plane) {
  std::array<int64_t, 256> counts{};
  std::mutex lock;
  ForBands(SizeOf(plane), [&](int32_t begin, int32_t end) {
    uint32_t own[4][256] = {};  // neighbours are mostly equal, and would wait for each other in one table
    for (int32_t y = begin; y < end; ++y)
      for (int32_t x = 0; x < plane.width(); ++x) ++own[x & 3][plane[y][x]];
    const std::lock_guard guard(lock);
    for (const auto& table : own)
      for (int level = 0; level < 256; ++level) counts[level] += table[level];
  });
  std::partial_sum(counts.begin(), counts.end(), counts.begin());
  return static_cast<uint8_t>(std::ranges::upper_bound(counts, counts.back() / 2) - counts.begin());
}

ZEL_VECTORISED void ThresholdRow(uint8_t* row, int32_t width, uint8_t median) {
  for (int32_t x = 0; x < width; ++x) row[x] = row[x] < median ? 0 : 255;
}

}  // namespace

OwnedPlane<uint8_t> ReducePlane(Plane<const uint8_t> plane, int halvings) {
  OwnedPlane<uint8_t> half(plane.width() / 2, plane.height() / 2);
  if (!SizeOf(half).empty()) {
    ForBands(SizeOf(half), [&](int32_t begin, int32_t end) {
      Scratch<uint8_t> line;
      for (int32_t y = begin; y < end; ++y) HalveRow(plane, y, line.Get(plane.width() + 4), half[y]);
    });
  }
  return halvings > 1 ? ReducePlane(half, halvings - 1) : std::move(half);
}

void MakeMedianBitmap(Plane<uint8_t> plane) {
  const uint8_t median = MedianOf(plane);
  ForEachRow(SizeOf(plane), [&](int32_t y) { ThresholdRow(plane[y], plane.width(), median); });
}

}  // namespace zel::hdr
