// A picture turned by any angle.
#include <algorithm>
#include <cmath>

#include "base/vectorised.h"
#include "image/image.h"
#include "image/rotate_plane.h"
#include "image/rows.h"

namespace {

// As exact as sizes in stored settings were computed with.
constexpr double kPi = 3.141592653;

// What the rows of one turn share. c and s lead from a place in the result, relative to the
// centre, back to the source. Source places count from the corner of the valid rectangle, so
// validX and validY come in when samples are addressed.
struct Turn {
  double c, s;
  int32_t centreX, centreY;               // of the valid rectangle
  int32_t validX, validY, width, height;  // the valid rectangle
  int32_t minX, minY;                     // where the turned frame begins
};

// Pointers to the starts of whole planes, at most four. Rows are measured in bytes, and width is
// that of the result in pixels.
struct Planes {
  const uint8_t* in[4];
  uint8_t* out[4];
  size_t inRow, outRow;
  int32_t count, width;
};

// Where the columns of one turned row lie in the source: start + (column + offset) * step.
struct Row {
  double startX, startY, offset;
};

// The columns whose place lies between `low` and `high` in one direction.
void Narrow(double start, double step, double offset, double low, double high, double& first, double& last) {
  // With hardly any step the place stays the same along the row, so the range is either kept or
  // emptied. Later calls can only shrink it, so an empty one stays empty.
  if (std::fabs(step) < 1e-9) {
    if (start < low || start > high) last = first - 1;
    return;
  }
  // Solves start + (column + offset) * step for the column. Start 10, step 0.5, offset -20 and
  // limits 0 and 99 give columns 0 to 198. A negative step swaps the two ends, hence min and max.
  const double a = (low - start) / step - offset, b = (high - start) / step - offset;
  first = std::max(first, std::min(a, b));
  last = std::min(last, std::max(a, b));
}

// Weights are whole hundredths.
inline int32_t Mix(int32_t p00, int32_t p01, int32_t p10, int32_t p11, int32_t wx, int32_t wy) {
  // The two pairs of weights multiply to 10000, so 16-bit samples reach at most 65535 * 10000 =
  // 655350000, which fits int32_t. The division drops the fraction.
  return (((100 - wx) * p00 + wx * p01) * (100 - wy) + ((100 - wx) * p10 + wx * p11) * wy) / 10000;
}

// begin and end count samples, not bytes; equal bounds write nothing.
template <class T>
void Blacken(const Planes& planes, int32_t row, int32_t begin, int32_t end) {
  for (int32_t p = 0; p < planes.count; ++p)
    std::fill(reinterpret_cast<T*>(planes.out[p] + row * planes.outRow) + begin,
              reinterpret_cast<T*>(planes.out[p] + row * planes.outRow) + end, T{0});
}

// Columns near the edges of the source: neighbours outside count as 0.
template <class T>
void TurnEdge(const Turn& turn, const Planes& planes, const Row& place, int32_t row, int32_t begin, int32_t end) {
  for (int32_t column = begin; column < end; ++column) {
    const double x = column + place.offset;
    const double sourceX = x * turn.c + place.startX, sourceY = x * turn.s + place.startY;
    // Places may be negative here. floor turns -0.5 into -1 with weight 50, a half blend with the
    // outside; a plain cast would give 0 and weight -50.
    const auto x0 = static_cast<int32_t>(std::floor(sourceX)), y0 = static_cast<int32_t>(std::floor(sourceY));
    // -1 is still allowed, because the neighbour after it is the first sample. The caller's range
    // has a margin, so columns wholly outside do arrive here.
    if (x0 < -1 || x0 >= turn.width || y0 < -1 || y0 >= turn.height) {
      Blacken<T>(planes, row, column, column + 1);
      continue;
    }
    const auto wx = static_cast<int32_t>((sourceX - x0) * 100), wy = static_cast<int32_t>((sourceY - y0) * 100);
    const bool left = x0 >= 0, right = x0 + 1 < turn.width, top = y0 >= 0, bottom = y0 + 1 < turn.height;
    // Signed, because x0 or y0 of -1 can make the offset negative. The four flags decide which
    // neighbours are read.
    const ptrdiff_t at = (turn.validY + y0) * static_cast<ptrdiff_t>(planes.inRow) +
                         (turn.validX + x0) * static_cast<ptrdiff_t>(sizeof(T));
    for (int32_t p = 0; p < planes.count; ++p) {
      const auto* here = reinterpret_cast<const T*>(planes.in[p] + at);
      const auto* below = reinterpret_cast<const T*>(planes.in[p] + at + planes.inRow);
      const int32_t value = Mix(left && top ? here[0] : 0, right && top ? here[1] : 0, left && bottom ? below[0] : 0,
                                right && bottom ? below[1] : 0, wx, wy);
      reinterpret_cast<T*>(planes.out[p] + row * planes.outRow)[column] = static_cast<T>(value);
    }
  }
}

// Bounds the arrays on the stack. Columns 10 to 599 are done as 256, 256 and 78.
constexpr int32_t kChunk = 256;

// Columns whose four neighbours all lie in the source: places and weights once for all planes, then the samples are
// fetched, then mixed, so that all but the fetching runs on vectors.
template <class T>
ZEL_VECTORISED void TurnInside(const Turn& turn, const Planes& planes, const Row& place, int32_t row, int32_t begin,
                               int32_t end) {
  int32_t at[kChunk], wx[kChunk], wy[kChunk];
  T p00[kChunk], p01[kChunk], p10[kChunk], p11[kChunk];
  // Counted in samples, so the row bytes must be a multiple of the sample size, and offsets within
  // a plane must fit int32_t.
  const auto inRow = static_cast<int32_t>(planes.inRow / sizeof(T));
  const int32_t corner = turn.validY * inRow + turn.validX;
  const double c = turn.c, s = turn.s, startX = place.startX, startY = place.startY, offset = place.offset;
  for (int32_t chunk = begin; chunk < end; chunk += kChunk) {
    const int32_t count = std::min(kChunk, end - chunk);
    for (int32_t i = 0; i < count; ++i) {
      const double x = chunk + i + offset;
      const double sourceX = x * c + startX, sourceY = x * s + startY;
      // A plain cast equals floor here, since TurnRow passes columns whose places are not
      // negative.
      const auto x0 = static_cast<int32_t>(sourceX), y0 = static_cast<int32_t>(sourceY);
      wx[i] = static_cast<int32_t>((sourceX - x0) * 100), wy[i] = static_cast<int32_t>((sourceY - y0) * 100);
      at[i] = corner + y0 * inRow + x0;
    }
    for (int32_t p = 0; p < planes.count; ++p) {
      const auto* in = reinterpret_cast<const T*>(planes.in[p]);
      for (int32_t i = 0; i < count; ++i) {
        const T *here = in + at[i], *below = here + inRow;
        p00[i] = here[0], p01[i] = here[1], p10[i] = below[0], p11[i] = below[1];
      }
      T* out = reinterpret_cast<T*>(planes.out[p] + row * planes.outRow) + chunk;
      for (int32_t i = 0; i < count; ++i) out[i] = static_cast<T>(Mix(p00[i], p01[i], p10[i], p11[i], wx[i], wy[i]));
    }
  }
}

template <class T>
void TurnRow(const Turn& turn, const Planes& planes, int32_t row) {
  const double y = turn.minY + row - turn.centreY;
  // The place of the centre's column in this row; the offset makes column 0 of the result count
  // from minX.
  const Row place{-y * turn.s + turn.centreX, y * turn.c + turn.centreY, static_cast<double>(turn.minX - turn.centreX)};
  // A column more on both sides of the touched ones, and one less of the inner ones, where rounding may decide.
  double first = 0, last = planes.width - 1;
  Narrow(place.startX, turn.c, place.offset, -1, turn.width, first, last);
  Narrow(place.startY, turn.s, place.offset, -1, turn.height, first, last);
  // first 3.2 and last 7.9 give begin 2 and end 10, which is exclusive. An empty range may leave a
  // column or so, which TurnEdge tests again.
  const int32_t begin = std::clamp(zel::ToInt(std::floor(first) - 1), 0, planes.width);
  const int32_t end = std::clamp(zel::ToInt(std::ceil(last) + 2), begin, planes.width);
  Narrow(place.startX, turn.c, place.offset, 0, turn.width - 1, first, last);
  Narrow(place.startY, turn.s, place.offset, 0, turn.height - 1, first, last);
  // Narrowed further from the outer range: first 3.2 and last 7.9 would leave columns 5 and 6. The
  // clamps nest the inner range in the outer one, so the five calls below write each column of the
  // row exactly once.
  const int32_t innerBegin = std::clamp(zel::ToInt(std::ceil(first) + 1), begin, end);
  const int32_t innerEnd = std::clamp(zel::ToInt(std::floor(last)), innerBegin, end);
  Blacken<T>(planes, row, 0, begin);
  TurnEdge<T>(turn, planes, place, row, begin, innerBegin);
  TurnInside<T>(turn, planes, place, row, innerBegin, innerEnd);
  TurnEdge<T>(turn, planes, place, row, innerEnd, end);
  Blacken<T>(planes, row, end, planes.width);
}

}  // namespace

