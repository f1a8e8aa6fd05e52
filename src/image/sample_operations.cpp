// Changes of 16-bit samples in place.
#include <algorithm>
#include <cstring>

#include "base/vectorised.h"
#include "image/image.h"
#include "image/rows.h"

using zel::Check;
using zel::ForRows;
using zel::ParallelRows;
using zel::Plane;

namespace {

// The shift is done in int and the cast drops what passes bit 15: 0x1234 by 4 becomes 0x2340. A
// shift of 16 leaves 0, so ShiftSamplesLeft can cap larger counts there.
ZEL_VECTORISED void ShiftRow(uint16_t* row, int32_t count, int32_t bits) {
  for (int32_t x = 0; x < count; ++x) row[x] = static_cast<uint16_t>(row[x] << bits);
}
// The lower limit is applied last, so it wins if the limits are crossed.
ZEL_VECTORISED void ClampRow(uint16_t* row, int32_t count, uint16_t most, uint16_t least) {
  for (int32_t x = 0; x < count; ++x) row[x] = std::max(std::min(row[x], most), least);
}

template <class RowOperation>
void ForEveryRow(const CZelImage& image, RowOperation&& operation) {
  Check(ForRows(image, [&](int32_t begin, int32_t end) {
    for (uint32_t p = 0; p < image.planeCount; ++p) {
      const auto plane = image.Samples<uint16_t>(p);
      for (int32_t y = begin; y < end; ++y) operation(plane[y], plane.width());
    }
  }));
}

// Positions of a line whose samples start .. start + size count: calls copy(to, from) for all others that have a mirror
// image. Position 0 is never copied from.
template <class Copy>
void MirrorOutwards(int32_t start, int32_t size, int32_t whole, Copy&& copy) {
  // With the margin before the samples at least half their length, neither side is filled.
  // Otherwise start 2, size 6, whole 10 copies 2 to 1 and 3 to 0, then 7 to 8 and 6 to 9: the edge
  // sample itself is repeated. The wide type keeps the doubling from overflowing.
  if (2 * int64_t{start} >= size) return;
  for (int32_t k = 0; k < start; ++k)
    if (const int32_t from = start + k; from > 0 && from < whole) copy(start - 1 - k, from);
  for (int32_t k = 0; start + size + k < whole; ++k)
    if (const int32_t from = start + size - 1 - k; from > 0 && from < whole) copy(start + size + k, from);
}

}  // namespace

void CZelImage::ShiftSamplesLeft(uint32_t bits) {
  if (bitsPerSample != 16 || bits == 0) return;
  ForEveryRow(*this,
              [&](uint16_t* row, int32_t count) { ShiftRow(row, count, static_cast<int32_t>(std::min(bits, 16u))); });
}

void CZelImage::ClampSamples(int32_t maximum, int32_t minimum) {
  if (bitsPerSample != 16) return;
  const auto most = zel::Clamp16(maximum), least = zel::Clamp16(minimum);
  ForEveryRow(*this, [&](uint16_t* row, int32_t count) { ClampRow(row, count, most, least); });
}

void CZelImage::MirrorOutsideValidRect() {
  if (!IsPlanar() || bitsPerSample != 16) return;
  // A Work picture has just its first plane mirrored; others need three channels or more, or
  // nothing is done.
  const uint32_t count = colorModel == kZelColorModel_Work ? 1 : channels >= 3 ? planeCount : 0;
  const auto vx = static_cast<int32_t>(ValidX()), vw = static_cast<int32_t>(ValidWidth());
  const auto vy = static_cast<int32_t>(ValidY()), vh = static_cast<int32_t>(ValidHeight());
  for (uint32_t p = 0; p < count; ++p) {
    const auto plane = Samples<uint16_t>(p);
    // Sideways first, within the valid rows; the copies of whole rows below then carry the filled
    // margins along, which gives the corners their values. In the opposite order the corners would
    // keep their old samples.
    Check(ParallelRows(vh, [&](int32_t begin, int32_t end) {
      for (int32_t y = vy + begin; y < vy + end; ++y)
        MirrorOutwards(vx, vw, plane.width(), [row = plane[y]](int32_t to, int32_t from) { row[to] = row[from]; });
    }));
    MirrorOutwards(vy, vh, plane.height(), [&](int32_t to, int32_t from) {
      std::memcpy(plane[to], plane[from], plane.width() * sizeof(uint16_t));
    });
  }
}
