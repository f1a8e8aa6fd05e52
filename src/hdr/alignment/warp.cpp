#include "hdr/alignment/warp.h"

#include "base/vectorised.h"

namespace zel::hdr {
namespace {

constexpr int32_t kOutside = -1;

// For each pixel of a row the upper left of its four neighbours in the frame, and how far it lies from that one.
struct Places {
  int32_t *column, *row;  // the row is kOutside where the frame has no such neighbours
  double *right, *down;
};

ZEL_VECTORISED void FindPlaces(ZelAlignModel model, Size frame, Size size, int32_t y, Places places) {
  const auto width = static_cast<int32_t>(size.width);
  const auto frameWidth = static_cast<double>(frame.width), frameHeight = static_cast<double>(frame.height);
  const double centredY = y - static_cast<double>(size.height) * 0.5;
  for (int32_t x = 0; x < width; ++x) {
    const tagZelFPoint mapped = model.Map(x - width * 0.5, centredY);
    const double atX = mapped.x + frameWidth * 0.5, atY = mapped.y + frameHeight * 0.5;
    // Decided before anything becomes an integer: a model can send a pixel to infinity.
    const bool inside = (atX > -1) & (atX < frameWidth - 1) & (atY > -1) & (atY < frameHeight - 1);
    const double safeX = inside ? atX : 0, safeY = inside ? atY : kOutside;
    const auto column = static_cast<int32_t>(safeX), row = static_cast<int32_t>(safeY);
    places.column[x] = column, places.row[x] = row;
    places.right[x] = safeX - column, places.down[x] = safeY - row;
  }
}

// The model is nearly a shift, so neighbours come from neighbours over long runs, which can be read as vectors.
ZEL_VECTORISED void WarpRow(const ColourPicture& frame, Places places, Rows3<uint16_t> out, int32_t width) {
  for (int32_t begin = 0, end; begin < width; begin = end) {
    const int32_t row = places.row[begin], column = places.column[begin];
    end = begin + 1;
    while (end < width && places.row[end] == row && places.column[end] == column + (end - begin)) ++end;
    const double *right = places.right + begin, *down = places.down + begin;
    for (int c = 0; c < 3; ++c) {
      uint16_t* __restrict to = out[c] + begin;
      if (row == kOutside) {
        *to = 0;
        continue;
      }
      const uint16_t *upper = frame.planes[c][row] + column, *lower = frame.planes[c][row + 1] + column;
      for (int32_t i = 0; i < end - begin; ++i) {
        const int32_t corner = upper[i], toRight = upper[i + 1] - corner, toBelow = lower[i] - corner;
        const int32_t twist = lower[i + 1] - lower[i] - toRight;
        to[i] = ToCode(twist * right[i] * down[i] + toRight * right[i] + toBelow * down[i] + corner);
      }
    }
  }
}

}  // namespace

ColourPicture WarpHdrFrame(const ColourPicture& frame, const ZelAlignModel& model, Size size) {
  const ColourPicture warped = ColourPicture::Create(size);
  ForBands(size, [&](int32_t begin, int32_t end) {
    const OwnedPlane<int32_t> whole(warped.width(), 2);
    const OwnedPlane<double> fractions(warped.width(), 2);
    const Places places{whole[0], whole[1], fractions[0], fractions[1]};
    for (int32_t y = begin; y < end; ++y) {
      FindPlaces(model, frame.size(), size, y, places);
      WarpRow(frame, places, warped[y], warped.width());
    }
  });
  return warped;
}

}  // namespace zel::hdr