// Both quarterTurns and angle are degrees and are added: 90 and 0.5 turn by 90.5. size and image
// may be null.
ZelError CZelImage::CreateRotatedImage(int32_t quarterTurns, double angle, tagZelSize* size, Ref* image) const {
  if (!std::isfinite(angle)) return kZelError_NullPointer;
  // The rest works plane by plane, so interleaved pixels are split in a copy, and this picture
  // stays as it is.
  if (!IsPlanar() && planeCount != 0) {
    const Ref planar = Duplicate();
    zel::Check(planar->ConvertPixelOrder(kZelPixelOrder_Planar, 0));
    return planar->CreateRotatedImage(quarterTurns, angle, size, image);
  }
  // Whole quarters are exact however the angle is split.
  const double total = std::fmod(quarterTurns, 360) + std::fmod(angle, 360);
  const bool exact = std::fmod(total, 90) == 0;
  // Negated because rows are filled by looking up where each new pixel came from.
  const double radians = -total * kPi / 180, c = std::cos(radians), s = std::sin(radians);
  const auto vw = static_cast<int32_t>(ValidWidth()), vh = static_cast<int32_t>(ValidHeight());
  // The frame around the turned rectangle: 100 by 50 at 30 degrees spans 86.6 + 25 = 111.6 by 50 +
  // 43.3 = 93.3 before rounding. At whole quarters the cosine or sine that should be 0 is tiny and
  // is lost in the rounding.
  const tagZelSize newSize{zel::ToInt<uint32_t>(std::fabs(vw * c) + std::fabs(vh * s) + 0.5),
                           zel::ToInt<uint32_t>(std::fabs(vw * s) + std::fabs(vh * c) + 0.5)};
  // Whole quarters just move samples and go on with any number of channels; other angles need
  // three or more, and planes to read.
  if (!exact && (channels < 3 || planeCount == 0)) return kZelError_NullPointer;

  const Ref turned = CreateUncleared(newSize, colorModel, kZelPixelOrder_Planar, true, bitsPerSample);
  turned->CopyAttributes(*this);
  turned->SetValidRect(0, 0, newSize.width, newSize.height);
  const auto vx = static_cast<int32_t>(ValidX()), vy = static_cast<int32_t>(ValidY());
  if (exact) {
    // Brings the angle to 0, 90, 180 or 270: -90 becomes 270 and 450 becomes 90.
    const auto code = (static_cast<int32_t>(total) % 360 + 360) % 360;
    for (uint32_t p = 0; p < planeCount; ++p) {
      if (!planes[p]) return kZelError_NullPointer;
      const tagZelSize validSize{ValidWidth(), ValidHeight()};
      zel::Check(ZelRotatePlaneRightAngle({planes[p], rowBytes, validSize, {vx, vy}},
                                          {turned->planes[p], turned->rowBytes, newSize, {0, 0}}, code,
                                          bitsPerSample / 8));
    }
  } else {
    Turn turn{c, s, vw / 2, vh / 2, vx, vy, vw, vh, INT32_MAX, INT32_MAX};
    for (const auto& [x, y] : {std::pair{-turn.centreX, -turn.centreY},
                               {vw - turn.centreX, -turn.centreY},
                               {vw - turn.centreX, vh - turn.centreY},
                               {-turn.centreX, vh - turn.centreY}}) {
      // The smallest turned corner becomes column 0 and row 0 of the result. For 100 by 50 at 30
      // degrees that is near -5.8 and -21.7.
      turn.minX = std::min(turn.minX, zel::ToInt(x * c - y * s + turn.centreX));
      turn.minY = std::min(turn.minY, zel::ToInt(x * s + y * c + turn.centreY));
    }
    Planes rows{
        {}, {}, rowBytes, turned->rowBytes, static_cast<int32_t>(planeCount), static_cast<int32_t>(newSize.width)};
    for (uint32_t p = 0; p < planeCount; ++p) {
      if (!planes[p]) return kZelError_NullPointer;
      rows.in[p] = planes[p], rows.out[p] = turned->planes[p];
    }
    zel::Check(zel::ForRows(*turned, [&](int32_t begin, int32_t end) {
      for (int32_t y = begin; y < end; ++y)
        bitsPerSample == 8 ? TurnRow<uint8_t>(turn, rows, y) : TurnRow<uint16_t>(turn, rows, y);
    }));
  }
  // Written last, so the error returns above leave the caller's values untouched.
  if (size) *size = newSize;
  if (image) *image = turned;
  return kZelError_None;
}
